#include "images/pixels/resample.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "images/pixels/convert.h"

namespace DEDIRO {

namespace {

struct Tap {
  uint32_t weight;
  uint32_t index;  // of the source pixel
};

// The source pixels that make up one pixel of the result.
struct TapList {
  size_t first;
  size_t count;
  uint32_t sum;         // of the weights
  uint64_t reciprocal;  // 2^32 / sum, for the sums where the product is exact; else 0

  // `total` is at most 255 * sum.
  uint8_t average(uint32_t total) const {
    return static_cast<uint8_t>(reciprocal ? total * reciprocal >> 32 : total / sum);
  }
};

// The taps of all result pixels along one axis.
class Axis {
 public:
  Axis(uint32_t sourceSize, uint32_t newSize) : source_(sourceSize), scale_(double(newSize) / sourceSize) {
    lists_.reserve(newSize);
    for (uint32_t i = 0; i < newSize; ++i) {
      const size_t first = taps_.size();
      addTaps(i / scale_, 256);
      // A pixel that sums up more than 511 others: each weight rounds to nothing.
      if (taps_.size() == first) addTaps(i / scale_, 1 << 20);
      if (taps_.size() == first) addTap(1, static_cast<int64_t>(i / scale_));
      uint32_t sum = 0;
      for (size_t t = first; t < taps_.size(); ++t) sum += taps_[t].weight;
      lists_.push_back({first, taps_.size() - first, sum, sum <= 4096 ? (uint64_t{1} << 32) / sum + 1 : 0});
    }
  }

  const std::vector<TapList>& lists() const { return lists_; }
  const Tap* taps(const TapList& list) const { return &taps_[list.first]; }

 private:
  // Result pixel 0 lies on source pixel 0; there is no offset of half a pixel.
  void addTaps(double center, int unit) {
    const bool shrinks = scale_ < 1;
    const double reach = shrinks ? 1 / scale_ : 1;
    const auto end = static_cast<int64_t>(std::ceil(center + reach));
    for (auto j = static_cast<int64_t>(std::floor(center - reach)); j <= end; ++j) {
      const double distance = std::abs(center - static_cast<double>(j)) * (shrinks ? scale_ : 1);
      if (distance >= 1) continue;
      const double weight = shrinks ? (1 - distance) * scale_ * unit + 0.5 : (1 - distance) * unit;
      if (weight >= 1) addTap(static_cast<uint32_t>(weight), j);
    }
  }
  // Positions outside are mirrored: at the left about pixel 0, at the right about the border.
  void addTap(uint32_t weight, int64_t j) {
    const int64_t size = source_;
    const int64_t folded = j < 0 ? -j : j >= size ? 2 * size - 1 - j : j;
    taps_.push_back({weight, static_cast<uint32_t>(std::clamp<int64_t>(folded, 0, size - 1))});
  }

