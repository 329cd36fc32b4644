#include "images/formats/gif.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "foundation/bytes.h"
#include "images/decoder_input.h"
#include "images/pixels/paper.h"

namespace DEDIRO {
namespace {

constexpr uint8_t kImageSeparator = 0x2C, kExtension = 0x21, kTrailer = 0x3B;
constexpr uint8_t kGraphicControl = 0xF9, kPlainText = 0x01, kComment = 0xFE, kApplication = 0xFF;
constexpr uint64_t kPixelsPerByte = 4096;  // no code of the compression yields more

// Reads a GIF front to back; a step that leaves the data throws.
class Cursor {
 public:
  Cursor(std::span<const uint8_t> data, int32_t failure) : in_(data, failure) {}

  uint8_t u8() { return in_.u8(at_++); }
  uint16_t u16() {
    at_ += 2;
    return in_.u16le(at_ - 2);
  }
  std::span<const uint8_t> bytes(uint64_t count) {
    at_ += count;
    return in_.bytes(at_ - count, count);
  }
  // The next block of data; empty at the end of the blocks.
  std::span<const uint8_t> block() { return bytes(u8()); }
  std::span<const uint8_t> rest() const { return in_.bytes(at_, in_.size() - at_); }

 private:
  ByteReader in_;
  uint64_t at_ = 0;
};

struct Header {
  uint32_t width = 0, height = 0;
  bool isInterlaced = false;
  std::span<const uint8_t> palette;
  int16_t transparentIndex = -1;
};

// A colour table of the size in the low bits of `flags`; empty when their high bit says that there is none.
std::span<const uint8_t> colorTable(Cursor& in, uint8_t flags) {
  return flags & 0x80 ? in.bytes(size_t{6} << (flags & 7)) : std::span<const uint8_t>();
}

// Moves behind the first image separator. Returns the transparent index of the last graphic control, or -1.
int16_t skipExtensions(Cursor& in) {
  int16_t transparentIndex = -1;
  for (uint8_t byte = in.u8(); byte != kImageSeparator;) {
    if (byte == kTrailer) throw CDrvException(kImageReadError);
    const bool isExtension = byte == kExtension;
    byte = in.u8();
    if (!isExtension) continue;
    if (byte == kGraphicControl) {
      const auto control = in.bytes(6);  // size, flags, delay, transparent index, end
      transparentIndex = control[1] & 1 ? control[4] : -1;
      byte = in.u8();
    } else if (byte == kPlainText || byte == kComment || byte == kApplication) {
      while (!in.block().empty()) continue;
      byte = in.u8();
    }
  }
  return transparentIndex;
}

// Reads up to the compressed pixels of the first image.
Header readFirstImage(Cursor& in) {
  const auto signature = in.bytes(6);
  if ((signature[0] | 0x20) != 'g' || (signature[1] | 0x20) != 'i' || (signature[2] | 0x20) != 'f') {
    throw CDrvException(kImageSignatureInvalid);
  }
  const uint32_t screenWidth = in.u16(), screenHeight = in.u16();
  const uint8_t screenFlags = in.bytes(3)[0];
  Header header;
  header.palette = colorTable(in, screenFlags);
  header.transparentIndex = skipExtensions(in);
  in.bytes(4);  // the place on the screen
  header.width = in.u16();
  header.height = in.u16();
  if (header.width == 0) header.width = screenWidth;
  if (header.height == 0) header.height = screenHeight;
  const uint8_t flags = in.u8();
  header.isInterlaced = flags & 0x40;
  if (const auto local = colorTable(in, flags); !local.empty()) header.palette = local;
  if (header.transparentIndex >= static_cast<int64_t>(header.palette.size() / 3))
    header.transparentIndex = -1;
  return header;
}

// The GIF variant of LZW: codes of growing length, the lowest bit first. Each code stands for an earlier
// string and one more byte; strings are written back to front straight into the pixels.
class Decompressor {
 public:
  Decompressor(int minimumBits, std::span<uint8_t> out)
      : clear_(1u << minimumBits), minimumBits_(minimumBits), out_(out) {
    for (uint32_t i = 0; i < clear_; ++i)
      codes_[i] = {0, 1, static_cast<uint8_t>(i), static_cast<uint8_t>(i)};
    reset();
  }

