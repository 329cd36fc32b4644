/*
 * Lists the regular files of a folder, and on request of its subfolders, each with the stamp it
 * had at that moment. FolderWalk goes depth first through the sorted names that namesIn gives.
 */
#include "fontdriver/host/folder.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <utility>

namespace DRV_FONT {
namespace {

std::vector<std::string> namesIn(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code error;
  for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    std::string name = entry->path().filename().string();
    if (!name.starts_with('.')) names.push_back(std::move(name));
  }
  // The system gives entries in no set order. Sorting makes the list repeatable, and with it the
  // choice between fonts where the first one found counts.
  std::ranges::sort(names);
  return names;
}

class FolderWalk {
 public:
  explicit FolderWalk(bool recursive) : recursive_(recursive) {}

  void walk(const std::string& folder) {
    struct stat status;
    if (stat(folder.c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) return;
    // stat follows links, so a folder is known by device and inode, whatever path led to it.
    if (!visited_.insert({status.st_dev, status.st_ino}).second) return;
    for (const std::string& name : namesIn(folder)) {
      std::string path = folder + (folder.ends_with('/') ? "" : "/") + name;
      // A link whose target is gone fails here and is passed over.
      if (stat(path.c_str(), &status) != 0) continue;
      if (S_ISDIR(status.st_mode)) {
        if (recursive_) walk(path);
      } else if (S_ISREG(status.st_mode)) {
        files.push_back({std::move(path), FileStamp(status)});
      }
    }
  }

  std::vector<FoundFile> files;

 private:
  bool recursive_;
  std::set<std::pair<dev_t, ino_t>> visited_;
};

}  // namespace

std::vector<FoundFile> filesOf(const std::string& folder, bool recursive) {
  FolderWalk folders(recursive);
  folders.walk(folder);
  return std::move(folders.files);
}

}  // namespace DRV_FONT
