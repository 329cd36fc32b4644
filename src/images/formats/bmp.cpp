/*
 * Decodes bitmaps with or without file header into an image buffer. decode reads the header, then
 * masks, profile and palette, and only then the pixels, as plain rows or as runs drawn by RunPen.
 * Pixels of 16 bits, and those of 32 bits with masks or alpha, are finally expanded to 24-bit RGB.
 * Positions are kept relative to the start of the file or of the bitmap header, because the steps
 * in between move the stream. A JPEG or PNG inside is only located here, not decoded.
 */
#include "images/formats/bmp.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <cstring>

#include "foundation/bytes.h"
#include "images/decoder_input.h"
#include "images/pixels/paper.h"
#include "images/resolution.h"

namespace DEDIRO {
namespace {

enum Compression : uint32_t { kNone = 0, kRuns8 = 1, kRuns4 = 2, kBitFields = 3, kJPEG = 4, kPNG = 5 };

constexpr int64_t kFileHeaderSize = 14;
constexpr uint32_t kEmbeddedProfile = 0x4D424544;

[[noreturn]] void fail() { throw CDrvException(kImageReadError); }

// Reads the header at the stream's position and leaves it behind its first 12 or 40 bytes.
BitmapHeader readBitmapHeader(CStream& stream) {
  std::array<uint8_t, 40> bytes{};
  // A core header is just 12 bytes long, so no more may be required before its size is known.
  readExactly(stream, bytes.data(), 12, kImageReadError);
  const ByteReader in(bytes, kImageReadError);
  BitmapHeader header;
  header.size = in.u32le(0);
  if (header.isCore()) {
    header.width = in.u16le(4);
    header.height = in.u16le(6);
    header.bitsPerPixel = in.u16le(10);
    if (in.u16le(8) != 1 || header.bitsPerPixel < 1 || header.bitsPerPixel > 24) fail();
    return header;
  }
  if (header.size != 40 && header.size != 108 && header.size != 124) fail();
  // Longer headers are read only up to byte 40; callers skip the rest by header.size.
  readExactly(stream, bytes.data() + 12, 28, kImageReadError);
  // 64 bits are needed for std::abs: the lowest 32-bit value, -2147483648, has no positive
  // counterpart in 32 bits.
  const int64_t width = in.i32le(4), height = in.i32le(8);
  header.width = static_cast<uint32_t>(std::abs(width));
  header.height = static_cast<uint32_t>(std::abs(height));
  // A negative height means that the top row comes first.
  header.bottomUp = height > 0;
  header.bitsPerPixel = in.u16le(14);
  header.compression = in.u32le(16);
  header.perMetreX = in.i32le(24);
  header.perMetreY = in.i32le(28);
  header.colorsUsed = in.u32le(32);
  const bool carriesImage = header.compression == kJPEG || header.compression == kPNG;
  if (in.u16le(12) != 1 || header.bitsPerPixel > 32 || (header.bitsPerPixel == 0 && !carriesImage)) fail();
  return header;
}

// Checks the file header and moves to the bitmap header. Returns where the pixels begin.
int64_t enterFile(CStream& stream) {
  // Measured before the file header is read, since the file size in it counts from the letters BM.
  const int64_t left = bytesLeft(stream);
  std::array<uint8_t, kFileHeaderSize> bytes{};
  readExactly(stream, bytes.data(), kFileHeaderSize, kImageReadError);
  const ByteReader in(bytes, kImageReadError);
  if (in.u8(0) != 'B' || in.u8(1) != 'M') fail();
  const int64_t fileSize = in.u32le(2), pixelsAt = in.u32le(10);
  // Bytes behind the declared end are allowed, missing ones are not.
  if (fileSize > left) throw CDrvException(kShortBuffer);
  if (pixelsAt > fileSize) fail();
  return pixelsAt;
}

// Reads past the whole file header but checks only the letters, so size and embedded image can
// still be found when the file is cut.
void skipSignature(CStream& stream) {
  std::array<char, kFileHeaderSize> bytes{};
  readExactly(stream, bytes.data(), kFileHeaderSize, kImageReadError);
  if (bytes[0] != 'B' || bytes[1] != 'M') fail();
}

bool isPixelDepth(uint32_t bits) {
  return bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
}

uint32_t defaultColors(uint32_t bitsPerPixel) { return bitsPerPixel <= 8 ? 1u << bitsPerPixel : 0; }

using Color = std::array<uint8_t, 3>;
constexpr Color kWhite = {255, 255, 255};

// What colour indexes mean when the metafile has no palette: the twenty system colours at both ends, a colour
// cube and a gray ramp between them.
const std::array<Color, 256>& defaultPalette() {
  // Built at the first use and then shared by all decoders.
  static const std::array<Color, 256> palette = [] {
    std::array<Color, 256> colors{{{0, 0, 0},
                                   {128, 0, 0},
                                   {0, 128, 0},
                                   {128, 128, 0},
                                   {0, 0, 128},
                                   {128, 0, 128},
                                   {0, 128, 128},
                                   {192, 192, 192},
                                   {192, 220, 192},
                                   {166, 202, 240}}};
    constexpr Color kLast[] = {{255, 251, 240}, {58, 110, 165}, {128, 128, 128}, {255, 0, 0},
                               {0, 255, 0},     {255, 255, 0},  {0, 0, 255},     {255, 0, 255},
                               {0, 255, 255},   {255, 255, 255}};
    // Entries 10 to 225 are a cube of six levels for each component, 51 apart. For i = 100 the
    // digits are 2, 4 and 4, which gives 102, 204, 204.
    for (int i = 0; i < 216; ++i) {
      colors[10 + i] = {static_cast<uint8_t>(i / 36 * 51), static_cast<uint8_t>(i / 6 % 6 * 51),
                        static_cast<uint8_t>(i % 6 * 51)};
    }
    // Twenty grays from 80 to 232 in steps of 8.
    for (int i = 226; i < 246; ++i) colors[i].fill(static_cast<uint8_t>((i - 216) * 8));
    std::copy(std::begin(kLast), std::end(kLast), colors.begin() + 246);
    return colors;
  }();
  return palette;
}

// One colour component of a pixel word: its mask, and the byte for each value that the mask can leave.
struct Channel {
  uint32_t mask = 0;
  int shift = 0;
  std::array<uint8_t, 256> bytes{};

