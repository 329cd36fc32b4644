/*
 * Runs the PNG decoder through the shared image fuzzing body.
 */
#include "image_fuzz.h"
#include "images/formats/png/png.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  return fuzzDecoder<DEDIRO::CPNGDecoder>(data, size);
}
