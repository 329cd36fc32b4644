/*
 * Brings pixels of the known depths and byte orders to rows of RGB, CMYK or gray, and also
 * converts palettes, realigns, dithers, crops and inverts. RowReader turns samples of up to 8 bits
 * into colours by a table made once, and hands deeper pixels to convertPixels. Where the layout
 * changes, the rows go to a second buffer, which replacePixels puts in place only after the last
 * one, so an exception on the way leaves the old pixels. Palette, bgr, cmyk and inverted must be
 * kept in step with the pixels each time.
 */
#include "images/pixels/convert.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace DEDIRO {

namespace {

struct Rgb {
  uint8_t r, g, b;
};

struct Cmyk {
  uint8_t c, m, y, k;
  Rgb rgb() const { return {mix(c), mix(m), mix(y)}; }

 private:
  // Black and ink cover each other in part: ink 128 under black 128 gives 128 + 128 - 64 = 192, so
  // 63 is left. The sum never passes 255, so nothing wraps.
  uint8_t mix(uint32_t ink) const { return static_cast<uint8_t>(255 - (k + ink - ink * k / 255)); }
};

void store(Rgb color, uint8_t* to) {
  to[0] = color.r;
  to[1] = color.g;
  to[2] = color.b;
}
void store(Cmyk color, uint8_t* to) {
  to[0] = color.c;
  to[1] = color.m;
  to[2] = color.y;
  to[3] = color.k;
}

// All black that the three inks share is printed with black alone.
Cmyk toCmyk(Rgb color) {
  // RGB 200, 100, 50 has the inks 55, 155, 205; the shared 55 becomes black and 0, 100, 150
  // remain.
  const int c = 255 - color.r, m = 255 - color.g, y = 255 - color.b;
  const int k = std::min({c, m, y});
  return {static_cast<uint8_t>(c - k), static_cast<uint8_t>(m - k), static_cast<uint8_t>(y - k),
          static_cast<uint8_t>(k)};
}

// `step` is the size of a source pixel in bytes, and `load` knows their order. Each kind has its
// own loop, so that it is not asked for at each pixel.
template <size_t step, class Load>
void fromRgb(const uint8_t* from, size_t count, int32_t colorKind, uint8_t* to, Load load) {
  switch (colorKind) {
    case esDeviceRGB:
      for (size_t i = 0; i < count; ++i) store(load(from + i * step), to + i * 3);
      return;
    case esDeviceCMYK:
      for (size_t i = 0; i < count; ++i) store(toCmyk(load(from + i * step)), to + i * 4);
      return;
    default:
      for (size_t i = 0; i < count; ++i) {
        const Rgb color = load(from + i * step);
        to[i] = GrayOfRGB(color.r, color.g, color.b);
      }
  }
}

template <class Load>
void fromCmyk(const uint8_t* from, size_t count, int32_t colorKind, uint8_t* to, Load load) {
  if (colorKind == esDeviceCMYK) {
    // CMYK stays CMYK without a detour through RGB, which would lose how the black was divided
    // between K and the inks.
    for (size_t i = 0; i < count; ++i) store(load(from + i * 4), to + i * 4);
  } else {
    fromRgb<4>(from, count, colorKind, to, [load](const uint8_t* p) { return load(p).rgb(); });
  }
}

// White is not quite reached by shifting alone: the high bits fill the low ones.
Rgb rgb555(const uint8_t* from) {
  uint16_t word;
  std::memcpy(&word, from, sizeof word);
  // 31 becomes 248 | 7 = 255 and 16 becomes 128 | 4 = 132; the top bit of the word is ignored.
  const auto widen = [](uint32_t v) { return static_cast<uint8_t>(v << 3 | v >> 2); };
  return {widen(word >> 10 & 31), widen(word >> 5 & 31), widen(word & 31)};
}

// Also the check of the colour kind: RowReader calls it first, so an unknown kind throws before
// anything is converted.
uint32_t bytesOfKind(int32_t colorKind) {
  if (colorKind == esDeviceRGB) return 3;
  if (colorKind == esDeviceCMYK) return 4;
  if (colorKind == esDeviceGray) return 1;
  throw CDrvException(kInvalidColorSpace);
}

// Packed colours differ by kind: CMYK has C in the highest byte and K in the lowest, RGB has red
// in the lowest, gray uses the lowest alone. So 0xFF is black in CMYK, red in RGB and white in
// gray.
void unpackColor(uint32_t color, int32_t colorKind, uint8_t* to) {
  const auto byte = [color](int n) { return static_cast<uint8_t>(color >> 8 * n); };
  if (colorKind == esDeviceCMYK) {
    store(Cmyk{byte(3), byte(2), byte(1), byte(0)}, to);
  } else if (colorKind == esDeviceRGB) {
    store(Rgb{byte(0), byte(1), byte(2)}, to);
  } else {
    to[0] = byte(0);
  }
}

// A colour from a palette. Inks are mixed as those of pixels are.
void convertPacked(uint32_t color, int32_t from, int32_t to, uint8_t* out) {
  uint8_t components[4] = {};
  unpackColor(color, from, components);
  if (from == esDeviceCMYK) return convertPixels(components, PixelLayout::CMYK, 1, to, out);
  // Gray goes on as RGB with three equal parts; in CMYK that comes out as black ink alone.
  if (from == esDeviceGray) components[1] = components[2] = components[0];
  convertPixels(components, PixelLayout::RGB, 1, to, out);
}

// 0xFFFFFF serves gray too, since only its low byte is read there.
uint32_t white(int32_t colorKind) { return colorKind == esDeviceCMYK ? 0 : 0xFFFFFF; }
uint32_t black(int32_t colorKind) { return colorKind == esDeviceCMYK ? 0xFF : 0; }

bool isKnownDepth(uint32_t bits) {
  return bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
}

void checkAlignment(uint32_t alignBits) {
  if (alignBits == 0 || alignBits > 32 || alignBits % 8 != 0) throw CDrvException(kInvalidValue);
}

// For more than 8 bits only; below that, bgr speaks of the palette and not of the pixels.
PixelLayout layoutOf(const TImageBuffer& image) {
  if (image.bitsPerPixel == 16) return PixelLayout::RGB555;
  if (image.bitsPerPixel == 24) return image.bgr ? PixelLayout::BGR : PixelLayout::RGB;
  if (image.cmyk) return image.bgr ? PixelLayout::KYMC : PixelLayout::CMYK;
  return image.bgr ? PixelLayout::BGRX : PixelLayout::RGBX;
}

// Puts new top-down pixels in the place of the old ones.
void replacePixels(TImageBuffer& image, TImageBuffer& result) {
  // The palette and the colour flags are not handed over here: a caller that changes what the
  // samples mean has to set them itself.
  image.Assign(result.DetachData(), result.width, result.height, result.stride, result.bitsPerPixel);
}

void convertTo(TImageBuffer& image, int32_t colorKind, uint32_t one, uint32_t zero, uint32_t alignBits) {
  checkAlignment(alignBits);
  if (!isKnownDepth(image.bitsPerPixel)) throw CDrvException(kWrongColorCount);
  // Such an image is left alone whatever kind is asked for, and its rows are not realigned either.
  // Callers must look at the depth afterwards instead of assuming that of `colorKind`.
  if (image.isGray()) return;
  // NormalizeRows comes back here only for 16 and 32 bits, so the two do not call each other
  // endlessly.
  if (image.bitsPerPixel == 24 && colorKind == esDeviceRGB) return NormalizeRows(image, alignBits);

  const RowReader reader(image, colorKind, one, zero);
  TImageBuffer result;
  result.Allocate(image.width, image.height, static_cast<uint16_t>(reader.bytesPerPixel() * 8), alignBits);
  for (uint32_t y = 0; y < image.height; ++y) reader.read(y, result.writableRow(y).data());

  // Has to come before replacePixels, which changes the depth that is asked for here. Without a
  // palette the reader has already exchanged the two colours, and a flag left set would invert
  // them again.
  if (image.bitsPerPixel == 1) image.inverted = false;
  replacePixels(image, result);
  image.palette.clear();
  image.paletteEntrySize = 3;
  image.bgr = false;
  image.cmyk = colorKind == esDeviceCMYK;
}

}  // namespace

