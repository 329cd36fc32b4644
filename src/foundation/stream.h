// CStream: the byte stream of the engine, over memory or over a C library FILE.
//
// The writer assembles every object in such a stream, files are loaded through it. It never throws: an
// operation returns a count or a negative code, and the first failed write sticks (GetError), so that a long
// run of writes is tested once at its end. Positions and sizes are 64-bit.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "foundation/buffer.h"

namespace DEDIRO {

class CStream {
 public:
  // A stream over a file that is attached later.
  CStream() = default;
  // A memory stream whose buffer grows in steps of `growBy` bytes, and by half once it is large.
  explicit CStream(uint32_t growBy) : growBy_(growBy ? growBy : 128), memoryMode_(true) {}
  CStream(const CStream&) = delete;
  CStream& operator=(const CStream&) = delete;
  virtual ~CStream();

  uint32_t SetGrowBy(uint32_t growBy);
  int32_t Reserve(int64_t size);

  // The memory buffer. A borrowed buffer (SetBuffer) is read and handed on, never freed or reallocated:
  // a write that needs more room copies it first.
  void AttachBuffer(Bytes buffer);
  Bytes DetachBuffer();
  void SetBuffer(const uint8_t* buffer, int64_t length);
  void FreeBuffer();
  uint8_t* GetBuffer(int64_t offset = 0) { return buffer_ + (offset < size_ ? offset : size_); }
  const uint8_t* GetBuffer(int64_t offset = 0) const { return buffer_ + (offset < size_ ? offset : size_); }
  std::span<const uint8_t> Contents() const { return {buffer_, static_cast<size_t>(size_)}; }
  int64_t GetCapacity() const { return capacity_; }
  int64_t GetMemPos() const { return position_; }
  int64_t GetMemSize() const { return size_; }
  virtual int64_t SetMemPos(int64_t offset);
  void Truncate(int64_t size);
  void SetSize(int64_t size);
  void Shrink();

  // The file. SetFile borrows it.
  bool Open(const char* path, const char* mode);
  bool OpenW(std::u16string_view path, const char* mode);
  void SetFile(FILE* file);
  // For a file that was just opened and gets many small writes.
  void SetFileBuffer(size_t size);
  FILE* GetFile() const { return file_; }
  bool IsFileClosed() const { return file_ == nullptr; }
  // The result of the flush and close: 0, or kCannotWriteFile when buffered bytes could not be written.
  int32_t CloseFile();
  bool FileSeek(int64_t offset);
  int64_t FileTell() const;
  int64_t GetFileSize() const;
  // The file has no name, so that nothing is left of it however the process ends.
  int32_t CreateTempFile(const char* directory);
  // Loads the file into the buffer; the position is left at the end of the data.
  int64_t LoadFile() { return LoadFileMax(INT64_MAX); }
  int64_t LoadFileMax(int64_t maximum);
  int64_t Flush();

  // By mode: the buffer, or the file.
  bool IsMemoryMode() const { return memoryMode_; }
  void SetMemoryMode(bool on) { memoryMode_ = on; }
  int64_t GetPos() const { return memoryMode_ ? position_ : FileTell(); }
  int64_t GetSize() const { return memoryMode_ ? size_ : GetFileSize(); }
  int64_t SetPos(int64_t offset);
  // As SetPos, but a memory position may lie behind the data; a write there fills the gap with zeros.
  int64_t Seek(int64_t offset);
  int64_t Read(void* buffer, int64_t count);
  int64_t ReadFile(void* buffer, int64_t count);
  // A copy of up to `count` bytes. In memory mode the position does not move.
  int64_t ReadAlloc(Bytes& out, int64_t count);
  int64_t ReadFrom(CStream& source, int64_t count);

  int64_t Write(const void* bytes, int64_t count);
  int64_t Write(std::string_view text) { return Write(text.data(), static_cast<int64_t>(text.size())); }
  int64_t WriteMem(const void* bytes, int64_t count);
  int64_t WriteFile(const void* bytes, int64_t count);
  // Data that lack a write make the destination fail too.
  int64_t WriteTo(CStream& destination) const {
    return error_ < 0 ? destination.fail(error_) : destination.Write(buffer_, size_);
  }
  int64_t WriteToChecked(CStream* destination) const { return destination ? WriteTo(*destination) : 0; }

  // Formatted writes (foundation/syntax/format.h); one call gives at most 512 characters.
  int64_t Printf(const char* format, ...);
  int64_t PrintfMem(const char* format, ...);
  int64_t PrintfFile(const char* format, ...);

  // Replaces the memory contents by their zlib stream. Mode 0 leaves them, 2 is the fastest level, 3 the
  // smallest output, any other the default level. Returns the new size.
  int64_t Compress(int32_t mode, bool shrink);

  void Close();
  void MoveTo(CStream& destination);
  int32_t GetError() const { return error_; }

 private:
  int32_t makeRoom(int64_t count);
  int32_t reallocate(int64_t capacity);
  int32_t fail(int32_t code) { return error_ = code; }
  int64_t printMemory(const char* format, va_list arguments);
  int64_t printFile(const char* format, va_list arguments);

  uint32_t growBy_ = 128;
  bool fileBorrowed_ = false;
  bool bufferBorrowed_ = false;
  bool memoryMode_ = false;
  int32_t error_ = 0;
  uint8_t* buffer_ = nullptr;
  int64_t position_ = 0;
  int64_t capacity_ = 0;
  int64_t size_ = 0;
  FILE* file_ = nullptr;
  std::unique_ptr<char[]> fileBuffer_;
};

}  // namespace DEDIRO
