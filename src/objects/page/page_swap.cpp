#include "objects/page/page_swap.h"

#include <cstdio>
#include <utility>

namespace Vidudi {

using namespace DEDIRO;

int32_t TSwapFile::Create(const char* folder, int64_t limit) {
  limit_ = limit;
  if (const int32_t code = file_.CreateTempFile(folder); code < 0) return code;
  // Without a buffer of the C library a full disk shows at once, while the content is still in memory.
  std::setvbuf(file_.GetFile(), nullptr, _IONBF, 0);
  return 0;
}

void SwappedData::SetSwapFile(TSwapFile* file) {
  release();
  file_ = file;
}

void SwappedData::release() {
  if (file_) file_->inMemory_ -= std::exchange(charged_, 0);
}

int32_t SwappedData::SwapOut(CStream& content) {
  const int64_t size = content.GetMemSize();
  if (!file_ || size == 0) return 0;
  release();
  if (file_->inMemory_ + size <= file_->limit_) {
    file_->inMemory_ += charged_ = size;
    return 0;
  }
  // Always at the end: what others have in the file stays.
  if (!file_->file_.FileSeek(file_->end_)) return kCannotSwap;
  if (file_->file_.WriteFile(content.GetBuffer(), size) != size) return kCannotSwap;
  offset_ = file_->end_;
  length_ = size;
  file_->end_ += size;
  content.FreeBuffer();
  return 0;
}

int32_t SwappedData::Load(CStream& content) {
  release();
  if (!IsSwappedOut()) return 0;
  if (!file_->file_.FileSeek(offset_)) return kReadFailed;
  Bytes bytes(static_cast<size_t>(length_));
  if (file_->file_.ReadFile(bytes.data(), length_) != length_) return kReadFailed;
  content.AttachBuffer(std::move(bytes));
  content.SetMemPos(std::exchange(length_, 0));
  return 0;
}

}  // namespace Vidudi
