/*
 * Writes images as TIFF pages, or as bare fax data, through the TIFF library. CTIFEncoder keeps
 * one library file open between calls, so each call to encode adds a directory to the same stream
 * until close releases the file. CCCITTFaxEncoder opens a file for each call and cuts off the
 * directory that the library puts behind the data. Both share the helpers for layout, compression
 * and rows, and report failures by throwing CDrvException.
 */
#include "images/encoder.h"
#include "images/encoder_rows.h"
#include "images/formats/tiff/tiff_library.h"

namespace DEDIRO {
namespace {

TiffFile create(CStream& stream) {
  // The 0 sets no limit on single allocations of the library.
  TiffFile file = openTIFF(stream, "w", 0);
  if (!file) throw CDrvException(kOutOfMemory);
  return file;
}

void setLayout(TIFF* file, const TImageBuffer& image) {
  TIFFSetField(file, TIFFTAG_IMAGEWIDTH, image.width);
  TIFFSetField(file, TIFFTAG_IMAGELENGTH, image.height);
  TIFFSetField(file, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
  TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(file, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT);
  // The whole image becomes one strip.
  TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, image.height);
  // A bitmap needs its own case, since 1 / 8 would give 0 samples; 24 bits give 3 samples and 32
  // give 4.
  TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, image.bitsPerPixel == 1 ? 1 : image.bitsPerPixel / 8);
  TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, image.bitsPerPixel == 1 ? 1 : 8);
}

// Palettes, other depths and 32-bit pixels in BGR order are refused. 24-bit BGR passes, because
// encode swaps its rows.
int photometricOf(const TImageBuffer& image) {
  switch (image.bitsPerPixel) {
    case 1:
      return PHOTOMETRIC_MINISWHITE;
    case 8:
      if (image.paletteCount() == 0) return PHOTOMETRIC_MINISBLACK;
      break;
    case 24:
      return PHOTOMETRIC_RGB;
    case 32:
      if (!image.bgr) return image.cmyk ? PHOTOMETRIC_SEPARATED : PHOTOMETRIC_RGB;
      break;
    default:
      break;
  }
  throw CDrvException(kPixelFormatUnsupported);
}

// Level 2 is the fastest of zlib (1), 3 the densest (9), 0 stores only; everything else gives -1,
// the default of zlib.
int deflateLevel(int32_t level) { return level == 0 ? 0 : level == 2 ? 1 : level == 3 ? 9 : -1; }

void setCompression(TIFF* file, int32_t compression, int32_t level, int32_t quality) {
  switch (compression) {
    case cfFlate:
    case cfFlateBW:
      // The compression has to be set first: the library knows the tags of a codec only once that
      // codec is chosen.
      TIFFSetField(file, TIFFTAG_COMPRESSION, COMPRESSION_DEFLATE);
      TIFFSetField(file, TIFFTAG_ZIPQUALITY, deflateLevel(level));
      break;
    case cfJPEG:
      TIFFSetField(file, TIFFTAG_COMPRESSION, COMPRESSION_JPEG);
      TIFFSetField(file, TIFFTAG_JPEGTABLESMODE, JPEGTABLESMODE_QUANT);
      TIFFSetField(file, TIFFTAG_JPEGQUALITY, quality);
      // Raw means that the library converts no colours, so the samples must already match the
      // photometric tag.
      TIFFSetField(file, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RAW);
      break;
    case cfCCITT3:
      TIFFSetField(file, TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX3);
      break;
    case cfCCITT4:
      TIFFSetField(file, TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
      break;
    case cfLZW:
      TIFFSetField(file, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
      break;
    default:
      throw CDrvException(kUnknownConstant);
  }
}

// Rows go in from the top down, as the library can't go back within a compressed strip.
void writeRows(TIFF* file, EncoderRows rows, uint32_t height) {
  for (uint32_t y = 0; y < height; ++y) {
    if (TIFFWriteScanline(file, rows.read(y), y, 0) < 0) throw CDrvException(kCompressFailed);
  }
}

}  // namespace

struct CTIFEncoder::File {
  TiffFile tiff;
};

CTIFEncoder::CTIFEncoder(CStream& stream) : IEncoder(stream) {}
// Defaulted here because File must be complete where its unique_ptr is destroyed.
CTIFEncoder::~CTIFEncoder() = default;

void CTIFEncoder::encode(const TImageBuffer& image, int32_t compression, int32_t level, int32_t quality) {
  // Comes first, so that an unsupported image throws before a file is opened.
  const int photometric = photometricOf(image);
  if (!file_) file_ = std::make_unique<File>(File{create(stream_)});
  TIFF* file = file_->tiff.get();
  setCompression(file, compression, level, quality);
  setLayout(file, image);
  TIFFSetField(file, TIFFTAG_PHOTOMETRIC, photometric);
  TIFFSetField(file, TIFFTAG_SOFTWARE, TIFFGetVersion());
  TIFFSetField(file, TIFFTAG_XRESOLUTION, static_cast<double>(resolutionX_));
  TIFFSetField(file, TIFFTAG_YRESOLUTION, static_cast<double>(resolutionY_));
  // Bitmaps are tagged as min-is-white, so rows that aren't marked inverted are complemented to
  // match.
  const bool isBitmap = image.bitsPerPixel == 1;
  writeRows(
      file,
      {image,
       {.swapRedBlue = image.bitsPerPixel == 24 && image.bgr, .complement = isBitmap && !image.inverted}},
      image.height);
  // Ends the page and clears the tags, which is why each call sets all of them again.
  if (!TIFFWriteDirectory(file)) throw CDrvException(kCompressFailed);
}

// Closing may still write, so the stream must live until then.
void CTIFEncoder::close() { file_.reset(); }

void CCCITTFaxEncoder::encode(const TImageBuffer& image, int32_t compression, int32_t, int32_t) {
  if (image.bitsPerPixel != 1) throw CDrvException(kPixelFormatUnsupported);
  if (compression != cfCCITT3 && compression != cfCCITT4) throw CDrvException(kUnknownConstant);
  TiffFile file = create(stream_);
  setCompression(file.get(), compression, 0, 0);
  setLayout(file.get(), image);
  TIFFSetField(file.get(), TIFFTAG_PHOTOMETRIC,
               image.inverted ? PHOTOMETRIC_MINISWHITE : PHOTOMETRIC_MINISBLACK);
  // Lines of Group 3 end on whole bytes.
  if (compression == cfCCITT3) TIFFSetField(file.get(), TIFFTAG_GROUP3OPTIONS, GROUP3OPT_FILLBITS);
  // The bits go in unchanged here; inverted affects only the photometric tag.
  writeRows(file.get(), {image, {}}, image.height);
  if (!TIFFFlushData(file.get())) throw CDrvException(kCompressFailed);
  // The end must be taken after the flush, which writes the last data, and before the reset, which
  // adds the directory.
  const int64_t end = stream_.GetMemPos();
  file.reset();  // appends a directory that nobody needs
  stream_.Truncate(end);
}

}  // namespace DEDIRO
