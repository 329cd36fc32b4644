// Image files: questions about them, and the ones that are written from decoded images.
#include "document/cpdf.h"
#include "foundation/text/encoding.h"
#include "foundation/text/view.h"
#include "images/pixels/samples.h"
#include "objects/image/image.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

// Tested ahead of the upper limit in createImage, so that this number is answered with
// kFormatDisabled and not with kUnknownConstant.
constexpr uint32_t kDisabledFormat = 3;
constexpr uint32_t kAsFax = 1;  // a flag of AddImage
constexpr int32_t kSmallest = 3;

// Opens what the question is about. The stream is closed with the answer.
template <typename Question>
int32_t askFile(const char* path, Question question) {
  CStream file;
  // A null or empty path gets the same code as a file that cannot be opened.
  if (!path || !*path || !file.Open(path, "rb")) return kCannotOpenFile;
  return question(file);
}
template <typename Question>
int32_t askBuffer(const void* buffer, size_t size, Question question) {
  // Only the pointer is tested. A size of 0 goes on to the question, which then has to cope with
  // an empty stream.
  if (!buffer) return kNullPointer;
  CStream stream(1);
  stream.SetBuffer(static_cast<const uint8_t*>(buffer), static_cast<int64_t>(size));
  return question(stream);
}

// A question for askFile and askBuffer that carries the caller's output pointers with it. The call
// operator writes through them without a test, so isComplete() must have been true before.
struct FormatAnswer {
  int32_t index;
  int32_t *width, *height, *bitsPerPixel, *useZip;

  int32_t operator()(CStream& stream) const {
    ImageFormatInfo info;
    const int32_t code = DEDIRO::ReadImageFormat(stream, index, info);
    // Leaving here keeps the caller's variables as they were when the format cannot be read.
    if (code < 0) return code;
    *width = info.width;
    *height = info.height;
    *bitsPerPixel = info.bitsPerPixel;
    *useZip = info.useZip;
    // Codes above 0 are not passed on: success is always 0.
    return 0;
  }
  bool isComplete() const { return width && height && bitsPerPixel && useZip; }
};

// Follows the same contract as FormatAnswer: isComplete() first, and nothing is written on
// failure.
struct ResolutionAnswer {
  int32_t index;
  int32_t *x, *y;

  int32_t operator()(CStream& stream) const {
    uint32_t across = 0, down = 0;
    const int32_t code = DEDIRO::ReadImageResolution(stream, index, across, down);
    if (code < 0) return code;
    *x = static_cast<int32_t>(across);
    *y = static_cast<int32_t>(down);
    return 0;
  }
  bool isComplete() const { return x && y; }
};

// The caller's description leads to the pixels, and the next file may want them as they are: what changes is
// a copy.
TImageBuffer viewOf(const TImageBuffer& image) {
  // The view points to the pixels of the image and must not outlive it. The field `inverted` is
  // not taken over; AddImage sets it from the caller's description.
  TImageBuffer view;
  view.Borrow(image.data(), image.width, image.height, image.stride, image.bitsPerPixel);
  view.bgr = image.bgr;
  view.cmyk = image.cmyk;
  view.palette = image.palette;
  view.paletteEntrySize = image.paletteEntrySize;
  return view;
}