  uint32_t source_;
  double scale_;
  std::vector<Tap> taps_;
  std::vector<TapList> lists_;
};

template <size_t channels>
void resampleRow(const uint8_t* from, const Axis& axis, uint8_t* to) {
  for (const TapList& list : axis.lists()) {
    const Tap* taps = axis.taps(list);
    uint32_t totals[channels] = {};
    for (size_t t = 0; t < list.count; ++t) {
      const uint8_t* pixel = from + taps[t].index * channels;
      for (size_t c = 0; c < channels; ++c) totals[c] += taps[t].weight * pixel[c];
    }
    for (size_t c = 0; c < channels; ++c) *to++ = list.average(totals[c]);
  }
}

void addRow(const uint8_t* from, uint32_t weight, std::vector<uint32_t>& totals) {
  const size_t size = totals.size();
  uint32_t* to = totals.data();
  for (size_t i = 0; i < size; ++i) to[i] += weight * from[i];
}

// All rows in their new width, packed.
Bytes resampleRows(const TImageBuffer& image, const RowReader& reader, uint32_t newWidth) {
  const size_t channels = reader.bytesPerPixel();
  Bytes result(pixelBytes(newWidth, image.height, static_cast<uint32_t>(channels * 8)));
  const Axis axis(image.width, newWidth);
  std::vector<uint8_t> row(reader.size());
  const auto pass = channels == 1 ? resampleRow<1> : channels == 3 ? resampleRow<3> : resampleRow<4>;
  for (uint32_t y = 0; y < image.height; ++y) {
    reader.read(y, row.data());
    pass(row.data(), axis, result.data() + y * newWidth * channels);
  }
  return result;
}

bool isBlackAndWhite(const TImageBuffer& image) {
  if (image.bitsPerPixel != 8 || image.paletteCount() != 2 || image.paletteEntrySize != 3) return false;
  const auto isWhite = [&](size_t entry) {
    return std::all_of(&image.palette[entry * 3], &image.palette[entry * 3] + 3,
                       [](uint8_t v) { return v >= 250; });
  };
  return (image.PaletteColor(0) == 0 && isWhite(1)) || (image.PaletteColor(1) == 0 && isWhite(0));
}

}  // namespace

void Resample(TImageBuffer& image, uint32_t newWidth, uint32_t newHeight, int32_t colorKind,
              uint32_t alignBits) {
  const uint32_t bits = image.bitsPerPixel;
  if (bits != 4 && bits != 8 && bits != 16 && bits != 24 && bits != 32)
    throw CDrvException(kInvalidColorSpace);
  if (colorKind < esDeviceRGB || colorKind > esDeviceGray) throw CDrvException(kInvalidColorSpace);

  // Indexes cannot be averaged, colours can. Inks are averaged as inks.
  int32_t sourceKind = bits == 32 && image.cmyk ? esDeviceCMYK : esDeviceRGB;
  if (image.isGray() || isBlackAndWhite(image)) sourceKind = colorKind = esDeviceGray;
  const RowReader reader(image, sourceKind);

  // First all rows to the new width, then the columns, whole rows at a time.
  Bytes narrow = resampleRows(image, reader, newWidth);
  const size_t narrowRow = size_t{newWidth} * reader.bytesPerPixel();
  // Inks are rounded towards more ink in the second pass: it works on their complements.
  if (sourceKind == esDeviceCMYK) complement({narrow.data(), narrow.size()});

  TImageBuffer result;
  const uint16_t newBits = colorKind == esDeviceRGB ? 24 : colorKind == esDeviceCMYK ? 32 : 8;
  result.Allocate(newWidth, newHeight, newBits, alignBits);
  const Axis axis(image.height, newHeight);
  std::vector<uint32_t> totals(narrowRow);
  std::vector<uint8_t> row(narrowRow);
  for (uint32_t y = 0; y < newHeight; ++y) {
    const TapList& list = axis.lists()[y];
    std::fill(totals.begin(), totals.end(), 0);
    for (size_t t = 0; t < list.count; ++t) {
      addRow(narrow.data() + axis.taps(list)[t].index * narrowRow, axis.taps(list)[t].weight, totals);
    }
    for (size_t i = 0; i < narrowRow; ++i) row[i] = list.average(totals[i]);
    uint8_t* to = result.writableRow(y).data();
    if (sourceKind == esDeviceGray) {
      std::memcpy(to, row.data(), narrowRow);
      continue;
    }
    if (sourceKind == esDeviceCMYK) complement(row);
    const auto layout = sourceKind == esDeviceCMYK ? PixelLayout::CMYK : PixelLayout::RGB;
    convertPixels(row.data(), layout, newWidth, colorKind, to);
  }

  image.Assign(result.DetachData(), newWidth, newHeight, result.stride, newBits);
  image.palette.clear();
  image.paletteEntrySize = 3;
  image.bgr = false;
  image.cmyk = colorKind == esDeviceCMYK;
}

}  // namespace DEDIRO
