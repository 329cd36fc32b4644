// ImageStore: memory for image data between its making and its writing.
//
// The data of a book of photos fills gigabytes. Asked of the heap, most of the time goes into getting that
// memory page by page; this store takes it in large blocks with large pages. A block goes with the last
// content in it, so that the document writer makes room as it proceeds.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "foundation/stream.h"

namespace Vidudi {

class ImageStore {
 public:
  // Holds the memory that a stream looks at.
  using Hold = std::shared_ptr<uint8_t>;

  // Moves the content of a memory stream here if it is large enough to be worth it, and returns what the
  // owner has to keep as long as the stream; else null. Without memory for a block everything stays as it is.
  Hold Keep(DEDIRO::CStream& content);

 private:
  Hold block_;  // the newest
  size_t used_ = 0, size_ = 0;
};

}  // namespace Vidudi