  // A mask has at most 8 counting bits after makeChannel, so the index stays below 256.
  uint8_t of(uint32_t pixel) const { return bytes[(pixel & mask) >> shift]; }
};

// Levels of the 16-bit formats with 5 bits (or 6, of which 5 count). They are lighter than exact ones; such
// bitmaps have always looked so here.
constexpr uint8_t level5(uint32_t v) { return v == 0 ? 0 : v == 31 ? 255 : static_cast<uint8_t>(8 * v + 8); }

// `most`: how many of the highest bits count.
Channel makeChannel(uint32_t mask, int most) {
  Channel channel;
  // A channel without mask reads as 0 for every pixel, as its table stays empty.
  if (mask == 0) return channel;
  // Low bits beyond `most` are cut off. Mask 0x7E0 with 5 bits has top 11 and width 5, so the
  // shift is 6 and the mask becomes 0x7C0.
  const int top = std::bit_width(mask), width = std::min<int>(top - std::countr_zero(mask), most);
  channel.shift = top - width;
  channel.mask = mask >> channel.shift << channel.shift;
  const uint32_t last = (1u << width) - 1;
  for (uint32_t v = 0; v <= last; ++v) {
    // Other widths are spread over 0 to 255 and rounded: with 4 bits, 7 becomes (7 * 255 + 7) / 15
    // = 119.
    channel.bytes[v] = width == 5 ? level5(v) : static_cast<uint8_t>((v * 255 + last / 2) / last);
  }
  return channel;
}

// Lowest byte first; p[2] and p[3] are touched only for 4 bytes, so the last 16-bit pixel of a row
// is not overrun.
uint32_t pixelWord(const uint8_t* p, size_t bytes) {
  uint32_t word = static_cast<uint32_t>(p[0] | p[1] << 8);
  return bytes == 4 ? word | static_cast<uint32_t>(p[2]) << 16 | static_cast<uint32_t>(p[3]) << 24 : word;
}

// Draws runs of 8- or 4-bit pixels into an empty image, in the file's row order. What would go beyond a row
// is left out.
class RunPen {
 public:
  RunPen(TImageBuffer& image, bool bottomUp) : image_(image), bottomUp_(bottomUp) { enterRow(); }

