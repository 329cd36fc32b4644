#include "conformance/used_resources.h"

#include "interpreter/parser/content_parser.h"
#include "pdffonts/imported/imported_font.h"

namespace Vidudi {

int32_t UsedResources::Read(CPDFPage& content) {
  noteContent(content);
  return Run(content);
}

void UsedResources::noteContent(CPDFPage& content) {
  used_.insert(&content);
  contents_.insert(&content);
}

void UsedResources::RemoveUnused(DEDIRO::ResourceKind kind) const {
  for (CPDFPage* content : contents_) {
    size_t place = 0;
    while (const ResourceUse* use = content->NextResource(place, kind)) {
      if (!used_.contains(use->resource)) content->RemoveResource(*use->resource);
    }
  }
}

int32_t UsedResources::SetFont(DRV_FONT::IFont& font, double size) {
  const EFontFileSubtype program = font.GetFontFileType();
  const bool isOpenType =
      dynamic_cast<CPDFImportedFont*>(&font) && (program == ffsOpenType || program == ffsOpenTypeC);
  if (isOpenType) return kOpenTypeProhibited;
  used_.insert(&font);
  return ContentLimits::SetFont(font, size);
}

int32_t UsedResources::SetExtGState(const CPDFExtGState& state) {
  used_.insert(&state);
  return ContentLimits::SetExtGState(state);
}

int32_t UsedResources::InsertImage(CPDFImage& image, ImageOrigin origin) {
  if (origin == ImageOrigin::Resource) used_.insert(&image);
  return 0;
}

int32_t UsedResources::DrawShading(CPDFShading& shading) {
  used_.insert(&shading);
  return 0;
}

int32_t UsedResources::ApplyPattern(CPDFPattern& pattern, Paint) {
  used_.insert(&pattern);
  return 0;
}

int32_t UsedResources::BeginNested(const NestedContent& content) {
  if (content.object) noteContent(*content.object);
  return ContentLimits::BeginNested(content);
}

}  // namespace Vidudi
