#include "document/image_list.h"

#include <sys/stat.h>

namespace Vidudi {

int32_t ImageList::FindPlacing(const Key& placing) const {
  const auto found = placings_.find(placing);
  return found == placings_.end() ? -1 : found->second;
}

CPDFImage* ImageList::FindSource(const Key& source, const DEDIRO::PlacedSize& size) const {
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
  handles_.push_back(&image);
  placings_.insert_or_assign(placing, handle);
  return handle;
}

CPDFImage& ImageList::AddImported(std::unique_ptr<CPDFImage> image) {
  return *handles_.emplace_back(images_.emplace_back(std::move(image)).get());
}

ImageList::Key ImageList::KeyOfFile(const std::string& path) {
  struct stat file;
  if (stat(path.c_str(), &file) != 0) return files_.try_emplace(path, ImageKey(path)).first->second;
  const Key key = ImageKey(path, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec);
  return files_.insert_or_assign(path, key).first->second;
}

}  // namespace Vidudi
