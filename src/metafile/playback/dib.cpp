#include "metafile/playback/dib.h"

#include <algorithm>

#include "foundation/stream.h"
#include "images/formats/bmp.h"

namespace Vidudi::emf {
namespace {

// What the decoder expects in front of the rows, at most.
uint64_t infoSizeOf(const Record& header) {
  constexpr uint32_t kCoreSize = 12, kPlainSize = 40, kBitFields = 3;
  const uint64_t size = header.Word(0);
  const bool isCore = size == kCoreSize;
  const uint32_t bits = header.Half(isCore ? 10 : 14);
  if (bits == 0 || bits > 8) return size == kPlainSize && header.Word(16) == kBitFields ? size + 12 : size;
  const uint64_t colors = isCore || header.Word(32) == 0 ? 1u << bits : header.Word(32);
  return size + colors * (isCore ? 3 : 4);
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
  return {info.Bytes(0, std::min(room, infoSizeOf(info))), record.From(bitsAt)};
}

DIBFormat ReadDIBFormat(const DIB& dib) {
  DEDIRO::CStream stream(1);
  stream.SetBuffer(dib.info.data(), std::ssize(dib.info));
  DEDIRO::CDIBDecoder decoder;
  DEDIRO::throwIfFailed(decoder.ReadHeader(stream, 0));
  return {decoder.Image().width, decoder.Image().height, decoder.Image().bitsPerPixel};
}

}  // namespace Vidudi::emf
