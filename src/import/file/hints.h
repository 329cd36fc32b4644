// The hint tables of a linearized file, which tell where its pages and its shared objects begin before the
// cross-reference data has arrived. The import has the whole file and does not depend on them.
#pragma once

#include <cstdint>
#include <map>
#include <span>

namespace Vidudi {

// From the linearization dictionary.
struct LinearizationParameters {
  uint32_t firstPageObject = 0;  // /O
  uint32_t pageCount = 0;        // /N
  uint64_t hintOffset = 0;       // /H
  uint64_t hintLength = 0;
};

// The position in the file of the first object of each page and of each group of shared objects, by object
// number. `hints` is the decoded hint stream, `sharedTable` its /S.
std::map<uint32_t, uint64_t> readPageOffsetHints(std::span<const uint8_t> hints, uint32_t sharedTable,
                                                 const LinearizationParameters& parameters);

}  // namespace Vidudi
