// Local time with its distance from UTC, as date strings need it, and a look whether a file is there.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>

namespace DEDIRO {

// False, with `local` zeroed, when the time cannot be converted. `zone` is (hours * 3600 + minutes) east of
// UTC, both with the same sign: callers write zone / 3600 and zone % 3600.
bool GetLocalTimeEx(std::tm& local, std::time_t time, int32_t& zone);

bool FileExists(const std::string& path);

}  // namespace DEDIRO
