/*
 * Gives out handles as indices into one list and finds earlier images again by digests. A placing
 * key leads to a handle, a source key to the images made from that source. The list owns the
 * images, and handles and source entries point to them, which holds because growing the vector
 * does not move the images themselves.
 */
#include "document/image_list.h"

#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <ctime>

namespace Vidudi {
namespace {

double secondsOf(const timespec& time) {
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// Systems stamp a file with the tick of their clock, some file systems with whole seconds, of which FAT has
// only the even ones. So a file can change twice within one time.
bool isSettled(const struct stat& file) {
  constexpr double kTick = 0.02, kWholeSeconds = 2;
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  // The later of the two times counts, because a program can set the modification time back but
  // thereby renews the status time. A time in the future gives a negative age, which is not
  // settled.
  const double age = secondsOf(now) - std::max(secondsOf(file.st_mtim), secondsOf(file.st_ctim));
  return age > (file.st_mtim.tv_nsec == 0 ? kWholeSeconds : kTick);
}

ImageList::Key contentOf(const std::string& path) {
  DEDIRO::CStream file;
  DEDIRO::CMd5 md5;
  std::array<uint8_t, 65536> part;
  if (!file.Open(path.c_str(), "rb")) return {};
  for (int64_t size; (size = file.Read(part.data(), std::ssize(part))) > 0;) {
    md5.Update({part.data(), static_cast<size_t>(size)});
  }
  return md5.Final();
}

}  // namespace

int32_t ImageList::FindPlacing(const Key& placing) const {
  const auto found = placings_.find(placing);
  return found == placings_.end() ? -1 : found->second;
}

CPDFImage* ImageList::FindSource(const Key& source, const DEDIRO::PlacedSize& size) const {
  // One source can have several images, each with pixels for other sizes.
  const auto [first, last] = sources_.equal_range(source);
  for (auto each = first; each != last; ++each) {
    if (each->second->IsFitFor(size)) return each->second;
  }
  return nullptr;
}

int32_t ImageList::Add(const Key& placing, const Key& source, std::unique_ptr<CPDFImage> image) {
  CPDFImage& added = *image;
  images_.push_back(std::move(image));
  sources_.emplace(source, &added);
  return AddPlacing(placing, added);
}

int32_t ImageList::AddPlacing(const Key& placing, CPDFImage& image) {
  const auto handle = static_cast<int32_t>(handles_.size());
  handles_.push_back({&image, std::make_unique<PlacedImage>(image)});
  placings_.insert_or_assign(placing, handle);
  return handle;
}

CPDFImage& ImageList::AddImported(std::unique_ptr<CPDFImage> image) {
  CPDFImage& added = *images_.emplace_back(std::move(image));
  handles_.push_back({&added, nullptr});
  return added;
}

ImageList::Key ImageList::KeyOfFile(const std::string& path) {
  KnownFile& known = files_.try_emplace(path, KnownFile{ImageKey(path)}).first->second;
  struct stat file;
  if (stat(path.c_str(), &file) != 0) return known.key;
  const Key status = ImageKey(file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec,
                              file.st_ctim.tv_sec, file.st_ctim.tv_nsec);
  if (status == known.status && known.isSettled) return known.key;
  // The times are enough only if they are new and old enough; otherwise the content is read. A
  // file stamped with a whole second is read when it is 1 second old, and once more at 6 seconds,
  // because it could have changed under the same stamp. It is settled then, and the next call
  // returns the stored key. Unchanged content gives the same digest, so its picture is still
  // found.
  const bool timesTell = isSettled(file) && status != known.status;
  known = {timesTell ? ImageKey(path, status) : contentOf(path), status, isSettled(file)};
  return known.key;
}

}  // namespace Vidudi
