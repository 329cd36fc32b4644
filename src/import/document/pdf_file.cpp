/*
 * Opens an input and builds the tables that later lookups need: the pages in order with what they
 * inherit, the name trees, the older named destinations, the document info and the viewer
 * preferences. The constructor does all of this, so an input whose catalogue or page tree is
 * unusable throws there and no lookup meets half a table. The page tree is walked with a list of
 * open nodes instead of recursion, so a deep tree does not use up the call stack. Pages are then
 * found by object number and destinations by name.
 */
#include "import/document/pdf_file.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "foundation/errors.h"
#include "import/document/records.h"
#include "import/file/copy_limit.h"
#include "import/file/decryption.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// A box without width does not hide the one above it.
void inheritBox(const Value& value, std::optional<std::array<double, 4>>& box) {
  const auto own = value.OrderedRect();
  if (own && (*own)[2] > (*own)[0]) box = own;
}

// The attributes come by value: what a node sets reaches its own kids, but not its siblings.
InheritedAttributes readInheritedAttrs(const Dict& node, InheritedAttributes attributes) {
  if (const Value resources = node["/Resources"]; resources.IsDict()) attributes.resources = resources;
  inheritBox(node["/MediaBox"], attributes.mediaBox);
  inheritBox(node["/CropBox"], attributes.cropBox);
  node["/Rotate"].Get(attributes.rotate);
  return attributes;
}

// A node of the page tree whose kids are being visited.
struct OpenNode {
  Array kids;
  InheritedAttributes inherited;
  size_t next = 0;
};

OpenNode openNode(const Dict& node, const InheritedAttributes& above) {
  const Value kids = node["/Kids"];
  if (!kids.IsArray()) throw CDrvException(kBadPageTree);
  return {kids.AsArray(), readInheritedAttrs(node, above)};
}

}  // namespace

CPDFFile::CPDFFile(Bytes contents, const Password& password) : ObjectFile(std::move(contents)) {
  Parse(password);
  catalog_ = TrailerEntry("/Root").AsDict();
  const Value pages = catalog_["/Pages"];
  // A catalogue without /Pages ends here. A reference to a missing object passes and is left to
  // readPageTree.
  if (!pages && !pages.IsMissingObject()) throw CDrvException(kBadCatalog);
  readPageTree();
  CopyLimit limit(Contents().size());
  SetCopyLimit(&limit);
  readNames();
  docInfo_ = readDocInfo(TrailerEntry("/Info").AsDict());
  viewerPrefs_ = readViewerPrefs(catalog_["/ViewerPreferences"].AsDict());
  // The limit is a local of this constructor, so the file must let go of it before it returns.
  SetCopyLimit(nullptr);
}

uint32_t CPDFFile::GetEncryptionFlags() const {
  return GetDecryption() ? GetDecryption()->GetEncryptionFlags() : 0;
}

// A kid whose object is missing counts as a page, which fails when it is imported.
void CPDFFile::readPageTree() {
  const Dict root = catalog_["/Pages"].AsDict();
  const auto addPage = [&](const Value& page, const InheritedAttributes& inherited) {
    // A page that is listed twice, say as 0 and 3, stays known by its first index, while pages_
    // holds both.
    pageIndexes_.emplace(page.ObjectNumber(), static_cast<int32_t>(pages_.size()));
    pages_.push_back({page, inherited});
  };
  if (root.ObjectNumber() == 0) throw CDrvException(kBadPageTree);
  if (!root.Has("/Count") && root["/Type"].IsName("/Page")) return addPage(root.Self(), {});

  // /Count is only a claim, so the size of the input caps it. It bounds the leaves, which may
  // repeat: with /Count 2 a third leaf throws, but a single one is accepted.
  const size_t count = std::min<size_t>(root["/Count"].UInt().value_or(0), Contents().size());
  std::unordered_set<uint32_t> seen = {root.ObjectNumber()};
  std::vector<OpenNode> path = {openNode(root, {})};
  while (!path.empty()) {
    OpenNode& node = path.back();
    const Value kid = node.kids[node.next++];
    // Past the last kid the number is 0, which closes the node. So does a kid that is no
    // reference.
    if (kid.ObjectNumber() == 0) {
      path.pop_back();
    } else if (const Dict dict = kid.AsDict(); dict.Has("/Kids")) {
      const uint32_t kidsObject = dict["/Kids"].ObjectNumber();
      // Neither a node nor a /Kids array behind a reference may come twice. Otherwise a loop would
      // never end, and shared branches would multiply the walk.
      const bool isNew =
          seen.insert(kid.ObjectNumber()).second && (!kidsObject || seen.insert(kidsObject).second);
      if (!isNew) throw CDrvException(kBadPageTree);
      path.push_back(openNode(dict, node.inherited));
    } else if (pages_.size() < count) {
      addPage(kid, node.inherited);
    } else {
      throw CDrvException(kBadPageTree);
    }
  }
  if (pages_.empty()) throw CDrvException(kBadPageTree);
}

void CPDFFile::readNames() {
  const Dict names = catalog_["/Names"].AsDict();
  nameTrees_.dests = readNameTree(names["/Dests"]);
  nameTrees_.embeddedFiles = readNameTree(names["/EmbeddedFiles"]);
  nameTrees_.javaScript = readNameTree(names["/JavaScript"]);
  nameTrees_.templates = readNameTree(names["/Templates"]);
  for (const TNameTreeEntry& entry : nameTrees_.dests)
    destsByName_.emplace(entry.name.toUnicode(), entry.value);

  for (const auto& [key, value] : catalog_["/Dests"].AsDict()) {
    if (value.IsArray() || value["/D"].IsArray()) namedDests_.push_back({nameOfToken(key), value});
  }
  // FindNamedDest relies on this descending order. Equal names keep their order, so the first of
  // them is found.
  std::ranges::stable_sort(
      namedDests_, std::greater(), [](const TNamedDest& dest) -> auto& { return dest.name.text(); });
}

int32_t CPDFFile::FindPageIndex(const Value& page) const {
  // What is no reference has number 0, which readPageTree gives to no page, so the result is -1.
  const auto found = pageIndexes_.find(page.ObjectNumber());
  return found == pageIndexes_.end() ? -1 : found->second;
}

Value CPDFFile::FindNamedDest(const Value& name) const {
  if (name.IsString()) {
    const auto found = destsByName_.find(name.Text().toUnicode());
    return found == destsByName_.end() ? Value() : found->second;
  }
  const std::string text = name.Name().text();
  // With the names c, b, a, a search for b passes c and stops at b. A search for bb stops there
  // too, and the comparison below turns it down.
  const auto found = std::ranges::partition_point(
      namedDests_, [&](const TNamedDest& dest) { return dest.name.text() > text; });
  return found != namedDests_.end() && found->name.text() == text ? found->value : Value();
}

}  // namespace Vidudi
