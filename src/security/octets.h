// Runs of bytes as the digests and ciphers pass them around.
#pragma once

#include <bit>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <vector>

#include "foundation/text/chars.h"

namespace DEDIRO {

using Octets = std::vector<uint8_t>;
using OctetView = std::span<const uint8_t>;

// The view is good only until the string is resized or destroyed.
inline std::span<uint8_t> writableOctetsOf(std::string& text) {
  return {reinterpret_cast<uint8_t*>(text.data()), text.size()};
}
inline Octets copyOf(OctetView bytes) { return {bytes.begin(), bytes.end()}; }

template <typename... Pieces>
Octets joined(const Pieces&... pieces) {
  Octets all;
  for (OctetView piece : std::initializer_list<OctetView>{pieces...})
    all.insert(all.end(), piece.begin(), piece.end());
  return all;
}

// Two upper-case digits for each byte.
inline std::string upperHexOf(OctetView bytes) {
  std::string digits;
  digits.reserve(2 * bytes.size());
  for (uint8_t byte : bytes) {
    digits += "0123456789ABCDEF"[byte >> 4];
    digits += "0123456789ABCDEF"[byte & 15];
  }
  return digits;
}

template <std::endian kOrder>
constexpr uint32_t loadWord(const uint8_t* from) {
  // Widened before the shift: a byte from 0x80 up, moved by 24 as an int, would reach the sign
  // bit. The bytes 01 02 03 04 give 0x01020304 in big-endian order and 0x04030201 in little-endian
  // order.
  const uint32_t a = from[0], b = from[1], c = from[2], d = from[3];
  return kOrder == std::endian::big ? a << 24 | b << 16 | c << 8 | d : d << 24 | c << 16 | b << 8 | a;
}

template <std::endian kOrder, typename Word>
constexpr void storeWord(uint8_t* to, Word word) {
  // Goes from the lowest byte up, so big-endian order fills the target from its end: of 0x01020304
  // the 04 goes to to[3] first. The target needs room for sizeof word bytes.
  for (size_t i = 0; i < sizeof word; ++i)
    to[kOrder == std::endian::big ? sizeof word - 1 - i : i] = static_cast<uint8_t>(word >> 8 * i);
}

}  // namespace DEDIRO
