// Name and number trees: one scheme for attachments, destinations, scripts, page templates and the structure
// tree.
//
//   const Runs runs = sortByName(entries, [](auto& entry) -> auto& { return entry->name; });
//   next = tree.NumberNodes(runs, next);                // the numbering pass; then the entries themselves
//   catalog.Ref("/Dests", tree.GetRoot());
//   tree.WriteNames(writer, [&](size_t i) -> auto& { return entries[i]->name; },
//                           [&](size_t i) { return entries[i]->GetNumber(); });
//
// The tree holds no entries, only where its nodes stand among the object numbers. Up to 64 entries lie in the
// root; more of them in leaves of 64 entries, and from 4,096 entries on there is a level of nodes with 64
// leaves each between the root and the leaves. Each run has nodes of its own.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "foundation/errors.h"
#include "foundation/text/text.h"
#include "objects/core/object_writer.h"

namespace Vidudi {

// The lengths of the parts of a list that are in order for all readers. The whole list is in the order of its
// bytes, by which most readers search. Others compare letters: to them a name of 8 bits and one of UTF-16 may
// stand the other way round, and they stop at the first one in a node that comes behind the name they look
// for.
using Runs = std::vector<size_t>;

class NameTree {
 public:
  static constexpr size_t kLargest = 262'144;

  // Gives the nodes their object numbers, from `next` on, and returns the next free one. Throws
  // CDrvException(kNameTreeTooLarge).
  uint32_t NumberNodes(const Runs& runs, uint32_t next);
  uint32_t NumberNodes(size_t entries, uint32_t next) { return NumberNodes(Runs{entries}, next); }
  uint32_t GetRoot() const { return root_; }  // 0 until numbered

  // Write all nodes. The entries must be in ascending order; `value` gives the object number of an entry.
  // Return the error of the output.
  using NameOf = std::function<const DEDIRO::TDualString&(size_t)>;
  using NumberOf = std::function<int64_t(size_t)>;
  using ValueOf = std::function<uint32_t(size_t)>;
  int32_t WriteNames(ObjectWriter& writer, const NameOf& name, const ValueOf& value) const;
  int32_t WriteNumbers(ObjectWriter& writer, const NumberOf& number, const ValueOf& value) const;

 private:
  struct Keys;
  int32_t write(ObjectWriter& writer, const Keys& keys, const ValueOf& value) const;

  // What a node holds, up to the first one of the next node.
  struct Part {
    size_t begin, end;
  };
  static std::vector<Part> split(const std::vector<Part>& runs);

  size_t entries_ = 0;
  std::vector<Part> leaves_;  // by entries; none when all lie in the root
  std::vector<Part> inner_;   // by leaves
  uint32_t root_ = 0;         // followed by the nodes in between, then by the leaves
};

// For trees in which programs look for names by their letters, as they do for attachments: when one name has
// a letter beyond Latin-1, all become UTF-16, so that letters and bytes come in one order.
void useOneForm(std::span<DEDIRO::TDualString* const> names);

// How many names follow each other in the order of their letters, again and again.
Runs runsOf(std::span<const DEDIRO::TDualString* const> names);

// Sorts entries into the order of a name tree, which is that of the bytes in the file. A name has the same
// bytes whatever else is in the tree: other files may refer to it. `nameOf` gives a reference to the name of
// an entry.
template <class List, class NameOf>
Runs sortByName(List& entries, NameOf nameOf) {
  // Each name is converted once, not for each comparison. Equal ones keep their order.
  std::vector<std::pair<std::string, size_t>> order;
  order.reserve(entries.size());
  for (auto& entry : entries) order.emplace_back(nameOf(entry).toPDFText(), order.size());
  std::sort(order.begin(), order.end());
  List sorted;
  sorted.reserve(entries.size());
  for (const auto& [bytes, place] : order) sorted.push_back(std::move(entries[place]));
  entries = std::move(sorted);
  std::vector<const DEDIRO::TDualString*> names;
  names.reserve(entries.size());
  for (auto& entry : entries) names.push_back(&nameOf(entry));
  return runsOf(names);
}

}  // namespace Vidudi
