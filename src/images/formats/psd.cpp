/*
 * Reads the merged image of a PSD file by walking its parts in file order: header, colour data,
 * image resources, layers and masks, then the channels. The colour data can change the mode, and
 * the mode decides how many channels make a pixel and whether the next one is alpha, so these
 * steps cannot be swapped. The channels lie one behind the other in the file and are interleaved
 * into 8-bit samples. Alpha, ink polarity and Lab are dealt with last, in that order.
 */
#include "images/formats/psd.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "foundation/bytes.h"
#include "images/decoder_input.h"
#include "images/pixels/paper.h"

namespace DEDIRO {
namespace {

enum Mode : uint16_t {
  kBitmap = 0,
  kGray = 1,
  kIndexed = 2,
  kRGB = 3,
  kCMYK = 4,
  kMultichannel = 7,
  kLab = 9
};

constexpr uint64_t kHeaderSize = 26;
constexpr uint64_t kPackBitsMost = 64;  // 2 bytes give at most 128

struct Header {
  uint32_t channels = 0, width = 0, height = 0, depth = 0, mode = 0;
};

Header readPSDHeader(const ByteReader& in) {
  if (in.u32(0) != 0x38425053 || in.u16(4) != 1) throw CDrvException(kImageSignatureInvalid);
  // The file has the height, at 14, before the width, at 18; the braces follow the order of the
  // fields in Header.
  return {in.u16(12), in.u32(18), in.u32(14), in.u16(22), in.u16(24)};
}

// How many channels make a pixel; the further ones (alpha, spot colours) are left out.
uint32_t componentsOf(const Header& header) {
  const auto [channels, width, height, depth, mode] = header;
  if (depth == 1 && channels == 1) return 1;
  if (depth == 8) {
    if (channels == 1) return 1;
    if (channels >= 3 && (mode == kRGB || mode == kLab)) return 3;
    if (channels >= 4 && mode == kCMYK) return 4;
    // Three 8-bit channels are taken as they are in any other mode, such as multichannel.
    if (channels == 3) return 3;
  }
  if (depth == 16 && channels >= 1 && mode == kGray) return 1;
  if (depth == 16 && channels >= 3 && mode == kRGB) return 3;
  throw CDrvException(kColorDepthUnsupported);
}

// Expands until `out` is full; what the data leaves out is 0.
void unpackBits(std::span<const uint8_t> in, std::span<uint8_t> out) {
  size_t at = 0, filled = 0;
  while (at < in.size() && filled < out.size()) {
    // As a signed byte, 0 to 127 announces that many plus one literal bytes, and a negative code
    // repeats the next byte 1 - code times: 0x02 copies 3 bytes, 0xFE (-2) repeats one 3 times.
    // -128 does nothing.
    const int code = static_cast<int8_t>(in[at++]);
    if (code == -128) continue;
    const size_t room = out.size() - filled;
    if (code >= 0) {
      // Cut to what the input still holds and the output still takes, so damaged data cannot run
      // over either.
      const size_t count = std::min({static_cast<size_t>(code) + 1, in.size() - at, room});
      std::memcpy(out.data() + filled, in.data() + at, count);
      at += count;
      filled += count;
    } else if (at < in.size()) {
      const size_t count = std::min(static_cast<size_t>(1 - code), room);
      std::memset(out.data() + filled, in[at++], count);
      filled += count;
    }
  }
  std::memset(out.data() + filled, 0, out.size() - filled);
}

std::vector<uint8_t> interleavedPalette(std::span<const uint8_t> planes) {
  const size_t count = std::min<size_t>(planes.size() / 3, 256);
  std::vector<uint8_t> palette(count * 3);
  // The colour data holds all reds, then all greens, then all blues. With 768 bytes, i = 4 takes
  // byte 1 * 256 + 1 = 257, the green of entry 1. The distance between planes comes from the full
  // size, even where only 256 entries are kept.
  for (size_t i = 0; i < palette.size(); ++i) palette[i] = planes[i % 3 * (planes.size() / 3) + i / 3];
  return palette;
}

// The channels as the file has them, one behind the other; at least `components` of them. `unpacked` keeps
// those of a compressed file.
std::span<const uint8_t> channelsAt(const ByteReader& in, uint64_t at, const Header& header,
                                    uint32_t components, Bytes& unpacked) {
  const uint64_t channelSize = pixelBytes(header.width, header.height, header.depth);
  const uint32_t compression = in.u16(at);
  if (compression > 1) throw CDrvException(kDecompressFailed);
  at += 2;
  // A view into the file's bytes, so it must not outlive them; `unpacked` stays empty.
  if (compression == 0) return in.bytes(at, channelSize * header.channels);

  at += uint64_t{2} * header.height * header.channels;  // the length of each row
  // With `at` behind the end the subtraction would wrap; asking for one byte there makes the
  // reader throw instead.
  const auto packed = in.bytes(at, at <= in.size() ? in.size() - at : 1);
  requirePlausible(channelSize * components, packed.size(), kPackBitsMost);
  // Rows follow each other without gaps, so the channels unpack as one run that stops once the
  // wanted ones are full.
  unpacked.resize(static_cast<size_t>(channelSize * components));
  unpackBits(packed, {unpacked.data(), unpacked.size()});
  return unpacked;
}

// Whether the channel behind the colours says what is clear; else it is a selection that somebody kept. A
// negative number of layers tells.
bool hasTransparency(std::span<const uint8_t> layersAndMasks, const Header& header, uint32_t components) {
  const bool canBe = header.mode == kGray || header.mode == kRGB || header.mode == kCMYK;
  if (!canBe || header.channels <= components || layersAndMasks.size() < 6) return false;
  // Bytes 4 and 5, behind a 4-byte length, are the signed layer count with its high byte first; -3
  // is FF FD, so the top bit of byte 4 is the sign.
  return layersAndMasks[4] & 0x80;
}

// Some programs lay the colours on white before they write them.
bool isOnPaper(std::span<const uint8_t> pixels, std::span<const uint8_t> alphas) {
  constexpr uint32_t kRounding = 1;
  const size_t components = pixels.size() / alphas.size();
  for (size_t i = 0; i < pixels.size(); ++i) {
    // A colour laid on white under alpha a cannot be darker than 255 - a. With alpha 100 a sample
    // of 154 still passes and 153 does not. `alphas` must not be empty.
    if (pixels[i] + alphas[i / components] + kRounding < 255) return false;
  }
  return true;
}

}  // namespace

void CPSDDecoder::readHeader(CStream& stream, int32_t) {
  uint8_t bytes[kHeaderSize];
  readExactly(stream, bytes, kHeaderSize, kImageReadError);
  const Header header = readPSDHeader(ByteReader(bytes, kImageReadError));
  // Two 16-bit values multiply within 32 bits; the result is capped to 16.
  describe(header.width, header.height, std::min(header.depth * header.channels, 0xFFFFu));
}

void CPSDDecoder::decode(CStream& stream, int32_t) {
  const RestOfStream rest(stream);
  const ByteReader in(rest.bytes(), kImageReadError);
  // The least a file can have: 26 bytes of header, three section lengths of 4 and 2 for the
  // compression.
  in.bytes(0, 40);
  Header header = readPSDHeader(in);
  if (header.mode == 5 || header.mode == 6 || header.mode > kLab) throw CDrvException(kImageSignatureInvalid);

  uint64_t at = kHeaderSize;
  // Returns the section at `at` and moves behind it, so each call depends on those before. Colour
  // data of 768 bytes takes `at` from 26 to 798.
  const auto section = [&] {
    const uint64_t length = in.u32(at);
    const auto bytes = in.bytes(at + 4, length);
    at += 4 + length;
    return bytes;
  };
  const auto colorData = section();
  if (header.mode == kIndexed) {
    image_.palette = interleavedPalette(colorData);
  } else if (!colorData.empty()) {
    header.mode = kGray;  // duotone: its inks are not described
  }
  // The result is not needed, but the call moves `at` to the next section.
  section();  // image resources
  const auto layersAndMasks = section();

  const uint32_t components = componentsOf(header);
  const bool hasAlpha = hasTransparency(layersAndMasks, header, components);
  Bytes unpacked;
  // `hasAlpha` adds one channel, so that the alpha is unpacked behind the colours.
  const auto channels = channelsAt(in, at, header, components + hasAlpha, unpacked);
  image_.Allocate(header.width, header.height, static_cast<uint16_t>(header.depth == 1 ? 1 : 8 * components));
  image_.inverted = header.depth == 1;
  image_.cmyk = components == 4;
  const auto pixels = image_.writableData();
  if (header.depth == 1) {
    std::memcpy(pixels.data(), channels.data(), pixels.size());
    return;
  }
  const size_t sampleBytes = header.depth / 8;  // the high byte of a wide sample comes first
  const uint8_t* from = channels.data();
  for (uint32_t c = 0; c < components; ++c) {
    // `from` runs on through the channels while `to` steps over pixels: of three components, the
    // second fills bytes 1, 4, 7. After the loop `from` stands at the channel behind the colours,
    // where the alpha is read.
    for (size_t to = c; to < pixels.size(); to += components, from += sampleBytes) pixels[to] = *from;
  }
  if (hasAlpha) {
    std::vector<uint8_t> alphas(pixels.size() / components);
    for (uint8_t& alpha : alphas) alpha = *std::exchange(from, from + sampleBytes);
    // Must come before the complement below: as stored, white is 255 for inks too.
    if (!isOnPaper(pixels, alphas)) LayOnPaper(pixels, alphas);
  }
  if (image_.cmyk) complement(pixels);  // files store 255 minus the ink
  if (header.mode == kLab && components == 3) ConvertLabToRGB(pixels, labRange_);
}

}  // namespace DEDIRO
