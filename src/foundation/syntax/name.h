// Names as they stand in a file. "#" and two digits stand for a byte there, so that "/A#42" and "/AB" are one
// name. Whoever compares a name from a file does it here.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace DEDIRO {

// The name without its escapes.
std::string DecodeName(std::string_view token);

// Whether the token stands for this name, which has no escapes.
bool IsSameName(std::string_view token, std::string_view name);

// The place in a table of names, or -1.
int32_t FindName(std::span<const std::string_view> names, std::string_view token);

}  // namespace DEDIRO
