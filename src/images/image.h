// CImage: a picture on its way into a PDF. It takes a file, a metafile bitmap or plain pixels, scales them
// down when they are finer than they have to be, brings them to a device colour kind and compresses them.
//
//   CImage image(settings);
//   image.LoadFromStream(file, 1, {.width = 200, .height = 0}, esDeviceRGB);
//   // image.encoded has the data; buffer, compression and the transparent colour tell how to describe it
//
// The pictures of a document are loaded by CPDFImage (objects/image/load.cpp), which takes the steps in here
// one by one, and copies what a PDF can hold as it is. LoadFromStream and SetRawImage of this class serve
// those who need no PDF.
//
// The operations throw CDrvException. The functions at the end answer questions about image files without
// decoding them; they return 0 or a negative code.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "foundation/stream.h"
#include "images/compress.h"
#include "images/decoder.h"
#include "images/pixels/convert.h"

namespace DEDIRO {

// What a document wants of its images.
struct ImageSettings {
  int32_t compression = cfJPEG;  // CompressionFilter
  int32_t compressionLevel = 1;
  int32_t defBitsPerPixel = 24;  // below 24, deflated colour images are reduced to a palette
  int32_t jpegQuality = 70;      // negative: JPEG files too are encoded anew, with the absolute value
  bool allowResample = true;
  bool useTransparency = true;  // a colour is transparent, and bitmaps are painted in the fill colour
  uint32_t transparentColor = 0xFFFFFF;
};

struct PlacedSize {
  // In user units. -1: one unit for each pixel; 0: in proportion to the other side; negative: mirrored.
  double width = -1;
  double height = -1;
  double resolution = 150;  // the dots per inch that are fine enough
};

struct TRawImage;   // images/formats/image_raw.h
struct TEMFBitmap;  // images/formats/image_dib.h

class CImage {
 public:
  explicit CImage(const ImageSettings& settings = {});

  // Load, convert and compress.
  void LoadFromStream(CStream& stream, int32_t index, const PlacedSize& size, int32_t kind);
  void LoadFromDIBRecord(const TEMFBitmap& record, double resolution, int32_t kind, const TCropRect* crop);
  void SetRawImage(const TRawImage& raw, const PlacedSize& size, int32_t kind);

  // The steps behind them, for owners that decide in between. Decode and TakeRaw fill `buffer`.
  void Decode(IDecoder& decoder, CStream& stream, int32_t index, const PlacedSize& size,
              const TCropRect* crop = nullptr, bool flipRows = false);
  void TakeRaw(const TRawImage& raw, const PlacedSize& size);
  void Compress();

  // The size on the page, from what the caller gave; the pixels are those of the source.
  void SetOutputSize(double width, double height);
  double GetOutputWidth() const { return outputWidth_; }
  double GetOutputHeight() const { return outputHeight_; }
  // Whether a placement of this size would leave the same pixels as the one that the image was loaded for.
  bool IsFitFor(const PlacedSize& size) const { return CalcResampleSize(size) == resampleSize_; }

  // The pixels, and as how many the image counts where it is placed: fax pages can be twice as fine across as
  // they are down.
  uint32_t GetWidth() const { return buffer.width; }
  uint32_t GetHeight() const { return buffer.height; }
  double GetPlacingWidth() const { return aspectX_ * buffer.width; }
  double GetPlacingHeight() const { return aspectY_ * buffer.height; }

  // A bitmap that is painted in the fill colour.
  bool IsStencil() const {
    return buffer.bitsPerPixel == 1 && buffer.paletteCount() == 0 && hasTransparentColor;
  }
  // The samples that are transparent: a range for each component, or nothing.
  std::vector<int32_t> GetColorKey() const;

  int32_t colorKind = esDeviceRGB;
  double scaleX = 1, scaleY = 1;                // from the placed size to that on the page
  uint32_t colorOne = 0xFFFFFF, colorZero = 0;  // packed RGB, of a metafile's bitmaps

  bool hasTransparentColor;
  uint32_t transparentColor;      // in the colour kind; NO_COLOR for none but that of a GIF
  int32_t transparentIndex = -1;  // of the palette, where the file tells it

  TImageBuffer buffer;  // without pixels once they are compressed
  // A bitmap with 1 for the pixels that had the transparent colour. Only where the colours change (in a JPEG,
  // in a GIF that is scaled down), do not tell (in a blended bitmap) or are not looked at by many readers (in
  // JPEG 2000 and CMYK); the image has no transparent colour then.
  TImageBuffer transparentPixels;
  CStream encoded{32768};
  int32_t compression;  // the one applied, once there is data

 protected:
  struct PixelSize {
    uint32_t width = 0, height = 0;
    bool operator==(const PixelSize&) const = default;
  };
  const ImageSettings& settings() const { return settings_; }
  int32_t jpegQuality() const;
  // The size to scale down to, if it is worth it.
  std::optional<PixelSize> CalcResampleSize(const PlacedSize& size) const;
  const std::optional<PixelSize>& resampleSize() const { return resampleSize_; }
  // To be called when `buffer` describes the source.
  void setSource(const PlacedSize& size);
  void setGray();  // the pixels are
  // Before they lose the colour or index that tells them.
  void takeTransparentPixels();

 private:
  void setGIFColorKey(const IDecoder& decoder);
  void setFaxAspect(const IDecoder& decoder);
  void setMonoColors(const TEMFBitmap& record);
  void scaleDown();
  void scaleOpaquePixels();
  void setTransparentPixels(TImageBuffer pixels);

  const ImageSettings settings_;
  PixelSize source_;
  uint32_t sourceBits_ = 0;
  double aspectX_ = 1, aspectY_ = 1;
  std::optional<PixelSize> resampleSize_;
  double outputWidth_ = 1, outputHeight_ = 1;
};

// Opens a bitmap's embedded JPEG or PNG too. `index` becomes the decoder's own for the first image.
void OpenDecoder(CStream& stream, std::unique_ptr<IDecoder>& decoder, int32_t& index);

// Images are counted from 1. A count or a negative code.
int32_t GetImagePageCount(CStream& stream);
struct ImageFormatInfo {
  int32_t width = 0, height = 0, bitsPerPixel = 0;
  bool useZip = false;  // Flate suits it better than JPEG
};
int32_t ReadImageFormat(CStream& stream, int32_t index, ImageFormatInfo& info);
// Dots per inch, 0 when the file does not tell.
int32_t ReadImageResolution(CStream& stream, int32_t index, uint32_t& x, uint32_t& y);

}  // namespace DEDIRO
