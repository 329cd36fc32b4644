/*
 * Decodes the six PNM formats into packed 1-bit rows or 8-bit samples. Both entry points parse the
 * text header through a Scanner, which reads the stream in blocks and so runs ahead of what it has
 * handed out. Plain files go on with the same Scanner; for raw ones the stream must first be set
 * back to the Scanner's own position. The size the header claims is held against the bytes left
 * before memory is taken.
 */
#include "images/formats/pnm.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "images/decoder_input.h"

namespace DEDIRO {
namespace {

// Reads numbers between white space and comments, byte by byte.
class Scanner {
 public:
  explicit Scanner(CStream& stream) : stream_(stream), start_(stream.GetPos()) {}

  // The first byte that is neither white space nor part of a comment; -1 at the end.
  int next() {
    bool inComment = false;
    for (;;) {
      const int byte = take();
      if (byte == '#') inComment = true;
      // Every byte up to the space counts as white space, control characters included. Inside a
      // comment only a line end or the end of the data gets out.
      if (byte < 0 || (byte > ' ' && !inComment)) return byte;
      if (byte == '\n' || byte == '\r') inComment = false;
    }
  }

  uint32_t number() {
    int byte = next();
    // A minus sign is dropped, so "-72" reads as 72.
    if (byte == '-') byte = take();
    uint32_t value = 0;
    int digits = 0;
    for (; byte >= '0' && byte <= '9'; byte = take()) {
      // Nine digits give at most 999,999,999, which fits 32 bits; a tenth throws.
      if (++digits > 9) throw CDrvException(kImageReadError);
      value = value * 10 + static_cast<uint32_t>(byte - '0');
    }
    if (digits == 0) throw CDrvException(kImageReadError);
    return value;  // the byte behind the number has been taken with it
  }

  // In the stream, of the next byte.
  int64_t position() const { return start_ + taken_; }

 private:
  int take() {
    if (at_ == end_) {
      at_ = 0;
      // A failed read counts as the end of the data, like an empty one.
      end_ = static_cast<size_t>(std::max<int64_t>(stream_.Read(buffer_.data(), buffer_.size()), 0));
      if (end_ == 0) return -1;
    }
    ++taken_;
    return buffer_[at_++];
  }

  CStream& stream_;
  const int64_t start_;
  // Counts the bytes handed out, not those buffered; position() depends on that.
  int64_t taken_ = 0;
  std::array<uint8_t, 4096> buffer_;
  size_t at_ = 0, end_ = 0;
};

struct Header {
  char format = '1';  // 1 to 6
  uint32_t width = 0, height = 0;
  uint32_t maximum = 1;

