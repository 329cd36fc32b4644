#include "fontdriver/host/font_file.h"

#include <deque>
#include <mutex>
#include <unordered_map>

#include "fontdriver/host/font_headers.h"
#include "fontdriver/host/header_cache.h"
#include "fontdriver/type1/type1_file.h"
#include "foundation/stream.h"

namespace DRV_FONT {
namespace {

// Fonts keep the files that they are made from. These are held beyond that, for the next document.
constexpr size_t kHeldFiles = 6;
constexpr size_t kHeldBytes = 64 << 20;

FontData readWhole(const std::string& path) {
  DEDIRO::CStream file;
  if (!file.Open(path.c_str(), "rb")) throw DEDIRO::CDrvException(kCannotOpenFile);
  auto data = std::make_shared<std::vector<uint8_t>>(static_cast<size_t>(file.GetFileSize()));
  if (file.ReadFile(data->data(), std::ssize(*data)) != std::ssize(*data)) {
    throw DEDIRO::CDrvException(kReadFailed);
  }
  return data;
}

class FontFiles {
 public:
  FontData load(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) throw DEDIRO::CDrvException(kCannotOpenFile);
    const std::lock_guard lock(mutex_);
    Entry& entry = files_[path];
    FontData data = entry.data.lock();
    if (!data || entry.stamp != FileStamp(status)) {
      data = readWhole(path);
      entry = {FileStamp(status), data};
      hold(data);
    }
    return data;
  }

 private:
  struct Entry {
    FileStamp stamp;
    std::weak_ptr<const std::vector<uint8_t>> data;
  };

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
  std::deque<FontData> held_;
  size_t heldBytes_ = 0;
};

std::vector<HostFont> readHostFonts(const std::string& path) {
  std::vector<HostFont> fonts;
  for (TFontFileRecord& font : readFontHeaders(path)) {
    fonts.push_back(std::make_shared<const TFontFileRecord>(std::move(font)));
  }
  return fonts;
}

}  // namespace

std::vector<HostFont> hostFontsOf(const FoundFile& file) {
  static HeaderCache<std::vector<HostFont>> headers;
  return headers.get(file, readHostFonts);
}

FontData loadFontData(const TFontFileRecord& font) {
  static FontFiles files;
  FontData data = files.load(font.path);
  if (font.resources.count == 0) return data;
  return std::make_shared<const std::vector<uint8_t>>(
      joinPOSTResources(*data, font.resources.references, font.resources.data, font.resources.count));
}

}  // namespace DRV_FONT
