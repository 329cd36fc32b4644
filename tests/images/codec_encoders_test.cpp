// Every encoder read by the format's own tools, and JPEG files placed unchanged.
#include <gtest/gtest.h>

#include "images/codec_support.h"
#include "images/encoder.h"
#include "images/formats/ccitt.h"
#include "images/formats/jpeg/jpeg.h"
#include "images/pixels/convert.h"

namespace DEDIRO {
namespace {

// The pixel layouts handed to the encoders. RGBA and CMYK both have four bytes per pixel and
// differ in the image's cmyk flag.
enum class Kind { RGB, BGR, Gray, Bitmap, InvertedBitmap, Palette, CMYK, RGBA };

// Builds every kind from the same source by converting a decoded image in place. Palette needs a
// detour through a GIF of at most 40 colours, as "src.ppm" itself has no palette.
TImageBuffer makeImage(const Workshop& shop, Kind kind) {
  if (kind == Kind::Palette) shop.run("pnmquant 40 src.ppm | ppmtogif > p.gif");
  TImageBuffer image =
      decodeFile(shop.path(kind == Kind::Palette ? "p.gif" : "src.ppm")).decoder->TakeImage();
  if (kind == Kind::CMYK) ConvertToCMYK(image);
  // Bytes and flag have to change together. One without the other would describe a picture with
  // red and blue exchanged.
  if (kind == Kind::BGR) SwapRedBlue(image), image.bgr = true;
  // RGB, BGR, Palette and CMYK are finished here; the other four kinds need the steps below.
  if (kind != Kind::Gray && kind != Kind::Bitmap && kind != Kind::InvertedBitmap && kind != Kind::RGBA)
    return image;
  if (kind == Kind::RGBA) {
    // Used only to get four bytes per pixel. With the flag cleared, the former inks count as
    // colours. They need not be those of "src.ppm", because the test takes its expected picture
    // from this very image.
    ConvertToCMYK(image);
    image.cmyk = false;
    // Bytes 3, 7, 11 and so on are the fourth of each pixel. 255 makes them opaque, so that a tool
    // which ignores alpha sees the same picture as one which blends.
    for (size_t i = 3; i < image.data().size(); i += 4) image.writableData()[i] = 255;
    return image;
  }
  ConvertToGray(image);
  // Works on the gray levels made just before. An inverted bitmap goes through all three steps, in
  // this order.
  if (kind != Kind::Gray) DitherTo1Bit(image);
  if (kind == Kind::InvertedBitmap) InvertPixels(image);
  return image;
}

struct Case {
  const char* name;
  EncoderFormat format;
  Kind kind;
  // Passed on to Encode as it is. The TIFF rows choose their compression with it; the rows of the
  // other formats leave it 0.
  int32_t compression;
  const char* reference;  // reads "x" and prints a PNM
  int tolerance = 0;
};

void PrintTo(const Case& c, std::ostream* out) { *out << c.name; }

class EncoderTest : public testing::TestWithParam<Case> {};

// Writes an image to "x", lets a foreign tool read it back, and then asks the project's own
// decoder for the resolution that was set.
TEST_P(EncoderTest, WritesWhatTheFormatsOwnToolReads) {
  const Case& c = GetParam();
  const Workshop shop;
  const TImageBuffer image = makeImage(shop, c.kind);
  // Taken before encoding, so that it can also prove afterwards that Encode left the caller's
  // image alone.
  const Picture expected = toPicture(image);
  {
    // The block ends before the tool runs, which destroys first the encoder and then the stream it
    // writes to. Otherwise the tool could open a file whose last bytes are still in a buffer.
    CStream stream;
    ASSERT_TRUE(stream.Open(shop.path("x").c_str(), "w+b"));
    const auto encoder = MakeEncoder(c.format, stream);
    encoder->SetResolution(300, 300);
    ASSERT_EQ(encoder->Encode(image, c.compression, 3, 100), 0);
    // Checked separately from Encode, since a file is complete only after Close, and writing its
    // last part can fail too.
    ASSERT_EQ(encoder->Close(), 0);
  }
  EXPECT_LE(shop.pictureFrom(c.reference).differenceTo(expected), c.tolerance);
  EXPECT_EQ(toPicture(image).differenceTo(expected), 0) << "the caller's image changed";

  CStream stream;
  stream.Open(shop.path("x").c_str(), "rb");
  std::unique_ptr<IDecoder> decoder;
  uint32_t x = 0, y = 0;
  ASSERT_GE(CreateDecoder(stream, decoder), 0);
  ASSERT_EQ(decoder->ReadResolution(stream, 1, x, y), 0);
  // JPEG 2000 files are expected to tell no resolution. BMP and PNG count in dots per metre: 300
  // dpi is stored as 11811, which is 299.9994 dpi when read back, so the reader has to round and
  // not cut off.
  const uint32_t told = c.format == efJPEG2000 ? 0 : 300;
  EXPECT_EQ(x, told);
  EXPECT_EQ(y, told);
}

// The tolerances belong to the lossy rows; all others have to match exactly. opj_decompress
// chooses its output format by extension, hence "y.pgm" and "y.ppm", and its messages go to
// stderr, because stdout is read as the picture.
constexpr Case kCases[] = {
    {"BmpRgb", efBMP, Kind::RGB, 0, "bmptopnm x"},
    {"BmpBgr", efBMP, Kind::BGR, 0, "bmptopnm x"},
    {"BmpGray", efBMP, Kind::Gray, 0, "bmptopnm x"},
    {"BmpPalette", efBMP, Kind::Palette, 0, "bmptopnm x"},
    {"BmpBitmap", efBMP, Kind::Bitmap, 0, "bmptopnm x"},
    {"BmpInvertedBitmap", efBMP, Kind::InvertedBitmap, 0, "bmptopnm x"},
    {"BmpRgba", efBMP, Kind::RGBA, 0, "bmptopnm x"},
    {"PngRgb", efPNG, Kind::RGB, 0, "pngtopam x"},
    {"PngBgr", efPNG, Kind::BGR, 0, "pngtopam x"},
    {"PngGray", efPNG, Kind::Gray, 0, "pngtopam x"},
    {"PngBitmap", efPNG, Kind::Bitmap, 0, "pngtopam x"},
    {"PngInvertedBitmap", efPNG, Kind::InvertedBitmap, 0, "pngtopam x"},
    {"PngRgba", efPNG, Kind::RGBA, 0, "pngtopam x"},
    {"TiffFlate", efTIFF, Kind::RGB, cfFlate, "tifftopnm x"},
    {"TiffLzw", efTIFF, Kind::Gray, cfLZW, "tifftopnm x"},
    {"TiffBgr", efTIFF, Kind::BGR, cfLZW, "tifftopnm x"},
    {"TiffFax3", efTIFF, Kind::Bitmap, cfCCITT3, "tifftopnm x"},
    {"TiffFax4", efTIFF, Kind::InvertedBitmap, cfCCITT4, "tifftopnm x"},
    {"TiffFlateBitmap", efTIFF, Kind::Bitmap, cfFlateBW, "tifftopnm x"},
    {"TiffJpeg", efTIFF, Kind::RGB, cfJPEG, "convert tiff:x ppm:-", 4},
    {"JpegRgb", efJPEG, Kind::RGB, 0, "djpeg -pnm x", 100},  // chroma is halved; see below
    {"JpegGray", efJPEG, Kind::Gray, 0, "djpeg -pnm x", 2},
    {"Jp2Gray", efJPEG2000, Kind::Gray, 0, "opj_decompress -i x -o y.pgm >&2 && cat y.pgm", 3},
    {"Jp2Rgb", efJPEG2000, Kind::RGB, 0, "opj_decompress -i x -o y.ppm >&2 && cat y.ppm", 3},
};

INSTANTIATE_TEST_SUITE_P(Files, EncoderTest, testing::ValuesIn(kCases),
                         [](const testing::TestParamInfo<Case>& info) {
                           return std::string(info.param.name);
                         });

// Both files go through "jpegtran -copy none", which drops extra markers, and are compared byte by
// byte. Only if that fails are the decoded pixels compared, so another layout of the file passes
// but other pixels don't.
TEST(Encoders, JpegFilesAreThoseOfTheLibrarysOwnTool) {
  const Workshop shop;
  CStream stream(4096);
  ASSERT_EQ(CJPGEncoder(stream).Encode(makeImage(shop, Kind::RGB), 0, 1, 800), 0);  // means 80
  shop.write("x", stream.Contents());
  shop.run(
      "cjpeg -quality 80 src.ppm > expected; jpegtran -copy none x > copied; jpegtran -copy none expected | "
      "cmp - copied "
      "|| (djpeg x > a; djpeg expected | cmp - a)");
}

// What viewers do with a CMYK file follows from its Adobe marker; a PDF says it itself.
TEST(Encoders, InksOfJpegFilesAreStoredInvertedThoseOfPDFStreamsAreNot) {
  const Workshop shop;
  const TImageBuffer image = makeImage(shop, Kind::CMYK);
  // Both uses have to give back the same inks. A file is decoded in the ordinary way, while a PDF
  // stream is decoded with kAsStored, as its samples were not inverted when written.
  for (const auto use : {CJPGEncoder::Use::File, CJPGEncoder::Use::PDF}) {
    CStream stream(4096);
    ASSERT_EQ(CJPGEncoder(stream, use).Encode(image, 0, 1, 100), 0);
    const Decoded decoded =
        decodeBytes(stream.Contents(), use == CJPGEncoder::Use::File ? 1 : CJPGDecoder::kAsStored);
    ASSERT_EQ(decoded.code, 0);
    ASSERT_TRUE(decoded.image().cmyk);
    EXPECT_LE(toPicture(decoded.image()).differenceTo(toPicture(image)), 4);
  }
}

TEST(Encoders, Jpeg2000KeepsInksAndBitmaps) {
  const Workshop shop;
  for (const Kind kind : {Kind::CMYK, Kind::Bitmap, Kind::InvertedBitmap}) {
    const TImageBuffer image = makeImage(shop, kind);
    CStream stream(4096);
    ASSERT_EQ(CJP2Encoder(stream).Encode(image, cfJP2K, 1, 100), 0);
    // Encode has to leave the stream at its end, so that whatever is written next follows the
    // image and does not overwrite it.
    EXPECT_EQ(stream.GetPos(), stream.GetSize());
    const Decoded decoded = decodeBytes(stream.Contents());
    ASSERT_EQ(decoded.code, 0);
    EXPECT_EQ(decoded.image().cmyk, kind == Kind::CMYK);
    // Exact even for the bitmaps. The comparison goes through toPicture, so the decoded image may
    // have another depth than the one encoded.
    EXPECT_EQ(toPicture(decoded.image()).differenceTo(toPicture(image)), 0);
  }
}

// Each Encode adds a page with its own pixel layout and compression, and a single Close ends the
// file. Pages count from 1, so with two pages both 0 and 3 have to be refused.
TEST(Encoders, TiffTakesAPageWithEachCall) {
  const Workshop shop;
  CStream stream(4096);
  CTIFEncoder encoder(stream);
  const TImageBuffer first = makeImage(shop, Kind::Bitmap), second = makeImage(shop, Kind::RGB);
  ASSERT_EQ(encoder.Encode(first, cfCCITT4, 3, 100), 0);
  ASSERT_EQ(encoder.Encode(second, cfLZW, 3, 100), 0);
  ASSERT_EQ(encoder.Close(), 0);
  const Decoded one = decodeBytes(stream.Contents(), 1), two = decodeBytes(stream.Contents(), 2);
  ASSERT_EQ(one.code, 0);
  ASSERT_EQ(two.code, 0);
  EXPECT_EQ(toPicture(one.image()).differenceTo(toPicture(first)), 0);
  EXPECT_EQ(toPicture(two.image()).differenceTo(toPicture(second)), 0);
  EXPECT_EQ(one.decoder->GetPageCount(stream), 2);
  EXPECT_EQ(decodeBytes(stream.Contents(), 3).code, kInvalidImageIndex);
  EXPECT_EQ(decodeBytes(stream.Contents(), 0).code, kInvalidImageIndex);
}

TEST(Encoders, FaxDataIsOneStripBehindTheHeader) {
  const Workshop shop;
  const TImageBuffer image = makeImage(shop, Kind::Bitmap);
  for (const int32_t filter : {cfCCITT3, cfCCITT4}) {
    CStream stream(4096);
    ASSERT_EQ(CCCITTFaxEncoder(stream).Encode(image, filter, 3, 100), 0);
    TDecodeParms parms;
    // As in the parameters of PDF's fax filter, a negative K means Group 4 and 0 means
    // one-dimensional Group 3.
    parms.k = filter == cfCCITT4 ? -1 : 0;
    const auto data = stream.Contents().subspan(CCCITTFaxEncoder::kHeaderSize);
    const TFaxImage fax = DecodeCCITTFax(data, image.width, image.height, parms);
    // The decoder gives 1 for white runs, the encoder took the image's 0 for them.
    ASSERT_EQ(fax.pixels.size(), image.data().size());
    for (uint32_t y = 0; y < image.height; ++y) {
      for (uint32_t x = 0; x < image.width; ++x) {
        // Pixels are packed with the leftmost in the highest bit. With rows of 8 bytes, x = 13 and
        // y = 2 are in byte 2 * 8 + 1 = 17, shifted down by 7 - 5 = 2. Only x below the width is
        // visited, so padding bits are not compared.
        const size_t at = y * image.row(0).size() + x / 8;
        ASSERT_NE(fax.pixels[at] >> (7 - x % 8) & 1, image.data()[at] >> (7 - x % 8) & 1) << x << ',' << y;
      }
    }
    EXPECT_LE(data.size() - fax.consumed, 2u) << "a directory follows the data";
  }
}

TEST(Encoders, FormatsThatAreNotWrittenFail) {
  const Workshop shop;
  const TImageBuffer palette = makeImage(shop, Kind::Palette), cmyk = makeImage(shop, Kind::CMYK),
                     bgr = makeImage(shop, Kind::BGR), gray = makeImage(shop, Kind::Gray);
  // Returns what Encode says, without a call of Close: an image that can't be written has to be
  // refused at once. Every call gets a new stream and encoder.
  const auto codeOf = [](EncoderFormat format, const TImageBuffer& image, int32_t compression = 0) {
    CStream stream(4096);
    return MakeEncoder(format, stream)->Encode(image, compression, 3, 100);
  };
  EXPECT_EQ(codeOf(efTIFF, palette), kPixelFormatUnsupported);
  EXPECT_EQ(codeOf(efPNG, palette), kPixelFormatUnsupported);
  EXPECT_EQ(codeOf(efJPEG, palette), kPixelFormatUnsupported);
  EXPECT_EQ(codeOf(efPNG, cmyk), kPixelFormatUnsupported);
  EXPECT_EQ(codeOf(efBMP, cmyk), kPixelFormatUnsupported);
  EXPECT_EQ(codeOf(efJPEG, bgr), kPixelFormatUnsupported);
  TImageBuffer wide;
  // JPEG stores width and height in 16 bits, so 65,535 is the most it can express.
  wide.Allocate(70000, 1, 8);
  EXPECT_EQ(codeOf(efJPEG, wide), kPixelFormatUnsupported) << "more than a JPEG can count";
  EXPECT_EQ(codeOf(efTIFF, gray, 5), kUnknownConstant);
  CStream stream(4096);
  EXPECT_EQ(CCCITTFaxEncoder(stream).Encode(gray, cfCCITT4, 3, 100), kPixelFormatUnsupported);
}

TEST(Encoders, TheFinestResolutionIsTheMostThatAFileCanTell) {
  TImageBuffer dot;
  dot.Allocate(1, 1, 8);
  dot.writableData()[0] = 0;
  for (const auto format : {efBMP, efPNG}) {
    CStream stream(4096);
    const auto encoder = MakeEncoder(format, stream);
    // In dots per metre this is about 157,000,000,000, too much for 32 bits. The largest signed
    // 32-bit number, 2,147,483,647, stands for about 54,500,000 dpi, which is why the check below
    // asks for more than 50,000,000.
    encoder->SetResolution(4000000000, 300);
    ASSERT_EQ(encoder->Encode(dot, 0, 3, 100), 0);
    stream.SetPos(0);
    std::unique_ptr<IDecoder> decoder;
    uint32_t x = 0, y = 0;
    ASSERT_EQ(CreateDecoder(stream, decoder), 0);
    ASSERT_EQ(decoder->ReadResolution(stream, 1, x, y), 0);
    EXPECT_GT(x, 50000000u) << format;
  }
}

TEST(Encoders, AFullDiskIsReported) {
  const Workshop shop;
  const TImageBuffer image = makeImage(shop, Kind::RGB);
  for (const auto format : {efTIFF, efJPEG, efPNG, efBMP, efJPEG2000}) {
    CStream stream;
    // On Linux this device can be opened like a file, but every write to it fails as if the disk
    // were full.
    ASSERT_TRUE(stream.Open("/dev/full", "w+b"));
    const auto encoder = MakeEncoder(format, stream);
    const int32_t encoded = encoder->Encode(image, cfLZW, 3, 100);
    // Buffered data may reach the device only at the end, so the error can come from either call.
    // Close is asked only if Encode reported none.
    EXPECT_EQ(encoded < 0 ? encoded : encoder->Close(), kCannotWriteFile) << format;
  }
}

}  // namespace
}  // namespace DEDIRO
