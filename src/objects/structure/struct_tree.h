// The logical structure of a tagged document: a tree of elements (paragraphs, figures, tables ...) whose
// leaves are marked pieces of content, annotations and fields.
//
//   CPDFStructTreeRoot tree;
//   tree.OpenContentTag(page, btP, {.language = TDualString("en")});  // draw, then end it with "EMC\n"
//   link.structParent = tree.AddAnnotElem(link, page);
//
// What is tagged here makes a flat tree: each element is a child of the root, and they are read in the order
// of their pages. Imported trees keep their shape. The document owns the tree and the tree its elements;
// pages and other objects are only referred to, and are numbered before the tree is written.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <variant>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/name_tree.h"
#include "objects/core/object.h"
#include "objects/core/pdf_name.h"
#include "objects/structure/struct_attributes.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFPage;
class CPDFStructElem;

// The kids of an element. One whose target is not in the file is left out.

// Marked content of the element's page.
struct CPDFStructMCID {
  int32_t mcid;
};
// Marked content of a page, or of a stream that is shown there.
struct CPDFStructMCR {
  int32_t mcid;
  CPDFPage* page = nullptr;                    // null: the element's page
  DEDIRO::CBaseObject* stream = nullptr;       // the template that has the content
  DEDIRO::CBaseObject* streamOwner = nullptr;  // for instance the annotation with that appearance
};
// An annotation, a field, an image or a template as one piece.
struct CPDFStructOBJR {
  DEDIRO::CBaseObject* object;
  CPDFPage* page = nullptr;
};
struct CPDFStructElemRef {
  CPDFStructElem* element;
};
using StructKid = std::variant<CPDFStructMCID, CPDFStructMCR, CPDFStructOBJR, CPDFStructElemRef>;

struct TStructClassName {
  TPDFName name;
  std::optional<int32_t> revision;
};

// What only some elements have.
struct StructDetails {
  DEDIRO::TDualString actualText;
  DEDIRO::TDualString alternate;  // describes what is no text
  DEDIRO::TDualString expansion;  // of an abbreviation
  DEDIRO::TDualString id;
  DEDIRO::TDualString language;
  DEDIRO::TDualString title;
  CPDFStructElemAttrs* attributes = nullptr;  // several elements may have them
  std::vector<TStructClassName> classes;
  std::optional<int32_t> revision;
};

class CPDFStructElem : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  StructDetails& AddDetails();  // or those that it has

  TPDFName type;
  DEDIRO::CBaseObject* parent = nullptr;  // the root or an element
  CPDFPage* page = nullptr;
  std::vector<StructKid> kids;
  std::unique_ptr<StructDetails> details;
};

// The elements of the marked content of one page or template, by MCID. Null where there is none.
class CPDFStructElemChildren : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;

  int32_t NextFree();  // a new place in the list

  std::vector<CPDFStructElem*> elements;
  std::vector<int32_t> foreign;  // ascending: MCIDs that the content brought along without their elements
};

// Leads from the "/StructParents" of a page or template, and from the "/StructParent" of an object, back to
// the elements.
class StructParentTree : public DEDIRO::CBaseObject {
 public:
  struct Entry {
    CPDFStructElem* element = nullptr;                 // of an object
    std::unique_ptr<CPDFStructElemChildren> children;  // or of marked content
  };

  int64_t GetNextKey() const { return entries.empty() ? 0 : entries.rbegin()->first + int64_t{1}; }
  // A new entry behind all others.
  std::pair<const int32_t, Entry>& Add();
  CPDFStructElemChildren* FindChildren(int32_t key) const;

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  std::map<int32_t, Entry> entries;

 private:
  std::vector<std::pair<int32_t, const DEDIRO::CBaseObject*>> written_;
  NameTree tree_;
};

// Leads from an ID to its element.
class StructIDTree : public DEDIRO::CBaseObject {
 public:
  void Collect(const std::deque<CPDFStructElem>& elements);
  bool empty() const { return sorted_.empty(); }

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;

 private:
  std::vector<const CPDFStructElem*> sorted_;
  NameTree tree_;
};

struct StructTexts {
  DEDIRO::TDualString language = {};
  DEDIRO::TDualString alternate = {};
  DEDIRO::TDualString expansion = {};
};

class CPDFStructTreeRoot : public DEDIRO::CBaseObject {
 public:
  // Opens marked content at the end of the page's or template's content, and makes its element. In patterns,
  // which are no part of the structure, the mark alone is written. 0 or a negative code. `told` gets the
  // element; when it comes with one, that goes on here.
  int32_t OpenContentTag(CPDFPage& content, int32_t tag, const StructTexts& texts = {},
                         CPDFStructElem** told = nullptr);
  // The tagged content of a template, and of those in it, is read on the page that shows it first. To be told
  // whenever a template is placed; false when its content has no tags, so that it may be tagged as one piece.
  bool PlaceTemplate(CPDFPage& form, CPDFPage& target);
  // The copy stands on this page in the place of the template: the elements that name the template there name
  // the copy. Both have the same keys in the parent tree.
  void ReplaceTemplate(const CPDFPage& form, CPDFPage& copy, CPDFPage& page);
  // The text of this marked content has become another: what its element, and those around it, say in its
  // place goes.
  void ForgetTexts(const CPDFPage& content, int32_t mcid);
  // Makes the element of an annotation or a form field. Returns the value of the object's "/StructParent".
  int32_t AddAnnotElem(DEDIRO::CBaseObject& object, CPDFPage& page);

  // Elements for an importer, who sets their parent and lists them as kids.
  CPDFStructElem& AddElement() { return elements_.emplace_back(); }
  // A tree without elements is not worth writing.
  bool empty() const { return elements_.empty(); }

  // "/MarkInfo" of the catalogue.
  void WriteMarkInfo(KeyWriter& catalogue) const;

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  bool marked = false;  // the document is a tagged PDF
  bool suspects = false;
  bool userProperties = false;
  std::vector<CPDFStructElem*> kids;  // of an imported tree; those that are made here follow them
  StructParentTree parentTree;
  CPDFStructClassMap classMap;
  CPDFStructRoleMap roleMap;

 private:
  CPDFStructElem& addKid(std::string_view type, CPDFPage* page, StructKid kid);
  CPDFPage* pageShowing(CPDFPage& content) const;
  void moveMarks(const CPDFPage& form, CPDFPage& page);

  std::deque<CPDFStructElem> elements_;
  std::vector<CPDFStructElem*> ownKids_;
  std::unordered_map<const CPDFPage*, CPDFPage*> shownOn_;  // the first page of each template that was placed
  StructIDTree idTree_;
};

}  // namespace Vidudi
