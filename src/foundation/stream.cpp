/*
 * Keeps bytes in a growing memory buffer, in a C file or in both, and memoryMode_ decides which of
 * them the general calls such as Read, Write and Printf use. In memory, position_ is where the
 * next access happens, size_ ends the contents and capacity_ ends the allocation. Writers first
 * ask makeRoom, which grows the buffer through reallocate and turns a borrowed buffer into an own
 * copy. LoadFileMax and Flush carry contents between the two sides. The flags bufferBorrowed_ and
 * fileBorrowed_ decide what Close may release.
 */
#include "foundation/stream.h"

#include <fcntl.h>
#include <libdeflate.h>
#include <stdio_ext.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <memory>

#include "foundation/idle_pool.h"
#include "foundation/immortal.h"
#include "foundation/syntax/format.h"
#include "foundation/text/encoding.h"

namespace DEDIRO {
namespace {

constexpr int64_t kLongestFormat = 512;            // characters of one Printf call
constexpr int64_t kLargestBuffer = INT64_MAX / 4;  // sums and steps of sizes below it do not overflow

bool isFolder(const char* path) {
  struct stat info;
  return stat(path, &info) == 0 && S_ISDIR(info.st_mode);
}

// Page text may pass through this file: nobody else reads it, and no planted link is followed.
FILE* createTempFileIn(std::string path) {
  std::replace(path.begin(), path.end(), '\\', '/');
  path += "/XXXXXX";
  const int handle = mkostemp(path.data(), O_CLOEXEC);
  if (handle < 0) return nullptr;
  // The name goes at once, while the file lives until its handle is closed, so nothing stays
  // behind even when the process dies.
  unlink(path.c_str());
  FILE* file = fdopen(handle, "w+b");
  if (!file) close(handle);
  return file;
}

using Compressors = IdlePool<libdeflate_compressor, libdeflate_free_compressor>;

Compressors::Loan takeCompressor(int32_t mode) {
  // A compressor keeps the level it was allocated with, so each level needs a pool of its own. Any
  // mode other than 2 and 3 gets level 6.
  static Immortal<Compressors> fast, usual, small;
  if (mode == 2) return fast->take([] { return libdeflate_alloc_compressor(1); });
  if (mode == 3) return small->take([] { return libdeflate_alloc_compressor(9); });
  return usual->take([] { return libdeflate_alloc_compressor(6); });
}

}  // namespace

CStream::~CStream() { Close(); }

// Returns the previous value. Zero is replaced, as makeRoom divides by the grow-by.
uint32_t CStream::SetGrowBy(uint32_t growBy) { return std::exchange(growBy_, growBy ? growBy : 128); }

// ---- memory ----------------------------------------------------------------------------------------------

// A borrowed buffer is copied, and the copy is the stream's own.
int32_t CStream::reallocate(int64_t capacity) {
  uint8_t* grown;
  if (bufferBorrowed_) {
    grown = static_cast<uint8_t*>(std::malloc(static_cast<size_t>(capacity)));
    if (grown && size_ > 0) std::memcpy(grown, buffer_, static_cast<size_t>(size_));
  } else {
    grown = static_cast<uint8_t*>(std::realloc(buffer_, static_cast<size_t>(capacity)));
  }
  // Nothing of the stream has changed yet: after a failed realloc the old block is still valid,
  // and the contents survive.
  if (!grown) return kOutOfMemory;
  buffer_ = grown;
  bufferBorrowed_ = false;
  capacity_ = capacity;
  return 0;
}

// Room for `count` more bytes at the position. The first steps are whole increments; later the buffer grows
// by half, so that long contents are not copied again and again.
int32_t CStream::makeRoom(int64_t count) {
  if (count > capacity_ - position_ || bufferBorrowed_) {
    if (count > kLargestBuffer || position_ > kLargestBuffer) return fail(kOutOfMemory);
    const int64_t step = (count + growBy_ - 1) / growBy_ * growBy_;
    // With a grow-by of 128, a full buffer of 128 grows to 256 for 10 more bytes, and one of 1024
    // to 1536. The middle term covers a position that Seek has put far behind the capacity.
    const int64_t wanted = std::max({capacity_ + step, position_ + count, capacity_ + capacity_ / 2});
    if (const int32_t code = reallocate(wanted); code < 0) return fail(code);
  }
  // Seek may leave a gap between the contents and the position; it is filled with zeros, so that
  // no uninitialised bytes become part of the contents. The caller raises size_ after writing.
  if (position_ > size_) std::memset(buffer_ + size_, 0, static_cast<size_t>(position_ - size_));
  return 0;
}

int32_t CStream::Reserve(int64_t size) {
  if (size == 0) FreeBuffer();
  return size > capacity_ ? reallocate(size) : 0;
}

void CStream::AttachBuffer(Bytes buffer) {
  FreeBuffer();
  // The size is read before release gives up the memory. The position is 0 now, so a write starts
  // over the contents, not behind them.
  size_ = capacity_ = static_cast<int64_t>(buffer.size());
  buffer_ = buffer.release();
}

Bytes CStream::DetachBuffer() {
  // The result will own its memory, so borrowed bytes are copied first. At least 1 byte is
  // requested, as malloc may answer a request for 0 with null, which would count as a failure.
  if (bufferBorrowed_ && reallocate(std::max<int64_t>(size_, 1)) < 0) throw CDrvException(kOutOfMemory);
  Bytes result = Bytes::adopt(std::exchange(buffer_, nullptr), static_cast<size_t>(size_));
  position_ = size_ = capacity_ = 0;
  return result;
}

void CStream::SetBuffer(const uint8_t* buffer, int64_t length) {
  FreeBuffer();
  buffer_ = const_cast<uint8_t*>(buffer);  // only read while it is borrowed
  // The caller keeps the ownership and must keep the bytes alive while the stream uses them. The
  // first write makes a copy.
  bufferBorrowed_ = true;
  size_ = capacity_ = length;
  memoryMode_ = true;
}

void CStream::FreeBuffer() {
  if (!bufferBorrowed_) std::free(buffer_);
  buffer_ = nullptr;
  bufferBorrowed_ = false;
  position_ = size_ = capacity_ = 0;
}

int64_t CStream::SetMemPos(int64_t offset) { return position_ = std::clamp<int64_t>(offset, 0, size_); }

void CStream::Truncate(int64_t size) {
  size_ = std::min(size_, size);
  position_ = std::min(position_, size);
}

void CStream::SetSize(int64_t size) {
  // Can also lengthen the contents within the capacity, without setting the bytes that are gained.
  // A larger size than the capacity leaves size_ as it is.
  if (size <= capacity_) size_ = size;
  position_ = std::min(position_, size);
}

void CStream::Shrink() {
  // Less than 50 spare bytes are not worth a reallocation.
  if (!buffer_ || bufferBorrowed_ || size_ == 0 || capacity_ < size_ + 50) return;
  reallocate(size_ + 1);  // where that fails, the larger buffer stays
  capacity_ = std::min(capacity_, size_);
}

// ---- file ------------------------------------------------------------------------------------------------

bool CStream::Open(const char* path, const char* mode) {
  // Must come before the flag is cleared: CloseFile would otherwise close a file that belongs to
  // somebody else, instead of only flushing it.
  CloseFile();
  fileBorrowed_ = false;
  // The C library would open a folder for reading too.
  file_ = isFolder(path) ? nullptr : std::fopen(path, mode);
  return file_ != nullptr;
}

bool CStream::OpenW(std::u16string_view path, const char* mode) {
  return Open(UnicodeToUTF8(path).c_str(), mode);
}

void CStream::SetFile(FILE* file) {
  CloseFile();
  file_ = file;
  fileBorrowed_ = true;
  // Open leaves the mode as it was; a file set here is at once the target of the general calls.
  memoryMode_ = false;
}

void CStream::SetFileBuffer(size_t size) {
  if (!file_ || fileBorrowed_) return;
  fileBuffer_ = std::make_unique_for_overwrite<char[]>(size);
  // The C library allows setvbuf only before any other operation on the file, so this belongs
  // directly after opening. The file uses fileBuffer_ until it is closed.
  std::setvbuf(file_, fileBuffer_.get(), _IOFBF, size);
  FileSeek(0);  // from here on the C library knows the position without asking the system
}

int32_t CStream::CloseFile() {
  if (!file_) return 0;
  if (fileBorrowed_) return std::fflush(file_) == 0 ? 0 : fail(kCannotWriteFile);
  // fclose writes what is still buffered: a full disk shows only here.
  return std::fclose(std::exchange(file_, nullptr)) == 0 ? 0 : fail(kCannotWriteFile);
}

bool CStream::FileSeek(int64_t offset) { return file_ && fseeko(file_, offset, SEEK_SET) == 0; }

int64_t CStream::FileTell() const { return file_ ? ftello(file_) : -1; }

// Asked for before each read of a whole file: one call of the system, where going to the end and back would
// throw away what the C library has read.
int64_t CStream::GetFileSize() const {
  if (!file_) return 0;
  // fstat sees only what has reached the system, so pending output is written first to be counted.
  if (__fpending(file_) > 0) std::fflush(file_);
  struct stat info;
  return fstat(fileno(file_), &info) == 0 ? info.st_size : 0;
}

int32_t CStream::CreateTempFile(const char* directory) {
  constexpr size_t kLongestDirectory = 496;
  CloseFile();
  fileBorrowed_ = false;
  if (!directory || !*directory) {
    file_ = std::tmpfile();
    return file_ ? 0 : kNoTempFile;
  }
  if (std::strlen(directory) > kLongestDirectory || !isFolder(directory)) return kCannotOpenFile;
  file_ = createTempFileIn(directory);
  return file_ ? 0 : kNoTempFile;
}

int64_t CStream::LoadFileMax(int64_t maximum) {
  if (!file_) return 0;
  if (error_ < 0) return error_;
  if (fseeko(file_, 0, SEEK_END) != 0) return kReadFailed;
  // Reads from the start of the file, wherever it stood before. An empty file returns 0 below and
  // leaves the memory contents as they were.
  const int64_t length = std::min(FileTell(), maximum);
  if (length < 0 || fseeko(file_, 0, SEEK_SET) != 0) return kReadFailed;
  if (length == 0) return 0;
  // The file is read into the buffer, which must not happen to memory that is only borrowed.
  if (bufferBorrowed_) FreeBuffer();
  if (length > capacity_) {
    if (const int32_t code = reallocate(length); code < 0) return fail(code);
  }
  // The position is behind the loaded bytes, so a following memory write appends. A short read
  // counts as success unless the file reports an error.
  position_ = size_ = ReadFile(buffer_, length);
  return size_ < length && std::ferror(file_) ? kReadFailed : size_;
}

// Writes all contents, wherever the position is. They stay in memory, so a second call writes them
// again.
int64_t CStream::Flush() { return WriteFile(buffer_, size_); }

// ---- either ----------------------------------------------------------------------------------------------

int64_t CStream::SetPos(int64_t offset) {
  if (memoryMode_) return SetMemPos(offset);
  if (FileSeek(offset)) return 0;
  // A move first writes what the C library has held back.
  return file_ && std::ferror(file_) ? fail(kCannotWriteFile) : -1;
}

int64_t CStream::Seek(int64_t offset) {
  // Unlike SetPos, this may go behind the end of the contents; the next write fills the gap with
  // zeros, and a read first returns to the end.
  if (memoryMode_) return position_ = std::max<int64_t>(offset, 0);
  return SetPos(offset);
}

int64_t CStream::Read(void* buffer, int64_t count) {
  if (!memoryMode_) return ReadFile(buffer, count);
  position_ = std::min(position_, size_);
  count = std::clamp<int64_t>(count, 0, size_ - position_);
  if (count > 0) std::memcpy(buffer, buffer_ + position_, static_cast<size_t>(count));
  position_ += count;
  return count;
}

int64_t CStream::ReadFile(void* buffer, int64_t count) {
  if (!file_ || count <= 0) return 0;
  return static_cast<int64_t>(std::fread(buffer, 1, static_cast<size_t>(count), file_));
}

int64_t CStream::ReadAlloc(Bytes& out, int64_t count) {
  out.clear();
  // Limited to what is left before anything is allocated, so an excessive count costs no memory.
  const int64_t left = memoryMode_ ? size_ - position_ : GetFileSize() - FileTell();
  count = std::min(count, left);
  if (count <= 0) return 0;
  try {
    out.resize(static_cast<size_t>(count));
  } catch (const CDrvException& e) {
    return fail(e.code());
  }
  if (memoryMode_) {
    std::memcpy(out.data(), buffer_ + position_, static_cast<size_t>(count));
    return count;
  }
  count = ReadFile(out.data(), count);
  out.resize(static_cast<size_t>(count));
  return count;
}

int64_t CStream::ReadFrom(CStream& source, int64_t count) {
  if (count <= 0) return 0;
  // A memory source that is too short is refused before anything moves. With a file, a short read
  // shows only afterwards; position_ and size_ then stay unchanged, though the source has moved
  // on.
  if (source.memoryMode_ && count > source.size_ - source.position_) return kReadFailed;
  if (const int32_t code = makeRoom(count); code < 0) return code;
  if (source.Read(buffer_ + position_, count) != count) return kReadFailed;
  position_ += count;
  size_ = std::max(size_, position_);
  return count;
}

int64_t CStream::Write(const void* bytes, int64_t count) {
  return memoryMode_ ? WriteMem(bytes, count) : WriteFile(bytes, count);
}

int64_t CStream::WriteMem(const void* bytes, int64_t count) {
  if (!bytes || count <= 0) return 0;
  if (error_ < 0) return error_;
  // The common case skips makeRoom: enough capacity, no gap to fill and a buffer of its own.
  if (count > capacity_ - position_ || position_ > size_ || bufferBorrowed_) {
    if (const int32_t code = makeRoom(count); code < 0) return code;
  }
  std::memcpy(buffer_ + position_, bytes, static_cast<size_t>(count));
  position_ += count;
  size_ = std::max(size_, position_);
  return count;
}

int64_t CStream::WriteFile(const void* bytes, int64_t count) {
  if (!bytes || count <= 0 || !file_) return 0;
  const size_t written = std::fwrite(bytes, 1, static_cast<size_t>(count), file_);
  return written == static_cast<size_t>(count) ? count : fail(kCannotWriteFile);
}

int64_t CStream::printMemory(const char* format, va_list arguments) {
  if (error_ < 0) return error_;
  if (position_ < size_) {  // the terminating zero must not fall on what follows
    char text[kLongestFormat + 1];
    return WriteMem(text, FormatV(text, text + kLongestFormat, format, arguments));
  }
  if (const int32_t code = makeRoom(kLongestFormat + 1); code < 0) return code;
  // Taken only after makeRoom, which may move the buffer. The extra byte asked for there holds the
  // terminating zero, which length does not count, so the next write replaces it.
  char* to = reinterpret_cast<char*>(buffer_ + position_);
  const int32_t length = FormatV(to, to + kLongestFormat, format, arguments);
  position_ += length;
  size_ = std::max(size_, position_);
  return length;
}

int64_t CStream::printFile(const char* format, va_list arguments) {
  if (!file_) return 0;
  char text[kLongestFormat + 1];
  return WriteFile(text, FormatV(text, text + kLongestFormat, format, arguments));
}

int64_t CStream::Printf(const char* format, ...) {
  if (!format) return 0;
  if (error_ < 0) return error_;
  va_list arguments;
  va_start(arguments, format);
  const int64_t result = memoryMode_ ? printMemory(format, arguments) : printFile(format, arguments);
  va_end(arguments);
  return result;
}

int64_t CStream::PrintfMem(const char* format, ...) {
  if (!format) return 0;
  va_list arguments;
  va_start(arguments, format);
  const int64_t result = printMemory(format, arguments);
  va_end(arguments);
  return result;
}

int64_t CStream::PrintfFile(const char* format, ...) {
  if (!format) return 0;
  va_list arguments;
  va_start(arguments, format);
  const int64_t result = printFile(format, arguments);
  va_end(arguments);
  return result;
}

int64_t CStream::Compress(int32_t mode, bool shrink) {
  if (!buffer_ || size_ == 0) return 0;
  if (error_ < 0) return error_;
  if (mode == 0) return size_;
  const Compressors::Loan compressor = takeCompressor(mode);
  if (!compressor) return fail(kOutOfMemory);

  // The bound is the largest size that the result can have, so the buffer is mostly far too big;
  // Shrink below returns the rest.
  const size_t bound = libdeflate_zlib_compress_bound(compressor.get(), static_cast<size_t>(size_));
  uint8_t* packed = static_cast<uint8_t*>(std::malloc(bound));
  if (!packed) return fail(kOutOfMemory);
  const size_t length =
      libdeflate_zlib_compress(compressor.get(), buffer_, static_cast<size_t>(size_), packed, bound);
  if (length == 0) {
    std::free(packed);
    return kCompressFailed;
  }
  // The contents are given up only now that compression has succeeded; after each failure above
  // they are still there, uncompressed.
  FreeBuffer();
  buffer_ = packed;
  capacity_ = static_cast<int64_t>(bound);
  position_ = size_ = static_cast<int64_t>(length);
  if (shrink) Shrink();
  return size_;
}

void CStream::Close() {
  // A borrowed file is not even flushed. The result of CloseFile is not passed on, so a caller who
  // must react to a failed last write calls CloseFile first.
  if (!fileBorrowed_) CloseFile();
  FreeBuffer();
}

void CStream::MoveTo(CStream& destination) {
  // Releases what the destination owns before its pointers are overwritten; its old file must also
  // be closed before the buffer that the file uses goes away.
  destination.Close();
  destination.buffer_ = std::exchange(buffer_, nullptr);
  destination.bufferBorrowed_ = std::exchange(bufferBorrowed_, false);
  destination.file_ = std::exchange(file_, nullptr);
  // Goes along with file_, which still points into it. Moving the pointer keeps its address.
  destination.fileBuffer_ = std::move(fileBuffer_);
  destination.fileBorrowed_ = std::exchange(fileBorrowed_, false);
  destination.position_ = std::exchange(position_, 0);
  destination.capacity_ = std::exchange(capacity_, 0);
  destination.size_ = std::exchange(size_, 0);
  destination.memoryMode_ = std::exchange(memoryMode_, true);
}

}  // namespace DEDIRO
