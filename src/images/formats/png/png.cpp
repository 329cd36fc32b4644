#include "images/formats/png/png.h"

#include <algorithm>
#include <array>
#include <tuple>
#include <vector>

#include "images/decoder_input.h"
#include "images/formats/png/png_library.h"
#include "images/resolution.h"

namespace DEDIRO {
namespace {

struct Header {
  png_uint_32 width = 0, height = 0;
  int depth = 0, colorType = 0;
};

Header readPNGHeader(PngReader& reader) {
  Header header;
  const bool done = reader.run([&] {
    png_read_info(reader.png, reader.info);
    png_get_IHDR(reader.png, reader.info, &header.width, &header.height, &header.depth, &header.colorType,
                 nullptr, nullptr, nullptr);
  });
  if (!done) throw CDrvException(kReadFailed);
  return header;
}

// Dots per inch.
std::array<float, 2> resolutionOf(const PngReader& reader) {
  png_uint_32 perMetreX = 0, perMetreY = 0;
  int unit = 0;
  png_get_pHYs(reader.png, reader.info, &perMetreX, &perMetreY, &unit);
  return {toDotsPerInch(static_cast<float>(perMetreX)), toDotsPerInch(static_cast<float>(perMetreY))};
}

uint8_t onWhite(uint32_t color, uint32_t alpha) {
  return static_cast<uint8_t>((color * alpha + 255 * (255 - alpha) + 127) / 255);
}

// Lays pixels with a last component of alpha on white paper, in place. Returns what is left of the bytes.
template <size_t Components>
size_t flatten(std::span<uint8_t> pixels) {
  const uint8_t* from = pixels.data();
  uint8_t* to = pixels.data();
  for (const uint8_t* end = from + pixels.size(); from != end; from += Components + 1) {
    for (size_t c = 0; c < Components; ++c) *to++ = onWhite(from[c], from[Components]);
  }
  return static_cast<size_t>(to - pixels.data());
}

// One clear entry among opaque ones is a key colour. It stays, for the caller to name as transparent.
bool isKeyColor(std::span<const uint8_t> alphas) {
  return std::ranges::count(alphas, 0) == 1 && std::ranges::count(alphas, 255) == std::ssize(alphas) - 1;
}

// Palette entries can be transparent too.
std::vector<uint8_t> paletteOf(const PngReader& reader) {
  png_colorp colors = nullptr;
  png_bytep alphas = nullptr;
  int count = 0, alphaCount = 0;
  if (!png_get_PLTE(reader.png, reader.info, &colors, &count)) return {};
  png_get_tRNS(reader.png, reader.info, &alphas, &alphaCount, nullptr);
  if (isKeyColor({alphas, static_cast<size_t>(alphaCount)})) alphaCount = 0;
  std::vector<uint8_t> palette;
  for (int i = 0; i < count; ++i) {
    const uint32_t alpha = i < alphaCount ? alphas[i] : 255;
    for (uint8_t c : {colors[i].red, colors[i].green, colors[i].blue}) palette.push_back(onWhite(c, alpha));
  }
  return palette;
}

void readProfile(const PngReader& reader, CStream& to) {
  png_charp name = nullptr;
  png_bytep profile = nullptr;
  png_uint_32 length = 0;
  int method = 0;
  if (!png_get_iCCP(reader.png, reader.info, &name, &method, &profile, &length)) return;
  if (to.WriteMem(profile, length) < 0) throw CDrvException(kOutOfMemory);
}

}  // namespace

void CPNGDecoder::readHeader(CStream& stream, int32_t) {
  PngReader reader(stream);
  const Header header = readPNGHeader(reader);
  const bool isColor = header.colorType == PNG_COLOR_TYPE_RGB || header.colorType == PNG_COLOR_TYPE_RGB_ALPHA;
  describe(header.width, header.height, isColor ? 24 : static_cast<uint32_t>(header.depth));
}

void CPNGDecoder::readResolution(CStream& stream, int32_t, uint32_t& x, uint32_t& y) {
  PngReader reader(stream);
  readPNGHeader(reader);
  const auto [dotsX, dotsY] = resolutionOf(reader);
  x = toldDots(dotsX);
  y = toldDots(dotsY);
}

void CPNGDecoder::decode(CStream& stream, int32_t) {
  const uint64_t available = static_cast<uint64_t>(std::max<int64_t>(bytesLeft(stream), 0));
  PngReader reader(stream);
  const Header header = readPNGHeader(reader);
  std::tie(resolutionX_, resolutionY_) = std::tuple_cat(resolutionOf(reader));

  const bool isIndexed = header.colorType == PNG_COLOR_TYPE_PALETTE;
  const auto stored = static_cast<uint32_t>(header.depth * png_get_channels(reader.png, reader.info));
  requirePlausible(pixelBytes(header.width, header.height, stored), available, PngReader::kDeflateMost);
  const bool prepared = reader.run([&] {
    png_set_strip_16(reader.png);
    png_read_update_info(reader.png, reader.info);
  });
  if (!prepared) throw CDrvException(kReadFailed);

  const uint32_t components = png_get_channels(reader.png, reader.info);
  const uint32_t depth = png_get_bit_depth(reader.png, reader.info);
  const size_t stride = rowBytes(header.width, depth * components);
  Bytes pixels(pixelBytes(header.width, header.height, depth * components));
  std::vector<png_bytep> rows(header.height);
  for (size_t y = 0; y < rows.size(); ++y) rows[y] = pixels.data() + y * stride;
  const bool done = reader.run([&] {
    png_read_image(reader.png, rows.data());
    png_read_end(reader.png, nullptr);
  });
  if (!done) throw CDrvException(kReadFailed);

  const uint32_t colors = components < 3 ? 1 : 3;
  if (colors < components) {
    const std::span<uint8_t> all(pixels.data(), pixels.size());
    pixels.resize(colors == 3 ? flatten<3>(all) : flatten<1>(all));
  }
  const auto bits = static_cast<uint16_t>(depth * colors);
  image_.Assign(std::move(pixels), header.width, header.height,
                static_cast<int64_t>(rowBytes(header.width, bits)), bits);
  if (isIndexed) image_.palette = paletteOf(reader);
  readProfile(reader, profile_);
}

}  // namespace DEDIRO