void convertPixels(const uint8_t* from, PixelLayout layout, size_t count, int32_t colorKind, uint8_t* to) {
  const auto rgb = [](const uint8_t* p) { return Rgb{p[0], p[1], p[2]}; };
  const auto bgr = [](const uint8_t* p) { return Rgb{p[2], p[1], p[0]}; };
  switch (layout) {
    case PixelLayout::RGB:
      if (colorKind == esDeviceRGB) {
        std::memcpy(to, from, count * 3);
        return;
      }
      return fromRgb<3>(from, count, colorKind, to, rgb);
    case PixelLayout::BGR:
      return fromRgb<3>(from, count, colorKind, to, bgr);
    case PixelLayout::RGBX:
      return fromRgb<4>(from, count, colorKind, to, rgb);
    case PixelLayout::BGRX:
      return fromRgb<4>(from, count, colorKind, to, bgr);
    case PixelLayout::CMYK:
      return fromCmyk(from, count, colorKind, to, [](const uint8_t* p) {
        return Cmyk{p[0], p[1], p[2], p[3]};
      });
    case PixelLayout::KYMC:
      return fromCmyk(from, count, colorKind, to, [](const uint8_t* p) {
        return Cmyk{p[3], p[2], p[1], p[0]};
      });
    case PixelLayout::RGB555:
      return fromRgb<2>(from, count, colorKind, to, rgb555);
  }
}

