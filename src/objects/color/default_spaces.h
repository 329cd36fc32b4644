// The names of the colour space resources that stand in for the device spaces. They take effect although no
// content names them.
#pragma once

#include <string_view>

namespace Vidudi {

constexpr std::string_view kDefaultSpaceNames[] = {"/DefaultGray", "/DefaultRGB", "/DefaultCMYK"};

}  // namespace Vidudi
