// How the tree grows. Its writing is in struct_write.cpp.
#include "objects/structure/struct_tree.h"

#include <iterator>
#include <limits>
#include <string>
#include <string_view>
#include <utility>

#include "objects/page/page.h"

namespace Vidudi {
namespace {

using DEDIRO::ResourceKind;

constexpr std::string_view kTypes[] = {
    "/Art",      "/Artifact", "/Annot", "/BibEntry", "/BlockQuote", "/Caption", "/Code", "/Div",
    "/Document", "/Figure",   "/Form",  "/Formula",  "/H",          "/H1",      "/H2",   "/H3",
    "/H4",       "/H5",       "/H6",    "/Index",    "/Link",       "/L",       "/LI",   "/LBody",
    "/Note",     "/P",        "/Part",  "/Quote",    "/Reference",  "/Sect",    "/Span", "/Table",
    "/TD",       "/TH",       "/TR",    "/TOC",      "/TOCI"};
static_assert(std::size(kTypes) == btTOCEntry + 1);

bool isInStructure(const CPDFPage& content) {
  const ResourceKind kind = content.GetResType();
  return kind == ResourceKind::Page || kind == ResourceKind::NamedTemplate || kind == ResourceKind::Template;
}

}  // namespace

StructDetails& CPDFStructElem::AddDetails() {
  if (!details) details = std::make_unique<StructDetails>();
  return *details;
}

std::pair<const int32_t, StructParentTree::Entry>& StructParentTree::Add() {
  const int64_t key = GetNextKey();
  if (key > std::numeric_limits<int32_t>::max()) throw DEDIRO::CDrvException(kNameTreeTooLarge);
  return *entries.emplace_hint(entries.end(), static_cast<int32_t>(key), Entry());
}

CPDFStructElemChildren* StructParentTree::FindChildren(int32_t key) const {
  const auto entry = entries.find(key);
  return entry == entries.end() ? nullptr : entry->second.children.get();
}

CPDFStructElem& CPDFStructTreeRoot::addKid(std::string_view type, CPDFPage* page, StructKid kid) {
  CPDFStructElem& element = AddElement();
  element.type.Assign(type);
  element.parent = this;
  element.page = page;
  element.kids = {kid};
  kids.push_back(&element);
  return element;
}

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
    content.structParents = key;
  }
  // The MCIDs of a template count for itself, not for the page.
  const auto mcid = static_cast<int32_t>(children->elements.size());
  const bool isTemplate = content.GetResType() == ResourceKind::Template;
  CPDFPage* page = !isTemplate ? &content : children->placedOn ? children->placedOn : content.GetPage();
  const CPDFStructMCR reference{mcid, page, isTemplate ? &content : nullptr};
  CPDFStructElem* element = told ? *told : nullptr;
  if (element) {
    element->kids.push_back(reference);
  } else {
    element = isTemplate ? &addKid(type, page, reference) : &addKid(type, page, CPDFStructMCID{mcid});
  }
  if (told) *told = element;
  children->elements.push_back(element);
  if (!texts.language.empty()) element->AddDetails().language = texts.language;
  if (!texts.alternate.empty()) element->AddDetails().alternate = texts.alternate;
  if (!texts.expansion.empty()) element->AddDetails().expansion = texts.expansion;
  out.Printf("%s<</MCID %d>>BDC\n", type.c_str(), mcid);
  return out.GetError();
}

bool CPDFStructTreeRoot::PlaceTemplate(const CPDFPage& form, CPDFPage& target) {
  CPDFStructElemChildren* children = parentTree.FindChildren(form.structParents);
  if (!children) return false;
  CPDFPage* page = target.GetPage();
  if (children->placedOn || !page) return true;
  children->placedOn = page;
  for (CPDFStructElem* element : children->elements) {
    if (!element) continue;
    for (StructKid& kid : element->kids) {
      auto* reference = std::get_if<CPDFStructMCR>(&kid);
      if (reference && reference->stream == &form) reference->page = element->page = page;
    }
  }
  return true;
}

int32_t CPDFStructTreeRoot::AddAnnotElem(DEDIRO::CBaseObject& object, CPDFPage& page) {
  auto& [key, entry] = parentTree.Add();
  entry.element = &addKid(kTypes[btAnnot], nullptr, CPDFStructOBJR{&object, &page});
  return key;
}

}  // namespace Vidudi
