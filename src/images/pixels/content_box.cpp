/*
 * Picks a test for white by depth and palette, then closes in from both ends of each row on the
 * outermost pixels that are not white and widens one box by them. Up to 8 bits the test is a table
 * of gray levels, built once through RowReader. Pixels of 24 and 32 bits are judged by their
 * bytes, and 16 bits are not searched: the whole image counts as content.
 */
#include "images/pixels/content_box.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "images/pixels/convert.h"

namespace DEDIRO {

namespace {

constexpr uint8_t kWhiteLevel = 253;
constexpr uint8_t kNoInk = 2;

// `isWhite` judges pixel x of a row. A run of `whiteByte` is always white and skipped fast; -1: there is
// none.
template <class IsWhite>
TContentBox scan(const TImageBuffer& image, int whiteByte, IsWhite isWhite) {
  const auto width = static_cast<int64_t>(image.width), bits = int64_t{image.bitsPerPixel};
  TContentBox box{static_cast<int32_t>(image.width), 0, 0, static_cast<int32_t>(image.height)};
  const auto isContent = [whiteByte](uint8_t byte) { return byte != whiteByte; };

  for (uint32_t y = 0; y < image.height; ++y) {
    const auto row = image.row(y);
    const auto leading = std::find_if(row.begin(), row.end(), isContent) - row.begin();
    // Rounds down to the pixel that owns the byte: 4 white bytes at 24 bits give pixel 1, which
    // has bytes 3 to 5.
    int64_t first = leading * 8 / bits;
    while (first < width && isWhite(row.data(), static_cast<size_t>(first))) ++first;
    if (first >= width) continue;

    const auto trailing = std::find_if(row.rbegin(), row.rend(), isContent) - row.rbegin();
    // This can be one pixel too far right; the loop then steps back over it. It needs no lower
    // bound, since pixel `first` is known not to be white and stops it.
    int64_t last = std::min(width - 1, (static_cast<int64_t>(row.size()) - trailing) * 8 / bits);
    while (isWhite(row.data(), static_cast<size_t>(last))) --last;

    box.minColumn = std::min(box.minColumn, static_cast<int32_t>(first));
    box.maxColumn = std::max(box.maxColumn, static_cast<int32_t>(last));
    box.minRow = std::min(box.minRow, static_cast<int32_t>(y));
    box.maxRow = static_cast<int32_t>(y);
  }
  return box;
}

TContentBox scanSamples(const TImageBuffer& image) {
  const RowReader gray(image, esDeviceGray);
  std::array<bool, 256> white{};
  for (uint32_t i = 0; i < 1u << image.bitsPerPixel; ++i) {
    white[i] = *gray.colorOf(static_cast<uint8_t>(i)) >= kWhiteLevel;
  }
  const uint32_t bits = image.bitsPerPixel, perByte = 8 / bits, mask = (1u << bits) - 1;
  // A byte of ones holds only samples equal to `mask`, a zero byte only samples of 0, so one look
  // at the table tells which byte can be skipped whole.
  const int whiteByte = white[mask] ? 0xFF : white[0] ? 0 : -1;
  return scan(image, whiteByte, [&](const uint8_t* row, size_t x) {
    return white[row[x / perByte] >> (8 - bits - x % perByte * bits) & mask];
  });
}

}  // namespace

std::optional<TContentBox> ProbeContentBox(const TImageBuffer& image, int32_t colorKind) {
  const bool indexed = image.paletteCount() > 0;
  switch (image.bitsPerPixel) {
    case 2:
    case 4:
      if (!indexed) return std::nullopt;
      [[fallthrough]];
    case 8:
      if (indexed && image.paletteKind() != colorKind) return std::nullopt;
      [[fallthrough]];
    case 1:
      return scanSamples(image);
    case 16:
      return TContentBox{0, static_cast<int32_t>(image.height) - 1, static_cast<int32_t>(image.width) - 1, 0};
    case 24:
      return scan(image, 0xFF, [](const uint8_t* row, size_t x) {
        return std::min({row[x * 3], row[x * 3 + 1], row[x * 3 + 2]}) >= kWhiteLevel;
      });
    case 32:
      if (image.cmyk) {
        return scan(image, 0, [](const uint8_t* row, size_t x) {
          return std::max({row[x * 4], row[x * 4 + 1], row[x * 4 + 2], row[x * 4 + 3]}) <= kNoInk;
        });
      }
      return scan(image, 0xFF, [](const uint8_t* row, size_t x) {
        return std::min({row[x * 4], row[x * 4 + 1], row[x * 4 + 2]}) >= kWhiteLevel;
      });
    default:
      return std::nullopt;
  }
}

}  // namespace DEDIRO
