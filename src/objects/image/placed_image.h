// PlacedImage: what a content names to draw an image. Several may show the same one, each on a layer of its
// own or on none, while the image stands in the file once.
//
// On a layer it is a form around the image. On none it is no object: its names lead to the image itself.
#pragma once

#include <cstdint>

#include "objects/image/image.h"

namespace Vidudi {

class PlacedImage : public DEDIRO::CBaseResource {
 public:
  explicit PlacedImage(CPDFImage& shown) : CBaseResource(DEDIRO::ResourceKind::Image), image(shown) {
    SetResName(image.GetResName());
  }

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  CPDFImage& image;  // belongs to the document
  DEDIRO::CBaseObject* optionalContent = nullptr;
};

// The object that the names of a resource lead to.
DEDIRO::CBaseResource& objectOf(DEDIRO::CBaseResource& resource);

}  // namespace Vidudi
