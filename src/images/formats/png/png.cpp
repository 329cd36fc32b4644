/*
 * Reads PNG files through libpng: the header, the resolution, what goes with rows that are copied
 * as they are, and the full picture. Each of these entries makes a PngReader of its own and reads
 * the header first, since the later queries depend on it. The calls that read the file's data go
 * through run(), and their failure is turned into an exception. A decoded picture has no alpha in
 * the end: clear parts are laid on paper, in the pixels or in the palette, unless a single clear
 * colour may be kept.
 */
#include "images/formats/png/png.h"

#include <algorithm>
#include <array>
#include <optional>
#include <tuple>
#include <vector>

#include "images/decoder_input.h"
#include "images/formats/png/png_library.h"
#include "images/pixels/paper.h"
#include "images/resolution.h"

namespace DEDIRO {
namespace {

constexpr uint32_t kWhite = PackRGB(255, 255, 255);

struct Header {
  png_uint_32 width = 0, height = 0;
  int depth = 0, colorType = 0, interlacing = 0;

  // The depth of gray levels and indexes stays.
  uint32_t bitsPerPixel() const {
    // Alpha is not counted, as it is laid on paper: 8-bit gray with alpha gives 8, RGB with alpha
    // 24.
    const bool isColor = colorType == PNG_COLOR_TYPE_RGB || colorType == PNG_COLOR_TYPE_RGB_ALPHA;
    return isColor ? 24 : static_cast<uint32_t>(depth);
  }
};

Header readPNGHeader(PngReader& reader) {
  Header header;
  const bool done = reader.run([&] {
    png_read_info(reader.png, reader.info);
    png_get_IHDR(reader.png, reader.info, &header.width, &header.height, &header.depth, &header.colorType,
                 &header.interlacing, nullptr, nullptr);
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

// Lays pixels with a last component of alpha on white paper, in place. Returns what is left of the bytes.
template <size_t Components>
size_t flatten(std::span<uint8_t> pixels) {
  // `to` never gets ahead of `from`, and the alpha of a pixel lies behind all that is written for
  // it, so nothing is lost before it is read. The length must be a multiple of Components + 1, or
  // the loop would miss its end.
  const uint8_t* from = pixels.data();
  uint8_t* to = pixels.data();
  for (const uint8_t* end = from + pixels.size(); from != end; from += Components + 1) {
    for (size_t c = 0; c < Components; ++c) *to++ = OnPaper(from[c], from[Components]);
  }
  return static_cast<size_t>(to - pixels.data());
}

// Files in true colour can have a palette for poor screens.
std::vector<uint8_t> paletteOf(const PngReader& reader, const Header& header) {
  png_colorp colors = nullptr;
  int count = 0;
  if (header.colorType != PNG_COLOR_TYPE_PALETTE) return {};
  if (!png_get_PLTE(reader.png, reader.info, &colors, &count)) return {};
  std::vector<uint8_t> palette;
  for (const png_color& color : std::span(colors, static_cast<size_t>(count)))
    palette.insert(palette.end(), {color.red, color.green, color.blue});
  return palette;
}

// Of the first entries of a palette.
std::span<const uint8_t> alphasOf(const PngReader& reader) {
  png_bytep alphas = nullptr;
  int count = 0;
  // Without the chunk the pointer and the count stay as set above, which makes an empty span. The
  // alphas belong to the reader.
  png_get_tRNS(reader.png, reader.info, &alphas, &count, nullptr);
  return {alphas, static_cast<size_t>(count)};
}

// The one clear entry among opaque ones.
std::optional<uint32_t> clearEntryOf(std::span<const uint8_t> alphas) {
  // Alphas 255, 0, 255 give entry 1; a second 0 or a half clear entry gives none.
  const bool isOne =
      std::ranges::count(alphas, 0) == 1 && std::ranges::count(alphas, 255) == std::ssize(alphas) - 1;
  if (!isOne) return {};
  return static_cast<uint32_t>(std::ranges::find(alphas, 0) - alphas.begin());
}

// The clear colour of a picture without palette and alpha, packed RGB.
std::optional<uint32_t> clearColorOf(const PngReader& reader, const Header& header) {
  png_color_16p color = nullptr;
  png_get_tRNS(reader.png, reader.info, nullptr, nullptr, &color);
  if (!color) return {};
  const uint32_t most = (1u << header.depth) - 1;
  // The file keeps 16 bits for a sample of any depth, hence the limit. At 2 bits, 2 becomes 2 *
  // 255 / 3 = 170.
  const auto byteOf = [most](uint32_t sample) { return std::min(sample, most) * 255 / most; };
  if (header.colorType == PNG_COLOR_TYPE_GRAY) return byteOf(color->gray) * PackRGB(1, 1, 1);
  return PackRGB(byteOf(color->red), byteOf(color->green), byteOf(color->blue));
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
  describe(header.width, header.height, header.bitsPerPixel());
  image_.palette = paletteOf(reader, header);
}

// All but the rows, of a file that can be copied.
bool CPNGDecoder::readCopied(CStream& stream) {
  PngReader reader(stream);
  const Header header = readPNGHeader(reader);
  const bool hasAlpha =
      header.colorType & PNG_COLOR_MASK_ALPHA || png_get_valid(reader.png, reader.info, PNG_INFO_tRNS);
  // Such rows cannot be taken over as they are: alpha has to go, interlaced rows are not in order,
  // and 16 bits are cut to 8. image_ and profile_ are still untouched here.
  if (hasAlpha || header.interlacing != PNG_INTERLACE_NONE || header.depth > 8) return false;
  describe(header.width, header.height, header.bitsPerPixel());
  image_.palette = paletteOf(reader, header);
  readProfile(reader, profile_);
  return true;
}

void CPNGDecoder::readResolution(CStream& stream, int32_t, uint32_t& x, uint32_t& y) {
  PngReader reader(stream);
  readPNGHeader(reader);
  const auto [dotsX, dotsY] = resolutionOf(reader);
  x = toldDots(dotsX);
  y = toldDots(dotsY);
}

void CPNGDecoder::layOnPaper(std::span<const uint8_t> alphas) {
  const std::optional<uint32_t> clear = clearEntryOf(alphas);
  const bool staysAsItIs = clear && keepsClearColor(image_.PaletteColor(*clear));
  if (!alphas.empty() && !staysAsItIs) LayPaletteOnPaper(image_, alphas);
}

void CPNGDecoder::decode(CStream& stream, int32_t) {
  // Measured before the reader moves the stream.
  const uint64_t available = static_cast<uint64_t>(std::max<int64_t>(bytesLeft(stream), 0));
  PngReader reader(stream);
  const Header header = readPNGHeader(reader);
  std::tie(resolutionX_, resolutionY_) = std::tuple_cat(resolutionOf(reader));

  const bool isIndexed = header.colorType == PNG_COLOR_TYPE_PALETTE;
  const auto stored = static_cast<uint32_t>(header.depth * png_get_channels(reader.png, reader.info));
  // Stands before the allocation of the pixels: a header can claim a huge size, but the data left
  // can grow by no more than deflate allows.
  requirePlausible(pixelBytes(header.width, header.height, stored), available, PngReader::kDeflateMost);
  const std::optional<uint32_t> clear = isIndexed ? std::nullopt : clearColorOf(reader, header);
  // White looks the same on paper whether clear or not, so it needs no alpha.
  const bool needsAlpha = clear && *clear != kWhite && !keepsClearColor(*clear);
  const bool prepared = reader.run([&] {
    // All changes must be set before png_read_update_info, which makes the queries below answer
    // for the rows as delivered: 16-bit RGB with a clear colour laid on paper then has four
    // components of 8 bits.
    if (needsAlpha) png_set_tRNS_to_alpha(reader.png);
    png_set_strip_16(reader.png);
    png_read_update_info(reader.png, reader.info);
  });
  if (!prepared) throw CDrvException(kReadFailed);

  const uint32_t components = png_get_channels(reader.png, reader.info);
  const uint32_t depth = png_get_bit_depth(reader.png, reader.info);
  const size_t stride = rowBytes(header.width, depth * components);
  Bytes pixels(pixelBytes(header.width, header.height, depth * components));
  std::vector<png_bytep> rows(header.height);
  for (size_t y = 0; y < rows.size(); ++y) {
    rows[y] = pixels.data() + y * stride;
    rows[y][stride - 1] = 0;  // where libpng leaves the bits behind the last pixel as they are
  }
  const bool done = reader.run([&] {
    png_read_image(reader.png, rows.data());
    png_read_end(reader.png, nullptr);
  });
  if (!done) throw CDrvException(kReadFailed);

  const uint32_t colors = components < 3 ? 1 : 3;
  if (colors < components) {
    const std::span<uint8_t> all(pixels.data(), pixels.size());
    // Alpha comes with whole bytes here, so rows have no spare bits and all pixels form one run.
    // RGBA shrinks to three quarters.
    pixels.resize(colors == 3 ? flatten<3>(all) : flatten<1>(all));
  }
  const auto bits = static_cast<uint16_t>(depth * colors);
  image_.Assign(std::move(pixels), header.width, header.height,
                static_cast<int64_t>(rowBytes(header.width, bits)), bits);
  if (isIndexed) {
    // layOnPaper looks into the palette, so this goes first.
    image_.palette = paletteOf(reader, header);
    layOnPaper(alphasOf(reader));
  }
  readProfile(reader, profile_);
}

}  // namespace DEDIRO