  bool isBelowImage() const { return y_ >= image_.height; }
  void startNextRow() {
    x_ = 0;
    move(0, 1);
  }
  void move(uint32_t dx, uint32_t dy) {
    // Stopping at the width keeps a long move inside the row; put then draws nothing until the
    // next row.
    x_ = std::min<uint64_t>(x_ + dx, image_.width);
    y_ += dy;
    enterRow();
  }
  // The byte holds one pixel, or two that take turns.
  void repeat(uint8_t byte, uint32_t count) {
    // In 4-bit images 0x3A with a count of 5 draws 3, A, 3, A, 3.
    for (uint32_t i = 0; i < count; ++i) put(pixelOf(&byte, isNibbles_ ? i % 2 : 0));
  }
  void copy(const uint8_t* from, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) put(pixelOf(from, i));
  }

 private:
  void enterRow() {
    // row_ keeps the last valid row here, so callers must ask isBelowImage before they draw.
    if (isBelowImage()) return;
    // Runs follow the file's order, so in a bottom-up file of 3 rows the first one goes to row 2.
    row_ = image_.writableRow(static_cast<uint32_t>(bottomUp_ ? image_.height - 1 - y_ : y_));
  }
  uint32_t pixelOf(const uint8_t* from, uint32_t i) const {
    return isNibbles_ ? from[i / 2] >> (i % 2 ? 0 : 4) & 15 : from[i];
  }
  void put(uint32_t pixel) {
    if (x_ >= image_.width) return;
    uint8_t& byte = row_[isNibbles_ ? x_ / 2 : x_];
    // The nibble is merged by OR. That works because the image starts as zeros and the pen only
    // moves forward, so no pixel is drawn twice.
    byte = static_cast<uint8_t>(isNibbles_ ? byte | pixel << (x_ % 2 ? 0 : 4) : pixel);
    ++x_;
  }

  TImageBuffer& image_;
  // isNibbles_ reads image_, which must therefore stay declared before it.
  const bool bottomUp_, isNibbles_ = image_.bitsPerPixel == 4;
  uint64_t x_ = 0, y_ = 0;
  std::span<uint8_t> row_;
};

// The colour of a pixel with alpha on white paper. Alpha-blend records bring colours already multiplied by
// alpha.
uint8_t overWhite(uint8_t color, uint32_t alpha, uint32_t constantAlpha) {
  if (alpha == 0) return 255;
  // The colour already contains its alpha, so only the white behind it is added: colour 64 with
  // alpha 128 and constant 255 gives 64 + 255 - 128 = 191. The limit of 255 catches colours
  // greater than their alpha.
  const uint32_t shown = (color * constantAlpha + 127) / 255, cover = (alpha * constantAlpha + 127) / 255;
  return static_cast<uint8_t>(std::min(255u, shown + 255 - cover));
}

}  // namespace

void CBMPDecoder::readHeader(CStream& stream, int32_t) {
  if (hasFileHeader_) skipSignature(stream);
  const BitmapHeader header = readBitmapHeader(stream);
  // describe refuses a depth of 0, which is legal when a JPEG or PNG is inside; it gets 1 here and
  // the 0 is put back below.
  describe(header.width, header.height, std::max<uint32_t>(header.bitsPerPixel, 1));
  if (header.bitsPerPixel == 0) image_.bitsPerPixel = 0;  // the image inside knows
}

void CBMPDecoder::readResolution(CStream& stream, int32_t, uint32_t& x, uint32_t& y) {
  if (hasFileHeader_) enterFile(stream);
  const BitmapHeader header = readBitmapHeader(stream);
  x = toldDots(toDotsPerInch(static_cast<float>(header.perMetreX)));
  y = toldDots(toDotsPerInch(static_cast<float>(header.perMetreY)));
}

CBMPDecoder::Embedded CBMPDecoder::GetEmbeddedCompression(CStream& stream) const {
  if (hasFileHeader_) skipSignature(stream);
  const BitmapHeader header = readBitmapHeader(stream);
  // Counted from where the stream stood at the call: 14 + 40 = 54 for a file with the short
  // header.
  const int64_t offset = header.size + (hasFileHeader_ ? kFileHeaderSize : 0);
  if (header.compression == kJPEG) return {ifJPEG, offset};
  if (header.compression == kPNG) return {ifPNG, offset};
  return {};
}

