// TSwapFile: the one temporary file of a document for page contents and image data that need not stay in
// memory.
//
//   swap.Create(folder, limit);        // at most `limit` bytes stay in memory
//   stream.swapped.SetSwapFile(&swap);
//   stream.swapped.SwapOut(stream);    // when its content is complete; moves it out if the limit is reached
//   stream.swapped.Load(stream);       // before it is read, written or continued
//
// Whatever has data in the file holds a SwappedData beside its stream. The file must outlive all of them.
#pragma once

#include <cstdint>

#include "foundation/errors.h"
#include "foundation/stream.h"

namespace Vidudi {

class TSwapFile {
 public:
  // The file stands in `folder`, or, without one, where the system keeps its temporary files.
  int32_t Create(const char* folder, int64_t limit);
  int64_t GetBytesInMemory() const { return inMemory_; }

 private:
  friend class SwappedData;

  DEDIRO::CStream file_;
  int64_t end_ = 0;
  int64_t limit_ = 0;
  int64_t inMemory_ = 0;  // of complete contents
};

// Where the content of one stream is.
class SwappedData {
 public:
  SwappedData() = default;
  SwappedData(const SwappedData&) = delete;
  SwappedData& operator=(const SwappedData&) = delete;
  ~SwappedData() { release(); }

  void SetSwapFile(TSwapFile* file);
  bool IsSwappedOut() const { return length_ > 0; }

  // Both return 0 or a negative code; after a failure the content is where it was.
  int32_t SwapOut(DEDIRO::CStream& content);
  int32_t Load(DEDIRO::CStream& content);

 private:
  void release();

  TSwapFile* file_ = nullptr;
  int64_t offset_ = 0;
  int64_t length_ = 0;   // in the file
  int64_t charged_ = 0;  // what this content counts among the bytes in memory
};

}  // namespace Vidudi
