/*
 * Writes BMP files, makes the encoder for a format and gives all encoders their common error
 * handling. Encode and Close run the virtual methods inside guarded, which turns exceptions and
 * stream errors into one code. The BMP encoder builds its header and palette in memory, writes
 * them at once and then sends the rows through EncoderRows.
 */
#include "images/encoder.h"

#include <cstdio>
#include <new>

#include "images/encoder_rows.h"
#include "images/resolution.h"

namespace DEDIRO {
namespace {

// Collects header fields with the lowest byte first, whatever the byte order of the machine:
// u16(0x1234) adds 0x34, then 0x12.
class LittleEndianWriter {
 public:
  void u8(uint32_t v) { bytes_.push_back(static_cast<uint8_t>(v)); }
  void u16(uint32_t v) {
    u8(v);
    u8(v >> 8);
  }
  void u32(uint32_t v) {
    u16(v);
    u16(v >> 16);
  }
  const std::vector<uint8_t>& bytes() const { return bytes_; }

 private:
  std::vector<uint8_t> bytes_;
};

// Entries of B, G, R, 0. Both ends of the gray ramp also serve one bit.
void writeBMPPalette(const TImageBuffer& image, LittleEndianWriter& out) {
  const auto gray = [&](uint32_t level) { out.u32(level | level << 8 | level << 16); };
  if (image.bitsPerPixel == 1) {
    gray(image.inverted ? 255 : 0);
    gray(image.inverted ? 0 : 255);
    return;
  }
  const uint32_t count = image.paletteCount();
  // The header promises 256 entries for 8 bits, so a shorter palette is filled up with black.
  // Without a palette, entry i is gray level i.
  for (uint32_t i = 0; i < 256; ++i) {
    if (count == 0 || image.paletteEntrySize == 1) {
      gray(count == 0 ? i : i < count ? image.PaletteColor(i) : 0);
      continue;
    }
    const uint32_t color = i < count ? image.PaletteColor(i) : 0;
    // The lowest byte of the colour moves up to the third place, where the file has red: 0x0000FF
    // becomes 0xFF0000 and is written as 00 00 FF 00.
    out.u32((color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF));
  }
}

}  // namespace

int32_t IEncoder::Encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) {
  // A quality of 850 arrives as 85.
  return guarded([&] { encode(image, compression, level, quality > 100 ? quality / 10 : quality); });
}

int32_t IEncoder::Close() {
  return guarded([&] { close(); });
}

// What went wrong with the stream is the reason of all that follows. A full disk may show only when buffered
// bytes are written, here or by a seek.
int32_t IEncoder::guarded(const std::function<void()>& work) {
  int32_t code = 0;
  try {
    work();
  } catch (const CDrvException& e) {
    code = e.code();
  } catch (const std::bad_alloc&) {
    code = kOutOfMemory;
  }
  if (stream_.GetError() < 0) return stream_.GetError();
  FILE* file = stream_.IsMemoryMode() ? nullptr : stream_.GetFile();
  if (file && (std::fflush(file) != 0 || std::ferror(file))) return kCannotWriteFile;
  return code;
}

void CBMPEncoder::encode(const TImageBuffer& image, int32_t, int32_t, int32_t) {
  const uint32_t bits = image.bitsPerPixel;
  const bool isIndexed = bits == 1 || bits == 8;
  if (!isIndexed && bits != 24 && (bits != 32 || image.cmyk)) throw CDrvException(kPixelFormatUnsupported);
  if (bits == 8 && image.paletteCount() > 0 && image.paletteKind() == 1)
    throw CDrvException(kPixelFormatUnsupported);

  // BMP rows end on four bytes: 5 pixels of 24 bits take 15 bytes and are written as 16.
  EncoderRows rows(image, {.swapRedBlue = bits >= 24 && !image.bgr, .alignBits = 32});
  // 14 bytes of file header and 40 of bitmap header come before the palette, so pixels begin at
  // 54, at 62 with 1 bit and at 1078 with 8 bits.
  const uint32_t colors = isIndexed ? 1u << bits : 0, pixelsAt = 54 + 4 * colors;
  const auto size = static_cast<uint32_t>(rows.size() * image.height);
  LittleEndianWriter header;
  header.u8('B');
  header.u8('M');
  header.u32(pixelsAt + size);
  header.u32(0);
  header.u32(pixelsAt);
  header.u32(40);
  header.u32(image.width);
  header.u32(image.height);
  header.u16(1);
  header.u16(bits);
  header.u32(0);
  header.u32(size);
  header.u32(toDotsPerMetre(resolutionX_));
  header.u32(toDotsPerMetre(resolutionY_));
  header.u32(colors);
  header.u32(colors);
  if (isIndexed) writeBMPPalette(image, header);

  const auto write = [&](const uint8_t* bytes, size_t count) {
    // A short write must throw to stop the loop; guarded replaces this code with the stream's own
    // error if there is one.
    if (stream_.Write(bytes, static_cast<int64_t>(count)) != static_cast<int64_t>(count))
      throw CDrvException(kOutOfMemory);
  };
  write(header.bytes().data(), header.bytes().size());
  // The positive height in the header means that the last row comes first.
  for (uint32_t y = image.height; y-- > 0;) write(rows.read(y), rows.size());
}

std::unique_ptr<IEncoder> MakeEncoder(EncoderFormat format, CStream& stream) {
  switch (format) {
    case efTIFF:
      return std::make_unique<CTIFEncoder>(stream);
    case efJPEG:
      return std::make_unique<CJPGEncoder>(stream);
    case efPNG:
      return std::make_unique<CPNGEncoder>(stream);
    case efBMP:
      return std::make_unique<CBMPEncoder>(stream);
    case efJPEG2000:
      return std::make_unique<CJP2Encoder>(stream);
  }
  return nullptr;
}

}  // namespace DEDIRO
