// The PNG library over CStream, for the files png*.cpp.
//
// The library leaves a failed call by a jump. All calls therefore go through run(), whose argument may hold
// plain values only; the library's objects live outside and clean up after themselves.
#pragma once

#include <algorithm>
#include <csetjmp>
#include <cstdint>
#include <cstdlib>

#include <png.h>

#include "foundation/stream.h"

namespace DEDIRO {

class PngObject {
 public:
  PngObject(const PngObject&) = delete;
  PngObject& operator=(const PngObject&) = delete;

  // False when the library reported an error.
  template <typename Calls>
  bool run(const Calls& calls) {
    if (setjmp(png_jmpbuf(png))) return false;
    calls();
    return true;
  }

  png_structp png = nullptr;
  png_infop info = nullptr;

 protected:
  PngObject() = default;
  ~PngObject() = default;

  // Without these the library prints to stderr.
  static void fail(png_structp png, png_const_charp) { png_longjmp(png, 1); }
  static void ignore(png_structp, png_const_charp) {}

  static void read(png_structp png, png_bytep to, size_t count) {
    auto* stream = static_cast<CStream*>(png_get_io_ptr(png));
    if (stream->Read(to, static_cast<int64_t>(count)) != static_cast<int64_t>(count))
      png_error(png, "Out of Memory");
  }
  static void write(png_structp png, png_bytep from, size_t count) {
    auto* stream = static_cast<CStream*>(png_get_io_ptr(png));
    if (stream->Write(from, static_cast<int64_t>(count)) != static_cast<int64_t>(count))
      png_error(png, "Out of Memory");
  }
  static void flush(png_structp) {}
};

class PngReader : public PngObject {
 public:
  explicit PngReader(CStream& stream)
      : most_(static_cast<size_t>(std::max<int64_t>(stream.GetSize() - stream.GetPos(), 0)) * kDeflateMost +
              kUsual) {
    png = png_create_read_struct_2(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore, this, allocate, release);
    info = png ? png_create_info_struct(png) : nullptr;
    if (!info) {
      png_destroy_read_struct(&png, nullptr, nullptr);
      throw CDrvException(kOutOfMemory);
    }
    png_set_read_fn(png, &stream, read);
    // Each of a thousand texts could unpack to megabytes.
    constexpr png_byte kUnread[] = "tEXt\0zTXt\0iTXt\0sPLT\0eXIf";
    const bool isSet =
        run([&] { png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, kUnread, sizeof kUnread / 5); });
    if (!isSet) {
      png_destroy_read_struct(&png, &info, nullptr);
      throw CDrvException(kOutOfMemory);
    }
  }
  ~PngReader() { png_destroy_read_struct(&png, &info, nullptr); }

  static constexpr size_t kDeflateMost = 1032;  // bytes out of one

 private:
  static constexpr size_t kUsual = 1 << 20;

  // The library believes the length of a chunk, and fills that much memory, before it reads the chunk.
  static png_voidp allocate(png_structp png, png_alloc_size_t size) {
    return size <= static_cast<PngReader*>(png_get_mem_ptr(png))->most_ ? std::malloc(size) : nullptr;
  }
  static void release(png_structp, png_voidp memory) { std::free(memory); }

  const size_t most_;
};

class PngWriter : public PngObject {
 public:
  explicit PngWriter(CStream& stream) {
    png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
    info = png ? png_create_info_struct(png) : nullptr;
    if (!info) {
      png_destroy_write_struct(&png, nullptr);
      throw CDrvException(kOutOfMemory);
    }
    png_set_write_fn(png, &stream, write, flush);
  }
  ~PngWriter() { png_destroy_write_struct(&png, &info); }
};

}  // namespace DEDIRO
