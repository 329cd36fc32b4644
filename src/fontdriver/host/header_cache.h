// HeaderCache: what the headers of files say, read once a process and again when a file has changed. One
// cache serves all documents and threads.
//
//   static HeaderCache<Header> cache;
//   Header header = cache.get(file, readHeader);   // readHeader(path)
#pragma once

#include <sys/stat.h>

#include <algorithm>
#include <cstddef>
#include <mutex>
#include <string>
#include <unordered_map>

#include "fontdriver/host/folder.h"

namespace DRV_FONT {

template <class Header>
class HeaderCache {
 public:
  // Other threads need not wait while a file is read.
  Header get(const FoundFile& file, Header (*read)(const std::string& path)) {
    {
      const std::lock_guard lock(mutex_);
      const auto known = entries_.find(file.path);
      if (known != entries_.end() && known->second.stamp == file.stamp) return known->second.header;
    }
    Header header = read(file.path);
    const std::lock_guard lock(mutex_);
    if (entries_.size() >= mostEntries_) forgetDeletedFiles();
    entries_.insert_or_assign(file.path, Entry{file.stamp, header});
    return header;
  }

 private:
  // A service may unpack the fonts of each job into a new folder.
  void forgetDeletedFiles() {
    std::erase_if(entries_, [](const auto& entry) {
      struct stat status;
      return stat(entry.first.c_str(), &status) != 0;
    });
    mostEntries_ = std::max(mostEntries_, entries_.size() * 2);
  }

  struct Entry {
    FileStamp stamp;
    Header header;
  };

  std::mutex mutex_;
  std::unordered_map<std::string, Entry> entries_;
  size_t mostEntries_ = 1000;  // before it is worth while to look for deleted files
};

}  // namespace DRV_FONT