RowReader::RowReader(const TImageBuffer& image, int32_t colorKind)
    : RowReader(image, colorKind, white(colorKind), black(colorKind)) {}

RowReader::RowReader(const TImageBuffer& image, int32_t colorKind, uint32_t colorOne, uint32_t colorZero)
    : image_(image), colorKind_(colorKind), bytesPerPixel_(bytesOfKind(colorKind)) {
  const uint32_t bits = image.bitsPerPixel;
  if (!isKnownDepth(bits)) throw CDrvException(kWrongColorCount);
  // Deeper pixels need no table, so the entries of `colors_` mean something only up to 8 bits.
  if (bits > 8) return;

  const uint32_t entries = image.paletteCount();
  if (bits == 1 && entries == 0) {
    // Both colours are given in the target kind already and are only unpacked, not converted.
    if (image.inverted) std::swap(colorOne, colorZero);
    unpackColor(colorZero, colorKind, colors_[0].data());
    unpackColor(colorOne, colorKind, colors_[1].data());
    return;
  }
  const uint32_t values = 1u << bits;
  for (uint32_t i = 0; i < values; ++i) {
    const bool indexed = entries > 0;
    // Without a palette the samples are evenly spaced grays: 2 bits give 0, 85, 170 and 255.
    const uint32_t color = indexed ? image.PaletteColor(i) : i * 255 / (values - 1);
    convertPacked(color, indexed ? image.paletteKind() : esDeviceGray, colorKind, colors_[i].data());
  }
}

// Writes width times bytesPerPixel bytes without padding; `to` must have room for them.
void RowReader::read(uint32_t y, uint8_t* to) const {
  const uint8_t* from = image_.row(y).data();
  if (image_.bitsPerPixel > 8) return convertPixels(from, layoutOf(image_), image_.width, colorKind_, to);
  if (bytesPerPixel_ == 1) return readIndexed<1>(from, to);
  if (bytesPerPixel_ == 3) return readIndexed<3>(from, to);
  readIndexed<4>(from, to);
}

template <size_t bytes>
void RowReader::readIndexed(const uint8_t* from, uint8_t* to) const {
  const uint32_t bits = image_.bitsPerPixel;
  if (bits == 8) {
    for (size_t x = 0; x < image_.width; ++x) std::memcpy(to + x * bytes, colors_[from[x]].data(), bytes);
    return;
  }
  const uint32_t perByte = 8 / bits, mask = (1u << bits) - 1;
  for (size_t x = 0; x < image_.width; ++x) {
    // The leftmost pixel is in the highest bits: at 2 bits, pixel 5 is in byte 1, shifted down by
    // 4.
    const uint32_t shift = 8 - bits - static_cast<uint32_t>(x % perByte) * bits;
    std::memcpy(to + x * bytes, colors_[from[x / perByte] >> shift & mask].data(), bytes);
  }
}

// The two colours are packed in the target kind and matter only for a 1-bit image without palette.
void ConvertToRGB(TImageBuffer& image, uint32_t colorOne, uint32_t colorZero, uint32_t alignBits) {
  convertTo(image, esDeviceRGB, colorOne, colorZero, alignBits);
}

