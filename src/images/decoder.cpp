/*
 * Recognises an image by its first eight bytes, makes the decoder that fits and turns the
 * exceptions of the format code into return codes. Each public operation of IDecoder wraps the
 * virtual method that does the work. GetPageCount, ReadHeader and ReadResolution go through
 * codeOfPeek, which puts the stream back; Decode goes through codeOf and leaves the stream where
 * the format stopped. OpenEmbeddedImage can then exchange a bitmap decoder for the one of the
 * image inside.
 */
#include "images/decoder.h"

#include <array>
#include <limits>
#include <new>
#include <string_view>

#include "images/decoder_input.h"
#include "images/formats/bmp.h"
#include "images/formats/gif.h"
#include "images/formats/jpeg/jpeg.h"
#include "images/formats/jpeg2000/jpeg2000.h"
#include "images/formats/png/png.h"
#include "images/formats/pnm.h"
#include "images/formats/psd.h"
#include "images/formats/tiff/tiff.h"

namespace DEDIRO {
namespace {

using namespace std::string_view_literals;

// Only these two kinds of exception become codes; others pass through to the caller.
template <typename Work>
int32_t codeOf(Work&& work) {
  try {
    work();
    return 0;
  } catch (const CDrvException& e) {
    return e.code();
  } catch (const std::bad_alloc&) {
    return kImageTooLarge;
  }
}

template <typename Work>
int32_t codeOfPeek(CStream& stream, Work&& work) {
  const int64_t start = stream.GetPos();
  const int32_t code = codeOf(work);
  // Reached after a failure too, since codeOf has already turned the exception into a code.
  stream.SetPos(start);
  return code;
}

struct Signature {
  std::string_view bytes;
  ImageFormat format;
};

// The sv suffix keeps the zero bytes: without it "\0\0\0\x0C" would end at its first byte, be
// empty and match every file.
constexpr Signature kSignatures[] = {
    {"\x89PNG\r\n\x1A\n"sv, ifPNG},
    {"8BPS\0\1"sv, ifPSD},
    {"\xFF\xD8\xFF"sv, ifJPEG},
    {"\xFF\x4F\xFF\x51"sv, ifJPEG2000},  // a bare code stream
    {"\0\0\0\x0CjP  "sv, ifJPEG2000},    // a file with boxes
    {"PG ML "sv, ifPGX},
    {"PG LM "sv, ifPGX},
    {"BM"sv, ifBMP},
    {"II*\0"sv, ifTIFF},
    {"MM\0*"sv, ifTIFF},
    {"II+\0"sv, ifTIFF},  // with 64-bit offsets
    {"MM\0+"sv, ifTIFF},
    {"\x28\0\0\0"sv, ifDIB},
};

// Setting bit 0x20 makes ASCII letters small, so "GIF" and "gif" both match. DetectFormat passes
// eight bytes, so the indexes are in range.
bool isGIF(std::string_view head) {
  return (head[0] | 0x20) == 'g' && (head[1] | 0x20) == 'i' && (head[2] | 0x20) == 'f';
}

bool isPNM(std::string_view head) { return head[0] == 'P' && head[1] >= '1' && head[1] <= '6'; }

std::unique_ptr<IDecoder> decoderFor(ImageFormat format) {
  switch (format) {
    case ifBMP:
      return std::make_unique<CBMPDecoder>();
    case ifGIF:
      return std::make_unique<CGIFDecoder>();
    case ifJPEG:
      return std::make_unique<CJPGDecoder>();
    case ifJPEG2000:
    case ifPGX:
      return std::make_unique<CJP2Decoder>();
    case ifPNG:
      return std::make_unique<CPNGDecoder>();
    case ifPSD:
      return std::make_unique<CPSDDecoder>();
    case ifTIFF:
      return std::make_unique<CTIFDecoder>();
    case ifDIB:
      return std::make_unique<CDIBDecoder>();
    case ifPNM:
      return std::make_unique<CPGMDecoder>();
    case ifUnknown:
      break;
  }
  return nullptr;
}

}  // namespace

int32_t IDecoder::GetPageCount(CStream& stream) {
  int32_t count = 0;
  const int32_t code = codeOfPeek(stream, [&] { count = countPages(stream); });
  // A failure wins over the count.
  return code < 0 ? code : count;
}

int32_t IDecoder::ReadHeader(CStream& stream, int32_t page) {
  image_ = {};
  return codeOfPeek(stream, [&] { readHeader(stream, page); });
}

int32_t IDecoder::ReadResolution(CStream& stream, int32_t page, uint32_t& x, uint32_t& y) {
  x = y = 0;
  return codeOfPeek(stream, [&] { readResolution(stream, page, x, y); });
}

int32_t IDecoder::Decode(CStream& stream, int32_t page) {
  image_ = {};
  profile_.FreeBuffer();
  return codeOf([&] { decode(stream, page); });
}

// The 64-bit product cannot overflow, as the width has at most 31 bits and the depth 32. Rows are
// counted without padding: 10 pixels of 1 bit give (10 + 7) / 8 = 2 bytes.
void IDecoder::describe(uint64_t width, uint64_t height, uint32_t bitsPerPixel) {
  constexpr uint64_t kMost = std::numeric_limits<int32_t>::max();
  if (width == 0 || height == 0 || bitsPerPixel == 0 || width > kMost || height > kMost) {
    throw CDrvException(kImageReadError);
  }
  image_.width = static_cast<uint32_t>(width);
  image_.height = static_cast<uint32_t>(height);
  image_.bitsPerPixel = static_cast<uint16_t>(bitsPerPixel);
  image_.stride = static_cast<int64_t>((width * bitsPerPixel + 7) / 8);
}

ImageFormat DetectFormat(CStream& stream) {
  std::array<char, 8> bytes{};
  const int64_t start = stream.GetPos();
  const int64_t length = stream.Read(bytes.data(), bytes.size());
  // The TIFF check below gets the same stream, so it must stand at the image again.
  stream.SetPos(start);
  const std::string_view head(bytes.data(), bytes.size());
  if (length < 8) return ifUnknown;
  if (isGIF(head)) return ifGIF;
  if (isPNM(head)) return ifPNM;
  for (const Signature& signature : kSignatures) {
    if (!head.starts_with(signature.bytes)) continue;
    // The first match decides. A file with a TIFF signature that does not open is unknown, and no
    // later entry is tried.
    return signature.format != ifTIFF || OpensAsTIFF(stream) ? signature.format : ifUnknown;
  }
  return ifUnknown;
}

int32_t CreateDecoder(CStream& stream, std::unique_ptr<IDecoder>& decoder) {
  const ImageFormat format = DetectFormat(stream);
  if (format == ifUnknown) return kImageFormatUnsupported;
  const int32_t code = codeOf([&] { decoder = decoderFor(format); });
  // The comparison gives the 1 for a JPEG and 0 for the rest.
  return code < 0 ? code : format == ifJPEG;
}

int32_t OpenEmbeddedImage(CStream& stream, std::unique_ptr<IDecoder>& decoder) {
  auto* bitmap = dynamic_cast<CBMPDecoder*>(decoder.get());
  if (!bitmap) return 0;
  CBMPDecoder::Embedded embedded;
  int32_t code = codeOfPeek(stream, [&] { embedded = bitmap->GetEmbeddedCompression(stream); });
  if (code < 0 || embedded.format == ifUnknown) return 0;  // decoding tells what is wrong
  // codeOfPeek has restored the position, so this is the first byte of the bitmap, from which the
  // offset counts.
  const int64_t start = stream.GetPos();
  // This destroys the old decoder, so `bitmap` is invalid from here on; the format and offset were
  // copied out before.
  code = codeOf([&] { decoder = decoderFor(embedded.format); });
  if (code < 0) return code;
  stream.SetPos(start + embedded.offset);
  return 1;
}

}  // namespace DEDIRO
