/*
 * Lets the TIFF library read and write a CStream through callbacks. The address of the stream is
 * the handle that each callback gets back, so the stream must outlive the TiffFile. Closing the
 * file leaves the stream open for its owner.
 */
#include "images/formats/tiff/tiff_library.h"

#include <cstdio>

namespace DEDIRO {
namespace {

CStream& streamOf(thandle_t handle) { return *static_cast<CStream*>(handle); }

tmsize_t readBytes(thandle_t handle, void* to, tmsize_t count) { return streamOf(handle).Read(to, count); }
tmsize_t writeBytes(thandle_t handle, void* from, tmsize_t count) {
  return streamOf(handle).Write(from, count);
}

toff_t seekTo(thandle_t handle, toff_t offset, int whence) {
  CStream& stream = streamOf(handle);
  // Signed, so that a negative offset from the position or the end works; a target before the
  // start gives -1.
  auto target = static_cast<int64_t>(offset);
  if (whence == SEEK_CUR) target += stream.GetPos();
  if (whence == SEEK_END) target += stream.GetSize();
  if (target < 0) return static_cast<toff_t>(-1);
  stream.Seek(target);
  return static_cast<toff_t>(stream.GetPos());
}

int closeNothing(thandle_t) { return 0; }
toff_t sizeOf(thandle_t handle) { return static_cast<toff_t>(streamOf(handle).GetSize()); }

int mapBytes(thandle_t handle, void** base, toff_t* size) {
  CStream& stream = streamOf(handle);
  // With 0 the library falls back on the read and seek callbacks. A stream in memory lends its own
  // buffer, so unmapping has nothing to release.
  if (!stream.IsMemoryMode()) return 0;
  *base = stream.GetBuffer();
  *size = static_cast<toff_t>(stream.GetMemSize());
  return 1;
}
void unmapNothing(thandle_t, void*, toff_t) {}

// Handled: nothing is printed, and the handlers of the process stay what they are.
int keepQuiet(TIFF*, void*, const char*, const char*, va_list) { return 1; }

}  // namespace

TiffFile openTIFF(CStream& stream, const char* mode, int64_t mostMemory) {
  // Needed only during the call that opens the file; the library copies the settings from it.
  const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                 TIFFOpenOptionsFree);
  if (!options) throw CDrvException(kOutOfMemory);
  stream.SetPos(0);
  TIFFOpenOptionsSetErrorHandlerExtR(options.get(), keepQuiet, nullptr);
  TIFFOpenOptionsSetWarningHandlerExtR(options.get(), keepQuiet, nullptr);
  TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), mostMemory);
  return TiffFile(TIFFClientOpenExt("CTIFFStream", mode, &stream, readBytes, writeBytes, seekTo, closeNothing,
                                    sizeOf, mapBytes, unmapNothing, options.get()));
}

}  // namespace DEDIRO
