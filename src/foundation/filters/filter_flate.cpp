#include <libdeflate.h>
#include <zlib.h>

#include <memory>

#include "foundation/filters/filter_output.h"
#include "foundation/filters/filters.h"

namespace DEDIRO {
namespace {

constexpr uint64_t kMaxRatio = 1032;  // of deflate

// Intact data in one call. False when it is damaged or incomplete.
bool inflateWhole(std::span<const uint8_t> input, uint64_t firstSize, uint64_t maxSize, Bytes& output,
                  size_t& consumed) {
  const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
      libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
  if (!decompressor) throw CDrvException(kOutOfMemory);
  for (uint64_t size = firstSize;; size = std::min(size * 4, maxSize)) {
    FilterOutput out(size);
    size_t length = 0;
    const libdeflate_result result = libdeflate_zlib_decompress_ex(
        decompressor.get(), input.data(), input.size(), out.data(), out.spare(), &consumed, &length);
    if (result == LIBDEFLATE_SUCCESS) {
      out.commit(length);
      out.finish(output);
      return true;
    }
    if (result != LIBDEFLATE_INSUFFICIENT_SPACE || size == maxSize) return false;
  }
}

// As far as the data goes.
void inflateWhatIsThere(std::span<const uint8_t> input, uint64_t firstSize, Bytes& output, size_t& consumed) {
  z_stream stream{};
  if (inflateInit(&stream) != Z_OK) throw CDrvException(kDecompressFailed);
  const std::unique_ptr<z_stream, decltype(&inflateEnd)> end(&stream, inflateEnd);
  stream.next_in = const_cast<Bytef*>(input.data());
  stream.avail_in = static_cast<uInt>(std::min<size_t>(input.size(), UINT32_MAX));
  FilterOutput out(firstSize);
  int result = Z_OK;
  while (result == Z_OK) {
    stream.next_out = out.reserve(1);
    const auto room = static_cast<uInt>(out.spare());
    stream.avail_out = room;
    result = inflate(&stream, Z_NO_FLUSH);
    out.commit(room - stream.avail_out);
    if (stream.avail_out > 0) break;  // the input is used up
  }
  consumed = stream.total_in;
  out.finish(output);
}

}  // namespace

int64_t FlateDecode(std::span<const uint8_t> input, Bytes& output, size_t* consumed, uint64_t expected) {
  return CodeOf([&]() -> int64_t {
    size_t used = 0;
    output.clear();
    if (!input.empty()) {
      const uint64_t maxSize = std::min(input.size() * kMaxRatio, FilterOutput::kMaxSize);
      const uint64_t wanted = expected ? expected : uint64_t{input.size()} * 8;
      const uint64_t firstSize = std::min(std::max<uint64_t>(wanted, 1024), maxSize);
      if (!inflateWhole(input, firstSize, maxSize, output, used)) {
        inflateWhatIsThere(input, firstSize, output, used);
      }
    }
    SetConsumed(consumed, used);
    return static_cast<int64_t>(output.size());
  });
}

}  // namespace DEDIRO
