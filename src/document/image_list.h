// ImageList: the images of a document by their handles, and the memory of what they were made from, so that a
// picture that comes again is stored once.
//
//   const ImageList::Key picture = ImageKey(images.KeyOfFile(path), settings ...);
//   if (CPDFImage* same = images.FindSource(picture, size)) ...
//
// A handle stands for a picture placed at one size, and can be put on a layer. Handles of the same picture
// share one image, unless their sizes ask for different pixels.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "objects/image/placed_image.h"
#include "security/md5.h"

namespace Vidudi {

class ImageList {
 public:
  using Key = DEDIRO::Md5Digest;

  size_t size() const { return handles_.size(); }
  // Null for a handle that the list did not give out.
  CPDFImage* Find(int32_t handle) const {
    return static_cast<size_t>(handle) < handles_.size() ? handles_[static_cast<size_t>(handle)].image
                                                         : nullptr;
  }
  // Null also for an image of an imported file: contents name the image itself.
  PlacedImage* FindPlaced(int32_t handle) const {
    return Find(handle) ? handles_[static_cast<size_t>(handle)].placed.get() : nullptr;
  }

  // The handle of a placing, or -1.
  int32_t FindPlacing(const Key& placing) const;
  // An image of the source that serves at this size too, or null.
  CPDFImage* FindSource(const Key& source, const DEDIRO::PlacedSize& size) const;

  // Both return the new handle.
  int32_t Add(const Key& placing, const Key& source, std::unique_ptr<CPDFImage> image);
  int32_t AddPlacing(const Key& placing, CPDFImage& image);

  // An image of an imported file gets the next handle; no picture is ever the same.
  CPDFImage& AddImported(std::unique_ptr<CPDFImage> image);

  // Tells a file from others, and from what it was before it was written anew. One that is gone since counts
  // as it was.
  Key KeyOfFile(const std::string& path);

 private:
  // A file as it was last seen.
  struct KnownFile {
    Key key;
    Key status{};            // its size and times
    bool isSettled = false;  // whoever changes the file after that changes its times as well
  };

  struct Hash {
    size_t operator()(const Key& key) const {
      size_t value;
      std::memcpy(&value, key.data(), sizeof value);
      return value;
    }
  };

  std::vector<std::unique_ptr<CPDFImage>> images_;
  struct Handle {
    CPDFImage* image;
    std::unique_ptr<PlacedImage> placed;
  };
  std::vector<Handle> handles_;
  std::unordered_map<Key, int32_t, Hash> placings_;
  std::unordered_multimap<Key, CPDFImage*, Hash> sources_;
  std::unordered_map<std::string, KnownFile> files_;
};

// A digest over values, each with its exact type: numbers, pointers and ranges of plain values.
template <typename... Values>
ImageList::Key ImageKey(const Values&... values) {
  DEDIRO::CMd5 md5;
  const auto add = [&md5](const auto& value) {
    using Value = std::remove_cvref_t<decltype(value)>;
    if constexpr (requires { value.data(), value.size(); }) {
      const uint64_t size = value.size();
      md5.Update({reinterpret_cast<const uint8_t*>(&size), sizeof size});
      md5.Update({reinterpret_cast<const uint8_t*>(value.data()), value.size()});
    } else {
      static_assert(std::is_arithmetic_v<Value> || std::is_pointer_v<Value>);
      md5.Update({reinterpret_cast<const uint8_t*>(&value), sizeof value});
    }
  };
  (add(values), ...);
  return md5.Final();
}

}  // namespace Vidudi
