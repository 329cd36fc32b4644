// Images on their way from files and memory to the pages of a PDF, as other programs see them there.
#include <cstring>
#include <filesystem>
#include <fstream>

#include "content/image_support.h"

namespace {

// One case of the format test: a shell command that makes the file, and the end of the line in
// which pdfimages must list the image, from its colour on.
struct Format {
  const char* name;
  const char* make;
  const char* listed;
  double tolerance = 0;  // where colours or frequencies are computed
};
void PrintTo(const Format& format, std::ostream* out) { *out << format.name; }

class ImageFormats : public testing::TestWithParam<Format> {};
// Checks each file in three ways: the listing of the stored image, the rendered page, and the
// picture that pdfimages extracts. A wrong position shows in the rendering even where the stored
// data are right.
TEST_P(ImageFormats, ArriveOnThePage) {
  const Format& format = GetParam();
  const std::string file = MakeImage(format.make);
  ImageDocument pdf;
  // Otherwise the default transparent colour would give images a key and turn the bitmap into a
  // stencil, which is listed differently.
  rbpdfSetUseTransparency(pdf, false);
  rbpdfSetCompressionFilter(pdf, 0);
  EXPECT_GE(rbpdfInsertImage(pdf, 10, 10, 0, 0, file.c_str()), 0);
  ASSERT_EQ(pdf.Finish(), "");
  EXPECT_EQ(pdf.List(), std::string("image 61 47 ") + format.listed + "\n");
  // [0] takes the first picture of a file that may hold several, as a PSD does with its layers.
  const std::string source = MakeImage("convert '" + file + "[0]' -depth 8 ppm:$F", "expected.ppm");
  EXPECT_LE(Difference(pdf.RenderedPicture(), source), format.tolerance);
  const std::string extracted = TestFile("extracted");
  OutputOf("pdfimages -png '" + pdf.path() + "' '" + extracted + "'");
  EXPECT_LE(Difference(extracted + "-000.png", source), format.tolerance);
}
// The last argument makes the name the suffix of the test, so names must be unique and without
// spaces or dashes. Palette sizes decide the listed depth: 16 colours fit 4 bits, 100 need 8.
INSTANTIATE_TEST_SUITE_P(
    All, ImageFormats,
    testing::Values(
        Format{"PNG", "pnmtopng $S > $F", "rgb 3 8 image"},
        Format{"PNGGray", "ppmtopgm $S | pnmtopng > $F", "gray 1 8 image"},
        Format{"PNGPalette", "pnmquant 16 $S | pnmtopng > $F", "index 1 4 image"},
        Format{"BMP", "ppmtobmp $S > $F", "rgb 3 8 image"},
        Format{"GIF", "pnmquant 100 $S | ppmtogif > $F", "index 1 8 image"},
        Format{"JPEG", "cjpeg -quality 95 $S > $F", "rgb 3 8 jpeg", 0.5},
        Format{"JPEGGray", "cjpeg -grayscale $S > $F", "gray 1 8 image", 0.5},
        Format{"JPEG2000", "cp $S $F.ppm; opj_compress -i $F.ppm -o $F.jp2; mv $F.jp2 $F", "rgb 3 8 image"},
        Format{"PPM", "cp $S $F", "rgb 3 8 image"}, Format{"PSD", "convert $S psd:$F", "rgb 3 8 image"},
        Format{"TIFF", "convert $S -compress lzw tiff:$F", "rgb 3 8 image"},
        Format{"TIFFBitmap", "convert $S -monochrome -compress group4 tiff:$F", "gray 1 1 image"}),
    [](const auto& info) { return info.param.name; });

// The key colour of a PNG stays what it is, so that the caller can name it.
TEST(Images, AKeyColorCanBeMadeTransparent) {
  for (const std::string options : {"", "-force"}) {  // with a palette, and without
    const std::string file =
        MakeImage("ppmmake '#ff00ff' 61 47 | pnmtopng -transparent '#ff00ff' " + options + " > $F");
    ImageDocument pdf;
    // The picture consists of nothing but the key colour, so the green drawn before it must show
    // everywhere. The rectangle covers the whole picture, which ends at (71, 57).
    rbpdfSetFillColor(pdf, 0x00FF00);
    rbpdfRectangle(pdf, 0, 0, 100, 100, Vidudi::fmFill);
    rbpdfSetCompressionFilter(pdf, Vidudi::cfFlate);
    rbpdfSetUseTransparency(pdf, true);
    rbpdfSetTransparentColor(pdf, 0xFF00FF);
    EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, 0, 0, file.c_str()), 0);
    ASSERT_EQ(pdf.Finish(), "");
    EXPECT_EQ(Difference(pdf.RenderedPicture(), MakeImage("ppmmake '#00ff00' 61 47 > $F", "green.ppm")), 0)
        << options;
  }
}

