// What a page writes. Its boxes are in page_boxes.cpp, its resources in page_resources.cpp.
#include "objects/page/page.h"

#include <libdeflate.h>

#include <algorithm>
#include <string_view>
#include <utility>

#include "foundation/filters/filters.h"
#include "objects/color/color_space_separation.h"
#include "objects/core/raw_object.h"
#include "objects/core/standard_names.h"
#include "objects/graphics/transparency_group.h"
#include "objects/image/image.h"
#include "objects/layer/oc_group.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseObject;
using DEDIRO::ResourceKind;

// One entry for each event, even where several actions are listed for it: a key must not come twice.
void writeActions(KeyWriter& keys, const std::vector<TEventAction>& actions) {
  SubDict events = keys.DictIfAny("/AA");
  for (const bool opens : {true, false}) {
    // The first action in use wins. Every event but oeOnOpen counts as closing and goes to /C.
    const auto action = std::find_if(actions.begin(), actions.end(), [&](const TEventAction& entry) {
      return (entry.event == oeOnOpen) == opens && entry.action && entry.action->IsInUse();
    });
    if (action != actions.end()) events.Ref(opens ? "/O" : "/C", action->action);
  }
}

}  // namespace

// CRC-32 of the first bytes. A size beyond the end is cut to what is there, so a comparison that
// has to notice a change must look at the sizes too.
size_t PageContent::HashOfStart(size_t size) const {
  return libdeflate_crc32(0, GetBuffer(), std::min(size, Contents().size()));
}

int32_t PageContent::Load() {
  // Callers may change the content from here on, so the original is given up; LoadForOutput keeps
  // it for the comparison.
  original_.clear();
  if (const int32_t code = swapped.Load(*this); code < 0) return code;
  return unpack();
}

int32_t PageContent::unpack() {
  if (!std::exchange(isPacked_, false) || Contents().empty()) return 0;
  DEDIRO::Bytes plain;
  if (DEDIRO::InflateIntact(Contents(), plain, sizeOfPlain_) == 0) return kDecompressFailed;
  AttachBuffer(std::move(plain));
  // Drawing then continues behind the unpacked content.
  SetMemPos(GetMemSize());
  return 0;
}

// Call it with the plain content in place: its size and hash are taken at this moment.
void PageContent::NoteOriginal(DEDIRO::Bytes original) {
  original_ = std::move(original);
  sizeOfPlain_ = Contents().size();
  hashOfPlain_ = HashOfStart(sizeOfPlain_);
}

void PageContent::ReturnToOriginal() {
  if (!HasOriginal()) return;
  // Taken out before the test, so the original is used or dropped at the first try. With 1000
  // bytes noted and 20 drawn since, 1020 differs from 1000 and the plain content stays; a change
  // of equal length shows in the hash.
  DEDIRO::Bytes original = std::move(original_);
  if (Contents().size() != sizeOfPlain_ || HashOfStart(sizeOfPlain_) != hashOfPlain_) return;
  AttachBuffer(std::move(original));
  isPacked_ = true;
}

// Swapped content has to be back first, since ReturnToOriginal hashes it. At clDefault or
// clFastest an untouched original goes out as it is, with isCompressed set; at other levels packed
// content is inflated, so that the writer gets plain bytes to treat by that level.
int32_t PageContent::LoadForOutput(const ObjectWriter& writer, StreamOptions& options) {
  if (const int32_t code = swapped.Load(*this); code < 0) return code;
  options.compress = writer.GetCompressLevel();
  // Who wants no compression, or the best, gets it.
  const bool isAsWanted = options.compress == clDefault || options.compress == clFastest;
  if (isAsWanted) ReturnToOriginal();
  options.isCompressed = isPacked_ && isAsWanted;
  return options.isCompressed ? 0 : unpack();
}

int32_t PageContent::WriteObject(ObjectWriter& writer) {
  StreamOptions options;
  // Loaded before BeginObj, so that a failure leaves no object begun.
  if (const int32_t code = LoadForOutput(writer, options); code < 0) return code;
  writer.BeginObj(GetNumber());
  const int32_t result = writer.WriteStream(*this, options);
  Close();
  return result;
}

// Pages are always written, the others when a content refers to them.
CPDFPage::CPDFPage(uint32_t growBy, ResourceKind kind) : CBaseResource(kind), content(growBy) {
  if (hasOwnContentObject()) SetInUse();
}

bool CPDFPage::hasOwnContentObject() const {
  return GetResType() == ResourceKind::Page || GetResType() == ResourceKind::NamedTemplate;
}

// Climbs from template to template through `parent`; without a page at the end of the chain the
// result is null.
CPDFPage* CPDFPage::GetPage() {
  CPDFPage* page = this;
  while (page && page->GetResType() != ResourceKind::Page) page = page->parent;
  return page;
}

void CPDFPage::ClearResources() {
  PageResources::ClearResources();
  transparencyGroup = nullptr;
  separationInfo = nullptr;
  // Only the flag falls. Turned boxes stay turned, and since turn_ is kept, ResetOrientation can
  // still turn them back.
  orientationApplied_ = false;
}

void CPDFPage::KeepBorrowedResources(const PageResources& lender) {
  AddResourcesOf(lender);
  // The lender may list this very template, which would then refer to itself among its own
  // resources.
  RemoveResource(*this);
  borrowsResources = false;
}