void CBMPDecoder::decode(CStream& stream, int32_t page) {
  // Without a file header there are no pages, and the argument carries the blend function of a
  // metafile record instead.
  blendFunction_ = hasFileHeader_ ? 0 : static_cast<uint32_t>(page);
  const int64_t start = stream.GetPos(), end = stream.GetSize();
  const int64_t pixelsAt = hasFileHeader_ ? enterFile(stream) : 0;
  const int64_t headerAt = stream.GetPos();
  const BitmapHeader header = readBitmapHeader(stream);
  if (header.bitsPerPixel == 0) fail();
  resolutionX_ = toDotsPerInch(static_cast<float>(header.perMetreX));
  resolutionY_ = toDotsPerInch(static_cast<float>(header.perMetreY));

  BitFields masks;
  int64_t next = headerAt + header.size;
  if (header.compression == kBitFields) {
    std::array<uint8_t, 16> bytes{};
    // Behind a 40-byte header the three masks are extra data; in longer headers four masks are
    // part of the header. Both begin at byte 40, but only the first case moves the palette, by 12
    // bytes.
    const int64_t size = header.size == 40 ? 12 : 16;  // the old header knows no alpha
    stream.SetPos(headerAt + 40);
    readExactly(stream, bytes.data(), size, kImageReadError);
    const ByteReader in(bytes, kImageReadError);
    masks = {in.u32le(0), in.u32le(4), in.u32le(8), hasFileHeader_ ? in.u32le(12) : 0};
    if (header.size == 40) next += size;
  }
  if (header.size == 124) readColorProfile(stream, headerAt, end);
  // Reading masks or profile has moved the stream, so it is set to the palette again.
  stream.SetPos(next);

  // Plain pixels have a known size, so what exceeds it is room for the palette. 10 x 10 pixels of
  // 8 bits take 12 * 10 = 120 bytes; with 1144 bytes left, 1024 remain for 256 entries. The size
  // of packed data is unknown, so the palette may use all that is left.
  const int64_t size = static_cast<int64_t>(pixelBytes(header.width, header.height, header.bitsPerPixel, 32));
  image_.bgr = header.bitsPerPixel >= 16;
  const int64_t left = end - next;
  const bool packed = header.compression != kNone;
  if (header.bitsPerPixel < 16 && (left > size || packed))
    readPalette(stream, header, packed ? left : left - size);
  dropMonoPalette(header);
  // When the file gives no offset, or there is no file header, the pixels follow right where the
  // palette ended.
  if (pixelsAt != 0) stream.SetPos(start + pixelsAt);

  // The kind of runs must fit the depth; any other pairing is refused by the check for plain rows.
  const bool runs = (header.bitsPerPixel == 8 && header.compression == kRuns8) ||
                    (header.bitsPerPixel == 4 && header.compression == kRuns4);
  const bool fields = header.bitsPerPixel == 16 ||
                      (header.bitsPerPixel == 32 && (header.compression == kBitFields || blendsAlpha()));
  if (runs) return expandRuns(stream, header);
  const bool isPlain =
      header.compression == kNone || (header.compression == kBitFields && header.bitsPerPixel >= 16);
  if (!isPlain || !isPixelDepth(header.bitsPerPixel)) fail();
  readRows(stream, header);
  if (!fields) return;
  if (header.compression == kNone) {
    const bool isWord = header.bitsPerPixel == 16;
    // Without masks, 16 bits mean 5 for each colour with the top bit unused, and 32 bits mean 8
    // for each.
    masks = isWord ? BitFields{0x7C00, 0x3E0, 0x1F} : BitFields{0xFF0000, 0xFF00, 0xFF};
  }
  if (masks.red == 0 && masks.green == 0 && masks.blue == 0xFFFFFFFF) fail();
  expandBitFields(masks);
}

