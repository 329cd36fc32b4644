// The version of the engine, also written into the Producer entry of its files.
#pragma once

namespace Vidudi {

inline constexpr const char* kVidudiVersion = "2.5.4.554";

}  // namespace Vidudi
