/*
 * Converts a time to local time with its offset from UTC, and checks with stat whether a path
 * exists.
 */
#include "foundation/clock.h"

#include <sys/stat.h>

#include <cerrno>

namespace DEDIRO {

bool GetLocalTimeEx(std::tm& local, std::time_t time, int32_t& zone) {
  zone = 0;
  local = {};
  if (!localtime_r(&time, &local)) {
    local = {};
    return false;
  }
  const auto minutes = static_cast<int32_t>(local.tm_gmtoff / 60);
  // Both divisions truncate toward zero, so the parts share a sign: -210 minutes give -3 * 3600 -
  // 30 = -10830.
  zone = minutes / 60 * 3600 + minutes % 60;
  return true;
}

bool FileExists(const std::string& path) {
  struct stat info;
  if (stat(path.c_str(), &info) == 0) return true;
  errno = 0;
  return false;
}

}  // namespace DEDIRO
