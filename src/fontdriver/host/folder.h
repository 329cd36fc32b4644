// The files of a folder, for the catalogues of fonts and CMaps.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <string>
#include <vector>

namespace DRV_FONT {

// Tells that a file is still the one that was read.
struct FileStamp {
  int64_t size = 0;
  int64_t seconds = 0;
  int64_t nanoseconds = 0;
  uint64_t inode = 0;

  FileStamp() = default;
  explicit FileStamp(const struct stat& s)
      : size(s.st_size), seconds(s.st_mtim.tv_sec), nanoseconds(s.st_mtim.tv_nsec), inode(s.st_ino) {}
  bool operator==(const FileStamp&) const = default;
};

struct FoundFile {
  std::string path;
  FileStamp stamp;

  std::string_view name() const { return std::string_view(path).substr(path.rfind('/') + 1); }
};

// In the order of their names, without hidden files. A folder that cannot be read is empty; links that lead
// in a circle are followed once.
std::vector<FoundFile> filesOf(const std::string& folder, bool recursive);

}  // namespace DRV_FONT
