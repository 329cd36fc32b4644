// Bytes seen as the text that they hold, and a text as its bytes. Nothing is copied.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace DEDIRO {

inline std::string_view charsOf(std::span<const uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
inline std::span<const uint8_t> octetsOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

}  // namespace DEDIRO
