/*
 * Numbers repeated names in two passes, one that collects them all and one that renames.
 */
#include "objects/core/unique_names.h"

#include <cstdint>
#include <string>
#include <unordered_map>

#include "foundation/text/encoding.h"

namespace Vidudi {

void numberRepeatedNames(std::span<DEDIRO::TDualString* const> names) {
  std::unordered_map<std::u16string, uint32_t> uses;
  // All names are entered before any is changed, so that a new one cannot match a later one: "a",
  // "a", "a (2)" become "a", "a (3)", "a (2)".
  for (const DEDIRO::TDualString* name : names) uses.try_emplace(name->toUnicode(), 0);
  for (DEDIRO::TDualString* name : names) {
    const std::u16string text = name->toUnicode();
    // The reference stays valid during the insertions below, since an unordered_map does not move
    // its elements.
    uint32_t& count = uses[text];
    if (++count == 1) continue;
    const auto numbered = [&] { return text + DEDIRO::AnsiToUnicode(" (" + std::to_string(count) + ")"); };
    while (!uses.try_emplace(numbered(), 1).second) ++count;
    name->AssignUnicode(numbered());
  }
}

}  // namespace Vidudi
