// The body of the image fuzz targets: whatever the bytes are, one decoder reads them from memory.
#pragma once

#include <cstddef>
#include <cstdint>

#include "images/decoder.h"

template <typename Decoder>
int fuzzDecoder(const uint8_t* data, size_t size) {
  DEDIRO::CStream stream(1);
  stream.SetBuffer(data, static_cast<int64_t>(size));
  Decoder decoder;
  uint32_t x = 0, y = 0;
  decoder.ReadHeader(stream, 1);
  decoder.ReadResolution(stream, 1, x, y);
  decoder.GetPageCount(stream);
  if (decoder.Decode(stream, 1) < 0) return 0;

  // Every pixel must be there and have a value.
  const DEDIRO::TImageBuffer& image = decoder.Image();
  uint8_t sum = 0;
  for (uint32_t row = 0; row < image.height; ++row) {
    for (const uint8_t byte : image.row(row)) sum = static_cast<uint8_t>(sum + byte);
  }
  volatile uint8_t sink = sum;
  (void)sink;
  return 0;
}
