// FontBytes: a font file, read once, with what has been made of its tables. Every document opens its fonts
// anew; the second program over the same bytes finds the large tables ready.
//
//   const auto metrics = font->part<HorizontalMetrics>(at, [&] { return HorizontalMetrics::read(...); });
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <typeindex>
#include <utility>
#include <vector>

namespace DRV_FONT {

class FontBytes : public std::vector<uint8_t> {
 public:
  using std::vector<uint8_t>::vector;
  FontBytes(std::vector<uint8_t> bytes) : std::vector<uint8_t>(std::move(bytes)) {}

  // What `read` makes of the part at that place. It may keep views into the bytes, with which it goes.
  // Another thread that wants a part waits meanwhile; `read` must not ask for one.
  template <class Part>
  std::shared_ptr<const Part> part(uint64_t place, auto read) const {
    const std::lock_guard lock(mutex_);
    std::shared_ptr<const void>& known = parts_[{typeid(Part), place}];
    if (!known) known = std::make_shared<const Part>(read());
    return std::static_pointer_cast<const Part>(known);
  }

 private:
  mutable std::mutex mutex_;
  mutable std::map<std::pair<std::type_index, uint64_t>, std::shared_ptr<const void>> parts_;
};

// Programs hold it together with spans into it and never open the file again.
using FontData = std::shared_ptr<const FontBytes>;

}  // namespace DRV_FONT
