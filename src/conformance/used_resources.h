// UsedResources: the pass over the content that follows the embedding of the fonts. It tells each font the
// codes that it shows, and learns which resources are drawn at all.
//
//   UsedResources used(options);
//   used.Read(page);   // for every page and appearance
//   used.RemoveUnused(ResourceKind::Font);
//
// A resource that is listed and never drawn has been seen by no check, and would still be written.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "interpreter/standards/content_limits.h"
#include "objects/page/page.h"

namespace Vidudi {

class UsedResources final : public ContentLimits {
 public:
  explicit UsedResources(uint32_t options) : ContentLimits(options, -32768) {}

  // 0 or a negative code; a missing glyph is thrown.
  int32_t Read(CPDFPage& content);
  // From the lists of all that was read.
  void RemoveUnused(DEDIRO::ResourceKind kind) const;
  // With the forms and cells in them.
  const std::unordered_set<CPDFPage*>& Contents() const { return contents_; }

  void ColorSpaceChosen(Paint paint) override;
  int32_t SetFont(DRV_FONT::IFont& font, double size) override;
  int32_t SetExtGState(const CPDFExtGState& state) override;
  int32_t InsertImage(CPDFImage& image, ImageOrigin origin) override;
  int32_t DrawShading(CPDFShading& shading) override;
  int32_t ApplyPattern(CPDFPattern& pattern, Paint paint) override;
  int32_t BeginNested(const NestedContent& content) override;
  int32_t EndNested(const NestedContent& content, bool usedResources) override;

 private:
  using Resources = std::unordered_set<const DEDIRO::CBaseResource*>;

  void note(const DEDIRO::CBaseResource* resource);

  std::unordered_map<PageResources*, Resources> used_;  // of each list, by the contents that have it
  // By contents without a list of their own. Some readers look for it in the list of the page, others in that
  // of the form around it.
  Resources borrowed_;
  std::vector<Resources*> open_;  // of the contents being read, the innermost last
  std::unordered_set<CPDFPage*> contents_;
};

}  // namespace Vidudi
