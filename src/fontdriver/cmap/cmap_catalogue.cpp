#include "fontdriver/cmap/cmap_catalogue.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <new>
#include <set>

#include "fontdriver/cmap/cmap_parser.h"
#include "foundation/font_name.h"
#include "foundation/stream.h"

namespace DRV_FONT {

namespace {

using CMapFile = std::shared_ptr<const TCMapFile>;

// What tells that a file is still the one that was read.
struct FileStamp {
  int64_t size = 0;
  int64_t seconds = 0;
  int64_t nanoseconds = 0;
  uint64_t inode = 0;

  explicit FileStamp(const struct stat& s)
      : size(s.st_size), seconds(s.st_mtim.tv_sec), nanoseconds(s.st_mtim.tv_nsec), inode(s.st_ino) {}
  bool operator==(const FileStamp&) const = default;
};

// None when the file is no CMap resource.
CMapFile readHeader(const std::string& path) {
  constexpr std::string_view kHeaderLine = "%!PS-Adobe-3.0 Resource-CMap";
  DEDIRO::CStream stream;
  char line[kHeaderLine.size()];
  if (!stream.Open(path.c_str(), "rb") || stream.ReadFile(line, sizeof line) != sizeof line ||
      std::string_view(line, sizeof line) != kHeaderLine) {
    return nullptr;
  }
  try {
    CCMapParser parser;
    parser.Parse(nullptr, stream, true, false);
    if (!parser.header().isComplete()) return nullptr;
    return std::make_shared<const TCMapFile>(TCMapFile{parser.TakeHeaderInfo(), path});
  } catch (const DEDIRO::CDrvException& e) {
    if (-static_cast<int64_t>(e.code()) & DEDIRO::E_FATAL_ERROR) throw;
    return nullptr;
  }
}

// The headers read by this process, for all documents and threads.
CMapFile cachedHeader(const std::string& path, const FileStamp& stamp) {
  struct Entry {
    FileStamp stamp;
    CMapFile file;
  };
  static std::mutex mutex;
  static std::unordered_map<std::string, Entry> cache;
  {
    const std::lock_guard lock(mutex);
    const auto known = cache.find(path);
    if (known != cache.end() && known->second.stamp == stamp) return known->second.file;
  }
  CMapFile file = readHeader(path);
  const std::lock_guard lock(mutex);
  cache.insert_or_assign(path, Entry{stamp, file});
  return file;
}

// Collects the CMap files of a folder, in the order of their names.
class FolderWalk {
 public:
  explicit FolderWalk(bool recursive) : recursive_(recursive) {}

  void walk(const std::string& folder) {
    struct stat status;
    if (stat(folder.c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) return;
    // Links may lead in a circle.
    if (!visited_.insert({status.st_dev, status.st_ino}).second) return;

    for (const std::string& name : names(folder)) {
      const std::string path = folder + (folder.ends_with('/') ? "" : "/") + name;
      if (stat(path.c_str(), &status) != 0) continue;
      if (S_ISDIR(status.st_mode)) {
        if (recursive_) walk(path);
      } else if (S_ISREG(status.st_mode) && name.find('.') == std::string::npos) {
        // CMap files have no extension.
        if (CMapFile file = cachedHeader(path, FileStamp(status))) files.push_back(std::move(file));
      }
    }
  }

  std::vector<CMapFile> files;

 private:
  static std::vector<std::string> names(const std::string& folder) {
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
      std::string name = entry->path().filename().string();
      if (!name.starts_with('.')) names.push_back(std::move(name));
    }
    std::sort(names.begin(), names.end());
    return names;
  }

  bool recursive_;
  std::set<std::pair<dev_t, ino_t>> visited_;
};

}  // namespace

void CMapCatalogue::SetCMapDir(const std::string& path, bool recursive) {
  FolderWalk folder(recursive);
  folder.walk(path);
  for (CMapFile& file : folder.files) add(std::move(file));
}

void CMapCatalogue::add(CMapFile file) {
  const auto [known, isNew] = byName_.try_emplace(file->nameHash, files_.size());
  if (isNew) {
    files_.push_back(std::move(file));
    return;
  }
  CMapFile& earlier = files_[known->second];
  if (earlier->rosHash == file->rosHash && earlier->supplement < file->supplement) earlier = std::move(file);
}

const TCMapFile* CMapCatalogue::FindCMap(uint32_t nameHash) const {
  const auto found = byName_.find(nameHash);
  return found == byName_.end() ? nullptr : files_[found->second].get();
}

int32_t CMapCatalogue::LoadCMapByHash(CCMapParser& parser, uint32_t nameHash, bool keepProgram) const {
  const TCMapFile* file = FindCMap(nameHash);
  if (!file) return kCMapNotFound;
  try {
    DEDIRO::CStream stream;
    if (!stream.Open(file->filePath.c_str(), "rb")) return DEDIRO::kCannotOpenFile;
    parser.Parse(this, stream, false, keepProgram);
    return 0;
  } catch (const DEDIRO::CDrvException& e) {
    return e.code();
  } catch (const std::bad_alloc&) {
    return DEDIRO::kOutOfMemory;
  } catch (...) {
    return DEDIRO::kUnknownError;
  }
}

int32_t CMapCatalogue::LoadCMapByName(CCMapParser& parser, std::string_view name, bool keepProgram) const {
  uint32_t running = DEDIRO::kNameHashStart;
  return LoadCMapByHash(parser, DEDIRO::CalcNameHash(running, DEDIRO::NameHash::LowerCase, name),
                        keepProgram);
}

}  // namespace DRV_FONT