  // Takes the next bytes; false at the end of the stream or of the picture.
  bool feed(std::span<const uint8_t> block) {
    for (uint8_t byte : block) {
      bits_ |= static_cast<uint32_t>(byte) << bitCount_;
      bitCount_ += 8;
      while (bitCount_ >= codeBits_) {
        const uint32_t code = bits_ & ((1u << codeBits_) - 1);
        bits_ >>= codeBits_;
        bitCount_ -= codeBits_;
        if (!take(code)) return false;
      }
    }
    return true;
  }
  bool isComplete() const { return written_ == out_.size(); }

 private:
  static constexpr uint32_t kMaxCodes = 4096, kNone = kMaxCodes;
  struct Code {
    uint16_t prefix, length;
    uint8_t first, last;
  };

  void reset() {
    codeBits_ = minimumBits_ + 1;
    next_ = clear_ + 2;
    previous_ = kNone;
  }

  bool take(uint32_t code) {
    if (code == clear_) {
      reset();
      return true;
    }
    if (code == clear_ + 1) return false;
    if (previous_ == kNone) {
      if (code > clear_) return true;  // nothing has been defined yet that it could mean
    } else {
      if (code > next_ || (code == next_ && next_ == kMaxCodes)) return true;
      if (next_ < kMaxCodes) define(code);
    }
    write(code);
    previous_ = code;
    return written_ < out_.size();
  }

  // A new string: the previous one and the first byte of this one, which may be the new string itself.
  void define(uint32_t code) {
    const Code& previous = codes_[previous_];
    const uint8_t last = code == next_ ? previous.first : codes_[code].first;
    codes_[next_] = {static_cast<uint16_t>(previous_), static_cast<uint16_t>(previous.length + 1),
                     previous.first, last};
    if (++next_ >= 1u << codeBits_ && codeBits_ < 12) ++codeBits_;
  }

  void write(uint32_t code) {
    const size_t length = codes_[code].length, room = out_.size() - written_;
    for (size_t i = length; i-- > 0; code = codes_[code].prefix) {
      if (i < room) out_[written_ + i] = codes_[code].last;
    }
    written_ += std::min(length, room);
  }

  const uint32_t clear_;
  const int minimumBits_;
  std::span<uint8_t> out_;
  size_t written_ = 0;
  uint32_t bits_ = 0;
  int bitCount_ = 0, codeBits_ = 0;
  uint32_t next_ = 0, previous_ = kNone;
  std::array<Code, kMaxCodes> codes_{};
};

// Interlaced rows come in four passes.
void restoreRowOrder(TImageBuffer& image) {
  TImageBuffer sorted;
  sorted.Allocate(image.width, image.height, 8);
  constexpr struct { uint32_t first, step; } kPasses[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  uint32_t from = 0;
  for (const auto& pass : kPasses) {
    for (uint32_t y = pass.first; y < image.height; y += pass.step) {
      std::memcpy(sorted.writableRow(y).data(), image.row(from++).data(), image.width);
    }
  }
  sorted.palette = std::move(image.palette);
  image = std::move(sorted);
}

}  // namespace

void CGIFDecoder::layOnPaper() {
  if (transparentIndex_ < 0) return;
  const auto clear = static_cast<uint32_t>(transparentIndex_);
  if (keepsClearColor(image_.PaletteColor(clear))) return;
  std::vector<uint8_t> alphas(clear + 1, 255);
  alphas.back() = 0;
  LayPaletteOnPaper(image_, alphas);
}

void CGIFDecoder::readHeader(CStream& stream, int32_t) {
  const RestOfStream rest(stream);
  Cursor in(rest.bytes(), kImageReadError);
  const Header header = readFirstImage(in);
  describe(header.width, header.height, 8);
}

void CGIFDecoder::decode(CStream& stream, int32_t) {
  const RestOfStream rest(stream);
  Cursor in(rest.bytes(), kImageReadError);
  const Header header = readFirstImage(in);
  const int minimumBits = in.u8();
  if (minimumBits > 8) throw CDrvException(kImageReadError);
  Cursor data(in.rest(), kDecompressFailed);
  if (uint64_t{header.width} * header.height > in.rest().size() * kPixelsPerByte)
    throw CDrvException(kDecompressFailed);

  image_.Allocate(header.width, header.height, 8);
  image_.palette.assign(header.palette.begin(), header.palette.end());
  transparentIndex_ = header.transparentIndex;
  Decompressor pixels(minimumBits, image_.writableData());
  for (auto block = data.block(); !block.empty() && pixels.feed(block);) block = data.block();
  if (!pixels.isComplete()) throw CDrvException(kDecompressFailed);
  if (header.isInterlaced) restoreRowOrder(image_);
  layOnPaper();
}

}  // namespace DEDIRO
