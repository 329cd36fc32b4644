#include "objects/image/placed_image.h"

#include <array>

#include "objects/layer/oc_group.h"

namespace Vidudi {

void PlacedImage::VisitParts(const PartVisitor& visit) {
  image.SetInUse();
  visit(&image);
  visit(optionalContent);
}

int32_t PlacedImage::WriteObject(ObjectWriter& writer) {
  // The image fills the unit square. A box of that size would cut the pixels at its edges.
  constexpr std::array kBox = {-1, -1, 2, 2};
  ObjectDict form(writer, GetNumber());
  form.Name("/Type", "/XObject");
  form.Name("/Subtype", "/Form");
  form.Ints("/BBox", kBox);
  {
    SubDict resources = form.Dict("/Resources");
    resources.Dict("/XObject").Ref(image.GetResName(), &image);
    resources.Dict("/Properties").Ref("/Layer", optionalContent);
  }
  // Not every reader minds the /OC of a form.
  DEDIRO::CStream content(64);
  content.Write("/OC/Layer BDC\n" + image.GetResName() + " Do\nEMC\n");
  return form.EndWithStream(content);
}

DEDIRO::CBaseResource& objectOf(DEDIRO::CBaseResource& resource) {
  if (resource.GetResType() != DEDIRO::ResourceKind::Image) return resource;
  auto* placed = dynamic_cast<PlacedImage*>(&resource);
  if (!placed) return resource;
  if (!placed->optionalContent) {
    placed->image.SetInUse();
    return placed->image;
  }
  auto* layer = dynamic_cast<CPDFOCGroup*>(placed->optionalContent);
  if (!layer) return *placed;
  PlacedImage*& form = layer->imageForms[&placed->image];
  if (!form || form->optionalContent != layer) form = placed;
  return *form;
}

}  // namespace Vidudi
