/*
 * Turns a picture from a file or from raw pixels into compressed data, with its transparency as a
 * colour key or as a mask. Decode or TakeRaw fills the buffer and fixes the source, resample and
 * output sizes; Compress then scales or converts the pixels, settles the transparency and fills
 * encoded. The steps share buffer, colorKind and the transparency members, so their order matters.
 * The functions at the end open decoders and answer questions about a file.
 */
#include "images/image.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "images/formats/image_raw.h"
#include "images/pixels/color_reduction.h"
#include "images/pixels/key_color.h"
#include "images/pixels/resample.h"

namespace DEDIRO {
namespace {

constexpr uint8_t kKeyTolerance = 3;
constexpr uint32_t kWorthScaling = 20;          // pixels above 105 % of the wanted size
constexpr uint32_t kLongestGrownSide = 65500;   // what a JPEG can have
constexpr uint64_t kMostGrownPixels = 1 << 24;  // a whole page

// A length of 0 follows from the other one, -1 is that of the pixels.
void fitLengths(double& width, double& height, double pixelWidth, double pixelHeight) {
  if (width == -1) width = pixelWidth;
  if (height == -1) height = pixelHeight;
  // An image of 400 by 200 pixels with a width of 0 and a height of 100 gets the width 200. If
  // both are 0, both stay 0.
  if (width == 0 && height != 0) {
    width = height / pixelHeight * pixelWidth;
  } else if (height == 0 && width != 0) {
    height = width / pixelWidth * pixelHeight;
  }
}

// In whole pixels. A side may grow while the other one shrinks, but not without end.
uint32_t wantedPixels(double length, double resolution, uint32_t available) {
  // Lengths are in points: 144 of them at 150 dpi make 300 pixels.
  const double wanted = std::round(length * resolution / 72);
  const uint32_t most = std::max(available, kLongestGrownSide);
  // Compared as double before the cast, so a huge length ends at the limit instead of overflowing;
  // the least is one pixel.
  return wanted < most ? static_cast<uint32_t>(std::max(wanted, 1.0)) : most;
}

// For 1000 wanted pixels the source needs more than 1000 + 50 + 20 = 1070. The sum has 64 bits so
// that it can't wrap.
bool isWorthScaling(uint32_t from, uint32_t to) { return from > uint64_t{to} + to / 20 + kWorthScaling; }

// The decoder of the picture itself, also where a bitmap is no more than its wrapping.
int32_t openPicture(CStream& stream, std::unique_ptr<IDecoder>& decoder) {
  const int32_t code = CreateDecoder(stream, decoder);
  return code < 0 ? code : OpenEmbeddedImage(stream, decoder);
}

// As a bitmap: 1 where every component lies in its range.
template <size_t kComponents>
TImageBuffer pixelsWithin(std::span<const int32_t> ranges, const TImageBuffer& image) {
  // The ranges are pairs of lowest and highest value, and each component must fill one byte.
  uint8_t first[kComponents], length[kComponents];
  for (size_t i = 0; i < kComponents; ++i) {
    first[i] = static_cast<uint8_t>(ranges[2 * i]);
    length[i] = static_cast<uint8_t>(ranges[2 * i + 1] - ranges[2 * i]);
  }
  TImageBuffer bits;
  bits.Allocate(image.width, image.height, 1);
  for (uint32_t y = 0; y < image.height; ++y) {
    const std::span<uint8_t> to = bits.writableRow(y);
    std::ranges::fill(to, uint8_t{0});
    const uint8_t* pixel = image.row(y).data();
    for (uint32_t x = 0; x < image.width; ++x, pixel += kComponents) {
      bool isWithin = true;
      for (size_t i = 0; i < kComponents; ++i) {
        // The subtraction wraps, so one comparison tests both ends: in the range 252 to 254, 251
        // gives 255, which is more than the length 2.
        isWithin = isWithin && static_cast<uint8_t>(pixel[i] - first[i]) <= length[i];
      }
      // The leftmost pixel is the highest bit: x = 10 sets 0x20 in byte 1.
      if (isWithin) to[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
    }
  }
  return bits;
}

// Takes black that was mixed into the pixels out of them again; `shares` says how much of each it was.
void unmixBlack(TImageBuffer& image, const TImageBuffer& shares) {
  const auto pixels = image.writableData();
  const size_t components = image.bitsPerPixel / 8;
  for (size_t i = 0; i < pixels.size(); ++i) {
    // One share serves all components of a pixel. The index runs through the whole data, so the
    // rows of both images must follow each other without padding.
    const uint32_t left = 255u - shares.data()[i / components];
    // A pixel of 100 with a share of 55 has 200 left and becomes 100 * 255 / 200 = 127. Where
    // nothing is left there is no colour to regain, and the division by 0 is avoided.
    if (left > 0) pixels[i] = static_cast<uint8_t>(std::min(pixels[i] * 255 / left, 255u));
  }
}

// JPEG changes the colours, and many readers know no transparent ones in JPEG 2000 and in CMYK.
bool needsMask(const TImageBuffer& image, int32_t compression) {
  const int32_t filter = EffectiveFilter(image, compression);
  return filter == cfJPEG || filter == cfJP2K || image.bitsPerPixel == 32;
}

void checkKind(int32_t kind) {
  // Relies on the accepted kinds being numbered from esDeviceRGB up to esDeviceGray.
  if (kind < esDeviceRGB || kind > esDeviceGray) throw CDrvException(kInvalidBaseColorSpace);
}

}  // namespace

CImage::CImage(const ImageSettings& settings)
    : hasTransparentColor(settings.useTransparency),
      transparentColor(settings.transparentColor),
      compression(settings.compression),
      settings_(settings) {}

// Drops the sign of the setting: -80 gives 80.
int32_t CImage::jpegQuality() const { return std::abs(settings_.jpegQuality); }

void CImage::LoadFromStream(CStream& stream, int32_t index, const PlacedSize& size, int32_t kind) {
  // Set before decoding, because Decode compares and stores transparent colours in this kind.
  colorKind = kind;
  std::unique_ptr<IDecoder> decoder;
  // May change the index, so Decode must come after it.
  OpenDecoder(stream, decoder, index);
  Decode(*decoder, stream, index, size);
  // Has to happen before Compress, which treats the pixels as ordinary colours.
  if (decoder->IsLab()) ConvertLabToRGB(buffer.writableData(), decoder->Range());
  Compress();
}

void CImage::SetRawImage(const TRawImage& raw, const PlacedSize& size, int32_t kind) {
  colorKind = kind;
  TakeRaw(raw, size);
  Compress();
}

void CImage::Decode(IDecoder& decoder, CStream& stream, int32_t index, const PlacedSize& size,
                    const TCropRect* crop, bool flipRows) {
  const bool takesOwnKey = transparentColor == NO_COLOR && decoder.GetFormat() == ifGIF;
  // Must be given before decoding starts. A GIF without a colour of the caller's accepts whatever
  // clear colour it has; otherwise the colour must match in the target colour space.
  decoder.KeepClearColorIf([&](uint32_t rgb) {
    return hasTransparentColor && (takesOwnKey || RGBToColorSpace(rgb, colorKind) == transparentColor);
  });
  throwIfFailed(decoder.Decode(stream, index));
  buffer = decoder.TakeImage();
  TImageBuffer clear = decoder.TakeClearPixels();
  // The mask takes the same steps as the image, or the two would no longer cover each other. The
  // crop counts in rows that are already flipped.
  for (TImageBuffer* pixels : {&buffer, &clear}) {
    if (flipRows) pixels->FlipRows();
    if (crop && pixels->hasPixels()) CropImage(*pixels, *crop);
  }
  // Comes before the GIF key: a mask switches hasTransparentColor off, and setGIFColorKey then
  // leaves at once.
  if (clear.hasPixels()) setTransparentPixels(std::move(clear));
  if (decoder.GetFormat() == ifGIF) setGIFColorKey(decoder);
  if (decoder.GetFormat() == ifTIFF) setFaxAspect(decoder);
  // Stands last because it needs the cropped size and the fax aspect.
  setSource(size);
}

void CImage::TakeRaw(const TRawImage& raw, const PlacedSize& size) {
  raw.borrow(buffer);
  setSource(size);
}

void CImage::setSource(const PlacedSize& size) {
  // CalcResampleSize and SetOutputSize read these members, so they are set first.
  source_ = {buffer.width, buffer.height};
  sourceBits_ = buffer.bitsPerPixel;
  resampleSize_ = CalcResampleSize(size);
  SetOutputSize(size.width, size.height);
}

// Without a colour of the caller's, the one that the file names is transparent.
void CImage::setGIFColorKey(const IDecoder& decoder) {
  if (transparentColor != NO_COLOR || !hasTransparentColor) return;
  transparentIndex = decoder.TransparentIndex();
  // A negative index means that the file names no transparent colour, which ends the wish for one.
  if (transparentIndex < 0) hasTransparentColor = false;
  if (transparentIndex >= 0 && static_cast<uint32_t>(transparentIndex) < buffer.paletteCount()) {
    transparentColor =
        RGBToColorSpace(buffer.PaletteColor(static_cast<uint32_t>(transparentIndex)), colorKind);
  }
}

void CImage::setFaxAspect(const IDecoder& decoder) {
  float x = 0, y = 0;
  decoder.GetResolution(x, y);
  // Written as a negation so that NaN is refused too.
  if (buffer.bitsPerPixel != 1 || !(x > 0) || !(y > 0)) return;
  const auto whole = [](float ratio) { return std::floor(double{ratio}); };
  // At 204 by 98 dpi the ratio 2.08 becomes 2 and the height counts double; at 204 by 196 it
  // becomes 1 and changes nothing.
  if (x > y) aspectY_ = whole(x / y);
  if (y > x) aspectX_ = whole(y / x);
}

void CImage::SetOutputSize(double width, double height) {
  // With aspectY_ = 2, 1728 by 1100 pixels count as 1728 by 2200, so a width of 432 and a height
  // of 0 give a height of 550.
  fitLengths(width, height, aspectX_ * source_.width, aspectY_ * source_.height);
  outputWidth_ = width;
  outputHeight_ = height;
}

// Scaling averages pixels; the few levels of 1 and 2 bits are left as they are.
std::optional<CImage::PixelSize> CImage::CalcResampleSize(const PlacedSize& size) const {
  if (!settings_.allowResample || sourceBits_ <= 2) return {};
  const auto scaled = [](double length, double scale) {
    // These two are markers for fitLengths and must not be scaled.
    if (length == -1 || length == 0) return length;
    // A tiny positive scale counts as 1, and a result below 2 points falls back to the plain
    // length: 100 at a scale of 0.01 would be 1, so 100 is used.
    const double onPage = std::abs(length) * (scale > 0 && scale < 0.001 ? 1 : scale);
    return onPage < 2 ? std::abs(length) : onPage;
  };
  double width = scaled(size.width, scaleX), height = scaled(size.height, scaleY);
  fitLengths(width, height, source_.width, source_.height);
  const PixelSize wanted = {wantedPixels(width, size.resolution, source_.width),
                            wantedPixels(height, size.resolution, source_.height)};
  // One side that is much too large is enough, even if the other one has to grow.
  if (!isWorthScaling(source_.width, wanted.width) && !isWorthScaling(source_.height, wanted.height))
    return {};
  const uint64_t pixels = uint64_t{wanted.width} * wanted.height;
  // Since a side may grow, the result may have no more pixels than the source or kMostGrownPixels,
  // whichever is larger.
  if (pixels > std::max(kMostGrownPixels, uint64_t{source_.width} * source_.height)) return {};
  return wanted;
}

void CImage::scaleDown() {
  // Kept from before the scaling, which can raise the depth; a palette image that became 24-bit is
  // thus recognised below.
  const uint32_t bits = buffer.bitsPerPixel;
  if (transparentIndex >= 0) {
    scaleOpaquePixels();
  } else {
    Resample(buffer, resampleSize_->width, resampleSize_->height, colorKind);
  }
  const bool wantsPalette = bits < buffer.bitsPerPixel || settings_.defBitsPerPixel < 24;
  if (colorKind == esDeviceRGB && compression == cfFlate && buffer.bitsPerPixel == 24 && wantsPalette) {
    ReduceColors(buffer);
  }
}

// Scaling mixes neighbours, and the clear pixels have a colour that nobody shall see.
void CImage::scaleOpaquePixels() {
  const auto [width, height] = *resampleSize_;
  // Saved first, as takeTransparentPixels resets the index. That call also has to see the pixels
  // at full size, before they are mixed.
  const auto clear = static_cast<size_t>(transparentIndex);
  takeTransparentPixels();
  TImageBuffer shares;
  // The same pixel indices under a second palette, black except for the clear entry. Scaled as
  // gray, this gives the share of clear pixels in each result, and it must run while the borrowed
  // pixels still exist.
  shares.Borrow(buffer.data(), buffer.width, buffer.height, buffer.stride, buffer.bitsPerPixel);
  shares.palette.resize(buffer.palette.size());
  std::fill_n(&shares.palette[3 * clear], 3, uint8_t{255});
  Resample(shares, width, height, esDeviceGray);

  // Black adds nothing to an average. Half clear and half 200 mix to 100; with a share of 127,
  // unmixBlack makes 100 * 255 / 128 = 199 of it.
  std::fill_n(&buffer.palette[3 * clear], 3, uint8_t{0});
  Resample(buffer, width, height, esDeviceRGB);
  unmixBlack(buffer, shares);
  ConvertToKind(buffer, colorKind);
}

void CImage::Compress() {
  checkKind(colorKind);
  if (resampleSize_) {
    scaleDown();
  } else if (buffer.bitsPerPixel < 16) {
    ConvertIndexed(buffer, colorKind);
  } else {
    ConvertToKind(buffer, colorKind);
  }
  // Changes colorKind and the transparent colour together, so the steps below work in gray.
  if (buffer.isGray()) setGray();
  if (hasTransparentColor && transparentIndex < 0) UniteColor(buffer, colorKind, transparentColor);
  // Needs the final colours and the pixels before compression, so it stands between the two.
  if (hasTransparentColor && needsMask(buffer, compression)) takeTransparentPixels();
  CompressImage(buffer, encoded, colorKind, compression, settings_.compressionLevel, jpegQuality());
}

void CImage::takeTransparentPixels() {
  // Read before the flag is cleared, since GetColorKey returns nothing without it.
  const std::vector<int32_t> key = GetColorKey();
  hasTransparentColor = false;
  transparentIndex = -1;
  if (key.empty()) return;
  // The key has two numbers for each component, so its size tells how many bytes a pixel has.
  TImageBuffer pixels = key.size() == 2   ? pixelsWithin<1>(key, buffer)
                        : key.size() == 6 ? pixelsWithin<3>(key, buffer)
                                          : pixelsWithin<4>(key, buffer);
  setTransparentPixels(std::move(pixels));
}

void CImage::setTransparentPixels(TImageBuffer pixels) {
  hasTransparentColor = false;
  const bool hasAny = std::ranges::any_of(pixels.data(), [](uint8_t byte) { return byte != 0; });
  // A mask without a set bit is dropped, though the colour key is off in either case.
  if (hasAny) transparentPixels = std::move(pixels);
}

void CImage::setGray() {
  // The colour is converted before colorKind changes, because the conversion starts from the old
  // kind.
  if (transparentColor != NO_COLOR)
    transparentColor = ConvertColor(colorKind, esDeviceGray, transparentColor);
  colorKind = esDeviceGray;
}

std::vector<int32_t> CImage::GetColorKey() const {
  if (!hasTransparentColor) return {};
  if (transparentColor == NO_COLOR && transparentIndex < 0) return {};
  if (buffer.paletteCount() > 0) {
    // In a palette image the key is a single index, with no tolerance; a colour that isn't found
    // gives no key.
    const int32_t index =
        transparentIndex >= 0 ? transparentIndex : buffer.FindPaletteIndex(colorKind, transparentColor);
    return index < 0 ? std::vector<int32_t>() : std::vector{index, index};
  }

  std::vector<int32_t> key;
  const auto add = [&](uint32_t shift, int32_t down, int32_t up) {
    const int32_t value = transparentColor >> shift & 0xFF;
    key.insert(key.end(), {std::max(value - down, 0), std::min(value + up, 255)});
  };
  if (colorKind == esDeviceCMYK) {
    // CMYK components start at the highest byte and the range reaches upwards: 10 gives 10 to 13.
    for (uint32_t shift : {24, 16, 8, 0}) add(shift, 0, kKeyTolerance);
  } else if (colorKind == esDeviceRGB) {
    // Red is in the lowest byte, and the range reaches downwards: 255 gives 252 to 255.
    for (uint32_t shift : {0, 8, 16}) add(shift, kKeyTolerance, 0);
  } else if (colorKind == esDeviceGray) {
    add(0, kKeyTolerance, 0);
    // In the levels of the samples; between two of them there is no gray that could be meant.
    const int32_t most = (1 << buffer.bitsPerPixel) - 1;
    // The lower end is rounded up and the upper one down. With 4 bits, 255 gives 15 to 15, while
    // 100 gives 6 to 5, which is empty, so the key is cleared.
    key = {(key[0] * most + 254) / 255, key[1] * most / 255};
    if (key[0] > key[1]) key.clear();
  }
  return key;
}

// ---- image files -----------------------------------------------------------------------------------------

void OpenDecoder(CStream& stream, std::unique_ptr<IDecoder>& decoder, int32_t& index) {
  throwIfFailed(openPicture(stream, decoder));
  if (decoder->GetFormat() == ifBMP) index = 0;   // a bitmap takes the number for a raster operation
  if (decoder->GetFormat() == ifJPEG) index = 1;  // and a JPEG for the wish to keep its inks as stored
}

int32_t GetImagePageCount(CStream& stream) {
  std::unique_ptr<IDecoder> decoder;
  // Uses the decoder of the file itself, so the pages of an embedded picture aren't counted.
  const int32_t code = CreateDecoder(stream, decoder);
  return code < 0 ? code : decoder->GetPageCount(stream);
}

int32_t ReadImageFormat(CStream& stream, int32_t index, ImageFormatInfo& info) {
  std::unique_ptr<IDecoder> decoder;
  int32_t code = openPicture(stream, decoder);
  if (code >= 0) code = decoder->ReadHeader(stream, index);
  // On failure info stays untouched and the negative code goes back to the caller.
  if (code < 0) return code;
  const TImageBuffer& image = decoder->Image();
  info = {static_cast<int32_t>(image.width), static_cast<int32_t>(image.height), image.bitsPerPixel,
          image.bitsPerPixel < 16};
  return 0;
}

int32_t ReadImageResolution(CStream& stream, int32_t index, uint32_t& x, uint32_t& y) {
  std::unique_ptr<IDecoder> decoder;
  // The resolution, too, is asked of the outer file and not of a picture embedded in it.
  const int32_t code = CreateDecoder(stream, decoder);
  return code < 0 ? code : decoder->ReadResolution(stream, index, x, y);
}

}  // namespace DEDIRO
