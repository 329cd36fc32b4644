// Every decoder against the format's own tools.
#include <gtest/gtest.h>

#include "images/codec_support.h"

namespace DEDIRO {
namespace {

// One row of the table: a shell command that makes the file, and another whose output the decoder
// has to match. The decoder is never told the format; the file is just called "x", so it has to be
// recognised by its content.
struct Case {
  const char* name;
  const char* make;       // writes "x" from "src.ppm"
  const char* reference;  // reads "x" and prints a PNM
  // The depth the decoder has to deliver, which need not be the depth in the file: "PngRgb16"
  // stores 16 bits per sample and expects 24 per pixel, while "PngGray4" stays at 4.
  int bits;
  // The largest result of differenceTo that still passes. 0 asks for equal pixels, so a row has to
  // give a tolerance only where rounding or lossy steps may differ between two programs.
  int tolerance = 0;
};

// GoogleTest finds this by argument-dependent lookup when it prints a parameter. Without it, a
// failing case would be shown as the raw bytes of the struct.
void PrintTo(const Case& c, std::ostream* out) { *out << c.name; }

class DecoderTest : public testing::TestWithParam<Case> {};

// Runs once per row of kCases, in three rounds on the same "x": decoded from a file, decoded from
// memory, and asked only for its header.
TEST_P(DecoderTest, GivesThePixelsOfTheFormatsOwnTool) {
  const Case& c = GetParam();
  // A workshop for each case, with "src.ppm" already in it. The commands leave helper files such
  // as "a.pgm", and some references read them again, so both commands have to run in the same
  // workshop.
  const Workshop shop;
  shop.run(c.make);
  const Picture expected = shop.pictureFrom(c.reference);
  const Decoded fromFile = decodeFile(shop.path("x"));
  // An assertion, since the lines below use the image and have nothing to compare if decoding
  // failed.
  ASSERT_EQ(fromFile.code, 0);
  EXPECT_EQ(fromFile.image().bitsPerPixel, c.bits);
  EXPECT_LE(toPicture(fromFile.image()).differenceTo(expected), c.tolerance);

  const auto bytes = shop.read("x");
  const Decoded fromMemory = decodeBytes(bytes);
  ASSERT_EQ(fromMemory.code, 0);
  // No tolerance here, even in rows that have one: both results come from the same decoder, so
  // where the bytes are read from must not change a single pixel.
  EXPECT_EQ(toPicture(fromMemory.image()).differenceTo(toPicture(fromFile.image())), 0);

  // The header alone tells the same size.
  CStream stream;
  // A new stream and a new decoder, so that the size can't be left over from the full decoding
  // above.
  ASSERT_TRUE(stream.Open(shop.path("x").c_str(), "rb"));
  std::unique_ptr<IDecoder> decoder;
  // Only a negative result counts as failure here; the call may also return values above 0.
  ASSERT_GE(CreateDecoder(stream, decoder), 0);
  ASSERT_EQ(decoder->ReadHeader(stream, 1), 0);
  EXPECT_EQ(decoder->Image().width, expected.width);
  EXPECT_EQ(decoder->Image().height, expected.height);
  // Reading the header has to put the stream back to its start, so that a caller can go on to
  // decode from the same stream without rewinding it.
  EXPECT_EQ(stream.GetPos(), 0);
}

// 16-bit bitmaps have lighter levels than exact ones.
constexpr int kLevels5 = 8;

// Tools that choose a format by the file's extension need help with the bare name "x": ImageMagick
// gets a prefix such as "bmp:x", and opj_compress writes "a.jp2", which is then renamed. Where the
// steps lose nothing, the reference may be the source itself, as in "TiffTiledPlanes". Rows with
// alpha compare with the picture blended over white. Blending rounds: level 100 at alpha 128 gives
// (100 * 128 + 255 * 127) / 255 = 177.2, so one level of difference is allowed.
constexpr Case kCases[] = {
    {"Bmp24", "ppmtobmp src.ppm > x", "bmptopnm x", 24},
    {"Bmp8", "pnmquant 200 src.ppm | ppmtobmp > x", "bmptopnm x", 8},
    {"Bmp4", "pnmquant 13 src.ppm | ppmtobmp -bpp 4 > x", "bmptopnm x", 4},
    {"Bmp1", "ppmtopgm src.ppm | pgmtopbm | ppmtobmp -bpp 1 > x", "bmptopnm x", 1},
    {"BmpOs2", "pnmquant 200 src.ppm | ppmtobmp -os2 > x", "bmptopnm x", 8},
    {"BmpRuns", "convert src.ppm -colors 60 -compress RLE bmp3:x", "convert bmp:x ppm:-", 8},
    {"Bmp565", "convert src.ppm -define bmp:subtype=RGB565 bmp:x", "convert bmp:x ppm:-", 24, kLevels5},
    {"Bmp555", "convert src.ppm -define bmp:subtype=RGB555 bmp:x", "convert bmp:x ppm:-", 24, kLevels5},
    {"Bmp4444", "convert src.ppm -alpha set -define bmp:subtype=ARGB4444 bmp:x", "bmptopnm x", 24},
    {"Bmp32", "convert src.ppm -alpha set bmp:x", "convert bmp:x -alpha off ppm:-", 24},

    {"Gif", "pnmquant 200 src.ppm | ppmtogif > x", "giftopnm x", 8},
    {"GifInterlaced", "pnmquant 200 src.ppm | ppmtogif -interlace > x", "giftopnm x", 8},
    {"GifTwoColors", "ppmtopgm src.ppm | pgmtopbm | ppmtogif > x", "giftopnm x", 8},
    {"GifLarge", "pnmscale 9 src.ppm | pnmquant 256 | ppmtogif > x", "giftopnm x", 8},

    {"P6", "cp src.ppm x", "cat x", 24},
    {"P5", "ppmtopgm src.ppm > x", "cat x", 8},
    {"P4", "ppmtopgm src.ppm | pgmtopbm > x", "cat x", 1},
    {"P3", "pnmtoplainpnm src.ppm > x", "cat x", 24},
    {"P2", "ppmtopgm src.ppm | pnmtoplainpnm > x", "cat x", 8},
    {"P1", "ppmtopgm src.ppm | pgmtopbm | pnmtoplainpnm > x", "cat x", 1},
    {"P5Maximum15", "ppmtopgm src.ppm | pamdepth 15 > x", "cat x", 8},
    {"P6Maximum3", "pamdepth 3 src.ppm > x", "cat x", 24},

    {"PsdRgb", "convert src.ppm psd:x", "convert psd:x[0] ppm:-", 24},
    {"PsdGray", "convert src.ppm -colorspace Gray psd:x", "convert psd:x[0] ppm:-", 8},
    {"PsdPacked", "convert src.ppm -compress RLE psd:x", "convert psd:x[0] ppm:-", 24},

    {"JpegRgb", "cjpeg -quality 85 src.ppm > x", "djpeg -pnm x", 24},
    {"JpegGray", "cjpeg -grayscale src.ppm > x", "djpeg -pnm x", 8},
    {"JpegProgressive", "cjpeg -progressive src.ppm > x", "djpeg -pnm x", 24},
    {"JpegArithmetic", "cjpeg -arithmetic src.ppm > x", "djpeg -pnm x", 24},

    {"PngRgb", "pnmtopng src.ppm > x", "pngtopam x", 24},
    {"PngRgb16", "pamdepth 65535 src.ppm | pnmtopng > x", "pngtopam x", 24},
    {"PngInterlaced", "pnmtopng -interlace src.ppm > x", "pngtopam x", 24},
    {"PngGray", "ppmtopgm src.ppm | pnmtopng > x", "pngtopam x", 8},
    {"PngGray4", "ppmtopgm src.ppm | pamdepth 15 | pnmtopng > x", "pngtopam x", 4},
    {"PngGray1", "ppmtopgm src.ppm | pgmtopbm | pnmtopng > x", "pngtopam x", 1},
    {"PngPalette8", "pnmquant 200 src.ppm | pnmtopng > x", "pngtopam x", 8},
    {"PngPalette2", "pnmquant 4 src.ppm | pnmtopng > x", "pngtopam x", 2},
    {"PngAlpha", "ppmtopgm src.ppm > a.pgm; pnmtopng -alpha=a.pgm src.ppm > x",
     "pngtopam -mix -background=white x", 24, 1},
    {"PngGrayAlpha",
     "ppmtopgm src.ppm > a.pgm; convert src.ppm a.pgm -compose CopyOpacity -composite -colorspace Gray png:x",
     "pngtopam -mix -background=white x", 8, 1},
    {"PngPaletteAlpha", "ppmtopgm src.ppm > a.pgm; pnmtopng -alpha=a.pgm a.pgm > x",
     "pngtopam -mix -background=white x", 8, 1},
    {"PngTransparentColor", "pnmtopng -force -transparent =black src.ppm > x", "pngtopam x", 24},
    {"PngTransparentEntry", "pnmquant 16 src.ppm | pnmtopng -transparent black > x", "pngtopam x", 4},
    {"PngTransparentBit", "ppmtopgm src.ppm | pgmtopbm | pnmtopng -transparent =black > x", "pngtopam x", 1},

    {"TiffRgb", "pnmtotiff -none src.ppm > x", "tifftopnm x", 24},
    {"TiffLzw", "pnmtotiff -lzw src.ppm > x", "tifftopnm x", 24},
    {"TiffPlanes", "pnmtotiff src.ppm > a; tiffcp -p separate a x", "convert src.ppm ppm:-", 24},
    {"TiffTiles", "pnmtotiff src.ppm > a; tiffcp -t -w 32 -l 16 a x", "convert src.ppm ppm:-", 24},
    {"TiffTiledPlanes", "pnmtotiff src.ppm > a; tiffcp -p separate -t -w 32 -l 16 a x", "cat src.ppm", 24},
    {"TiffRgb16", "convert src.ppm -depth 16 tiff:x", "cat src.ppm", 24},
    {"TiffPlanes16", "convert src.ppm -depth 16 -interlace Plane tiff:x", "cat src.ppm", 24},
    {"TiffRgba16", "convert src.ppm -alpha set -depth 16 tiff:x", "cat src.ppm", 24},
    {"TiffRgba", "convert src.ppm -alpha set tiff:x", "cat src.ppm", 24},
    {"TiffOnBlack",
     "convert src.ppm \\( +clone -colorspace Gray \\) -compose CopyOpacity -composite "
     "-define tiff:alpha=associated tiff:x",
     "convert tiff:x -background white -flatten ppm:-", 24, 1},
    {"TiffOnBlackPlanes",
     "convert src.ppm \\( +clone -colorspace Gray \\) -compose CopyOpacity -composite "
     "-define tiff:alpha=associated tiff:a; tiffcp -p separate a x",
     "convert tiff:a -background white -flatten ppm:-", 24, 1},
    {"TiffGray", "ppmtopgm src.ppm | pnmtotiff > x", "tifftopnm x", 8},
    {"TiffGray4", "convert src.ppm -colorspace Gray -depth 4 tiff:x", "tifftopnm x", 8},
    {"TiffPalette", "pnmquant 200 src.ppm | pnmtotiff > x", "tifftopnm x", 8},
    {"TiffPalette4", "convert src.ppm -colors 12 -type Palette -depth 4 tiff:x", "tifftopnm x", 4},
    {"TiffBitmap", "ppmtopgm src.ppm | pgmtopbm | pnmtotiff > x", "tifftopnm x", 1},
    {"TiffWhiteIsZero", "ppmtopgm src.ppm | pgmtopbm | pnmtotiff -miniswhite > x", "tifftopnm x", 1},
    {"TiffFax3", "ppmtopgm src.ppm | pgmtopbm | pnmtotiff -g3 > x", "tifftopnm x", 1},
    {"TiffFax4", "ppmtopgm src.ppm | pgmtopbm | pnmtotiff -g4 > x", "tifftopnm x", 1},
    {"TiffTiledBitmap", "ppmtopgm src.ppm | pgmtopbm | pnmtotiff > a; tiffcp -t -w 16 -l 16 a x",
     "tifftopnm a", 1},
    {"TiffJpeg", "pnmtotiff src.ppm > a; tiffcp -r 16 -c jpeg:90 a x", "convert tiff:x ppm:-", 24, 1},

    {"Jp2Rgb", "opj_compress -i src.ppm -o a.jp2; mv a.jp2 x", "cat src.ppm", 24},
    {"Jp2Gray", "ppmtopgm src.ppm > a.pgm; opj_compress -i a.pgm -o a.jp2; mv a.jp2 x", "cat a.pgm", 8},
    {"J2kRgb", "opj_compress -i src.ppm -o a.j2k; mv a.j2k x", "cat src.ppm", 24},
    {"Jp2Gray12", "ppmtopgm src.ppm | pamdepth 4095 > a.pgm; opj_compress -i a.pgm -o a.jp2; mv a.jp2 x",
     "cat a.pgm", 8, 1},
    {"Pgx",
     "ppmtopgm src.ppm > a.pgm; opj_compress -i a.pgm -o a.jp2; opj_decompress -i a.jp2 -o a.pgx; mv a*.pgx "
     "x",
     "cat a.pgm", 8},
};

INSTANTIATE_TEST_SUITE_P(Files, DecoderTest, testing::ValuesIn(kCases),
                         [](const testing::TestParamInfo<Case>& info) {
                           // The name becomes the last part of the test's name, as in
                           // "Files/DecoderTest.GivesThePixelsOfTheFormatsOwnTool/Bmp24".
                           // GoogleTest demands that such names are unique and made of letters,
                           // digits and underscores, so new rows must keep to that.
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace DEDIRO