// Half of the picture is clear, with a gray below that nobody shall see.
TEST(Images, WhatIsClearIsWhite) {
  // Columns 0 to 30 become gray, the other 30 stay black. The commands below then make this gray
  // clear, by a palette entry, a key colour or an alpha channel.
  const std::string half =
      "convert -size 61x47 xc:black -fill '#808080' -draw 'rectangle 0,0 30,46' ppm:$F.ppm; ";
  const std::string white =
      MakeImage(half + "convert $F.ppm -fill white -opaque '#808080' ppm:$F", "white.ppm");
  for (const std::string make :
       {"ppmtogif -transparent '#808080' $F.ppm", "pnmtopng -transparent '#808080' $F.ppm",
        "pnmtopng -force -transparent '#808080' $F.ppm",
        "ppmtopgm $F.ppm | pnmtopng -force -transparent '#808080'",
        "convert $F.ppm -transparent '#808080' png32:-", "convert $F.ppm -transparent '#808080' tiff:-",
        "convert $F.ppm -transparent '#808080' bmp:-", "convert $F.ppm -transparent '#808080' psd:-"}) {
    // The result must be white either way: with transparency the empty page may show through,
    // without it the clear pixels themselves have to come out white.
    for (const bool usesTransparency : {false, true}) {
      const std::string file = MakeImage(half + make + " > $F");
      ImageDocument pdf;
      rbpdfSetUseTransparency(pdf, usesTransparency);
      rbpdfSetCompressionFilter(pdf, Vidudi::cfFlate);
      EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, 0, 0, file.c_str()), 0);
      ASSERT_EQ(pdf.Finish(), "");
      EXPECT_EQ(Difference(pdf.RenderedPicture(), white), 0) << make << usesTransparency;
    }
  }
}

// Programs that make GIF files keep a clear white beside the opaque one; a PDF has one transparent index.
TEST(Images, WhiteIsTransparentWhateverItsIndex) {
  // Rows are padded to a multiple of four bytes: 61 pixels take 64.
  constexpr size_t kRow = (kPictureWidth + 3) / 4 * 4;
  // Two palette entries of four bytes, both white. The zero bytes are strings of their own because
  // a zero inside a literal would end the text when it is appended.
  std::string bytes = "\xFF\xFF\xFF" + std::string(1, '\0') + "\xFF\xFF\xFF" + std::string(1, '\0');
  // Indexes 0 and 1 take turns every eight pixels, so a mask for just one of them would leave
  // white stripes on the green.
  for (size_t i = 0; i < kRow * kPictureHeight; ++i) bytes += static_cast<char>(i / 8 % 2);
  ImageDocument pdf;
  rbpdfSetFillColor(pdf, 0x00FF00);
  rbpdfRectangle(pdf, 0, 0, 100, 100, Vidudi::fmFill);
  rbpdfSetCompressionFilter(pdf, Vidudi::cfFlate);
  rbpdfInsertRawImage(pdf, bytes.data(), bytes.size(), 8, 2, kPictureWidth, kPictureHeight, 10, 10, 0, 0);
  ASSERT_EQ(pdf.Finish(), "");
  EXPECT_EQ(Difference(pdf.RenderedPicture(), MakeImage("ppmmake '#00ff00' 61 47 > $F", "green.ppm")), 0);
}

// Photos are smaller when their rows tell the differences of neighbours, drawings are larger.
TEST(Images, DeflatedPhotosHaveFilteredRows) {
  const std::string drawing = "convert -size 400x300 pattern:fishscales -depth 8 ppm:$F";
  const std::string photo = "convert $S -resize 400x300! ";
  for (const std::string& make : {drawing, photo + "ppm:$F", photo + "-colorspace Gray pgm:$F"}) {
    const std::string file = MakeImage(make);
    ImageDocument pdf;
    rbpdfSetUseTransparency(pdf, false);
    rbpdfSetCompressionFilter(pdf, Vidudi::cfFlate);
    rbpdfInsertImage(pdf, 10, 10, 400, 300, file.c_str());
    ASSERT_EQ(pdf.Finish(), "");
    // Tested in both directions: Predictor 15 tells of filtered rows, which the two photos must
    // have and the drawing must not.
    EXPECT_EQ(pdf.Dictionaries().find("/Predictor 15") != std::string::npos, make != drawing) << make;
    const std::string extracted = TestFile("extracted");
    OutputOf("pdfimages -png '" + pdf.path() + "' '" + extracted + "'");
    EXPECT_EQ(Difference(extracted + "-000.png", file), 0) << make;
  }
}

// What each filter leaves in the PDF shows the picture.
TEST(Images, EveryFilterShowsThePicture) {
  // Filters 2 and 3 use fax coding, which knows one bit a pixel, so the colour picture under
  // filter 3 is expected in plain form. JPEG may differ by 8 levels; the 0 for JPEG 2000 means
  // that it has to be coded without loss.
  struct {
    int32_t filter;
    const char* make;
    const char* listed;
    double tolerance;
  } const cases[] = {
      {1, "cp $S $F", "rgb 3 8 jpeg", 8},
      {7, "cp $S $F", "rgb 3 8 jpx", 0},
      {2, "convert $S -monochrome png:$F", "gray 1 1 ccitt", 0},
      {3, "convert $S -monochrome png:$F", "gray 1 1 ccitt", 0},
      {3, "cp $S $F", "rgb 3 8 image", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.filter << " " << c.make);
    const std::string file = MakeImage(c.make);
    ImageDocument pdf;
    rbpdfSetUseTransparency(pdf, false);
    EXPECT_TRUE(rbpdfSetCompressionFilter(pdf, c.filter));
    EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, 0, 0, file.c_str()), 0);
    ASSERT_EQ(pdf.Finish(), "");
    EXPECT_EQ(pdf.List(), std::string("image 61 47 ") + c.listed + "\n");
    EXPECT_LE(Difference(pdf.RenderedPicture(), file), c.tolerance);
  }
}

