// The JPEG library over CStream, for the files jpeg*.cpp.
//
// The library leaves a failed call by a jump. All calls therefore go through run(), whose argument may hold
// plain values only; the library's objects live outside and clean up after themselves.
#pragma once

#include <csetjmp>
#include <cstdint>
#include <cstdio>
#include <span>
#include <vector>

#include <jpeglib.h>

#include "foundation/stream.h"

namespace DEDIRO {

template <typename Info>
class JpegObject {
 public:
  JpegObject(const JpegObject&) = delete;
  JpegObject& operator=(const JpegObject&) = delete;

  // False when the library reported an error.
  template <typename Calls>
  bool run(const Calls& calls) {
    if (setjmp(errors_.jump)) return false;
    calls();
    return true;
  }

  Info info{};

 protected:
  JpegObject() {
    info.err = jpeg_std_error(&errors_.manager);
    errors_.manager.error_exit = [](j_common_ptr any) {
      std::longjmp(reinterpret_cast<Errors*>(any->err)->jump, 1);
    };
    errors_.manager.output_message = [](j_common_ptr) {};
  }
  ~JpegObject() = default;

 private:
  struct Errors {
    jpeg_error_mgr manager;  // first: the library knows only this part
    jmp_buf jump;
  };
  Errors errors_{};
};

class JpegReader : public JpegObject<jpeg_decompress_struct> {
 public:
  // Reads from the stream's position on. Throws kOutOfMemory.
  explicit JpegReader(CStream& stream);
  ~JpegReader() { jpeg_destroy_decompress(&info); }

  // Reads up to the first pixels and throws kReadFailed when that fails. `keepProfile` gathers the markers of
  // the colour profile.
  void readHeader(bool keepProfile);
  // To be called before memory is asked for: throws kImageReadError for a picture that the file cannot hold,
  // and kImageTooLarge when it needs more than a picture may.
  void requireMemory(uint64_t bytes);
  // What the coefficients take, and what the library itself keeps of them: all, until the last scan, of a
  // picture in several.
  uint64_t coefficientBytes() const;
  uint64_t keptBytes() { return jpeg_has_multiple_scans(&info) ? coefficientBytes() : 0; }
  // The profile's marker segments in the order of the file.
  std::vector<std::span<const uint8_t>> profileSegments() const;

 private:
  struct Source {
    jpeg_source_mgr manager;
    CStream* stream;
    bool isStart;
    uint8_t buffer[16384];
  };
  static void init(j_decompress_ptr) {}
  static boolean fill(j_decompress_ptr info);
  static void skip(j_decompress_ptr info, long count);
  static void checkScans(j_common_ptr any);
  void requireData();

  const int64_t start_;
  Source source_;
  jpeg_progress_mgr progress_{};
};

class JpegWriter : public JpegObject<jpeg_compress_struct> {
 public:
  explicit JpegWriter(CStream& stream);
  ~JpegWriter() { jpeg_destroy_compress(&info); }

 private:
  struct Destination {
    jpeg_destination_mgr manager;
    CStream* stream;
    uint8_t buffer[16384];
  };
  static void init(j_compress_ptr info);
  static boolean empty(j_compress_ptr info);
  static void finish(j_compress_ptr info);

  Destination destination_;
};

// Joins the parts of a colour profile by their numbers; leaves `profile` empty when one is missing or double.
void joinProfile(std::span<const std::span<const uint8_t>> segments, CStream& profile);

}  // namespace DEDIRO