void CBMPDecoder::readColorProfile(CStream& stream, int64_t headerAt, int64_t end) {
  std::array<uint8_t, 124> bytes{};
  stream.SetPos(headerAt);
  readExactly(stream, bytes.data(), bytes.size(), kImageReadError);
  const ByteReader in(bytes, kImageReadError);
  // The profile's offset counts from the bitmap header, not from the file. 64-bit sums keep two
  // large 32-bit fields from wrapping round.
  const int64_t at = headerAt + in.u32le(112), size = in.u32le(116);
  // A profile that is absent or reaches beyond the stream is ignored, and the picture is still
  // decoded.
  if (in.u32le(56) != kEmbeddedProfile || size == 0 || at + size > end) return;
  Bytes profile(static_cast<size_t>(size));
  stream.SetPos(at);
  readExactly(stream, profile.data(), size, kImageReadError);
  profile_.AttachBuffer(std::move(profile));
}

// `room`: how many bytes the palette can take before the pixels begin.
void CBMPDecoder::readPalette(CStream& stream, const BitmapHeader& header, int64_t room) {
  const int64_t declared = header.colorsUsed ? header.colorsUsed : defaultColors(header.bitsPerPixel);
  // Surplus entries are read, to get past them, but not kept: 300 declared colours at 8 bits leave
  // 256.
  const int64_t count = std::min<int64_t>(declared, int64_t{1} << header.bitsPerPixel);
  const int64_t entrySize = header.isCore() ? 3 : 4;
  // Too little room for full colours means 16-bit indexes, which must then fill it exactly. For 16
  // colours with 4-byte entries, 64 bytes or more are colours, 32 are indexes, and other sizes
  // fail.
  const bool isIndexes = room < declared * entrySize;
  if (isIndexes && room != declared * 2) fail();

  // Both cases have shown that `room` holds this many bytes, so a huge declared count cannot cause
  // a huge allocation.
  std::vector<uint8_t> stored(static_cast<size_t>(declared * (isIndexes ? 2 : entrySize)));
  readExactly(stream, stored.data(), static_cast<int64_t>(stored.size()), kReadFailed);
  // The logical palette has four bytes for each entry and counts only if it covers all declared
  // colours; otherwise the default palette is used.
  const bool usesLogical = logicalPalette_.size() / 4 >= static_cast<size_t>(declared);
  const auto colorOfIndex = [&](size_t index) -> Color {
    if (!usesLogical) return index < 256 ? defaultPalette()[index] : kWhite;
    if (index >= logicalPalette_.size() / 4) return kWhite;
    const auto entry = logicalPalette_.subspan(index * 4, 3);
    return {entry[0], entry[1], entry[2]};
  };
  image_.palette.reserve(static_cast<size_t>(count) * 3);
  for (int64_t i = 0; i < count; ++i) {
    const uint8_t* entry = stored.data() + i * (isIndexes ? 2 : entrySize);
    // Stored colours are B, G, R; the image wants R, G, B.
    const Color color =
        isIndexes ? colorOfIndex(entry[0] | entry[1] << 8) : Color{entry[2], entry[1], entry[0]};
    image_.palette.insert(image_.palette.end(), color.begin(), color.end());
  }
}

// Black and white images need no palette.
void CBMPDecoder::dropMonoPalette(const BitmapHeader& header) {
  // Two entries of three bytes; a palette with a single colour stays.
  if (header.bitsPerPixel != 1 || image_.palette.size() != 6) return;
  const auto isBlack = [](const uint8_t* c) { return c[0] == 0 && c[1] == 0 && c[2] == 0; };
  const auto isWhite = [](const uint8_t* c) { return c[0] >= 250 && c[1] >= 250 && c[2] >= 250; };
  const uint8_t* zero = image_.palette.data();
  const uint8_t* one = zero + 3;
  if (!(isBlack(zero) && isWhite(one)) && !(isWhite(zero) && isBlack(one))) return;
  // The flag keeps what the palette said, namely that 0 is white. Nearly white, from 250 on,
  // counts as white.
  image_.inverted = isWhite(zero);
  image_.palette.clear();
}

void CBMPDecoder::readRows(CStream& stream, const BitmapHeader& header) {
  const int64_t stride = static_cast<int64_t>(rowBytes(header.width, header.bitsPerPixel, 32));
  const int64_t size = stride * header.height;
  // Checked before the allocation, so memory is taken only for bytes that the stream has.
  if (bytesLeft(stream) < size) throw CDrvException(kShortBuffer);
  Bytes rows(static_cast<size_t>(size));
  readExactly(stream, rows.data(), size, kReadFailed);
  // The rows stay in file order; a negative stride marks those that begin at the bottom.
  image_.Assign(std::move(rows), header.width, header.height, header.bottomUp ? -stride : stride,
                header.bitsPerPixel);
}

