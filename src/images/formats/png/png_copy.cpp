// Placing a PNG unchanged: a PDF reader undoes the compression of its rows as a PNG reader does.
#include <libdeflate.h>

#include <cstring>
#include <memory>
#include <new>
#include <string_view>

#include "foundation/bytes.h"
#include "images/decoder_input.h"
#include "images/formats/png/png.h"
#include "images/formats/png/png_library.h"

namespace DEDIRO {
namespace {

using Part = std::span<const uint8_t>;

constexpr uint8_t kLastFilter = 4;

struct Chunk {
  Part whole;  // type and data
  bool isIntact = false;

  Part Data() const { return whole.subspan(4); }
  bool Is(std::string_view type) const { return std::memcmp(whole.data(), type.data(), 4) == 0; }
  bool IsOptional() const { return whole[0] & 0x20; }
};

// Throws where the file ends early.
Chunk readChunk(const ByteReader& file, uint64_t& at) {
  const uint64_t length = uint64_t{4} + file.u32(at);
  const Part whole = file.bytes(at + 4, length);
  const uint32_t sum = file.u32(at + 4 + length);
  at += 8 + length;
  return {whole, libdeflate_crc32(0, whole.data(), whole.size()) == sum};
}

// Appends the data of all IDAT chunks to `out`. False for a file with anything that is not as it should be.
bool joinData(Part bytes, CStream& out) {
  constexpr uint64_t kSignatureSize = 8;
  const ByteReader file(bytes, kReadFailed);
  uint64_t at = kSignatureSize;
  Chunk chunk = readChunk(file, at);
  while (!chunk.Is("IDAT")) chunk = readChunk(file, at);
  for (; chunk.Is("IDAT"); chunk = readChunk(file, at)) {
    if (!chunk.isIntact || out.Write(chunk.Data().data(), std::ssize(chunk.Data())) < 0) return false;
  }
  while (chunk.IsOptional()) chunk = readChunk(file, at);
  return chunk.Is("IEND") && chunk.isIntact;
}

// Whether readers find in the data what they expect: so many rows, each behind the number of its filter.
bool holdsRows(Part data, size_t rows, size_t rowSize) {
  const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
      libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
  if (!decompressor) return false;
  Bytes pixels(rows * (rowSize + 1));
  size_t used = 0, length = 0;
  const libdeflate_result result = libdeflate_zlib_decompress_ex(
      decompressor.get(), data.data(), data.size(), pixels.data(), pixels.size(), &used, &length);
  if (result != LIBDEFLATE_SUCCESS || used != data.size() || length != pixels.size()) return false;
  for (size_t at = 0; at < length; at += rowSize + 1) {
    if (pixels[at] > kLastFilter) return false;
  }
  return true;
}

}  // namespace

bool CPNGDecoder::CopyRows(CStream& stream, CStream& out) {
  const int64_t start = stream.GetPos();
  const bool isCopied = [&] {
    try {
      if (!readCopied(stream)) return false;
      stream.SetPos(start);
      const RestOfStream rest(stream);
      const size_t size = pixelBytes(image_.width, image_.height, image_.bitsPerPixel);
      requirePlausible(size, rest.bytes().size(), PngReader::kDeflateMost);
      const bool isCompressed = joinData(rest.bytes(), out) && out.Contents().size() < size;
      return isCompressed && holdsRows(out.Contents(), image_.height, size / image_.height);
    } catch (const CDrvException&) {
      return false;
    } catch (const std::bad_alloc&) {
      return false;
    }
  }();
  if (isCopied) return true;
  stream.SetPos(start);
  out.Close();
  profile_.FreeBuffer();
  return false;
}

}  // namespace DEDIRO
