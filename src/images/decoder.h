// Image files: which format a stream holds, and all decoders behind one interface.
//
//   std::unique_ptr<IDecoder> decoder;
//   int32_t code = CreateDecoder(stream, decoder);      // 1: a JPEG, which can be placed without decoding it
//   if (code >= 0) code = decoder->Decode(stream, 1);   // the first image
//   if (code >= 0) image = decoder->TakeImage();
//
// Operations return 0 (or a count) or a negative engine code; nothing is thrown. They read from the stream's
// position, where the image must begin; all but Decode leave the position where it was. What an image file
// says is not believed until its bytes can hold it, so memory grows with the file, not with its header.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>

#include "foundation/stream.h"
#include "images/pixels/lab.h"
#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

enum ImageFormat : int32_t {
  ifUnknown = 0,
  ifBMP = 1,
  ifGIF = 2,
  ifJPEG = 3,
  ifJPEG2000 = 4,
  ifPGX = 5,
  ifPNG = 6,
  ifPSD = 7,
  ifTIFF = 8,
  ifDIB = 9,  // a bitmap without file header
  ifPNM = 10,
};

class IDecoder {
 public:
  virtual ~IDecoder() = default;

  // Bitmaps of both kinds answer ifBMP, PNM files ifPNG.
  virtual ImageFormat GetFormat() const = 0;

  // `page` counts from 1; only TIFF files have more than one.
  int32_t GetPageCount(CStream& stream);
  // Width, height and bits per pixel of Image(), without pixels.
  int32_t ReadHeader(CStream& stream, int32_t page);
  // Whole dots per inch; 0 when the file does not tell or the value is below 72.
  int32_t ReadResolution(CStream& stream, int32_t page, uint32_t& x, uint32_t& y);
  int32_t Decode(CStream& stream, int32_t page);

  // All that is clear is laid on white. But GIF and PNG files can name one colour that is; it stays, to be
  // made transparent, unless the caller does not want it. He is asked with the packed RGB.
  using ColorQuestion = std::function<bool(uint32_t rgb)>;
  void KeepClearColorIf(ColorQuestion isWanted) { keepsClearColor_ = std::move(isWanted); }

  const TImageBuffer& Image() const { return image_; }
  TImageBuffer TakeImage() { return std::exchange(image_, {}); }
  // Dots per inch found by Decode.
  void GetResolution(float& x, float& y) const { x = resolutionX_, y = resolutionY_; }

  // The embedded colour profile, empty when there is none.
  CStream& GetStream() { return profile_; }
  bool HasData() const { return profile_.GetMemSize() > 0; }

  // A bitmap that a metafile blends with the page: one bit for each pixel, 1 where it is clear.
  TImageBuffer TakeClearPixels() { return std::exchange(clearPixels_, {}); }
  // GIF: the transparent palette index, or -1.
  int16_t TransparentIndex() const { return transparentIndex_; }
  // TIFF: the pixels are L, a, b bytes, for ConvertLabToRGB with this range.
  bool IsLab() const { return isLab_; }
  const LabRange& Range() const { return labRange_; }
  // JPEG with four components: the file stores the complements of the inks. Known after ReadHeader.
  bool StoresInvertedCMYK() const { return invertedCMYK_; }

 protected:
  // The work of each format; they throw CDrvException.
  virtual void readHeader(CStream& stream, int32_t page) = 0;
  virtual void readResolution(CStream&, int32_t, uint32_t& x, uint32_t& y) { x = y = 0; }
  virtual void decode(CStream& stream, int32_t page) = 0;
  virtual int32_t countPages(CStream&) { return 1; }

  // What ReadHeader reports. Throws when a value is 0.
  void describe(uint64_t width, uint64_t height, uint32_t bitsPerPixel);
  bool keepsClearColor(uint32_t rgb) const { return !keepsClearColor_ || keepsClearColor_(rgb); }

  TImageBuffer image_;
  TImageBuffer clearPixels_;
  CStream profile_{1};
  float resolutionX_ = 72, resolutionY_ = 72;
  LabRange labRange_;
  int16_t transparentIndex_ = -1;
  bool isLab_ = false;
  bool invertedCMYK_ = false;

 private:
  ColorQuestion keepsClearColor_;
};

// By the first bytes; a file that begins as a TIFF must also open as one. The position stays.
ImageFormat DetectFormat(CStream& stream);

// 1 for a JPEG, 0 for any other format, or kImageFormatUnsupported.
int32_t CreateDecoder(CStream& stream, std::unique_ptr<IDecoder>& decoder);

// A bitmap may carry a whole JPEG or PNG instead of pixels. Then `decoder` is replaced, the stream moves to
// that image and the result is 1; otherwise 0 and nothing changes. Does nothing for other decoders.
int32_t OpenEmbeddedImage(CStream& stream, std::unique_ptr<IDecoder>& decoder);

}  // namespace DEDIRO
