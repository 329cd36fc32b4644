// ResourceList: the entries of one kind in a resource dictionary, such as its /Font. It points into the
// input, like a Value.
#pragma once

#include <cstddef>
#include <string>
#include <unordered_map>
#include <vector>

#include "import/file/value.h"

namespace Vidudi {

class ResourceList {
 public:
  explicit ResourceList(const Value& entries);

  size_t size() const { return entries_.size(); }
  // In the order of the file. Of a name that occurs twice the last one counts.
  std::vector<Dict::Entry> All() const;
  // Those that a content stream, or an array of them, may need. All of them if it cannot be read.
  std::vector<Dict::Entry> NeededBy(const Value& contents) const;

 private:
  std::vector<Dict::Entry> entriesAt(std::vector<size_t> places) const;

  Dict entries_;
  std::unordered_map<std::string, size_t> places_;  // by name, with the escapes undone
};

// Whether a content stream, or an array of them, may name a resource.
bool hasNames(const Value& contents);

}  // namespace Vidudi
