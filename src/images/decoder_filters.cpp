/*
 * Runs the encoded bytes of a filter record through the JPEG or JPEG 2000 decoder and puts size,
 * depth, stride and pixels into the same record.
 */
#include "images/decoder_filters.h"

#include "images/formats/jpeg/jpeg.h"
#include "images/formats/jpeg2000/jpeg2000.h"
#include "public/constants.h"

namespace DEDIRO {
namespace {

int64_t decodeRecord(IDecoder& decoder, int32_t page, TDecodeData& record) {
  CStream stream(1);
  stream.SetBuffer(record.data.data(), static_cast<int64_t>(record.data.size()));
  if (const int32_t code = decoder.Decode(stream, page); code < 0) return code;
  TImageBuffer image = decoder.TakeImage();
  // Taken before TakeData, so the result counts the encoded bytes: all of them, wherever the
  // decoder stopped.
  const auto used = static_cast<int64_t>(record.data.size());
  record.width = static_cast<int32_t>(image.width);
  record.height = static_cast<int32_t>(image.height);
  record.bitsPerPixel = image.bitsPerPixel;
  record.stride = image.stride;
  record.TakeData(image.DetachData());
  return used;
}

}  // namespace

int64_t DecodeDCTFilter(TDecodeData& record) {
  CJPGDecoder decoder;
  return decodeRecord(decoder, CJPGDecoder::kAsStored, record);
}

int64_t DecodeJPXFilter(TDecodeData& record) {
  CJP2Decoder decoder;
  // The page argument carries the wish for raw inks.
  return decodeRecord(decoder, record.colorKind == esDeviceN ? CJP2Decoder::kAsInks : 1, record);
}

}  // namespace DEDIRO