TEST(Images, AJpegIsCopiedUnlessItMustChange) {
  const std::string file = MakeImage("cjpeg -quality 95 $S > $F");
  // Inserts the JPEG after prepare() has changed the settings, and tells whether the stored stream
  // keeps its coefficients. pdfimages -j writes the stream as it is; jpegtran then rewrites both
  // files without going through pixels, so that application markers do not count. cmp prints
  // nothing for equal files, hence the comparison with an empty text.
  const auto coefficientsStay = [&](auto prepare, double size) {
    ImageDocument pdf;
    prepare(pdf);
    EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, size, 0, file.c_str()), 0);
    EXPECT_EQ(pdf.Finish(), "");
    const std::string copy = TestFile("copy");
    return OutputOf("pdfimages -j '" + pdf.path() + "' '" + copy + "'; jpegtran '" + copy +
                    "-000.jpg' > a; jpegtran '" + file + "' | cmp - a; rm -f a") == "";
  };
  EXPECT_TRUE(coefficientsStay([](IPDF*) {}, 0));
  EXPECT_FALSE(coefficientsStay([](IPDF* pdf) { rbpdfSetJPEGQuality(pdf, -80); }, 0));
  EXPECT_FALSE(coefficientsStay([](IPDF* pdf) { rbpdfSetColorSpace(pdf, 1); }, 0));
  // 20 units at 72 pixels per inch allow 20 pixels, fewer than the 61 of the file, so it must be
  // scaled and coded anew. The cases above pass 0 and keep the natural size.
  EXPECT_FALSE(coefficientsStay([](IPDF* pdf) { rbpdfSetResolution(pdf, 72); }, 20));
}

TEST(Images, APngIsCopiedUnlessItMustChange) {
  // Copying is recognised by Predictor 15, which is needed when the compressed rows of a PNG are
  // taken over with their filter bytes. Gray is copied even for colour space 1, while RGB and
  // palettes have to be converted for it. Interlaced rows, 16 bits a component and an alpha
  // channel need decoding.
  const struct {
    const char* make;
    int32_t space;
    bool isCopied;
  } cases[] = {
      {"pnmtopng $S > $F", 0, true},
      {"ppmtopgm $S | pnmtopng > $F", 0, true},
      {"ppmtopgm $S | pamdepth 15 | pnmtopng > $F", 1, true},
      {"pnmquant 16 $S | pnmtopng > $F", 0, true},
      {"pnmquant 16 $S | pnmtopng > $F", 1, false},
      {"pnmtopng $S > $F", 1, false},
      {"pnmtopng -interlace $S > $F", 0, false},
      {"convert $S png48:$F", 0, false},
      {"ppmtopgm $S > $F.pgm; pnmtopng -alpha $F.pgm $S > $F", 0, false},
  };
  for (const auto& c : cases) {
    const std::string file = MakeImage(c.make);
    ImageDocument pdf;
    rbpdfSetFillColorSpace(pdf, c.space);
    rbpdfSetUseTransparency(pdf, false);
    rbpdfSetCompressionFilter(pdf, Vidudi::cfFlate);
    EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, 0, 0, file.c_str()), 0);
    ASSERT_EQ(pdf.Finish(), "");
    EXPECT_EQ(pdf.Dictionaries().find("/Predictor 15") != std::string::npos, c.isCopied) << c.make;
    const std::string source =
        MakeImage("convert '" + file + "' -background white -flatten ppm:$F", "expected.ppm");
    // Space 1 is CMYK, where rendered colours depend on the conversion, so just the way of storing
    // is checked there.
    if (c.space != 0) continue;
    EXPECT_LE(Difference(pdf.RenderedPicture(), source), 0.01) << c.make;
  }
}

// Nothing that a reader could stumble over is copied: each damage is found as by decoding.
TEST(Images, ADamagedPngIsRefused) {
  const std::string bytes = ReadFile(MakeImage("pnmtopng $S > $F"));
  const size_t data = bytes.find("IDAT");
  // Damages the first byte after the chunk name, one within the compressed data and one near its
  // end. Before "IEND" stand 4 bytes of length and 4 of CRC, so 10 bytes back lies in the Adler
  // checksum that ends the zlib data. One flipped bit must be enough in each place.
  for (const size_t at : {data + 4, data + 100, bytes.find("IEND") - 10}) {
    std::string damaged = bytes;
    damaged[at] = static_cast<char>(damaged[at] ^ 1);
    ImageDocument pdf;
    rbpdfSetCompressionFilter(pdf, Vidudi::cfFlate);
    EXPECT_LT(rbpdfInsertImageFromBuffer(pdf, 0, 0, 0, 0, damaged.data(), damaged.size(), 1), 0) << at;
    EXPECT_EQ(pdf.TakeErrors(), "InsertImageFromBuffer: Error reading file!\n");
  }
}