void CPDFPage::MovePageObjectsTo(CPDFPage& destination) {
  // Moving onto itself would insert the actions into their own vector and then clear them.
  if (&destination == this) return;
  const auto move = [&](auto member) {
    // This page loses the object in either case; the destination keeps its own if it has one.
    auto* object = std::exchange(this->*member, nullptr);
    if (!(destination.*member)) destination.*member = object;
  };
  move(&CPDFPage::transparencyGroup);
  move(&CPDFPage::boxColorInfo);
  move(&CPDFPage::transition);
  move(&CPDFPage::separationInfo);
  move(&CPDFPage::thumbnail);
  destination.actions.insert(destination.actions.end(), actions.begin(), actions.end());
  actions.clear();
}

int32_t CPDFPage::WriteObject(ObjectWriter& writer) {
  const ResourceKind kind = GetResType();
  if (hasOwnContentObject()) {
    ObjectDict page(writer, GetNumber());
    writePageKeys(page);
    return page.End();
  }
  // A Pattern that gets here is refused before anything is written.
  if (kind != ResourceKind::Template && kind != ResourceKind::PostScript) return kUnknownError;
  StreamOptions options;
  if (const int32_t code = content.LoadForOutput(writer, options); code < 0) return code;
  ObjectDict object(writer, GetNumber());
  if (kind == ResourceKind::Template) {
    writeTemplateKeys(object);
  } else {
    object.Name("/Subtype", "/PS");
  }
  return endWithContent(object, options);
}

int32_t CPDFPage::endWithContent(ObjectDict& object, const StreamOptions& options) {
  const int32_t result = object.EndWithStream(content, options);
  content.Close();
  return result;
}

void CPDFPage::writePageKeys(KeyWriter& keys) const {
  if (GetResType() == ResourceKind::Page) {
    keys.Name("/Type", "/Page");
    keys.Ref("/Parent", parentNode);
  } else {
    keys.Name("/Type", "/Template");
  }
  keys.Ref("/Contents", &content);
  keys.Reals("/MediaBox", mediaBox);
  if (artBox) keys.Reals("/ArtBox", *artBox);
  if (bleedBox) keys.Reals("/BleedBox", *bleedBox);
  if (const auto crop = GetBox(pbCropBox)) keys.Reals("/CropBox", *crop);
  if (trimBox) keys.Reals("/TrimBox", *trimBox);
  keys.Int("/Rotate", rotate, 0);
  keys.Text("/LastModified", lastModified);
  // 0 is a valid key; only a negative one means none.
  if (structParents >= 0) keys.Int("/StructParents", structParents);
  keys.Name("/Tabs", kTabOrders, tabOrder);
  keys.Name("/TemplateInstantiated", templateInstantiated);
  keys.Real("/UserUnit", userUnit, 1);
  writeActions(keys, actions);
  // A page has a single /Annots array, so the form fields join the annotations, behind them.
  std::vector<const CBaseObject*> widgets(annots.begin(), annots.end());
  widgets.insert(widgets.end(), fields.begin(), fields.end());
  keys.Refs("/Annots", widgets);
  keys.Refs("/B", beads);
  writeCommonKeys(keys);
}

void CPDFPage::writeTemplateKeys(KeyWriter& keys) const {
  keys.Name("/Subtype", "/Form");
  keys.Reals("/BBox", mediaBox);
  writeMatrix(keys);
  keys.Text("/LastModified", lastModified);
  // Either its content is part of the structure, or the template as one piece.
  if (structParents >= 0) {
    keys.Int("/StructParents", structParents);
  } else if (structParent >= 0) {
    keys.Int("/StructParent", structParent);
  }
  writeCommonKeys(keys);
}

void CPDFPage::writeMatrix(KeyWriter& keys) const {
  if (matrix == DEDIRO::Matrix()) return;
  // Five decimals would distort a small scale, as files of other makers have it.
  const bool isFine = matrix.scale() < 0.1;
  // With five decimals a scale of 0.0012345 would become 0.00123; from 0.1 on, five significant
  // digits remain.
  keys.Reals("/Matrix", std::array{matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f},
             isFine ? kExactDecimals : 5);
}

void CPDFPage::writeCommonKeys(KeyWriter& keys) const {
  if (!borrowsResources) writeResources(keys);
  keys.Ref("/Metadata", metadata);
  keys.Ref("/BoxColorInfo", boxColorInfo);
  keys.Ref("/SeparationInfo", separationInfo);
  keys.Ref("/Trans", transition);
  keys.Ref("/Thumb", thumbnail);
  if (duration >= 0) keys.Int("/Dur", duration);
  keys.Ref("/OC", optionalContent);
  keys.Ref("/Group", transparencyGroup);
}

void CPDFPage::VisitParts(const PartVisitor& visit) {
  if (hasOwnContentObject()) {
    for (const TEventAction& entry : actions) visit(entry.action);
    for (CBaseObject* annotation : annots) visit(annotation);
    for (CBaseObject* field : fields) visit(field);
    // For the other kinds the content is the object's own stream, which endWithContent writes, and
    // so no part to visit.
    visit(&content);
  }
  visitCommonParts(visit);
}

void CPDFPage::visitCommonParts(const PartVisitor& visit) const {
  // Goes by the same condition and the same members as writeCommonKeys, so the two have to be
  // changed together. Members that are not set arrive at the visitor as null.
  if (!borrowsResources) visitResources(visit);
  if (thumbnail) thumbnail->SetInUse();  // no content names it: the page itself is its use
  for (CBaseObject* part :
       std::initializer_list<CBaseObject*>{metadata, boxColorInfo, separationInfo, transition, thumbnail,
                                           optionalContent, transparencyGroup}) {
    visit(part);
  }
}

}  // namespace Vidudi