void ConvertToCMYK(TImageBuffer& image, uint32_t colorOne, uint32_t colorZero, uint32_t alignBits) {
  convertTo(image, esDeviceCMYK, colorOne, colorZero, alignBits);
}

void ConvertToGray(TImageBuffer& image, uint32_t colorOne, uint32_t colorZero, uint32_t alignBits) {
  convertTo(image, esDeviceGray, colorOne, colorZero, alignBits);
}

void ConvertToKind(TImageBuffer& image, int32_t colorKind, uint32_t alignBits) {
  convertTo(image, colorKind, white(colorKind), black(colorKind), alignBits);
}

void ConvertPalette(TImageBuffer& image, int32_t colorKind, uint32_t alignBits) {
  const uint32_t entries = image.paletteCount();
  if (entries == 0) return;
  // Gray gets no palette: the pixels themselves become 8-bit gray, so the depth may change and the
  // palette is gone.
  if (colorKind == esDeviceGray) return ConvertToGray(image, 0xFF, 0, alignBits);
  if (colorKind != esDeviceRGB && colorKind != esDeviceCMYK) throw CDrvException(kUnknownError);
  // A palette in BGR order is rewritten even when the kind is right.
  if (colorKind == image.paletteKind() && !image.bgr) return;

  const uint32_t size = bytesOfKind(colorKind);
  std::vector<uint8_t> converted(size_t{entries} * size);
  for (uint32_t i = 0; i < entries; ++i) {
    // The old palette is read until the last entry, so the new one is built beside it.
    convertPacked(image.PaletteColor(i), image.paletteKind(), colorKind, &converted[size_t{i} * size]);
  }
  image.palette = std::move(converted);
  image.paletteEntrySize = static_cast<uint8_t>(size);
  image.cmyk = colorKind == esDeviceCMYK;
  image.bgr = false;
}

void NormalizeRows(TImageBuffer& image, uint32_t alignBits) {
  checkAlignment(alignBits);
  const uint32_t bits = image.bitsPerPixel;
  if (!isKnownDepth(bits)) throw CDrvException(kWrongColorCount);
  const auto aligned = static_cast<int64_t>(rowBytes(image.width, bits, alignBits));
  // Bottom-up images have a negative stride, which never equals `aligned`, so they always go on
  // and end up top-down. At up to 8 bits bgr is no reason to touch the rows.
  if (aligned == image.stride && (!image.bgr || bits <= 8)) return;
  if (bits == 16 || bits == 32) {
    return convertTo(image, image.cmyk && bits == 32 ? esDeviceCMYK : esDeviceRGB, 0, 0, alignBits);
  }

  // Only blue and red are exchanged: that needs no second buffer.
  if (aligned == image.stride && !image.dataBorrowed()) {
    SwapRedBlue(image);
    image.bgr = false;
    return;
  }

  TImageBuffer result;
  result.Allocate(image.width, image.height, image.bitsPerPixel, alignBits);
  for (uint32_t y = 0; y < image.height; ++y) {
    const auto from = image.row(y);
    uint8_t* to = result.writableRow(y).data();
    if (bits == 24) {
      convertPixels(from.data(), layoutOf(image), image.width, esDeviceRGB, to);
    } else {
      std::memcpy(to, from.data(), from.size());
    }
  }
  replacePixels(image, result);
  // For an indexed image the flag still describes its palette, which was not touched.
  if (bits == 24) image.bgr = false;
}

void ConvertIndexed(TImageBuffer& image, int32_t colorKind, uint32_t alignBits) {
  ConvertPalette(image, colorKind, alignBits);
  NormalizeRows(image, alignBits);
}