// With the marker of its maker, a file stores the complements of its inks; without it the inks themselves.
TEST(Images, InksOfAJpegKeepTheirMeaning) {
  const std::string inks = MakeImage("convert $S -colorspace CMYK jpg:$F", "inks.jpg");
  std::string plain = ReadFile(inks);
  // FF EE starts the APP14 segment. Two bytes of marker and 14 of segment make the 16 that are cut
  // out. The picture data stay as they are, so a difference on the page comes from the marker.
  const size_t marker = plain.find("\xFF\xEE");
  ASSERT_NE(marker, std::string::npos);
  plain.erase(marker, 16);
  const std::string withoutMarker = TestFile("plain.jpg");
  std::ofstream(withoutMarker, std::ios::binary) << plain;

  std::string shown[2];
  for (const bool hasMarker : {true, false}) {
    ImageDocument pdf(hasMarker ? "marker.pdf" : "plain.pdf");
    rbpdfSetFillColorSpace(pdf, 1);
    EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, 0, 0, (hasMarker ? inks : withoutMarker).c_str()), 0);
    ASSERT_EQ(pdf.Finish(), "");
    EXPECT_EQ(pdf.List(), "image 61 47 cmyk 4 8 jpeg\n");
    const std::string dictionary = pdf.Dictionaries();
    // Reversed ranges make 255 stand for no ink, as complements need it; without the marker they
    // must be absent.
    EXPECT_EQ(dictionary.find("/Decode[1 0 1 0 1 0 1 0]") != std::string::npos, hasMarker);
    // White is transparent.
    const char* key = hasMarker ? "/Mask[252 255 252 255 252 255 252 255]" : "/Mask[0 3 0 3 0 3 0 3]";
    EXPECT_NE(dictionary.find(key), std::string::npos) << dictionary;
    shown[hasMarker] = TestFile(hasMarker ? "a.ppm" : "b.ppm");
    // RenderedPicture() writes to the same file each time, so the first rendering is moved away
    // before the second replaces it.
    std::filesystem::rename(pdf.RenderedPicture(), shown[hasMarker]);
  }
  // The first limit is wide because colours change on their way through CMYK. The second shows
  // that the marker matters: the same data without it must look clearly different.
  EXPECT_LT(Difference(shown[true], MakePicture()), 30);
  EXPECT_GT(Difference(shown[true], shown[false]), 50);
}

// Follows the handles that insertions return. A new number is due when the size, the transparent
// colour, the colour space or the contents are new, otherwise the old one comes back. Each
// expected number depends on the insertions before it, so the order of the calls matters.
TEST(Images, APictureIsStoredOnce) {
  const std::string file = MakeImage("cjpeg $S > $F"),
                    other = MakeImage("cjpeg -quality 30 $S > $F", "other");
  const auto insert = [](IPDF* pdf, const std::string& path, double width) {
    return rbpdfInsertImage(pdf, 10, 10, width, 0, path.c_str());
  };
  ImageDocument pdf;
  EXPECT_EQ(insert(pdf, file, 0), 0);
  EXPECT_EQ(insert(pdf, file, 0), 0);
  EXPECT_EQ(insert(pdf, file, 100), 1);  // a handle stands for a size; the image is the same
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  EXPECT_EQ(insert(pdf, file, 0), 0);
  EXPECT_TRUE(rbpdfPlaceImage(pdf, 1, 0, 0, 50, 50));
  rbpdfSetTransparentColor(pdf, 0x112233);
  EXPECT_EQ(insert(pdf, file, 0), 2);

  // The name is known by now, and the changed contents must be noticed despite it. Once the file
  // is removed, the stored picture must still serve.
  std::filesystem::copy_file(other, file, std::filesystem::copy_options::overwrite_existing);
  EXPECT_EQ(insert(pdf, file, 0), 3);  // a new picture under the old name
  std::filesystem::remove(file);
  EXPECT_EQ(insert(pdf, file, 0), 3);

  const std::string bytes = ReadFile(other);
  const auto insertBytes = [&] {
    return rbpdfInsertImageFromBuffer(pdf, 0, 0, 0, 0, bytes.data(), bytes.size(), 1);
  };
  // The bytes equal those of picture 3, but a picture from memory is not matched with one from a
  // file, so a new handle is due.
  EXPECT_EQ(insertBytes(), 4);
  EXPECT_EQ(insertBytes(), 4);
  rbpdfSetTransparentColor(pdf, 0x445566);
  EXPECT_EQ(insertBytes(), 5);
  rbpdfSetFillColorSpace(pdf, 2);
  EXPECT_EQ(insertBytes(), 6);
  ASSERT_EQ(pdf.Finish(), "");
  const std::string objects = pdf.Dictionaries();
  // One line per object: handles 0 and 1 share one, 2 to 6 have one each.
  EXPECT_EQ(std::count(objects.begin(), objects.end(), '\n'), 6) << objects;
}

