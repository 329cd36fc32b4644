/*
 * Decides by trial whether rows deflate better as Paeth differences, and rewrites them so. The
 * trial compresses copies of sample rows in both forms and leaves the image alone; the rewriting
 * takes the data out of it. Both choose the filter by pixel size, which sets how far back the left
 * neighbour lies.
 */
#include "images/row_filters.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

#include "foundation/stream.h"
#include "public/constants.h"

namespace DEDIRO {
namespace {

constexpr uint8_t kPaeth = 4;
constexpr size_t kLeastSize = 1 << 16;  // below, there is little to gain
// A look at some groups of rows tells what becomes of all.
constexpr uint32_t kGroups = 12, kRowsOfGroup = 8;

// The neighbour that comes nearest to left + above - corner. Without branches, which noise would mislead.
uint8_t predicted(int left, int above, int corner) {
  // With p = left + above - corner, these are its distances to the three. For 10, 20 and 12, p is
  // 18 and the distances 8, 2 and 6, so above wins; ties prefer left, then above.
  const int toLeft = std::abs(above - corner), toAbove = std::abs(left - corner),
            toCorner = std::abs(left + above - 2 * corner);
  const int other = toAbove <= toCorner ? above : corner;
  return static_cast<uint8_t>(toLeft <= std::min(toAbove, toCorner) ? left : other);
}

template <size_t kPixel>
void filterRow(std::span<const uint8_t> row, const uint8_t* above, uint8_t* to) {
  *to++ = kPaeth;
  // The first pixel has no left neighbour: with zeros there, the prediction is just the byte
  // above.
  for (size_t i = 0; i < kPixel; ++i) to[i] = static_cast<uint8_t>(row[i] - above[i]);
  for (size_t i = kPixel; i < row.size(); ++i)
    to[i] = static_cast<uint8_t>(row[i] - predicted(row[i - kPixel], above[i], above[i - kPixel]));
}

auto filterFor(const TImageBuffer& image) {
  return image.bitsPerPixel == 8 ? filterRow<1> : image.bitsPerPixel == 24 ? filterRow<3> : filterRow<4>;
}

int64_t deflatedSize(Bytes data) {
  CStream stream(1);
  stream.AttachBuffer(std::move(data));
  return stream.Compress(Vidudi::clFastest, true);
}

}  // namespace

bool IsWorthFiltering(const TImageBuffer& image) {
  constexpr uint32_t kRows = kGroups * kRowsOfGroup;
  constexpr double kWorth = 0.95;
  const bool hasColors = image.paletteCount() == 0 && (image.bitsPerPixel == 8 || image.bitsPerPixel >= 24);
  if (!hasColors || image.height <= kRows || image.data().size() < kLeastSize) return false;
  const size_t size = image.row(0).size();
  Bytes plain(kRows * size), filtered(kRows * (size + 1));
  uint8_t *toPlain = plain.data(), *toFiltered = filtered.data();
  for (uint32_t i = 0; i < kRows; ++i, toPlain += size, toFiltered += size + 1) {
    const uint64_t groupStart =
        uint64_t{image.height - kRowsOfGroup - 1} * (i / kRowsOfGroup) / (kGroups - 1);
    // The 1 leaves a row above the first. At a height of 1000 the last group starts at 991 and
    // covers rows 992 to 999.
    const auto y = static_cast<uint32_t>(groupStart + i % kRowsOfGroup + 1);
    std::memcpy(toPlain, image.row(y).data(), size);
    filterFor(image)(image.row(y), image.row(y - 1).data(), toFiltered);
  }
  return static_cast<double>(deflatedSize(std::move(filtered))) <
         kWorth * static_cast<double>(deflatedSize(std::move(plain)));
}

// In place, from the last row up: each moves away from those above it, which it is compared with.
Bytes TakeFilteredRows(TImageBuffer& image) {
  const size_t size = rowBytes(image.width, image.bitsPerPixel);
  const auto filter = filterFor(image);
  Bytes rows = image.DetachData();
  rows.resize(rows.size() + image.height);
  std::vector<uint8_t> row(size);
  const std::vector<uint8_t> nothing(size);
  for (uint32_t y = image.height; y-- > 0;) {
    uint8_t* from = rows.data() + y * size;
    // Row y moves by y bytes and may overlap its old place, hence the copy; the row above ends at
    // `from` and is still unfiltered.
    std::copy_n(from, size, row.begin());
    filter(row, y > 0 ? from - size : nothing.data(), from + y);
  }
  return rows;
}

}  // namespace DEDIRO
