/*
 * Follows the content and notes what is drawn under the resource list that it was drawn from, so
 * that RemoveUnused can take the rest off those lists. Read starts with the list in force;
 * BeginNested and EndNested keep the stack of lists, and the calls in between note into the
 * innermost. A list can serve several contents, so they all have to be read before anything is
 * removed.
 */
#include "conformance/used_resources.h"

#include <algorithm>

#include "interpreter/parser/content_parser.h"
#include "objects/color/default_spaces.h"
#include "objects/image/placed_image.h"
#include "pdffonts/imported/imported_font.h"

namespace Vidudi {
namespace {

// Default spaces are not selected by name, and a device space with a name is read as if it had none.
bool isUsedUnnoticed(const ResourceUse& use) {
  const auto* space = dynamic_cast<const IPDFColorSpace*>(use.resource);
  if (!space) return false;
  return space->IsDevice() ||
         std::ranges::any_of(kDefaultSpaceNames, [&](auto name) { return use.MatchResourceNameStr(name); });
}

// What the passes over the content see of a resource.
const DEDIRO::CBaseResource* drawnObject(const DEDIRO::CBaseResource* resource) {
  // A list may hold the placed image while InsertImage notes the image inside it; compared
  // directly, it would look unused.
  const auto* placed = dynamic_cast<const PlacedImage*>(resource);
  return placed ? &placed->image : resource;
}

}  // namespace

int32_t UsedResources::Read(CPDFPage& content) {
  CPDFPage* holder = findResourcesInForce(content);
  contents_.insert(&content);
  // Contents that share a list share one set. The pointer stays valid while used_ grows, since an
  // unordered_map does not move its elements.
  open_ = {&used_[holder ? holder : &content]};
  return Run(content);
}

void UsedResources::RemoveUnused(DEDIRO::ResourceKind kind) const {
  for (const auto& [list, used] : used_) {
    size_t place = 0;
    while (const ResourceUse* use = list->NextResource(place, kind)) {
      const DEDIRO::CBaseResource* object = drawnObject(use->resource);
      if (!used.contains(object) && !borrowed_.contains(object) && !isUsedUnnoticed(*use))
        list->RemoveResource(*use->resource);
    }
  }
}

void UsedResources::note(const DEDIRO::CBaseResource* resource) {
  open_.back()->insert(resource);
  // The two innermost sets are the same when a form has no list of its own and draws from the one
  // around it. What it uses is then kept in whichever list names it.
  const bool isBorrowed = open_.size() > 1 && open_.back() == open_.end()[-2];
  if (isBorrowed) borrowed_.insert(resource);
}

void UsedResources::ColorSpaceChosen(Paint paint) { note(Color(paint).Space()); }

int32_t UsedResources::SetFont(DRV_FONT::IFont& font, double size) {
  const EFontFileSubtype program = font.GetFontFileType();
  const bool isOpenType =
      dynamic_cast<CPDFImportedFont*>(&font) && (program == ffsOpenType || program == ffsOpenTypeC);
  // Refused before it is noted, and only for imported fonts.
  if (isOpenType) return kOpenTypeProhibited;
  note(&font);
  return ContentLimits::SetFont(font, size);
}

int32_t UsedResources::SetExtGState(const CPDFExtGState& state) {
  note(&state);
  return ContentLimits::SetExtGState(state);
}

int32_t UsedResources::InsertImage(CPDFImage& image, ImageOrigin origin) {
  if (origin == ImageOrigin::Resource) {
    note(&image);
  } else {
    // Such an image stands in no list itself, but its colour space may.
    note(image.colorSpace);
  }
  return 0;
}

int32_t UsedResources::DrawShading(CPDFShading& shading) {
  note(&shading);
  return 0;
}

int32_t UsedResources::ApplyPattern(CPDFPattern& pattern, Paint) {
  note(&pattern);
  return 0;
}

int32_t UsedResources::BeginNested(const NestedContent& content) {
  // Noted before the new set is opened, so the object counts as used by the content that shows it.
  note(content.object);
  if (content.object) contents_.insert(content.object);
  const int32_t answer = ContentLimits::BeginNested(content);
  // Opened only when the answer is 0, while EndNested closes without a test: the two must stay
  // paired.
  if (answer == 0) open_.push_back(&used_[&content.resources]);
  return answer;
}

int32_t UsedResources::EndNested(const NestedContent& content, bool usedResources) {
  open_.pop_back();
  return ContentLimits::EndNested(content, usedResources);
}

}  // namespace Vidudi
