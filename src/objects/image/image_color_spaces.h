// The colour spaces that image files bring along, as members of the document's list. A profile
// that comes again gives the same space.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/stream.h"
#include "objects/color/color_space_cie.h"
#include "objects/core/object.h"

namespace Vidudi {

using ColorSpaceList = std::vector<std::unique_ptr<IPDFColorSpace>>;

// Works on the document's list while an operation runs.
class ImageColorSpaces {
 public:
  ImageColorSpaces(ColorSpaceList& list, DEDIRO::RandomNames& names, int32_t pdfVersion)
      : list_(list), names_(names), pdfVersion_(pdfVersion) {}

  // The space of an ICC profile: its place in the list, or a negative code.
  int32_t CreateICCColorSpaceObj(DEDIRO::CStream& profile);
  CLabColorSpace& FindLabColorSpace(const CBaseCIEColorSpace::Triple& whitePoint,
                                    const CLabColorSpace::Range& range);
  IPDFColorSpace& operator[](int32_t handle) { return *list_[static_cast<size_t>(handle)]; }

 private:
  int32_t add(std::unique_ptr<IPDFColorSpace> space);

  ColorSpaceList& list_;
  DEDIRO::RandomNames& names_;
  const int32_t pdfVersion_;
};

}  // namespace Vidudi
