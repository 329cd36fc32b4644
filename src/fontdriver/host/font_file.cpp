/*
 * Loads font files as shared bytes, so that fonts made from the same file can use one copy.
 * FontFiles keeps weak references to what it hands out, found by path for files and by content for
 * bytes from callers, and strong ones to a few recent arrivals; one mutex guards them all. The
 * records that describe the fonts of a file are read separately from its headers.
 */
#include "fontdriver/host/font_file.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <mutex>
#include <unordered_map>

#include "fontdriver/host/font_headers.h"
#include "fontdriver/host/header_cache.h"
#include "fontdriver/type1/type1_file.h"
#include "foundation/immortal.h"
#include "foundation/stream.h"

namespace DRV_FONT {
namespace {

// Fonts keep the files that they are made from. These are held beyond that, for the next document.
constexpr size_t kHeldFiles = 6;
constexpr size_t kHeldBytes = 64 << 20;

FontData readWhole(const std::string& path) {
  DEDIRO::CStream file;
  if (!file.Open(path.c_str(), "rb")) throw DEDIRO::CDrvException(kCannotOpenFile);
  // In pieces that stay in the cache: some files have 20 MB, which would be cleared first otherwise.
  const auto size = static_cast<size_t>(file.GetFileSize());
  std::vector<uint8_t> piece(std::min<size_t>(size, 1 << 18));
  auto data = std::make_shared<FontBytes>();
  data->reserve(size);
  while (data->size() < size) {
    const int64_t length = std::min(std::ssize(piece), static_cast<int64_t>(size - data->size()));
    // A file that has become shorter since its size was asked for ends here.
    if (file.ReadFile(piece.data(), length) != length) throw DEDIRO::CDrvException(kReadFailed);
    data->insert(data->end(), piece.begin(), piece.begin() + length);
  }
  return data;
}

bool isEqual(const FontBytes& data, std::span<const uint8_t> bytes) {
  return data.size() == bytes.size() && std::memcmp(data.data(), bytes.data(), bytes.size()) == 0;
}

class FontFiles {
 public:
  // The stamp is taken before the bytes are read: if the file changes in between, the entry bears
  // the old stamp and the next call reads it again. The lock is held while reading, so a second
  // caller for the same file waits and then shares the bytes.
  FontData load(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) throw DEDIRO::CDrvException(kCannotOpenFile);
    const std::lock_guard lock(mutex_);
    const auto known = files_.find(path);
    if (known != files_.end() && known->second.stamp == FileStamp(status)) {
      if (FontData data = known->second.data.lock()) return data;
    }
    FontData data = readWhole(path);
    // This may remove the entry behind `known`, which must not be used from here on.
    std::erase_if(files_, [](const auto& entry) { return entry.second.data.expired(); });
    files_.insert_or_assign(path, Entry{FileStamp(status), data});
    hold(data);
    return data;
  }

  // Other threads need not wait while large files are compared.
  FontData keep(std::span<const uint8_t> bytes) {
    // These are strong references, so no file vanishes while it is compared without the lock.
    for (FontData& known : givenFiles()) {
      if (isEqual(*known, bytes)) return std::move(known);
    }
    auto data = std::make_shared<const FontBytes>(bytes.begin(), bytes.end());
    // The second look and the adding happen under one lock, so that equal bytes are not entered
    // twice.
    const std::lock_guard lock(mutex_);
    // Another thread may have brought the same file meanwhile.
    for (const auto& each : given_) {
      FontData known = each.lock();
      if (known && isEqual(*known, bytes)) return known;
    }
    given_.push_back(data);
    hold(data);
    return data;
  }

 private:
  struct Entry {
    FileStamp stamp;
    std::weak_ptr<const FontBytes> data;
  };

  std::vector<FontData> givenFiles() {
    const std::lock_guard lock(mutex_);
    std::erase_if(given_, [](const auto& each) { return each.expired(); });
    std::vector<FontData> files;
    for (const auto& each : given_) {
      if (FontData data = each.lock()) files.push_back(std::move(data));
    }
    return files;
  }

  // Files leave in the order they came, not by last use. After two files of 30 MiB one of 10 MiB
  // makes 70, above the limit of 64, and the first one goes. A file above the limit by itself is
  // not held, since it would push out all the others. What leaves can still be found for as long
  // as a font uses it.
  void hold(const FontData& data) {
    if (data->size() > kHeldBytes) return;
    held_.push_back(data);
    heldBytes_ += data->size();
    while (held_.size() > kHeldFiles || heldBytes_ > kHeldBytes) {
      heldBytes_ -= held_.front()->size();
      held_.pop_front();
    }
  }

  std::mutex mutex_;
  std::unordered_map<std::string, Entry> files_;
  std::vector<std::weak_ptr<const FontBytes>> given_;  // by callers
  std::deque<FontData> held_;
  size_t heldBytes_ = 0;
};

FontFiles& fontFiles() {
  static DEDIRO::Immortal<FontFiles> files;
  return *files;
}

std::vector<HostFont> readHostFonts(const std::string& path) {
  std::vector<HostFont> fonts;
  for (TFontFileRecord& font : readFontHeaders(path)) {
    fonts.push_back(std::make_shared<const TFontFileRecord>(std::move(font)));
  }
  return fonts;
}

}  // namespace

std::vector<HostFont> hostFontsOf(const FoundFile& file) {
  static DEDIRO::Immortal<HeaderCache<std::vector<HostFont>>> headers;
  return headers->get(file, readHostFonts);
}

// Joined resources are new bytes at each call and are not kept here, so two calls share neither
// them nor the parts made from them.
FontData loadFontData(const TFontFileRecord& font) {
  FontData data = fontFiles().load(font.path);
  if (font.resources.count == 0) return data;
  return std::make_shared<const FontBytes>(
      joinPOSTResources(*data, font.resources.references, font.resources.data, font.resources.count));
}

FontData keepFontData(std::span<const uint8_t> bytes) { return fontFiles().keep(bytes); }

}  // namespace DRV_FONT