TEST(Images, StandWhereTheCallerWants) {
  const std::string file = MakeImage("convert -size 100x50 xc:red png:$F");
  // The natural size is 100 by 50 units. A side of 0 follows the other: width 200 gives height
  // 100. A width of -1 stands for the natural one. Other negative sizes mirror: height -60 gives
  // width -120, and the origin moves to 10 + 120 = 130 and 20 + 60 = 80. With coords 1, y counts
  // from the top: 842 - 20 - 50 = 772.
  struct {
    int32_t coords;
    double width, height;
    const char* matrix;
  } const cases[] = {
      {0, 0, 0, "100 0 0 50 10 20"},         {0, 200, 0, "200 0 0 100 10 20"},
      {0, -1, 30, "100 0 0 30 10 20"},       {0, 0, -60, "-120 0 0 -60 130 80"},
      {0, -200, 100, "-200 0 0 100 210 20"}, {1, 0, 0, "100 0 0 50 10 772"},
      {1, 100, -50, "100 0 0 -50 10 822"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.matrix);
    ImageDocument pdf;
    rbpdfSetPageCoords(pdf, c.coords);
    const int32_t handle = rbpdfInsertImage(pdf, 10, 20, c.width, c.height, file.c_str());
    EXPECT_EQ(handle, 0);
    const bool isUpright = c.height >= 0;  // PlaceImage has another rule for the others
    if (isUpright) rbpdfPlaceImage(pdf, handle, 10, 20, c.width, c.height);
    EXPECT_EQ(pdf.Finish(), "");
    const std::string content = ContentOf(pdf.path()), expected = std::string("q\n") + c.matrix + " cm\n/IM";
    // The insertion must come first on the page. Searching from position 1 then skips it and finds
    // the same matrix again where PlaceImage() was called.
    EXPECT_EQ(content.find(expected), 0u) << content;
    EXPECT_EQ(content.find(expected, 1) != std::string::npos, isUpright) << content;
  }
}

// At 204 by 98 pixels per inch, rows are about twice as high as columns are wide. The 98 rows
// therefore count double, and the picture takes 204 by 196 units.
TEST(Images, FaxPagesAreAsHighAsTheyWere) {
  const std::string file = MakeImage(
      "convert -size 204x98 xc:white -monochrome -units PixelsPerInch -density 204x98 -compress "
      "group4 tiff:$F");
  ImageDocument pdf;
  for (int i = 0; i < 2; ++i) EXPECT_EQ(rbpdfInsertImage(pdf, 0, 0, 0, 0, file.c_str()), 0);
  // Height 0 keeps the corrected proportions: 408 / 204 * 196 = 392.
  EXPECT_TRUE(rbpdfPlaceImage(pdf, 0, 0, 0, 408, 0));
  EXPECT_EQ(pdf.Finish(), "");
  const std::string content = ContentOf(pdf.path());
  EXPECT_NE(content.find("204 0 0 196 0 0 cm"), std::string::npos) << content;
  EXPECT_NE(content.rfind("204 0 0 196 0 0 cm"), content.find("204 0 0 196 0 0 cm"));
  EXPECT_NE(content.find("408 0 0 392 0 0 cm"), std::string::npos) << content;
}

// A colour, or for bitmaps the paper, lets the page shine through.
TEST(Images, TransparentColours) {
  // Each key is a piece of the dictionary in which neighbouring entries also tell what is absent:
  // "/DeviceGray/F" leaves no room for a Mask. The low byte of a colour is red, so 0x0000FF gives
  // 252 to 255 to the first component. Gray of 4 bits has steps of 17: 0xEE = 14 * 17 is level 14,
  // while 0xE6 = 230 lies between two levels and gets no key.
  struct {
    // The source picture has no white, as its red ends at 240. Where a mask is expected, a white
    // corner is painted first to give it something to hide.
    const char* make;
    int32_t space;
    uint32_t color;  // 1: that of the space
    const char* key;
    int32_t filter = 0;  // cfFlate
  } const cases[] = {
      {"cp $S $F", 0, 1, "/ColorSpace/DeviceRGB/Mask[252 255 252 255 252 255]"},
      {"cp $S $F", 0, 0x0000FF, "/ColorSpace/DeviceRGB/Mask[252 255 0 0 0 0]"},
      // Browsers know no key in CMYK, nor some readers one in JPEG 2000: there it is a mask.
      {"convert $S -fill white -draw 'rectangle 0,0 9,9' $F", 1, 1, "/ColorSpace/DeviceCMYK/Mask 8 0 R"},
      {"convert $S -fill white -draw 'rectangle 0,0 9,9' $F", 0, 1, "/ColorSpace/DeviceRGB/Mask 8 0 R", 7},
      {"ppmtopgm $S | pnmtopng > $F", 0, 1, "/ColorSpace/DeviceGray/Mask[252 255]"},
      {"ppmtopgm $S | pnmtopng > $F", 1, 1, "/ColorSpace/DeviceGray/Mask[252 255]"},
      {"ppmtopgm $S | pamdepth 15 | pnmtopng > $F", 0, 0xEEEEEE, "/ColorSpace/DeviceGray/Mask[14 14]"},
      {"ppmtopgm $S | pamdepth 15 | pnmtopng > $F", 0, 0xE6E6E6,
       "/BitsPerComponent 4/ColorSpace/DeviceGray/F"},
      {"convert -size 9x9 xc:red -fill lime -draw 'point 1,1' -type palette png8:$F", 0, 0x0000FF, "/Mask["},
      {"convert $S -monochrome png:$F", 0, 1, "/BitsPerComponent 1/ImageMask true/Filter"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.make << " " << c.space);
    const std::string file = MakeImage(c.make);
    ImageDocument pdf;
    rbpdfSetFillColorSpace(pdf, c.space);
    rbpdfSetCompressionFilter(pdf, c.filter);
    if (c.color != 1) rbpdfSetTransparentColor(pdf, c.color);
    EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, 0, 0, file.c_str()), 0);
    ASSERT_EQ(pdf.Finish(), "");
    EXPECT_NE(pdf.Dictionaries().find(c.key), std::string::npos) << pdf.Dictionaries();
  }
}

