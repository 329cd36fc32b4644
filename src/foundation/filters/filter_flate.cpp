/*
 * Inflates zlib data in up to two attempts. The first hands everything to libdeflate at once and
 * starts over with a larger buffer when the space runs out. If that finds the data damaged or
 * incomplete, zlib decodes them again as a stream and keeps what comes out before the trouble.
 * Both take their buffer sizes from the same guess, and InflateIntact uses the first attempt
 * alone.
 */
#include <libdeflate.h>
#include <zlib.h>

#include <memory>

#include "foundation/filters/filter_output.h"
#include "foundation/filters/filters.h"
#include "foundation/idle_pool.h"
#include "foundation/immortal.h"

namespace DEDIRO {
namespace {

// The longest match, 258 bytes, takes at least 2 bits, one for the length and one for the
// distance: 258 * 8 / 2 = 1032.
constexpr uint64_t kMaxRatio = 1032;  // of deflate

// How large the output may be: at first, and at most.
struct SizeGuess {
  // 100 bytes of input with no expected size give 800, raised to 1024, as the first size and
  // 103200 as the most.
  SizeGuess(std::span<const uint8_t> input, uint64_t expected, uint64_t limit = kMostDecoded)
      : most(std::min(input.size() * kMaxRatio, limit)),
        first(std::min(std::max<uint64_t>(expected ? expected : uint64_t{input.size()} * 8, 1024), most)) {}

  // Must stay declared before `first`, whose initializer reads it.
  uint64_t most;
  uint64_t first;
};

// Making one costs as much as a page does.
using Decompressors = IdlePool<libdeflate_decompressor, libdeflate_free_decompressor>;

Decompressors::Loan takeDecompressor() {
  static Immortal<Decompressors> idle;
  Decompressors::Loan decompressor = idle->take(libdeflate_alloc_decompressor);
  if (!decompressor) throw CDrvException(kOutOfMemory);
  return decompressor;
}

// Intact data in one call. Returns how much of the input they are, or 0 when they are damaged or incomplete.
size_t inflateWhole(std::span<const uint8_t> input, const SizeGuess& guess, Bytes& output) {
  const Decompressors::Loan decompressor = takeDecompressor();
  // Each try decodes from the start with four times the space. The last one has exactly
  // guess.most, which is how the test below knows when to give up.
  for (uint64_t size = guess.first;; size = std::min(size * 4, guess.most)) {
    FilterOutput out(size);
    size_t length = 0;
    size_t consumed = 0;
    const libdeflate_result result = libdeflate_zlib_decompress_ex(
        decompressor.get(), input.data(), input.size(), out.data(), out.spare(), &consumed, &length);
    if (result == LIBDEFLATE_SUCCESS) {
      out.commit(length);
      out.finish(output);
      return consumed;
    }
    if (result != LIBDEFLATE_INSUFFICIENT_SPACE || size == guess.most) return 0;
  }
}

// As far as the data goes.
void inflateWhatIsThere(std::span<const uint8_t> input, const SizeGuess& guess, Bytes& output,
                        size_t& consumed) {
  z_stream stream{};
  if (inflateInit(&stream) != Z_OK) throw CDrvException(kDecompressFailed);
  // Frees the state of zlib on every way out, also when reserve() throws because the output
  // exceeds guess.most.
  const std::unique_ptr<z_stream, decltype(&inflateEnd)> end(&stream, inflateEnd);
  stream.next_in = const_cast<Bytef*>(input.data());
  stream.avail_in = static_cast<uInt>(std::min<size_t>(input.size(), UINT32_MAX));
  FilterOutput out(guess.first, guess.most);
  int result = Z_OK;
  while (result == Z_OK) {
    stream.next_out = out.reserve(1);
    // Offers all the free space, not just the byte asked for, so the buffer grows only once it is
    // full.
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

int64_t FlateDecode(std::span<const uint8_t> input, Bytes& output, size_t* consumed, uint64_t expected,
                    uint64_t most) {
  return CodeOf([&]() -> int64_t {
    size_t used = 0;
    // The result is read from output.size(), so old bytes of the caller must not survive empty
    // input or a failed first attempt.
    output.clear();
    if (!input.empty()) {
      const SizeGuess guess(input, expected, most);
      used = inflateWhole(input, guess, output);
      if (used == 0) inflateWhatIsThere(input, guess, output, used);
    }
    SetConsumed(consumed, used);
    return static_cast<int64_t>(output.size());
  });
}

size_t InflateIntact(std::span<const uint8_t> input, Bytes& output, uint64_t expected) {
  // An exception becomes a negative code and then 0, so running out of memory looks the same to
  // the caller as damaged data.
  const int64_t used =
      CodeOf([&] { return static_cast<int64_t>(inflateWhole(input, SizeGuess(input, expected), output)); });
  return used > 0 ? static_cast<size_t>(used) : 0;
}

}  // namespace DEDIRO
