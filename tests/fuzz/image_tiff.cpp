/*
 * Runs the TIFF decoder through the shared image fuzzing body.
 */
#include "image_fuzz.h"
#include "images/formats/tiff/tiff.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  return fuzzDecoder<DEDIRO::CTIFDecoder>(data, size);
}
