#include "metafile/playback/dib.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "foundation/stream.h"
#include "images/formats/bmp.h"
#include "images/pixels/pixel_buffer.h"

namespace Vidudi::emf {
namespace {

constexpr uint32_t kCoreSize = 12, kPlainSize = 40;
constexpr uint32_t kNoCompression = 0, kBitFields = 3;

// What the decoder expects in front of the rows, at most. The colours may be indexes of two bytes; then there
// is no room for more, but for what aligns the rows.
uint64_t infoSizeOf(const Record& header) {
  const uint64_t size = header.Word(0);
  const bool isCore = size == kCoreSize;
  const uint32_t bits = header.Half(isCore ? 10 : 14);
  if (bits == 0 || bits > 8) return size == kPlainSize && header.Word(16) == kBitFields ? size + 12 : size;
  const uint64_t colors = isCore || header.Word(32) == 0 ? 1u << bits : header.Word(32);
  const uint64_t colorsEnd = size + colors * (isCore ? 3 : 4), indexesEnd = size + 2 * colors;
  return header.Size() < std::min(colorsEnd, indexesEnd + 4) ? indexesEnd : colorsEnd;
}

// Where the rows end, what aligns the record may follow. The decoder tells colours from indexes by the room
// that the rows leave.
uint64_t rowsSizeOf(const Record& header) {
  const bool isCore = header.Word(0) == kCoreSize;
  const uint32_t compression = isCore ? kNoCompression : header.Word(16);
  if (compression != kNoCompression && compression != kBitFields) return UINT64_MAX;
  const int64_t width = isCore ? header.Half(4) : header.Int(4);
  const int64_t height = isCore ? header.Half(6) : header.Int(8);
  return DEDIRO::pixelBytes(static_cast<uint64_t>(std::abs(width)), static_cast<uint64_t>(std::abs(height)),
                            header.Half(isCore ? 10 : 14), 32);
}

}  // namespace

std::span<const uint8_t> DIB::Joined(std::vector<uint8_t>& room) const {
  if (info.data() + info.size() == bits.data()) return {info.data(), info.size() + bits.size()};
  room.assign(info.begin(), info.end());
  room.insert(room.end(), bits.begin(), bits.end());
  return room;
}

// Writers are careless with the sizes, so the offsets and the header decide.
DIB ReadDIB(const Record& record, uint64_t at) {
  const uint64_t infoAt = record.Word(at), bitsAt = record.Word(at + 8);
  const uint64_t room = bitsAt > infoAt ? bitsAt - infoAt : record.Word(at + 4);
  const Record info = record.Part(infoAt, room);
  const auto bits = record.From(bitsAt);
  return {info.Bytes(0, std::min(room, infoSizeOf(info))),
          bits.first(std::min<uint64_t>(bits.size(), rowsSizeOf(info)))};
}

DIBFormat ReadDIBFormat(const DIB& dib) {
  DEDIRO::CStream stream(1);
  stream.SetBuffer(dib.info.data(), std::ssize(dib.info));
  DEDIRO::CDIBDecoder decoder;
  DEDIRO::throwIfFailed(decoder.ReadHeader(stream, 0));
  return {decoder.Image().width, decoder.Image().height, decoder.Image().bitsPerPixel};
}

uint64_t UnpackedSizeOf(std::span<const uint8_t> joined) {
  DEDIRO::CStream stream(1);
  stream.SetBuffer(joined.data(), std::ssize(joined));
  std::unique_ptr<DEDIRO::IDecoder> decoder = std::make_unique<DEDIRO::CDIBDecoder>();
  DEDIRO::throwIfFailed(DEDIRO::OpenEmbeddedImage(stream, decoder));
  DEDIRO::throwIfFailed(decoder->ReadHeader(stream, 1));
  const DEDIRO::TImageBuffer& image = decoder->Image();
  return DEDIRO::pixelBytes(image.width, image.height, image.bitsPerPixel);
}

}  // namespace Vidudi::emf
