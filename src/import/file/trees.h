// Name trees and number trees of an input, as flat lists in the order of their leaves.
//
// A node that was seen before is skipped, and so is a pair whose key is of the wrong kind or whose value is
// null. No tree is too deep.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/text.h"
#include "import/file/value.h"

namespace Vidudi {

struct TNameTreeEntry {
  DEDIRO::TDualString name;  // as Value::Text gives it
  Value value;
};

struct TNumberTreeEntry {
  int32_t number;
  Value value;
};

std::vector<TNameTreeEntry> readNameTree(const Value& root);
std::vector<TNumberTreeEntry> readNumberTree(const Value& root);

}  // namespace Vidudi