// Brings the pixels into a form that files of the format have. Returns the compression that suits them.
int32_t prepareFor(EncoderFormat format, int32_t filter, uint32_t flags, TImageBuffer& pixels) {
  // Only these two formats keep CMYK pixels. For the others they become RGB below.
  const bool takesInks = format == efTIFF || format == efJPEG;
  const bool isIndexed = pixels.paletteCount() > 0;
  int32_t compression = filter;
  // Black and white was asked for. Palette indexes say nothing about brightness, so they have to
  // become gray values before the dithering. An indexed image for a TIFF thus turns gray, then 1
  // bit deep, and is packed with CCITT4 if kAsFax is set and with Flate otherwise.
  if (filter == cfFlateBW && format != efJPEG) {
    if (isIndexed) ExpandPixels(pixels, esDeviceGray);
    DitherTo1Bit(pixels);
    compression = flags & kAsFax ? cfCCITT4 : cfFlate;
  } else if (isIndexed) {
    // The palette is resolved in its own colour space. The exception is a CMYK palette for a
    // format without inks: for BMP it becomes RGB, for TIFF it stays CMYK.
    const int32_t kind = pixels.paletteKind();
    ExpandPixels(pixels, kind == esDeviceCMYK && !takesInks ? int32_t{esDeviceRGB} : kind);
  } else if (pixels.cmyk && !takesInks) {
    ExpandPixels(pixels, esDeviceRGB);
  }
  // Pixels come here with one bit either from the dithering above or because the image had no more
  // from the start. JPEG has no samples of one bit, so they are widened to gray for it.
  if (pixels.bitsPerPixel == 1) {
    if (format == efJPEG) ExpandPixels(pixels, esDeviceGray);
    return compression == cfJPEG ? int32_t{cfCCITT4} : compression;
  }
  // The palettes are gone by now, so samples of fewer than 8 bits are taken as gray levels.
  if (pixels.bitsPerPixel < 8) ExpandPixels(pixels, esDeviceGray);
  // These filters need pixels of one bit, and deeper ones have got this far. A 24-bit image with
  // cfCCITT4 is therefore written with LZW into a TIFF, and with Flate into other formats.
  const bool isForBitmaps = compression == cfCCITT3 || compression == cfCCITT4 || compression == cfFlateBW;
  if (!isForBitmaps) return compression;
  return format == efTIFF ? cfLZW : cfFlate;
}

// Cuts off the fraction, so 299.9 becomes 299. Zero, negative values and NaN all fail the
// comparison and give 0; converting a negative float to an unsigned type would be undefined.
uint32_t wholeDots(float resolution) { return resolution > 0 ? static_cast<uint32_t>(resolution) : 0; }

// Without a path in memory.
int32_t createImage(Context& context, const char* path, uint32_t format) {
  // The encoder was made on the output stream, so it goes first. Both are dropped before the
  // arguments are checked: even a call that fails ends the image begun earlier, and AddImage then
  // answers kNoImage.
  context.doc.images.encoder.reset();
  context.doc.images.output.reset();
  if (format == kDisabledFormat) return kFormatDisabled;
  if (format > efBMP) return kUnknownConstant;
  std::unique_ptr<CStream> output;
  if (path && *path) {
    output = std::make_unique<CStream>();
    if (!output->Open(path, "w+b")) return kCannotOpenFile;
  } else {
    output = std::make_unique<CStream>(4096);
  }
  // The encoder is given the stream object itself. Moving the unique_ptr on the next line moves
  // only the pointer, so the object stays at its address.
  context.doc.images.encoder = MakeEncoder(static_cast<EncoderFormat>(format), *output);
  context.doc.images.output = std::move(output);
  return 0;
}

}  // namespace

int32_t CPDF::GetImageCount(const char* path) {
  return Guarded("GetImageCount", [&](Context&) { return askFile(path, GetImagePageCount); });
}
int32_t CPDF::GetImageCountEx(const void* buffer, size_t size) {
  return Guarded("GetImageCountEx", [&](Context&) { return askBuffer(buffer, size, GetImagePageCount); });
}

int32_t CPDF::ReadImageFormat(const char* path, int32_t* width, int32_t* height, int32_t* bitsPerPixel,
                              int32_t* useZip) {
  // The short form asks about image 1 and reports under the same operation name as the long one.
  return ReadImageFormat2(path, 1, width, height, bitsPerPixel, useZip);
}
int32_t CPDF::ReadImageFormat2(const char* path, int32_t index, int32_t* width, int32_t* height,
                               int32_t* bitsPerPixel, int32_t* useZip) {
  const FormatAnswer answer = {index, width, height, bitsPerPixel, useZip};
  return Guarded("ReadImageFormat", [&](Context& context) {
    // The output pointers are checked before the file is opened, so a null one is reported even
    // when the path is wrong too.
    return answer.isComplete() ? askFile(path, answer) : kNullPointer;
  });
}
int32_t CPDF::ReadImageFormatFromBuffer(const void* buffer, size_t size, int32_t index, int32_t* width,
                                        int32_t* height, int32_t* bitsPerPixel, int32_t* useZip) {
  const FormatAnswer answer = {index, width, height, bitsPerPixel, useZip};
  return Guarded("ReadImageFormatFromBuffer", [&](Context& context) {
    return answer.isComplete() ? askBuffer(buffer, size, answer) : kNullPointer;
  });
}
int32_t CPDF::ReadImageFormatEx(intptr_t, int32_t*, int32_t*, int32_t*, int32_t*) {
  return Guarded("ReadImageFormatEx", [&](Context&) { return kWindowsOnly; });
}

