#include "import/file/hints.h"

#include <algorithm>
#include <vector>

#include "foundation/errors.h"
#include "foundation/filters/filters.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Positions = std::map<uint32_t, uint64_t>;

// Entries of no bits take no room, so the size of a table does not bound their number.
constexpr uint32_t kMaxEntries = 1 << 20;

// One item for all entries of a table. The next one begins with a new byte.
std::vector<uint32_t> readColumn(TBitReader& reader, uint32_t count, uint32_t bits) {
  if (count > kMaxEntries || bits > 32) throw CDrvException(kInvalidStreamValues);
  std::vector<uint32_t> column(count);
  for (uint32_t& item : column) item = ReadBits(reader, bits);
  ReadBits(reader, (8 - reader.bitsUsed) % 8);
  return column;
}

void skipWords(TBitReader& reader, size_t count) {
  for (; count > 0; --count) ReadBits(reader, 16);
}

// The tables count as if the hint stream were not in the file.
uint64_t positionOf(uint64_t offset, const LinearizationParameters& parameters) {
  return offset >= parameters.hintOffset ? offset + parameters.hintLength : offset;
}

// The groups of the first page come first; the others stand in a section of their own.
void readSharedObjectHints(TBitReader reader, const LinearizationParameters& parameters,
                           uint64_t firstPageOffset, Positions& positions) {
  constexpr size_t kWordsOfDigest = 8;
  const uint32_t sectionObject = ReadBits(reader, 32);
  const uint32_t sectionOffset = ReadBits(reader, 32);
  const uint32_t ofFirstPage = ReadBits(reader, 32);
  const uint32_t count = ReadBits(reader, 32);
  const uint32_t objectBits = ReadBits(reader, 16);
  const uint64_t leastLength = ReadBits(reader, 32);
  const uint32_t lengthBits = ReadBits(reader, 16);
  const std::vector<uint32_t> lengths = readColumn(reader, count, lengthBits);
  const std::vector<uint32_t> hasDigest = readColumn(reader, count, 1);
  skipWords(reader, kWordsOfDigest * static_cast<size_t>(std::ranges::count(hasDigest, 1u)));
  const std::vector<uint32_t> moreObjects = readColumn(reader, count, objectBits);

  uint32_t object = parameters.firstPageObject;
  uint64_t offset = firstPageOffset;
  for (uint32_t i = 0; i < count; ++i) {
    if (i == ofFirstPage) {
      object = sectionObject;
      offset = sectionOffset;
    }
    positions[object] = positionOf(offset, parameters);
    object += moreObjects[i] + 1;
    offset += leastLength + lengths[i];
  }
}

}  // namespace

Positions readPageOffsetHints(std::span<const uint8_t> hints, uint32_t sharedTable,
                              const LinearizationParameters& parameters) {
  constexpr size_t kWordsOnContents = 10;  // the rest of the header
  TBitReader reader(hints);
  const uint32_t leastObjects = ReadBits(reader, 32);
  const uint64_t firstPageOffset = ReadBits(reader, 32);
  const uint32_t objectBits = ReadBits(reader, 16);
  const uint64_t leastLength = ReadBits(reader, 32);
  const uint32_t lengthBits = ReadBits(reader, 16);
  skipWords(reader, kWordsOnContents);
  const std::vector<uint32_t> objects = readColumn(reader, parameters.pageCount, objectBits);
  const std::vector<uint32_t> lengths = readColumn(reader, parameters.pageCount, lengthBits);

  Positions positions;
  uint32_t object = parameters.firstPageObject;
  uint64_t offset = firstPageOffset;
  for (uint32_t page = 0; page < parameters.pageCount; ++page) {
    positions[object] = positionOf(offset, parameters);
    object = page == 0 ? 1 : object + leastObjects + objects[page];
    offset += leastLength + lengths[page];
  }
  if (sharedTable < hints.size()) {
    readSharedObjectHints(TBitReader(hints.subspan(sharedTable)), parameters, firstPageOffset, positions);
  }
  return positions;
}

}  // namespace Vidudi
