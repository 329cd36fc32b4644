// The JPEG 2000 library over CStream, for the files jpeg2000*.cpp.
#pragma once

#include <openjpeg.h>

#include <cstdint>
#include <memory>

#include "foundation/stream.h"

namespace DEDIRO {

// Makes a destroy function of the library into a deleter without state, so that a handle need be
// no larger than a pointer. unique_ptr leaves it uncalled for null.
template <auto Destroy>
struct OpjDelete {
  template <typename T>
  void operator()(T* object) const {
    Destroy(object);
  }
};
using OpjCodec = std::unique_ptr<opj_codec_t, OpjDelete<opj_destroy_codec>>;
using OpjImage = std::unique_ptr<opj_image_t, OpjDelete<opj_image_destroy>>;
using OpjStreamHandle = std::unique_ptr<opj_stream_t, OpjDelete<opj_stream_destroy>>;

// Reads from, or writes to, a stream from its position on. Offsets of the library count from there.
class OpjStream {
 public:
  // The callbacks get `this`, so the object must stay in its place while the library uses the
  // handle, and the stream must outlive it.
  OpjStream(CStream& stream, bool isInput)
      : stream_(stream), start_(stream.GetPos()), handle_(opj_stream_create(kBufferSize, isInput)) {
    if (!handle_) throw CDrvException(kOutOfMemory);
    opj_stream_set_user_data(handle_.get(), this, nullptr);
    if (isInput)
      opj_stream_set_user_data_length(handle_.get(), static_cast<OPJ_UINT64>(stream.GetSize() - start_));
    opj_stream_set_read_function(handle_.get(), read);
    opj_stream_set_write_function(handle_.get(), write);
    opj_stream_set_skip_function(handle_.get(), skip);
    opj_stream_set_seek_function(handle_.get(), seek);
  }
  opj_stream_t* get() const { return handle_.get(); }

 private:
  static constexpr OPJ_SIZE_T kBufferSize = 1 << 16;

  // The library takes -1 for the end of the data, not 0; a short read is passed on as it is.
  static OPJ_SIZE_T read(void* to, OPJ_SIZE_T count, void* self) {
    const int64_t got = static_cast<OpjStream*>(self)->stream_.Read(to, static_cast<int64_t>(count));
    return got > 0 ? static_cast<OPJ_SIZE_T>(got) : static_cast<OPJ_SIZE_T>(-1);
  }
  // A write that falls short counts as failed.
  static OPJ_SIZE_T write(void* from, OPJ_SIZE_T count, void* self) {
    const int64_t put = static_cast<OpjStream*>(self)->stream_.Write(from, static_cast<int64_t>(count));
    return put == static_cast<int64_t>(count) ? count : static_cast<OPJ_SIZE_T>(-1);
  }
  // Success is told by where the stream stands afterwards.
  static OPJ_OFF_T skip(OPJ_OFF_T count, void* self) {
    CStream& stream = static_cast<OpjStream*>(self)->stream_;
    const int64_t target = stream.GetPos() + count;
    stream.Seek(target);
    return stream.GetPos() == target ? count : -1;
  }
  // For a stream that began at 1000, offset 76 means 1076; without start_ the library would write
  // its lengths over what stands in front.
  static OPJ_BOOL seek(OPJ_OFF_T offset, void* self) {
    auto* from = static_cast<OpjStream*>(self);
    from->stream_.Seek(from->start_ + offset);
    return from->stream_.GetPos() == from->start_ + offset;
  }

  CStream& stream_;
  const int64_t start_;
  OpjStreamHandle handle_;
};

}  // namespace DEDIRO