// Spreads the error of each pixel over its neighbours in 7, 3, 5 and 1 sixteenths, the
// Floyd-Steinberg weights, and turns round at each row so that no drift to one side shows. An
// image of 1 bit is returned as it is, alignment included.
void DitherTo1Bit(TImageBuffer& image, uint32_t alignBits) {
  checkAlignment(alignBits);
  if (image.bitsPerPixel == 1) return;

  const RowReader reader(image, esDeviceGray);
  TImageBuffer result;
  result.Allocate(image.width, image.height, 1, alignBits);
  const int64_t width = image.width;
  std::vector<uint8_t> samples(reader.size());
  // The errors of column x stand at x + 1, so that both neighbours of a border exist.
  std::vector<int32_t> current(samples.size() + 2), next(samples.size() + 2);
  // Weights are hundredths of sixteenths. A sample of 100 turns black and leaves the error 100,
  // shared as 44, 19, 31 and 6.
  const auto share = [](int32_t error, int32_t weight) { return (((error * weight) >> 4) + 50) / 100; };

  for (uint32_t y = 0; y < image.height; ++y) {
    reader.read(y, samples.data());
    const auto row = result.writableRow(y);
    // The row starts out white, and only black pixels clear their bit.
    std::memset(row.data(), 0xFF, row.size());
    const int64_t step = y % 2 == 0 ? -1 : 1;
    for (int64_t x = step < 0 ? width - 1 : 0; x >= 0 && x < width; x += step) {
      int32_t error = samples[static_cast<size_t>(x)] + current[static_cast<size_t>(x + 1)];
      if (error > 140) {
        error -= 255;
      } else {
        row[static_cast<size_t>(x / 8)] &= static_cast<uint8_t>(~(0x80 >> x % 8));
      }
      current[static_cast<size_t>(x + 1 + step)] += share(error, 700);
      next[static_cast<size_t>(x + 1 - step)] += share(error, 300);
      next[static_cast<size_t>(x + 1)] += share(error, 500);
      next[static_cast<size_t>(x + 1 + step)] += share(error, 100);
    }
    // Cleared before the exchange, so that `next` starts the following row with zeros.
    std::fill(current.begin(), current.end(), 0);
    std::swap(current, next);
  }
  replacePixels(image, result);
  image.palette.clear();
  image.paletteEntrySize = 3;
  image.bgr = image.cmyk = false;
}

void CropImage(TImageBuffer& image, const TCropRect& rect) {
  const auto [x1, y1, x2, y2] = rect;
  // An empty rectangle, or one that reaches outside the image, is no error: the image stays whole.
  if (x1 < 0 || y1 < 0 || x2 <= x1 || y2 <= y1) return;
  const auto left = static_cast<uint32_t>(x1), width = static_cast<uint32_t>(x2) - left;
  const auto bottom = static_cast<uint32_t>(y1), height = static_cast<uint32_t>(y2) - bottom;
  if (static_cast<uint32_t>(x2) > image.width || static_cast<uint32_t>(y2) > image.height) return;
  if (width == image.width && height == image.height) return;

  TImageBuffer result;
  result.Allocate(width, height, image.bitsPerPixel);
  const uint64_t firstBit = uint64_t{left} * image.bitsPerPixel;
  const uint32_t shift = firstBit % 8;
  // The rectangle counts from the bottom, rows from the top: of 100 rows, y 10 to 30 are the rows
  // 70 to 89.
  const uint32_t top = image.height - bottom - height;
  for (uint32_t y = 0; y < height; ++y) {
    const auto from = image.row(top + y).subspan(static_cast<size_t>(firstBit / 8));
    const auto to = result.writableRow(y);
    if (shift == 0) {
      std::memcpy(to.data(), from.data(), to.size());
      continue;
    }
    for (size_t i = 0; i < to.size(); ++i) {
      const uint32_t following = i + 1 < from.size() ? from[i + 1] : 0;
      // At 1 bit and left = 11 the shift is 3: the low 5 bits of a byte are followed by the high 3
      // of the next. Past the end of the row zeros are taken.
      to[i] = static_cast<uint8_t>((from[i] << 8 | following) >> (8 - shift));
    }
  }
  replacePixels(image, result);
}

// Exchanges the bytes only; bgr is left for the caller to set. Other depths and CMYK are passed
// over without an error.
void SwapRedBlue(TImageBuffer& image) {
  const size_t step = image.bitsPerPixel / 8;
  if (step != 3 && (step != 4 || image.cmyk)) return;
  for (uint32_t y = 0; y < image.height; ++y) {
    const auto row = image.writableRow(y);
    for (size_t i = 0; i < row.size(); i += step) std::swap(row[i], row[i + 2]);
  }
}

void InvertPixels(TImageBuffer& image) {
  complement(image.writableData());
  // RowReader exchanges the two colours of a 1-bit image without palette when this is set, so the
  // picture reads as before.
  image.inverted = !image.inverted;
}

}  // namespace DEDIRO
