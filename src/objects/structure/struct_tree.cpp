// How the tree grows. Its writing is in struct_write.cpp.
#include "objects/structure/struct_tree.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "foundation/syntax/scan.h"
#include "objects/core/data_objects.h"
#include "objects/layer/oc_group.h"
#include "objects/page/page.h"

namespace Vidudi {
namespace {

using DEDIRO::ResourceKind;

// The position is the tag constant that OpenContentTag receives, so the order must follow those
// constants.
constexpr std::string_view kTypes[] = {
    "/Art",      "/Artifact", "/Annot", "/BibEntry", "/BlockQuote", "/Caption", "/Code", "/Div",
    "/Document", "/Figure",   "/Form",  "/Formula",  "/H",          "/H1",      "/H2",   "/H3",
    "/H4",       "/H5",       "/H6",    "/Index",    "/Link",       "/L",       "/LI",   "/LBody",
    "/Note",     "/P",        "/Part",  "/Quote",    "/Reference",  "/Sect",    "/Span", "/Table",
    "/TD",       "/TH",       "/TR",    "/TOC",      "/TOCI"};
static_assert(std::size(kTypes) == btTOCEntry + 1);

constexpr std::string_view kIdentifier = "/MCID";

// Other contents, such as patterns, get marks without an MCID and no place in the tree.
bool isInStructure(const CPDFPage& content) {
  const ResourceKind kind = content.GetResType();
  return kind == ResourceKind::Page || kind == ResourceKind::NamedTemplate || kind == ResourceKind::Template;
}

bool isTemplate(const CPDFPage& content) { return content.GetResType() == ResourceKind::Template; }

// Numbers in strings and comments count too, which does no harm: in the bytes of an inline picture neither
// can be told.
void collectMarks(std::span<const uint8_t> content, std::vector<int32_t>& identifiers) {
  const uint8_t* const end = content.data() + content.size();
  const uint8_t* p = content.data();
  while ((p = std::search(p, end, kIdentifier.begin(), kIdentifier.end())) != end) {
    // Moves behind the key, so that the next search cannot find the same one again.
    p += kIdentifier.size();
    const uint8_t* next = p;
    identifiers.push_back(DEDIRO::ParseInt(DEDIRO::SkipWhiteSpace(p, end), end, next));
  }
}

// Of a mark that refers to its entries by a name.
void collectMarks(const DataList& properties, std::vector<int32_t>& identifiers) {
  // Keys and values alternate; a last key without a value is ignored.
  for (size_t i = 0; i + 1 < properties.size(); i += 2) {
    const auto* key = dynamic_cast<const CPDFDataName*>(properties[i].get());
    const auto* number = dynamic_cast<const CPDFDataNumber*>(properties[i + 1].get());
    if (key && number && key->value.text() == kIdentifier) {
      // Clamped before the conversion, which is undefined for a double outside the range of the
      // integer: 3000000000 becomes 2147483647 and -5 becomes -1. A negative number never
      // collides, as new MCIDs start at 0.
      identifiers.push_back(static_cast<int32_t>(std::clamp<double>(number->value, -1, INT32_MAX)));
    }
  }
}

// Gathers the MCIDs that the content already uses, both those written in its marks and those in
// property lists that its marks name.
std::vector<int32_t> markedIn(CPDFPage& content) {
  std::vector<int32_t> identifiers;
  collectMarks(content.content.Contents(), identifiers);
  for (size_t place = 0; const ResourceUse* use = content.NextResource(place, ResourceKind::OCGroup);) {
    const auto* list = dynamic_cast<const CPDFOCGroup*>(use->resource);
    if (list) collectMarks(list->properties, identifiers);
  }
  // NextFree searches the list by halves and needs it sorted. Duplicates do no harm.
  std::ranges::sort(identifiers);
  return identifiers;
}

}  // namespace

// Created at the first call, so that elements without such texts carry none.
StructDetails& CPDFStructElem::AddDetails() {
  if (!details) details = std::make_unique<StructDetails>();
  return *details;
}

std::pair<const int32_t, StructParentTree::Entry>& StructParentTree::Add() {
  const int64_t key = GetNextKey();
  // The key is counted in 64 bits, so that passing the 32-bit range is noticed here instead of
  // wrapping round.
  if (key > std::numeric_limits<int32_t>::max()) throw DEDIRO::CDrvException(kNameTreeTooLarge);
  return *entries.emplace_hint(entries.end(), static_cast<int32_t>(key), Entry());
}

// Null for an unknown key, and also for an entry that stands for a single element instead of a
// content.
CPDFStructElemChildren* StructParentTree::FindChildren(int32_t key) const {
  const auto entry = entries.find(key);
  return entry == entries.end() ? nullptr : entry->second.children.get();
}

// The place in `elements` is the MCID, so numbers that the content already uses get empty slots.
// With 0, 1 and 3 in `foreign` the first call returns 2 and the next one 4. The new slot is null
// until the caller fills it.
int32_t CPDFStructElemChildren::NextFree() {
  while (std::ranges::binary_search(foreign, std::ssize(elements))) elements.push_back(nullptr);
  elements.push_back(nullptr);
  return static_cast<int32_t>(elements.size() - 1);
}

// Hangs a new element with this one kid directly under the root. `page` may be null if the kid
// names its page itself.
CPDFStructElem& CPDFStructTreeRoot::addKid(std::string_view type, CPDFPage* page, StructKid kid) {
  CPDFStructElem& element = AddElement();
  element.type.Assign(type);
  element.parent = this;
  element.page = page;
  element.kids = {kid};
  ownKids_.push_back(&element);
  return element;
}

// Begins a marked sequence in the content and enters it in the tree. `told` lets one element span
// several sequences: pointing to null it receives the new element, pointing to an element it has
// that one continued. Without it each call makes a new element.
int32_t CPDFStructTreeRoot::OpenContentTag(CPDFPage& content, int32_t tag, const StructTexts& texts,
                                           CPDFStructElem** told) {
  if (tag < 0 || tag >= std::ssize(kTypes)) return kUnknownConstant;
  const std::string type(kTypes[tag]);
  DEDIRO::CStream& out = content.content;
  if (tag == btArtifact || !isInStructure(content)) {
    out.Write(type + "\nBMC\n");
    return out.GetError();
  }

  CPDFStructElemChildren* children = parentTree.FindChildren(content.structParents);
  if (!children) {
    auto& [key, entry] = parentTree.Add();
    entry.children = std::make_unique<CPDFStructElemChildren>();
    children = entry.children.get();
    // Read before the first mark is written here, so it holds just the numbers that came with the
    // content.
    children->foreign = markedIn(content);
    // Kept in the content, so that its next tag finds the same entry and goes on counting.
    content.structParents = key;
  }
  // The MCIDs of a template count for itself, not for the page.
  const int32_t mcid = children->NextFree();
  CPDFPage* page = isTemplate(content) ? pageShowing(content) : &content;
  // A template is named as the stream in which the MCID counts; for a page the stream stays null.
  const CPDFStructMCR reference{mcid, page, isTemplate(content) ? &content : nullptr};
  CPDFStructElem* element = told ? *told : nullptr;
  if (element) {
    // The full reference names its own page, as the element may have begun on another one.
    element->kids.push_back(reference);
  } else {
    // On a page the bare number is enough, because the new element has that page itself.
    element = &addKid(type, page, isTemplate(content) ? StructKid(reference) : CPDFStructMCID{mcid});
  }
  if (told) *told = element;
  // NextFree has just appended the slot for this MCID, so it is the last one.
  children->elements.back() = element;
  // An empty text leaves what a continued element already has.
  if (!texts.language.empty()) element->AddDetails().language = texts.language;
  if (!texts.alternate.empty()) element->AddDetails().alternate = texts.alternate;
  if (!texts.expansion.empty()) element->AddDetails().expansion = texts.expansion;
  out.Printf("%s<</MCID %d>>BDC\n", type.c_str(), mcid);
  return out.GetError();
}

// Until a template is placed, that on which it was begun.
CPDFPage* CPDFStructTreeRoot::pageShowing(CPDFPage& content) const {
  const auto shown = shownOn_.find(&content);
  return shown == shownOn_.end() ? content.GetPage() : shown->second;
}

void CPDFStructTreeRoot::moveMarks(const CPDFPage& form, CPDFPage& page) {
  const CPDFStructElemChildren* children = parentTree.FindChildren(form.structParents);
  if (!children) return;
  for (CPDFStructElem* element : children->elements) {
    // Slots of numbers that came with the content have no element.
    if (!element) continue;
    for (StructKid& kid : element->kids) {
      auto* reference = std::get_if<CPDFStructMCR>(&kid);
      // Kids in other streams keep their page; only marks inside this form move.
      if (reference && reference->stream == &form) reference->page = element->page = &page;
    }
  }
}

// Records the page on which a template is shown and moves its marks there, along with those of the
// templates inside it. If B is placed in A while no page shows A, nothing is recorded; placing A
// on a page later reaches B through the resources of A. Returns whether the form itself has marks
// in the tree.
bool CPDFStructTreeRoot::PlaceTemplate(CPDFPage& form, CPDFPage& target) {
  const bool isTagged = parentTree.FindChildren(form.structParents);
  // What is in a template that no page shows yet waits until one does.
  const bool isShown = !isTemplate(target) || shownOn_.contains(&target);
  CPDFPage* page = isShown ? pageShowing(target) : nullptr;
  if (!page) return isTagged;
  for (std::vector<CPDFPage*> waiting = {&form}; !waiting.empty();) {
    CPDFPage& shown = *waiting.back();
    waiting.pop_back();
    // The first page wins. This also ends the loop when templates share or contain one another.
    if (!shownOn_.emplace(&shown, page).second) continue;
    moveMarks(shown, *page);
    for (size_t place = 0; const ResourceUse* use = shown.NextResource(place, ResourceKind::Template);) {
      if (auto* inner = dynamic_cast<CPDFPage*>(use->resource)) waiting.push_back(inner);
    }
  }
  return isTagged;
}

// Lets `copy` stand in for `form` on one page: kids that refer to the form there are turned to the
// copy, those on other pages stay.
void CPDFStructTreeRoot::ReplaceTemplate(const CPDFPage& form, CPDFPage& copy, CPDFPage& page) {
  shownOn_.emplace(&copy, &page);
  const auto replaceIn = [&](CPDFStructElem* element) {
    if (!element) return;
    for (StructKid& kid : element->kids) {
      auto* content = std::get_if<CPDFStructMCR>(&kid);
      auto* object = std::get_if<CPDFStructOBJR>(&kid);
      // A page given in the kid takes precedence over that of its element.
      const CPDFPage* shownOn = content ? content->page : object ? object->page : nullptr;
      if ((shownOn ? shownOn : element->page) != &page) continue;
      if (content && content->stream == &form) content->stream = &copy;
      if (object && object->object == &form) object->object = &copy;
    }
  };
  if (const CPDFStructElemChildren* children = parentTree.FindChildren(form.structParents)) {
    // An element can own several marks; the set has it handled once. Empty slots come along as
    // null, which replaceIn skips.
    const std::unordered_set<CPDFStructElem*> elements(children->elements.begin(), children->elements.end());
    std::ranges::for_each(elements, replaceIn);
  }
  // The form may also be in the tree as a whole object, under its separate key structParent.
  const auto whole = parentTree.entries.find(form.structParent);
  if (whole != parentTree.entries.end()) replaceIn(whole->second.element);
}

// Clears the replacement texts of the element that owns the mark and of those above it, since a
// text higher up also stands for this content. The language stays.
void CPDFStructTreeRoot::ForgetTexts(const CPDFPage& content, int32_t mcid) {
  const CPDFStructElemChildren* children = parentTree.FindChildren(content.structParents);
  if (!children || mcid < 0 || mcid >= std::ssize(children->elements)) return;
  auto* element = children->elements[static_cast<size_t>(mcid)];
  // Ends at the root, which is not an element, so the cast gives null.
  for (; element; element = dynamic_cast<CPDFStructElem*>(element->parent)) {
    if (!element->details) continue;
    for (auto* text :
         {&element->details->actualText, &element->details->alternate, &element->details->expansion})
      text->Clear();
  }
}

int32_t CPDFStructTreeRoot::AddAnnotElem(DEDIRO::CBaseObject& object, CPDFPage& page) {
  auto& [key, entry] = parentTree.Add();
  // The element gets no page, as the object reference carries it. The entry holds the element
  // directly, without a list of children.
  entry.element = &addKid(kTypes[btAnnot], nullptr, CPDFStructOBJR{&object, &page});
  return key;
}

}  // namespace Vidudi