// Runs of 8- and 4-bit pixels. What the data leaves out is colour 0; a damaged run ends at the border.
void CBMPDecoder::expandRuns(CStream& stream, const BitmapHeader& header) {
  const RestOfStream rest(stream);
  const auto in = rest.bytes();
  // One pair of bytes draws at most 255 pixels. The added term allows about 64 MB whatever the
  // size of the data, which requirePlausible doubles.
  requirePlausible(pixelBytes(header.width, header.height, header.bitsPerPixel),
                   in.size() + kBlankSheet / 255, 255);
  image_.Allocate(header.width, header.height, header.bitsPerPixel);
  // Needed for pixels that the runs skip and for the OR in RunPen.
  std::memset(image_.writableData().data(), 0, image_.data().size());

  RunPen pen(image_, header.bottomUp);
  size_t at = 0;
  // Data that ends early is no error; the rest of the image stays colour 0.
  while (!pen.isBelowImage() && at + 1 < in.size()) {
    const uint32_t count = in[at], value = in[at + 1];
    at += 2;
    // A count above 0 repeats the value. After a count of 0 the value is a command: 0 ends the
    // row, 1 the image, 2 moves the pen, and from 3 on it is the number of pixels that follow
    // literally.
    if (count > 0) {
      pen.repeat(static_cast<uint8_t>(value), count);
    } else if (value == 0) {
      pen.startNextRow();
    } else if (value == 1) {
      break;
    } else if (value == 2) {
      if (at + 1 >= in.size()) break;
      pen.move(in[at], in[at + 1]);
      at += 2;
    } else {
      const size_t length = (value * header.bitsPerPixel + 7) / 8;
      if (length > in.size() - at) break;
      pen.copy(&in[at], value);
      // Literal pixels are padded to an even length: 5 pixels of 4 bits take 3 bytes and a fourth
      // is skipped. If this passes the end, the loop stops.
      at += length + length % 2;
    }
  }
}

void CBMPDecoder::expandBitFields(const BitFields& masks) {
  const size_t bytes = image_.bitsPerPixel / 8;
  const int most = bytes == 2 ? 5 : 8;
  const Channel red = makeChannel(masks.red, most), green = makeChannel(masks.green, most),
                blue = makeChannel(masks.blue, most), alpha = makeChannel(masks.alpha, most);
  const bool isBlended = bytes == 4 && blendsAlpha();
  const uint32_t constantAlpha = blendFunction_ >> 16 & 0xFF;

  // The pixels change their size, so they go to a second image, which replaces the first at the
  // end.
  TImageBuffer rgb;
  rgb.Allocate(image_.width, image_.height, 24);
  std::vector<uint8_t> alphas;
  if (isBlended) {
    clearPixels_.Allocate(image_.width, image_.height, 1);
    std::ranges::fill(clearPixels_.writableData(), uint8_t{0});
  }
  for (uint32_t y = 0; y < image_.height; ++y) {
    const uint8_t* from = image_.row(y).data();
    uint8_t* to = rgb.writableRow(y).data();
    for (uint32_t x = 0; x < image_.width; ++x, from += bytes, to += 3) {
      const uint32_t pixel = pixelWord(from, bytes);
      to[0] = red.of(pixel);
      to[1] = green.of(pixel);
      to[2] = blue.of(pixel);
      if (masks.alpha != 0) alphas.push_back(alpha.of(pixel));
      if (!isBlended) continue;
      // The leftmost pixel is the highest bit: x = 10 sets 0x20 in byte 1.
      if (pixel >> 24 == 0) clearPixels_.writableRow(y)[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
      // The alpha comes straight from the top byte, as bitmaps without file header get no alpha
      // mask in decode.
      for (int c = 0; c < 3; ++c) to[c] = overWhite(to[c], pixel >> 24, constantAlpha);
    }
  }
  // Many programs leave the alphas 0 and mean an opaque picture.
  if (std::ranges::any_of(alphas, [](uint8_t each) { return each != 0; }))
    LayOnPaper(rgb.writableData(), alphas);
  image_ = std::move(rgb);
}

}  // namespace DEDIRO