TEST(Images, BitmapsArePaintedInTheFillColour) {
  const std::string file = MakeImage("convert $S -monochrome png:$F");
  ImageDocument pdf;
  rbpdfSetFillColor(pdf, 0x0000FF);
  EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, 0, 0, file.c_str()), 0);
  ASSERT_EQ(pdf.Finish(), "");
  // Black pixels must come out red, while the paper stays the white of the empty page.
  const std::string red = MakeImage("convert '" + file + "' -fill red -opaque black $F", "red.png");
  EXPECT_EQ(Difference(pdf.RenderedPicture(), red), 0);
}

TEST(Images, AreNoFinerThanAsked) {
  const std::string file = MakeImage("convert $S -resize 1000x500! png:$F");
  ImageDocument pdf;
  rbpdfSetUseTransparency(pdf, false);
  // The expected sizes fit 150 pixels per inch: 200 / 72 * 150 = 416.7 gives 417, and the height
  // of 100 units gives 208.3, so 208.
  EXPECT_EQ(rbpdfInsertImage(pdf, 0, 0, 200, 0, file.c_str()), 0);
  EXPECT_EQ(rbpdfGetImageWidth(pdf, 0), 417);
  EXPECT_EQ(rbpdfGetImageHeight(pdf, 0), 208);
  EXPECT_EQ(rbpdfInsertImage(pdf, 0, 0, 199.9, 0, file.c_str()), 1);
  // At the natural size there are 72 pixels per inch, so nothing is reduced.
  EXPECT_EQ(rbpdfInsertImage(pdf, 0, 0, 0, 0, file.c_str()), 2);
  EXPECT_EQ(rbpdfGetImageWidth(pdf, 2), 1000);
  // Turns the reduction off: at the density above, 150 units would leave about 312 pixels.
  rbpdfSetSaveNewImageFormat(pdf, false);
  EXPECT_EQ(rbpdfInsertImage(pdf, 0, 0, 150, 0, file.c_str()), 3);
  EXPECT_EQ(rbpdfGetImageWidth(pdf, 3), 1000);
  ASSERT_EQ(pdf.Finish(), "");
}

