#include "import/structure/structure_tree.h"

#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>

#include "document/context.h"
#include "document/state/structure.h"
#include "import/document/page_copies.h"
#include "import/file/keys.h"
#include "import/file/trees.h"
#include "import/resources/required.h"
#include "import/resources/xobjects.h"
#include "import/structure/attributes.h"
#include "objects/form/field.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseObject;

constexpr int32_t kDamaged = kObjectNumberTooLarge;

template <auto member>
constexpr auto detailInto =
    [](const Value& value, CPDFStructElem& element) { value.Get(element.AddDetails().*member); };

constexpr KeyRow<CPDFStructElem> kElementKeys[] = {
    {"/ActualText", detailInto<&StructDetails::actualText>},
    {"/Alt", detailInto<&StructDetails::alternate>},
    {"/E", detailInto<&StructDetails::expansion>},
    {"/ID", detailInto<&StructDetails::id>},
    {"/Lang", detailInto<&StructDetails::language>},
    {"/R", detailInto<&StructDetails::revision>},
    {"/S", into<&CPDFStructElem::type>},
    {"/T", detailInto<&StructDetails::title>},
};

class TreeReader {
 public:
  TreeReader(Import& importer, const Dict& root, CPDFStructTreeRoot& tree)
      : import_(importer), root_(root), tree_(tree) {}

  void Read() {
    forEachItem(root_["/K"], [&](const Value& kid) { tree_.kids.push_back(&readElement(kid, tree_)); });
    for (const auto& [key, value] : readNumberTree(root_["/ParentTree"])) {
      if (key >= 0 && !tree_.parentTree.entries.contains(key))
        tree_.parentTree.entries[key] = readParentEntry(value);
    }
    readClassMap(root_["/ClassMap"].AsDict(), tree_.classMap);
    for (const auto& [role, type] : root_["/RoleMap"].AsDict()) {
      if (type.IsName()) tree_.roleMap.mappings.push_back({nameOfToken(role), type.Name()});
    }
  }

 private:
  struct Known {
    CPDFStructElem* element = nullptr;
    bool isOpen = false;  // its kids are being read
  };

  CPDFPage* pageOf(const Value& page) const {
    if (!page && !page.IsMissingObject()) return nullptr;
    CPDFPage* copy = copyOfPage(import_, import_.file.FindPageIndex(page));
    require(copy, kDamaged);
    return copy;
  }

  CBaseObject* objectOf(const Value& value) const {
    ObjectMaps& map = import_.map;
    if (auto* annotation = map.Find<CPDFBaseAnnot>(value)) return annotation;
    if (auto* field = map.Find<CPDFField>(value)) return field;
    if (auto* form = map.Find<CPDFPage, FormRole>(value)) return form;
    return map.Find<CPDFImage>(value);
  }

  static int32_t identifierOf(const Value& value) { return readCount(value, kDamaged); }

  CPDFStructMCR readMCR(const Dict& dict) const {
    const CPDFStructMCR content{identifierOf(dict["/MCID"]), pageOf(dict["/Pg"]), objectOf(dict["/Stm"]),
                                objectOf(dict["/StmOwn"])};
    require(content.stream || !dict.Has("/Stm"), kDamaged);
    return content;
  }

  CPDFStructOBJR readOBJR(const Dict& dict) const {
    const CPDFStructOBJR reference{objectOf(dict["/Obj"]), pageOf(dict["/Pg"])};
    require(reference.object, kDamaged);
    return reference;
  }

  StructKid readKid(const Value& value, CPDFStructElem& parent) {
    if (!value.IsDict()) return CPDFStructMCID{identifierOf(value)};
    const Dict dict = value.AsDict();
    const Value type = dict["/Type"];
    if (type.IsName("/MCR") || (!type && dict.Has("/MCID"))) return readMCR(dict);
    if (type.IsName("/OBJR")) return readOBJR(dict);
    require(!type || type.IsName("/StructElem"), kDamaged);
    return CPDFStructElemRef{&readElement(dict, parent)};
  }

  CPDFStructElem& readElement(const Value& value, CBaseObject& parent) {
    return readElement(requireDict(value, kDamaged), parent);
  }

  // Its parent is the first that lists it. No element may stand below itself.
  CPDFStructElem& readElement(const Dict& dict, CBaseObject& parent) {
    Known direct;
    Known& known = dict.ObjectNumber() == 0 ? direct : known_[dict.ObjectNumber()];
    require(!known.isOpen && (dict.ObjectNumber() == 0 || dict.ObjectNumber() != root_.ObjectNumber()),
            kDamaged);
    if (known.element) return *known.element;
    const Nesting nesting(import_, kDamaged);
    CPDFPage* page = pageOf(dict["/Pg"]);

    CPDFStructElem& element = tree_.AddElement();
    element.parent = &parent;
    element.page = page;
    readKeys(dict, element, kElementKeys);
    if (dict.Has("/A")) element.AddDetails().attributes = readStructAttrs(import_, dict["/A"]);
    if (dict.Has("/C")) element.AddDetails().classes = readStructClassNames(dict["/C"]);
    known = {&element, true};
    readKids(dict["/K"], element);
    known.isOpen = false;
    return element;
  }

  void readKids(const Value& kids, CPDFStructElem& element) {
    // Direct elements could come again and again through a list that is shared.
    if (kids.IsArray() && kids.ObjectNumber() != 0 && std::exchange(known_[kids.ObjectNumber()].isOpen, true))
      return;
    forEachItem(kids,
                [&](const Value& kid) { attempt([&] { element.kids.push_back(readKid(kid, element)); }); });
  }

  CPDFStructElem* find(const Value& value) const {
    const auto known = known_.find(value.ObjectNumber());
    return known == known_.end() ? nullptr : known->second.element;
  }

  // The parent tree may know elements that no other one lists.
  CPDFStructElem* findOrRead(const Value& value) {
    CPDFStructElem* element = find(value);
    if (element || !value.IsDict() || value.ObjectNumber() == 0) return element;
    CBaseObject* parent = find(value["/P"]);
    attempt([&] { element = &readElement(value, parent ? *parent : tree_); });
    return element;
  }

  StructParentTree::Entry readParentEntry(const Value& value) {
    if (!value.IsArray()) return {findOrRead(value), nullptr};
    auto children = std::make_unique<CPDFStructElemChildren>();
    for (const Value& item : value.AsArray()) children->elements.push_back(findOrRead(item));
    return {nullptr, std::move(children)};
  }

  Import& import_;
  const Dict& root_;
  CPDFStructTreeRoot& tree_;
  std::unordered_map<uint32_t, Known> known_;  // by object number
};

}  // namespace

void importStructTreeRoot(Import& importer) {
  StructureState& structure = *importer.context.doc.structure;
  const Dict root = importer.file.Catalog()["/StructTreeRoot"].AsDict();
  if (!hasPageCopies(importer)) return;  // tags describe the pages of their own file
  if (!root || !importer.Wants(ifStructureTree) || structure.locked || structure.tree) return;
  auto tree = std::make_unique<CPDFStructTreeRoot>();
  if (attempt([&] { TreeReader(importer, root, *tree).Read(); }) < 0) return;
  const Dict marks = importer.file.Catalog()["/MarkInfo"].AsDict();
  tree->marked = marks["/Marked"].IsTrue();
  tree->suspects = marks["/Suspects"].IsTrue();
  tree->userProperties = marks["/UserProperties"].IsTrue();
  structure.tree = std::move(tree);
}

}  // namespace Vidudi
