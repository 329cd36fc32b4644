/*
 * Runs the JPEG 2000 decoder through the shared image fuzzing body.
 */
#include "image_fuzz.h"
#include "images/formats/jpeg2000/jpeg2000.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  return fuzzDecoder<DEDIRO::CJP2Decoder>(data, size);
}
