/*
 * Gives the input to the ICC profile check as a stream in memory and ignores the verdict.
 */
#include "objects/color/icc_header.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  DEDIRO::CStream stream(128);
  stream.SetBuffer(data, static_cast<int64_t>(size));
  Vidudi::TICCProfileInfo info;
  Vidudi::CheckICCProfile(info, stream);
  return 0;
}
