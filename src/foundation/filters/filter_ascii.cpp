// The filters without a code table: ASCIIHex, ASCII85 and RunLength.
#include "foundation/filters/filter_output.h"
#include "foundation/filters/filters.h"
#include "foundation/syntax/scan.h"

namespace DEDIRO {

int64_t ASCIIHexDecode(std::span<const uint8_t> input, Bytes& output, size_t* consumed) {
  return CodeOf([&]() -> int64_t {
    // Two digits make a byte and an odd last one still needs its own, so 5 input bytes give at
    // most 3.
    const size_t longest = (input.size() + 1) / 2;
    FilterOutput out(longest);
    uint8_t* to = out.reserve(longest);
    size_t digits = 0;
    size_t at = 0;
    for (; at < input.size(); ++at) {
      const uint8_t c = input[at];
      if (IsHexWhiteSpace(c)) continue;
      const int digit = HexDigit(c);
      if (digit < 0) break;
      uint8_t& byte = to[digits / 2];
      // The high digit overwrites the whole byte, which clears its low half: a lone last digit 7
      // gives 0x70.
      byte = static_cast<uint8_t>(digits % 2 ? byte | digit : digit << 4);
      ++digits;
    }
    SetConsumed(consumed, at);
    // Stopping at another character before any digit is a failure. Input that is empty or all
    // white space runs to its end and gives an empty result.
    if (digits == 0 && at < input.size()) return kDecompressFailed;
    out.commit((digits + 1) / 2);
    return out.finish(output);
  });
}

int64_t ASCII85Decode(std::span<const uint8_t> input, Bytes& output, size_t* consumed) {
  return CodeOf([&]() -> int64_t {
    FilterOutput out(input.size() + 5);
    uint32_t group = 0;
    unsigned count = 0;
    const auto store = [&](unsigned bytes) {
      uint8_t* to = out.reserve(4);
      for (unsigned i = 0; i < bytes; ++i) to[i] = static_cast<uint8_t>(group >> (24 - 8 * i));
      out.commit(bytes);
      group = count = 0;
    };
    size_t at = 0;
    for (; at < input.size() && input[at] != '~'; ++at) {
      const uint8_t c = input[at];
      if (IsWhiteSpace(c)) continue;
      // Short for four zero bytes, allowed only between groups: there store() has left `group` at
      // 0.
      if (c == 'z' && count == 0) {
        store(4);
        continue;
      }
      group = group * 85 + (c - 33u);
      if (++count == 5) store(4);
    }
    SetConsumed(consumed, at);
    if (count > 1) {
      const unsigned bytes = count - 1;
      // n characters of a cut group carry n - 1 bytes. Filling up with the highest digit keeps the
      // kept bytes from coming out one too low: "5l" gives 'A' (65), where filling with 0 would
      // give 64. A single leftover character is dropped.
      for (; count < 5; ++count) group = group * 85 + 84;
      store(bytes);
    }
    return out.finish(output);
  });
}

int64_t RunLengthDecode(std::span<const uint8_t> input, Bytes& output, size_t* consumed, uint64_t most) {
  return CodeOf([&] {
    FilterOutput out(input.size(), most);
    size_t at = 0;
    // The position stays in front of the end marker 128, so `consumed` does not include it.
    while (at < input.size() && input[at] != 128) {
      const size_t length = input[at++];
      if (length < 128) {
        // A literal run is one longer than its length byte: 2 copies 3 bytes, or fewer where the
        // input ends first.
        const size_t n = std::min(length + 1, input.size() - at);
        if (n > 0) std::memcpy(out.reserve(n), &input[at], n);
        out.commit(n);
        at += n;
      } else if (at < input.size()) {
        // A repeat counts down from 257: length byte 254 writes the next byte 3 times.
        const size_t n = 257 - length;
        std::memset(out.reserve(n), input[at++], n);
        out.commit(n);
      }
    }
    SetConsumed(consumed, at);
    return out.finish(output);
  });
}

}  // namespace DEDIRO
