#include "foundation/syntax/name.h"

#include <algorithm>

#include "foundation/syntax/scan.h"

namespace DEDIRO {

// A "#" without two digits behind it stands for itself.
std::string DecodeName(std::string_view token) {
  if (token.find('#') == token.npos) return std::string(token);
  std::string name;
  name.reserve(token.size());
  for (size_t i = 0; i < token.size(); ++i) {
    const bool escape = token[i] == '#' && i + 2 < token.size();
    const int high = escape ? HexDigit(static_cast<uint8_t>(token[i + 1])) : -1;
    const int low = high >= 0 ? HexDigit(static_cast<uint8_t>(token[i + 2])) : -1;
    if (low < 0) {
      name += token[i];
    } else {
      name += static_cast<char>(high << 4 | low);
      i += 2;
    }
  }
  return name;
}

bool IsSameName(std::string_view token, std::string_view name) {
  return token == name || (token.find('#') != token.npos && DecodeName(token) == name);
}

int32_t FindName(std::span<const std::string_view> names, std::string_view token) {
  const auto found = std::ranges::find_if(names, [&](auto name) { return IsSameName(token, name); });
  return found == names.end() ? -1 : static_cast<int32_t>(found - names.begin());
}

}  // namespace DEDIRO
