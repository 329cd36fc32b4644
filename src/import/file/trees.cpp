#include "import/file/trees.h"

#include <string_view>
#include <unordered_set>

namespace Vidudi {
namespace {

using DEDIRO::TDualString;

// Shows each pair of the leaves, whose array has the key `pairsKey`.
template <class Visitor>
void walkTree(const Value& root, std::string_view pairsKey, Visitor visit) {
  std::unordered_set<uint32_t> seen;
  const auto isNew = [&](const Value& value) {
    return value.ObjectNumber() == 0 || seen.insert(value.ObjectNumber()).second;
  };
  const auto arrayIfNew = [&](const Value& value) { return isNew(value) ? value.AsArray() : Array(); };

  std::vector<Value> waiting = {root};
  while (!waiting.empty()) {
    const Dict node = isNew(waiting.back()) ? waiting.back().AsDict() : Dict();
    waiting.pop_back();
    const Array pairs = arrayIfNew(node[pairsKey]);
    for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
      if (const Value value = pairs[i + 1]) visit(pairs[i], value);
    }
    const Array kids = arrayIfNew(node["/Kids"]);
    for (size_t i = kids.size(); i-- > 0;) waiting.push_back(kids[i]);
    // Some writers put the whole tree one level down.
    if (const Value inner = node["/Dests"]) waiting.push_back(inner);
  }
}

// As callers read it, unless it would then be written in other bytes: other files may refer to it by these.
TDualString nameOfKey(const Value& key) {
  const TDualString name = key.Text();
  TDualString text = name;
  text.PDFDocToAnsi();
  return text.isUnicode() ? name : text;
}

}  // namespace

std::vector<TNameTreeEntry> readNameTree(const Value& root) {
  std::vector<TNameTreeEntry> entries;
  walkTree(root, "/Names", [&](const Value& key, const Value& value) {
    if (key.IsString()) entries.push_back({nameOfKey(key), value});
  });
  return entries;
}

std::vector<TNumberTreeEntry> readNumberTree(const Value& root) {
  std::vector<TNumberTreeEntry> entries;
  walkTree(root, "/Nums", [&](const Value& key, const Value& value) {
    if (const std::optional<int32_t> number = key.Int()) entries.push_back({*number, value});
  });
  return entries;
}

}  // namespace Vidudi