int32_t CPDF::ReadImageResolution(const char* path, int32_t index, int32_t* x, int32_t* y) {
  const ResolutionAnswer answer = {index, x, y};
  return Guarded("ReadImageResolution", [&](Context& context) {
    return answer.isComplete() ? askFile(path, answer) : kNullPointer;
  });
}
int32_t CPDF::ReadImageResolutionEx(const void* buffer, size_t size, int32_t index, int32_t* x, int32_t* y) {
  const ResolutionAnswer answer = {index, x, y};
  return Guarded("ReadImageResolutionEx", [&](Context& context) {
    return answer.isComplete() ? askBuffer(buffer, size, answer) : kNullPointer;
  });
}

// ---- writing ---------------------------------------------------------------------------------------------

int32_t CPDF::FreeImageBuffer() {
  return Guarded("FreeImageBuffer", [](Context& context) {
    // The same order as in createImage: the encoder before the stream it was made on. Pointers
    // from GetImageBuffer must not be used after this.
    context.doc.images.encoder.reset();
    context.doc.images.output.reset();
  });
}

int32_t CPDF::CreateImage(const char* path, uint32_t format) {
  return Guarded("CreateImage", createImage, path, format);
}
int32_t CPDF::CreateImageW(const char16_t* path, uint32_t format) {
  return Guarded("CreateImage", [&](Context& context) {
    // The temporary UTF-8 string lives until the end of this statement, and so for the whole call.
    // An empty path stays empty and selects memory.
    return createImage(context, UnicodeToUTF8(viewOrEmpty(path)).c_str(), format);
  });
}

int32_t CPDF::AddImage(int32_t filter, uint32_t flags, const TPDFImage* image) {
  return Guarded("AddImage", [&](Context& context) -> int32_t {
    IEncoder* encoder = context.doc.images.encoder.get();
    if (!encoder) return kNoImage;
    if (!image || !image->Image) return kNullPointer;
    const TImageBuffer& decoded = static_cast<CPDFImage*>(image->Image)->GetDecoded();
    // Only decoded pixels can be encoded again. An image that still has a filter, or has no
    // pixels, is refused.
    if (image->Filter != 0 || !decoded.hasPixels()) return kStillCompressed;

    TImageBuffer pixels = viewOf(decoded);
    // Set on the view, so the decoded image of the caller stays as it is.
    pixels.inverted = image->MinIsWhite;
    const int32_t compression = prepareFor(encoder->GetFormat(), filter, flags, pixels);
    encoder->SetResolution(wholeDots(image->ResolutionX), wholeDots(image->ResolutionY));
    // The sign of the quality setting is dropped: -70 and 70 encode alike.
    return encoder->Encode(pixels, compression, kSmallest, std::abs(context.settings.images.jpegQuality));
  });
}

int32_t CPDF::CloseImage() {
  return Guarded("CloseImage", [](Context& context) -> int32_t {
    ImageData& images = context.doc.images;
    // An encoder exists only together with an output, since both are set and cleared in pairs, so
    // the output needs no test below.
    if (!images.encoder) return kNoImage;
    // The encoder has to finish while its stream is still open.
    int32_t code = images.encoder->Close();
    images.encoder.reset();
    // Output in memory is kept for GetImageBuffer until FreeImageBuffer or the next CreateImage.
    // Output to a file is closed and dropped here.
    if (images.output->IsMemoryMode()) return code;
    const int32_t closing = images.output->CloseFile();
    images.output.reset();
    // An error of the encoder takes precedence over one from closing the file.
    return code < 0 ? code : closing;
  });
}

const char* CPDF::GetImageBuffer(uint32_t* size) {
  return Answer("GetImageBuffer", [&](Context& context) -> const char* {
    // The result is a pointer and has no room for an error code, so the error is thrown.
    if (!size) throw CDrvException(kNullPointer);
    if (!context.doc.images.output) return nullptr;
    const auto contents = context.doc.images.output->Contents();
    *size = static_cast<uint32_t>(contents.size());
    return reinterpret_cast<const char*>(contents.data());
  });
}

}  // namespace Vidudi