TEST(Images, RawPixels) {
  ImageDocument pdf;
  rbpdfSetUseTransparency(pdf, false);
  rbpdfSetCompressionFilter(pdf, 0);
  const auto insert = [&](const std::vector<uint8_t>& bytes, int bits, int colors, int width, int height) {
    return rbpdfInsertRawImage(pdf, bytes.data(), bytes.size(), static_cast<uint8_t>(bits),
                               static_cast<uint16_t>(colors), width, height, 0, 0, 0, 0);
  };
  const std::vector<uint8_t> rows = {1, 2, 3, 0, 4, 5, 6, 0};
  EXPECT_EQ(insert(rows, 24, 0, 1, 2), 0);
  EXPECT_EQ(insert(rows, 24, 0, 1, 2), 0);
  // A negative height means that the top row comes first.
  EXPECT_EQ(insert(rows, 24, 0, 1, -2), 1);
  // With 0x3000 the bytes are read as red, green, blue and rows have no padding, so the pixels are
  // 1 2 3 and 0 4 5.
  EXPECT_EQ(insert(rows, 24, 0x3000, 1, -2), 2);
  // Two palette entries of four bytes, then index 1 with its padding: the pixel takes the second
  // entry, 3 2 1 with blue first.
  EXPECT_EQ(insert({9, 8, 7, 0, 3, 2, 1, 0, 1, 0, 0, 0}, 8, 2, 1, 1), 3);
  EXPECT_EQ(pdf.TakeErrors(), "");
  // Two pixels of 24 bits need rows of 8 bytes, 16 for both rows, but there are 8.
  EXPECT_LT(insert(rows, 24, 0, 2, 2), 0);
  EXPECT_LT(insert(rows, 24, 0x4000, 1, 2), 0);
  EXPECT_LT(insert(rows, 8, 257, 1, 1), 0);
  EXPECT_LT(insert(rows, 33, 0, 1, 1), 0);
  EXPECT_LT(insert(rows, 24, 0, 0, 1), 0);
  EXPECT_LT(rbpdfInsertRawImage(pdf, nullptr, 0, 24, 0, 1, 1, 0, 0, 0, 0), 0);
  // The log was emptied before, so it holds one message for each of the six failures, in order.
  EXPECT_EQ(pdf.TakeErrors(),
            "InsertRawImage: Buffer length is shorter than expected!\n"
            "InsertRawImage: The color space contains more or less colors than expexted!\n"
            "InsertRawImage: The color space contains more or less colors than expexted!\n"
            "InsertRawImage: BitsPerPixel must be between 1 to 32!\n"
            "InsertRawImage: Invalid value!\n"
            "InsertRawImage: Pointer cannot be NULL!\n");
  ASSERT_EQ(pdf.Finish(), "");
  const std::string images = TestFile("raw");
  OutputOf("pdfimages '" + pdf.path() + "' '" + images + "'");
  // Takes the last pixels of a file, past its header. pdfimages numbers placings, not handles:
  // handle 0 was inserted twice and fills files 0 and 1, so handles 1, 2 and 3 are files 2, 3 and
  // 4. File 4 has a single pixel, hence three bytes.
  const auto pixels = [&](int i) {
    const std::string ppm = ReadFile(images + "-00" + std::to_string(i) + ".ppm");
    return std::vector<int>(ppm.end() - 3 * (i == 4 ? 1 : 2), ppm.end());
  };
  EXPECT_EQ(pixels(0), (std::vector{6, 5, 4, 3, 2, 1}));  // the bottom row comes first, blue first
  EXPECT_EQ(pixels(2), (std::vector{3, 2, 1, 6, 5, 4}));
  EXPECT_EQ(pixels(3), (std::vector{1, 2, 3, 0, 4, 5}));
  EXPECT_EQ(pixels(4), (std::vector{1, 2, 3}));
}

TEST(Images, FailuresLeaveNothingBehind) {
  // No document was created here, so these calls fail for want of a page.
  Engine closed;
  EXPECT_LT(rbpdfInsertImage(closed, 0, 0, 0, 0, "a"), 0);
  EXPECT_FALSE(rbpdfPlaceImage(closed, 0, 0, 0, 0, 0));
  EXPECT_EQ(closed.TakeErrors(), "InsertImageEx: No open page!\nPlaceImage: No open page!\n");

  ImageDocument pdf;
  // The bitmap header claims 255 bytes, but there are 7 with the final zero, which sizeof counts.
  const char bitmap[] = "BM\xFF\0\0\0", text[] = "no image here";
  EXPECT_LT(rbpdfInsertImage(pdf, 0, 0, 0, 0, nullptr), 0);
  EXPECT_LT(rbpdfInsertImage(pdf, 0, 0, 0, 0, "/nowhere/a.png"), 0);
  EXPECT_LT(rbpdfInsertImageFromBuffer(pdf, 0, 0, 0, 0, nullptr, 0, 1), 0);
  EXPECT_LT(rbpdfInsertImageFromBuffer(pdf, 0, 0, 0, 0, text, sizeof text, 1), 0);
  // A PSD header with 3 channels of 8 bits and 262144 by 262144 pixels, about 206 billion bytes.
  // This must end in an error message, not in an exception. The length is given because the text
  // holds zeros.
  const std::string tooLarge("8BPS\0\1\0\0\0\0\0\0\0\3\0\4\0\0\0\4\0\0\0\x8\0\3\0\0\0\0\0\0\0\0\0\0\0\0\0\0",
                             40);
  EXPECT_LT(rbpdfInsertImageFromBuffer(pdf, 0, 0, 0, 0, tooLarge.data(), tooLarge.size(), 1), 0);
  EXPECT_LT(rbpdfInsertBMPFromBuffer(pdf, 0, 0, 0, 0, nullptr, 0), 0);
  EXPECT_LT(rbpdfInsertBMPFromBuffer(pdf, 0, 0, 0, 0, text, sizeof text), 0);
  EXPECT_LT(rbpdfInsertBMPFromBuffer(pdf, 0, 0, 0, 0, bitmap, sizeof bitmap), 0);
  EXPECT_LT(rbpdfInsertBMPFromHandle(pdf, 0, 0, 0, 0, 1), 0);
  EXPECT_LT(rbpdfGetImageWidth(pdf, -1), 0);
  // Handle 0 would be valid if one of the failed calls had left an image.
  EXPECT_LT(rbpdfGetImageHeight(pdf, 0), 0);
  EXPECT_FALSE(rbpdfPlaceImage(pdf, 0, 0, 0, 0, 0));
  EXPECT_EQ(pdf.TakeErrors(),
            "InsertImageEx: Cannot open file!\n"
            "InsertImageEx: Cannot open file!\n"
            "InsertImageFromBuffer: Pointer cannot be NULL!\n"
            "InsertImageFromBuffer: Unsupported image format!\n"
            "InsertImageFromBuffer: Out of memory!\n"
            "InsertBMPFromBuffer: Pointer cannot be NULL!\n"
            "InsertBMPFromBuffer: Unsupported image format!\n"
            "InsertBMPFromBuffer: Buffer length is shorter than expected!\n"
            "InsertBMPFromHandle: This function is supported under Windows only!\n"
            "GetImageWidth: Invalid handle!\n"
            "GetImageHeight: Invalid handle!\n"
            "PlaceImage: Invalid handle!\n");
  ASSERT_EQ(pdf.Finish(), "");
  EXPECT_EQ(ContentOf(pdf.path()), "");
}

