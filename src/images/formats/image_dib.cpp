// Bitmaps of metafiles. What a bitmap of one bit means depends on the record that draws it.
#include "images/formats/image_dib.h"

#include "images/formats/bmp.h"
#include "images/image.h"

namespace DEDIRO {
namespace {

// Colours are packed RGB, compared with colorOne and colorZero of the record.
constexpr uint32_t kWhite = 0xFFFFFF, kBlack = 0;
constexpr uint32_t kSrcCopy = 0xCC0020, kSrcAnd = 0x8800C6, kSrcInvert = 0x660046;
constexpr uint32_t kBlackOnWhite = 1;  // a stretch mode

// The other image shows where it is white, or where it is black.
void makeSoftMask(TImageBuffer& image, const TEMFBitmap& record) {
  ConvertToGray(image);
  // With kSrcInvert the roles of white and black change over: a gray sample of 255 becomes 0.
  if (record.rasterOperation == kSrcInvert) InvertPixels(image);
  image.inverted = false;  // these are the samples now
}

}  // namespace

// Decodes the record's bitmap, then settles what its pixels mean. Compress comes last because the
// steps before it still change pixels, palette and colour kind. Throws CDrvException when the
// embedded image cannot be opened.
void CImage::LoadFromDIBRecord(const TEMFBitmap& record, double resolution, int32_t kind,
                               const TCropRect* crop) {
  colorOne = record.colorOne;
  colorZero = record.colorZero;
  colorKind = kind;
  CStream stream(1);
  stream.SetBuffer(record.bitmap.data(), std::ssize(record.bitmap));
  std::unique_ptr<IDecoder> decoder = std::make_unique<CDIBDecoder>(record.palette);
  if (const int32_t code = OpenEmbeddedImage(stream, decoder); code < 0) throw CDrvException(code);
  Decode(*decoder, stream, static_cast<int32_t>(record.rasterOperation),
         {record.width, record.height, resolution}, crop, record.isTopDown);
  // A bitmap that brought its own colour table keeps it; the record's two colours serve only where
  // there is none.
  if (buffer.bitsPerPixel == 1 && buffer.paletteCount() == 0) setMonoColors(record);
  // Has to follow setMonoColors, which may have stored a packed RGB value here.
  transparentColor = RGBToColorSpace(transparentColor, colorKind);
  // Top-down bitmaps were already turned in Decode; turning them again would undo that.
  if (record.flipsRows && !record.isTopDown) buffer.FlipRows();
  if (record.kind == bkMask && buffer.bitsPerPixel > 1) {
    colorKind = esDeviceGray;
    makeSoftMask(buffer, record);
  }
  Compress();
}

void CImage::setMonoColors(const TEMFBitmap& record) {
  const auto usePalette = [&] {
    buffer.SetMonoPalette(colorKind, colorOne, colorZero);
    compression = cfFlate;
    transparentColor = colorOne;
  };
  switch (record.kind) {
    case bkMonoBrush:
      return usePalette();
    case bkMask:
      // One-bit masks are brought to the polarity of a mask by flipping the bits, unless the
      // buffer is already marked inverted, the operation is kSrcInvert or the record has a mask of
      // its own.
      if (!record.mask && !buffer.inverted && record.rasterOperation != kSrcInvert) {
        InvertPixels(buffer);
        buffer.inverted = false;  // these are the samples now
      }
      return;
    case bkSetDIBitsToDevice:
    case bkStretchDIBits:
      // Set before the colours are compared, so it also holds when the function returns early
      // below.
      hasTransparentColor = true;
      break;
    case bkBitBlt:
    case bkPatternBrush:
    case bkStretchBlt:
    case bkMaskBlt:
      break;
    default:
      return;
  }
  // White for 1 and black for 0 need no palette. Red for 1 and white for 0 get one on the next
  // line; only black for 1 and white for 0 go on to the checks after it.
  if (colorOne == colorZero || (colorOne == kWhite && colorZero == kBlack)) return;
  if (colorOne != kBlack || colorZero != kWhite) return usePalette();
  if (buffer.inverted) {
    transparentColor = record.colorZero;
  } else if (record.stretchMode != kBlackOnWhite || record.rasterOperation == kSrcCopy ||
             record.rasterOperation == kSrcAnd) {
    // Takes back the transparency that the two DIB kinds set above.
    hasTransparentColor = false;
  }
}

}  // namespace DEDIRO
