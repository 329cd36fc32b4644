// What a content stream refers to by name. Names in its strings and in the data of its images count too: to
// list one resource too many does no harm.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace Vidudi {

// With their "/" and without escapes.
using ContentNames = std::vector<std::string>;

// Each once, and behind them those of the default colour spaces, which take effect unnamed.
ContentNames namesIn(std::span<const uint8_t> content);

}  // namespace Vidudi
