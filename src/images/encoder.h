// Image files written from a TImageBuffer.
//
//   auto encoder = MakeEncoder(efTIFF, stream);          // or one of the classes
//   encoder->SetResolution(300, 300);
//   int32_t code = encoder->Encode(image, cfCCITT4, 3, 100);   // a TIFF takes one page with each call
//   if (code == 0) code = encoder->Close();
//
// An encoder writes to a stream that must outlive it and never changes the image. Encode and Close return 0
// or a negative code; also when the last bytes did not reach the disk.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

#include "foundation/stream.h"
#include "images/pixels/pixel_buffer.h"
#include "public/constants.h"

namespace DEDIRO {

enum EncoderFormat : int32_t { efTIFF = 0, efJPEG = 1, efPNG = 2, efBMP = 4, efJPEG2000 = 5 };

class IEncoder {
 public:
  explicit IEncoder(CStream& stream) : stream_(stream) {}
  virtual ~IEncoder() = default;
  IEncoder(const IEncoder&) = delete;
  IEncoder& operator=(const IEncoder&) = delete;

  // `compression` matters to TIFF and fax data; `level` as in CStream::Compress; a `quality` above 100 is
  // divided by 10.
  int32_t Encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality);
  int32_t Close();
  void SetResolution(uint32_t x, uint32_t y) { resolutionX_ = x, resolutionY_ = y; }

  // Empty for data that makes no file of its own.
  virtual std::string_view GetFileExtension() const = 0;
  virtual std::u16string_view GetFileExtensionW() const = 0;
  virtual EncoderFormat GetFormat() const = 0;

 protected:
  // They throw CDrvException.
  virtual void encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) = 0;
  virtual void close() {}

  CStream& stream_;
  uint32_t resolutionX_ = 72, resolutionY_ = 72;  // dots per inch

 private:
  int32_t guarded(const std::function<void()>& work);
};

// 1, 8, 24 or 32 bits.
class CBMPEncoder : public IEncoder {
 public:
  using IEncoder::IEncoder;
  std::string_view GetFileExtension() const override { return "bmp"; }
  std::u16string_view GetFileExtensionW() const override { return u"bmp"; }
  EncoderFormat GetFormat() const override { return efBMP; }

 protected:
  void encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) override;
};

// 8-bit gray, 24-bit RGB or CMYK.
class CJPGEncoder : public IEncoder {
 public:
  // Viewers take the inks of a JPEG file as stored inverted; in a PDF the image's dictionary tells.
  enum class Use { File, PDF };
  explicit CJPGEncoder(CStream& stream, Use use = Use::File) : IEncoder(stream), use_(use) {}
  std::string_view GetFileExtension() const override { return "jpg"; }
  std::u16string_view GetFileExtensionW() const override { return u"jpg"; }
  EncoderFormat GetFormat() const override { return efJPEG; }

 protected:
  void encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) override;

 private:
  const Use use_;
};

// 1 bit, 8-bit gray, 24-bit RGB or CMYK as a JP2 file, which PDF streams take as well. Lossless, except level
// 3 above one bit; the quality has no effect.
class CJP2Encoder : public IEncoder {
 public:
  using IEncoder::IEncoder;
  std::string_view GetFileExtension() const override { return "jp2"; }
  std::u16string_view GetFileExtensionW() const override { return u"jp2"; }
  EncoderFormat GetFormat() const override { return efJPEG2000; }

 protected:
  void encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) override;
};

// 1 bit, 8-bit gray, 24-bit RGB or 32-bit RGB with alpha.
class CPNGEncoder : public IEncoder {
 public:
  using IEncoder::IEncoder;
  std::string_view GetFileExtension() const override { return "png"; }
  std::u16string_view GetFileExtensionW() const override { return u"png"; }
  EncoderFormat GetFormat() const override { return efPNG; }

 protected:
  void encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) override;
};

// 1 bit, 8-bit gray, 24-bit RGB or 32 bits; each Encode adds a page. The file is complete after Close. The
// stream must be empty and be readable too.
class CTIFEncoder : public IEncoder {
 public:
  explicit CTIFEncoder(CStream& stream);
  ~CTIFEncoder() override;
  std::string_view GetFileExtension() const override { return "tif"; }
  std::u16string_view GetFileExtensionW() const override { return u"tif"; }
  EncoderFormat GetFormat() const override { return efTIFF; }

 protected:
  void encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) override;
  void close() override;

 private:
  struct File;
  std::unique_ptr<File> file_;
};

// 1-bit images as Group 3 (cfCCITT3) or Group 4 (cfCCITT4) data for a PDF stream. The memory stream must be
// empty; it then holds kHeaderSize bytes to skip, followed by the data.
class CCCITTFaxEncoder : public IEncoder {
 public:
  static constexpr int64_t kHeaderSize = 8;
  using IEncoder::IEncoder;
  std::string_view GetFileExtension() const override { return {}; }
  std::u16string_view GetFileExtensionW() const override { return {}; }
  EncoderFormat GetFormat() const override { return efTIFF; }

 protected:
  void encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) override;
};

// An encoder for an image file; null for a format that has none.
std::unique_ptr<IEncoder> MakeEncoder(EncoderFormat format, CStream& stream);

}  // namespace DEDIRO