  bool isPlain() const { return format <= '3'; }
  bool isBitmap() const { return format == '1' || format == '4'; }
  uint32_t components() const { return format == '3' || format == '6' ? 3 : 1; }
  uint32_t bitsPerPixel() const { return isBitmap() ? 1 : 8 * components(); }
  uint64_t samples() const { return uint64_t{width} * height * components(); }
};

// The sample depths that are read; others are refused.
bool isKnownMaximum(const Header& header) {
  // The widths 2, 4, 8 and 9 stand for maximums of 2-3, 8-15, 128-255 and 256-511. A maximum of 0
  // has width 0 and is refused, which keeps toByte from dividing by zero.
  const int bits = std::bit_width(header.maximum);
  if (bits == 1) return header.components() == 1;
  if (bits == 2 || bits == 4 || bits == 8 || bits == 9) return true;
  return header.isPlain() && bits > 9;
}

Header readPNMHeader(Scanner& in) {
  Header header;
  if (in.next() != 'P') throw CDrvException(kImageReadError);
  header.format = static_cast<char>(in.next());
  if (header.format < '1' || header.format > '6') throw CDrvException(kImageReadError);
  header.width = in.number();
  header.height = in.number();
  if (header.isBitmap()) return header;
  header.maximum = in.number();
  if (!isKnownMaximum(header)) throw CDrvException(kImageFormatUnsupported);
  return header;
}

// To 8 bits: full depths lose their low bits, all others are stretched.
uint8_t toByte(uint64_t value, uint32_t maximum) {
  value = std::min<uint64_t>(value, maximum);
  // With 1023 the width is 10, so values shift right by 2 and 1023 gives 255. With 15, a value of
  // 7 gives (1785 + 7) / 15 = 119.
  if (maximum > 255 && std::has_single_bit(maximum + 1)) {
    return static_cast<uint8_t>(value >> (std::bit_width(maximum) - 8));
  }
  return static_cast<uint8_t>((value * 255 + maximum / 2) / maximum);
}

void readPlain(Scanner& in, const Header& header, TImageBuffer& image) {
  for (uint32_t y = 0; y < header.height; ++y) {
    const auto row = image.writableRow(y);
    if (!header.isBitmap()) {
      for (uint8_t& sample : row) sample = toByte(in.number(), header.maximum);
      continue;
    }
    // The loop below only sets bits, so the row must start as zeros.
    std::fill(row.begin(), row.end(), uint8_t{0});
    for (uint32_t x = 0; x < header.width; ++x) {
      // Digits of a bitmap may stand without space between them, hence next() and not number().
      // Pixel 10 is bit 0x20 of byte 1.
      const int digit = in.next();
      if (digit < '0' || digit > '9') throw CDrvException(kImageReadError);
      if (digit == '1') row[x / 8] = static_cast<uint8_t>(row[x / 8] | 0x80 >> x % 8);
    }
  }
}

// A file of which at least half is there is shown, the rest 0.
void readRaw(CStream& stream, const Header& header, TImageBuffer& image) {
  const auto pixels = image.writableData();
  const int64_t size = static_cast<int64_t>(pixels.size());
  // Maximums from 256 on take two bytes a sample, but some writers of 256 mean one.
  if (header.maximum > 255 && bytesLeft(stream) >= 2 * size) {
    Bytes words(static_cast<size_t>(2 * size));
    readExactly(stream, words.data(), 2 * size, kImageReadError);
    for (size_t i = 0; i < pixels.size(); ++i) {
      pixels[i] = toByte(static_cast<uint64_t>(words[2 * i] << 8 | words[2 * i + 1]), header.maximum);
    }
    return;
  }
  const int64_t count = stream.Read(pixels.data(), size);
  // Of 5 bytes at least 3 must be there; a negative count from a failed read is refused here too.
  if (count < (size + 1) / 2) throw CDrvException(kImageReadError);
  std::memset(pixels.data() + count, 0, static_cast<size_t>(size - count));
  // Bitmaps stay packed, and from 255 on the single bytes are taken as they are.
  if (header.isBitmap() || header.maximum >= 255) return;
  for (uint8_t& sample : pixels.first(static_cast<size_t>(count))) sample = toByte(sample, header.maximum);
}

}  // namespace

void CPGMDecoder::readHeader(CStream& stream, int32_t) {
  Scanner in(stream);
  const Header header = readPNMHeader(in);
  describe(header.width, header.height, header.bitsPerPixel());
  image_.inverted = header.isBitmap();
}

void CPGMDecoder::decode(CStream& stream, int32_t) {
  const int64_t end = stream.GetSize();
  Scanner in(stream);
  const Header header = readPNMHeader(in);
  const uint64_t size = pixelBytes(header.width, header.height, header.bitsPerPixel());
  const uint64_t left = static_cast<uint64_t>(std::max<int64_t>(end - in.position(), 0));
  // A plain sample takes at least one byte, so a P3 file of 1000 x 1000 needs 3,000,000 bytes
  // behind its header; a P6 file of that size needs half as many. Nine-digit sides keep samples()
  // within 64 bits.
  if ((header.isPlain() ? header.samples() : size / 2) > left) throw CDrvException(kImageReadError);
  image_.Allocate(header.width, header.height, static_cast<uint16_t>(header.bitsPerPixel()));
  image_.inverted = header.isBitmap();
  if (header.isPlain()) return readPlain(in, header, image_);
  // The Scanner may have buffered pixels already; without this step they would be lost.
  stream.SetPos(in.position());
  readRaw(stream, header, image_);
}

}  // namespace DEDIRO