TEST(Images, SettingsStayInTheirRange) {
  Engine pdf;
  struct {
    int32_t (*set)(IPDF*, int32_t);
    int32_t (*get)(IPDF*);
    // The lists lie on both sides of a limit, such as 72 and 71 for the resolution; 4 and 6 are
    // gaps among the filters.
    std::vector<int32_t> good, bad;
  } const cases[] = {
      {[](IPDF* p, int32_t v) { return rbpdfSetJPEGQuality(p, v); },
       [](IPDF* p) { return rbpdfGetJPEGQuality(p); },
       {1000, -80},
       {0, 1001, -1001}},
      {[](IPDF* p, int32_t v) { return rbpdfSetResolution(p, v); },
       [](IPDF* p) { return rbpdfGetResolution(p); },
       {4800, 72},
       {71, 4801}},
      {[](IPDF* p, int32_t v) { return rbpdfSetDefBitsPerPixel(p, v); },
       [](IPDF* p) { return rbpdfGetDefBitsPerPixel(p); },
       {4, 24},
       {3, 25}},
      {[](IPDF* p, int32_t v) { return rbpdfSetCompressionFilter(p, v); },
       [](IPDF* p) { return rbpdfGetCompressionFilter(p); },
       {0, 3, 7},
       {-1, 4, 6, 8}},
  };
  for (const auto& c : cases) {
    for (int32_t value : c.good) EXPECT_TRUE(c.set(pdf, value)) << value;
    for (int32_t value : c.bad) EXPECT_FALSE(c.set(pdf, value)) << value;
    // Bad values are tried after the good ones, so this shows that a refused call leaves the last
    // good value in place.
    EXPECT_EQ(c.get(pdf), c.good.back());
  }
  // The result is the side given as 0, in proportion: 100 * 25 / 50 = 50 and 200 * 50 / 100 = 100.
  // With both sides given, or an original side of 0, it is -1.
  EXPECT_EQ(rbpdfCalcWidthHeight(pdf, 100, 50, 0, 25), 50);
  EXPECT_EQ(rbpdfCalcWidthHeight(pdf, 100, 50, 200, 0), 100);
  EXPECT_EQ(rbpdfCalcWidthHeight(pdf, 100, 50, 10, 10), -1);
  EXPECT_EQ(rbpdfCalcWidthHeight(pdf, 0, 50, 0, 25), -1);
}

TEST(Images, ComeBackFromTheSwapFile) {
  // Twenty pictures of 300 * 300 * 3 = 270000 bytes make 5.4 million. Random noise hardly shrinks
  // when compressed, so the stored data stay about that large.
  constexpr int kCount = 20;
  std::vector<std::string> files;
  for (int i = 0; i < kCount; ++i) {
    // A seed of its own makes each picture differ, so that a mix-up on reading back is seen.
    const std::string seed = std::to_string(i);
    files.push_back(MakeImage(
        "convert -size 300x300 -seed " + seed + " xc:gray +noise Random -depth 8 ppm:$F", seed + ".ppm"));
  }
  ImageDocument pdf;
  EXPECT_TRUE(rbpdfSetUseSwapFile(pdf, true, 1024));
  rbpdfSetUseTransparency(pdf, false);
  rbpdfSetCompressionFilter(pdf, 0);
  for (int i = 0; i < kCount; ++i) {
    EXPECT_EQ(rbpdfInsertImage(pdf, 10, 10, 0, 0, files[static_cast<size_t>(i)].c_str()), i);
    rbpdfRectangle(pdf, i, i, 20, 20, 4);
    rbpdfEndPage(pdf);
    rbpdfAppend(pdf);
  }
  ASSERT_EQ(pdf.Finish(), "");
  const std::string images = TestFile("back");
  OutputOf("pdfimages '" + pdf.path() + "' '" + images + "'");
  for (int i = 0; i < kCount; ++i) {
    const std::string number = (i < 10 ? "-00" : "-0") + std::to_string(i);
    EXPECT_EQ(ReadFile(images + number + ".ppm"), ReadFile(files[static_cast<size_t>(i)])) << i;
    // The contents of the pages must survive as well. Pages count from 1 here, so picture i and
    // its stroked rectangle are on page i + 1.
    EXPECT_NE(ContentOf(pdf.path(), i + 1).find(" re\ns\n"), std::string::npos);
  }
}

}  // namespace
