#include <array>

#include "foundation/filters/filter_output.h"
#include "foundation/filters/filters.h"

namespace DEDIRO {
namespace {

constexpr uint32_t kClear = 256;
constexpr uint32_t kEndOfData = 257;
constexpr uint32_t kFirstFree = 258;
constexpr uint32_t kTableSize = 4096;
constexpr uint64_t kMostAtFirst = 65536;  // bytes of output; it grows

// Every string of the table stands somewhere in the output already.
struct String {
  uint32_t start;
  uint32_t length;
};

}  // namespace

int64_t LZWDecode(std::span<const uint8_t> input, uint32_t earlyChange, Bytes& output, size_t* consumed,
                  uint64_t most) {
  return CodeOf([&] {
    // A small image may be followed by the rest of a large page.
    FilterOutput out(std::min<uint64_t>(uint64_t{input.size()} * 2, kMostAtFirst), most);
    std::array<String, kTableSize> table;
    String previous{0, 0};
    uint64_t next = kFirstFree;
    unsigned width = 9;
    uint64_t bits = 0;
    unsigned available = 0;
    size_t at = 0;
    while (true) {
      while (available < width && at < input.size()) {
        bits = bits << 8 | input[at++];
        available += 8;
      }
      if (available < width) break;
      available -= width;
      const auto code = static_cast<uint32_t>(bits >> available & ((1u << width) - 1));
      if (code == kEndOfData) break;
      if (code == kClear) {
        previous.length = 0;
        next = kFirstFree;
        width = 9;
        continue;
      }
      // The new entry is the string before with the first byte of this one, which comes right behind it.
      if (previous.length > 0 && next < kTableSize) {
        table[next++] = {previous.start, previous.length + 1};
        const uint64_t reached = next + earlyChange;
        width = reached >= 2048 ? 12 : reached >= 1024 ? 11 : reached >= 512 ? 10 : 9;
      }
      if (code >= next) break;
      const String string = code < kClear ? String{0, 1} : table[code];
      uint8_t* to = out.reserve(string.length);
      if (code < kClear) {
        *to = static_cast<uint8_t>(code);
      } else {
        // Byte by byte: the string may run into its own copy.
        const uint8_t* from = out.data() + string.start;
        for (uint32_t i = 0; i < string.length; ++i) to[i] = from[i];
      }
      previous = {static_cast<uint32_t>(out.size()), string.length};
      out.commit(string.length);
    }
    SetConsumed(consumed, at - available / 8);
    return out.finish(output);
  });
}

}  // namespace DEDIRO
