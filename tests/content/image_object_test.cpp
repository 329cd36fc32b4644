// The image object by itself: its colour spaces, images as an importer makes them, and what readers of page
// content get to see.
#include "objects/image/image.h"

#include <bit>
#include <cstring>
#include <fstream>

#include "content/image_support.h"
#include "content/writer/content_writer.h"
#include "objects/color/color_space_special.h"
#include "support/object_frame.h"

using namespace Vidudi;
using namespace DEDIRO;

namespace {

// A file that cannot be opened ends only this helper and leaves the image unloaded. What
// LoadFromStream() throws goes on to the caller, which is how tests see that an image is refused.
void load(CPDFImage& image, const std::string& path, const ImageTarget& target = {}) {
  CStream file;
  ASSERT_TRUE(file.Open(path.c_str(), "rb"));
  image.LoadFromStream(file, 1, {}, target);
}

// The page with the image alone, at one unit a pixel.
std::string render(CPDFImage& image, const std::string& name) {
  // Both files are named after the argument, so pictures that are compared with each other need
  // different names.
  const std::string pdf = TestFile(name + ".pdf"), picture = TestFile(name + ".ppm");
  ObjectFrame frame;
  image.SetInUse();
  EXPECT_EQ(frame.Add(image), 0);
  // The matrix stretches the unit square of the image to its width and height, and at 72 dots an
  // inch a unit is one pixel.
  EXPECT_TRUE(frame.Save(pdf, {.resources = "/XObject<</Im " + frame.Ref(image) + ">>",
                               .content = std::to_string(image.GetWidth()) + " 0 0 " +
                                          std::to_string(image.GetHeight()) + " 0 0 cm /Im Do"}));
  EXPECT_TRUE(IsValidPdf(pdf));
  // The image lies in the lower left corner of a page 200 high, while the crop counts from the
  // top: a picture 50 high is cut out at 200 - 50 = 150.
  OutputOf("gs -q -dNOPAUSE -dBATCH -sDEVICE=ppmraw -r72 -o '" + picture + "' '" + pdf + "'; mogrify -crop " +
           std::to_string(image.GetWidth()) + "x" + std::to_string(image.GetHeight()) + "+0+" +
           std::to_string(200 - image.GetHeight()) + " +repage '" + picture + "'");
  return picture;
}

// A quality of 95 keeps the loss of JPEG within the small tolerances of the tests.
ImageSettings plain(int32_t compression = cfFlate) {
  return {.compression = compression, .jpegQuality = 95, .useTransparency = false};
}

std::string textOf(CPDFImage& image) {
  ObjectFrame frame;
  image.SetInUse();
  // The object needs its number before it is written, since the text begins with it.
  frame.Number(image);
  EXPECT_EQ(image.WriteObject(frame), 0);
  const std::string text = frame.Text();
  // Ends before the data, so that only the entries of the image are compared.
  return text.substr(0, text.find("stream"));
}

// One of each, to be written once.
struct Spaces {
  // The spaces point to other members of the same struct, so it has to stay where it was made: the
  // pointers of a copy would still lead to the first one.
  Spaces() {
    black.InitTintTransform(0, 1, false);
    ink.colorant = TPDFName("Key");
    ink.SetBase(&gray);
    ink.tintTransform = &black;
    // The program puts a 0 behind its three inputs, so 0.2 0.4 0.6 becomes 0.2 0.4 0.6 0: cyan,
    // magenta and yellow stay and black is none.
    process.program.Write("{0}");
    process.InitDomainAndRange(3, 4, false);
    for (const char* name : {"Cyan", "Magenta", "Yellow"}) inks.AddColorant(name, true);
    inks.SetBase(&cmyk);
    inks.tintTransform = &process;
    light.SetPoints({0.9505f, 1, 1.089f});
    light.SetGamma(2.2f);
  }
  CGrayColorSpace gray;
  CCMYKColorSpace cmyk;
  CSampledFunction black;
  CSeparationColorSpace ink;
  CPostScriptFunction process;
  CDeviceNColorSpace inks;
  CCalGrayColorSpace light;
};

TEST(ImageObject, TakesTheColourSpaceOfTheFill) {
  // Shell commands, in which $S is the source picture and $F the file to be made.
  const std::string color = "cp $S $F", level = "ppmtopgm $S | pnmtopng > $F",
                    bitmap = "convert $S -monochrome png:$F", palette = "pnmquant 90 $S | pnmtopng > $F";
  // The table is there before the spaces are, so a row names its space by a function that picks it
  // from the set made for that round.
  const auto ink = [](Spaces& s) -> IPDFColorSpace& { return s.ink; };
  const auto inks = [](Spaces& s) -> IPDFColorSpace& { return s.inks; };
  const auto light = [](Spaces& s) -> IPDFColorSpace& { return s.light; };
  // The picture has to suit the components of the space. Levels and bitmaps go with a single ink
  // or with calibrated grey, a coloured picture is refused there. The three inks take colours,
  // levels and palettes, with a wide tolerance, since they are shown by way of CMYK.
  const struct {
    IPDFColorSpace& (*space)(Spaces&);
    std::string make;
    int32_t compression;
    double tolerance;  // -1: refused
  } cases[] = {
      {ink, level, cfFlate, 1},    {ink, level, cfJPEG, 3},    {ink, bitmap, cfCCITT4, 0},
      {ink, color, cfFlate, -1},   {inks, color, cfFlate, 35}, {inks, level, cfFlate, 35},
      {inks, palette, cfJPEG, 35}, {light, level, cfFlate, 8}, {light, bitmap, cfCCITT3, 0},
      {light, color, cfFlate, -1},
  };
  for (const auto& c : cases) {
    Spaces spaces;
    IPDFColorSpace& space = c.space(spaces);
    SCOPED_TRACE(testing::Message() << space.GetKind() << " " << c.make);
    const std::string file = MakeImage(c.make);
    CPDFImage image(plain(c.compression));
    if (c.tolerance < 0) {
      EXPECT_THROW(load(image, file, {space.GetKind(), &space}), CDrvException);
      continue;
    }
    load(image, file, {space.GetKind(), &space});
    EXPECT_LE(Difference(render(image, "space"), file), c.tolerance);
  }
}

// Level 7 of the picture must stay index 7 and show entry 7 of the table, which is (7, 0, 0).
TEST(ImageObject, IndexesStayWhatTheyAre) {
  CRGBColorSpace rgb;
  CIndexedColorSpace colors;
  colors.SetBase(&rgb);
  colors.hival = 255;
  std::vector<uint8_t> table(768);
  // Goes through the red bytes alone; the last one is at 765 and gets 255.
  for (size_t i = 0; i < table.size(); i += 3) table[i] = static_cast<uint8_t>(i / 3);
  colors.SetLookup(table);
  CPDFImage image;  // JPEG is asked for
  load(image, MakeImage("ppmtopgm $S | pnmtopng > $F"), {esIndexed, &colors});
  const std::string red = MakeImage("ppmtopgm $S | pgmtoppm rgb:ff/00/00 > $F", "red.ppm");
  // An index that is off by one shows another colour, so nothing may be lost, whatever compression
  // is set.
  EXPECT_EQ(Difference(render(image, "indexed"), red), 0);
}

// The target asks for CMYK, but with a collection of spaces at hand the file decides. A profile
// gives an ICC based space unless profiles are ignored. The sRGB profile has three components and
// cannot describe a grey picture, which stays in DeviceGray.
TEST(ImageObject, KeepsTheColoursOfItsFile) {
  const std::string profile = "-profile /usr/share/color/icc/sRGB.icc ";
  struct {
    std::string make;
    bool ignoresProfiles;
    int32_t kind;
    double tolerance;
  } const cases[] = {
      {"convert $S " + profile + "png:$F", false, esICCBased, 1},
      {"convert $S " + profile + "jpg:$F", false, esICCBased, 2},
      {"pnmquant 90 $S | convert - " + profile + "png8:$F", false, esICCBased, 1},
      {"convert $S " + profile + "png:$F", true, esDeviceRGB, 0},
      {"convert $S -colorspace Gray " + profile + "-type Grayscale tiff:$F", false, esDeviceGray, 0},
      {"convert $S -colorspace CMYK jpg:$F", false, esDeviceCMYK, 30},
      {"convert $S -colorspace Lab tiff:$F", false, esLab, 10},
  };
  RandomNames names(1);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.make);
    ColorSpaceList list;
    ImageColorSpaces spaces(list, names, 4);
    const std::string file = MakeImage(c.make);
    CPDFImage image(plain());
    load(image, file, {esDeviceCMYK, nullptr, &spaces, c.ignoresProfiles});
    EXPECT_EQ(image.colorKind, c.kind);
    // Loading the same file again has to find the space of the first time instead of adding
    // another to the list.
    CPDFImage again(plain());
    load(again, file, {esDeviceCMYK, nullptr, &spaces, c.ignoresProfiles});
    EXPECT_EQ(image.colorSpace, again.colorSpace);
    EXPECT_LE(list.size(), 1u);
    const std::string shown = render(image, "own");
    EXPECT_LE(Difference(shown, MakeImage("convert '" + file + "' -colorspace sRGB ppm:$F", "e.ppm")),
              c.tolerance);
  }
}

struct Reading {
  const char* name;
  const char* make;
  int32_t compression;
  uint32_t flags;
  // Counted for a pixel, not for a component: 24 for RGB, but 8 for a palette, although its kind
  // is RGB too.
  uint32_t bits;
  int32_t kind;
  double tolerance;
};
// GoogleTest finds this function by the type of its argument and prints the name instead of the
// bytes of the struct.
void PrintTo(const Reading& reading, std::ostream* out) { *out << reading.name; }

// What a reader gets, written to a file again, is the picture.
class ImageReadings : public testing::TestWithParam<Reading> {};
TEST_P(ImageReadings, GiveThePictureBack) {
  const Reading& c = GetParam();
  const std::string file = MakeImage(c.make);
  CPDFImage image(plain(c.compression));
  load(image, file, {image.colorKind, nullptr});
  // Format 3 is left out because CreateImage() refuses it.
  for (const int format : {0, 1, 2, 4}) {
    SCOPED_TRACE(format);
    TPDFImage info;
    image.FillImageInfo(info, c.flags);
    EXPECT_EQ(info.Filter, 0u);
    EXPECT_EQ(info.BitsPerPixel, c.bits);
    EXPECT_EQ(info.ColorSpace, c.kind);
    // The lines follow each other with nothing behind the last one.
    EXPECT_EQ(info.BufSize, info.ScanLineLength * info.Height);
    Engine pdf;
    const std::string written = TestFile("written");
    EXPECT_TRUE(rbpdfCreateImage(pdf, written.c_str(), static_cast<uint32_t>(format)));
    EXPECT_TRUE(rbpdfAddImage(pdf, format == 0 ? cfLZW : cfFlate, 0, &info));
    EXPECT_TRUE(rbpdfCloseImage(pdf));
    EXPECT_EQ(pdf.TakeErrors(), "");
    // Format 1 has a loss of its own, which adds to that of the compression inside the image.
    const double loss = format == 1 ? 12 : 0;
    EXPECT_LE(Difference(written, file), c.tolerance + loss);
  }
}
constexpr uint32_t kAll = pfDecomprAllImages;
// The name of a row becomes part of the name of its test, so it must be unique and without blanks
// or signs. Rows such as Palette and PaletteAsRGB load the same picture and differ in the flags
// alone, which makes 24 bits out of 8.
INSTANTIATE_TEST_SUITE_P(
    All, ImageReadings,
    testing::Values(Reading{"Colour", "cp $S $F", cfFlate, kAll, 24, esDeviceRGB, 0},
                    Reading{"Jpeg", "cp $S $F", cfJPEG, kAll, 24, esDeviceRGB, 6},
                    Reading{"Jpeg2000", "cp $S $F", cfJP2K, kAll, 24, esDeviceRGB, 0},
                    Reading{"Palette", "pnmquant 30 $S | pnmtopng > $F", cfFlate, kAll, 8, esDeviceRGB, 0},
                    Reading{"PaletteAsRGB", "pnmquant 30 $S | pnmtopng > $F", cfFlate, pfConvImagesToRGB, 24,
                            esDeviceRGB, 0},
                    Reading{"Levels", "ppmtopgm $S | pnmtopng > $F", cfFlate, kAll, 8, esDeviceGray, 0},
                    Reading{"LevelsAsRGB", "ppmtopgm $S | pnmtopng > $F", cfFlate, pfConvImagesToRGB, 24,
                            esDeviceRGB, 0},
                    Reading{"Fax", "convert $S -monochrome png:$F", cfCCITT4, kAll, 1, esDeviceGray, 0},
                    Reading{"OldFax", "convert $S -monochrome png:$F", cfCCITT3, kAll, 1, esDeviceGray, 0},
                    Reading{"FaxAsGray", "convert $S -monochrome png:$F", cfCCITT4, pfConvImagesToGray, 8,
                            esDeviceGray, 0}),
    [](const auto& info) { return info.param.name; });

TEST(ImageObject, DataIsOnlyDecodedWhenAskedFor) {
  CPDFImage image(plain(cfJPEG));
  load(image, MakeImage("cjpeg $S > $F"));
  TPDFImage info;
  // Neither value asks for decoding, so the reader gets the JPEG data itself, which begins with FF
  // D8 FF.
  for (const uint32_t flags : {0u, uint32_t{pfImageInfoOnly}}) {
    image.FillImageInfo(info, flags);
    EXPECT_EQ(info.Filter, uint32_t{dfDCTDecode});
    EXPECT_EQ(std::memcmp(info.Buffer, "\xFF\xD8\xFF", 3), 0);
  }
  Engine pdf;
  // Each refused call leaves one message, and they are compared in this order: no image begun, a
  // disabled format, an unknown format, a compressed buffer, no buffer at all.
  EXPECT_FALSE(rbpdfAddImage(pdf, 0, 0, &info));
  EXPECT_FALSE(rbpdfCreateImage(pdf, nullptr, 3));
  EXPECT_FALSE(rbpdfCreateImage(pdf, nullptr, 5));
  // Without a file name the image is kept in memory, from where rbpdfGetImageBuffer() hands it out
  // below.
  EXPECT_TRUE(rbpdfCreateImage(pdf, nullptr, 2));
  EXPECT_FALSE(rbpdfAddImage(pdf, 0, 0, &info));
  EXPECT_FALSE(rbpdfAddImage(pdf, 0, 0, nullptr));
  EXPECT_EQ(pdf.TakeErrors(),
            "AddImage: No image in memory! You must call CreateImage() before this function!\n"
            "CreateImage: This image format is currently disabled!\n"
            "CreateImage: Enum constant is not defined!\n"
            "AddImage: The image buffer must not be compressed! Set the flag pfDecomprAllImages in "
            "ParseContent()!\n"
            "AddImage: Pointer cannot be NULL!\n");
  // The same info now describes decoded pixels of one bit each, so the call that was refused
  // before succeeds.
  image.FillImageInfo(info, kAll | pfDitherImagesToBW);
  EXPECT_EQ(info.BitsPerPixel, 1u);
  EXPECT_TRUE(rbpdfAddImage(pdf, cfFlateBW, 0, &info));
  EXPECT_TRUE(rbpdfCloseImage(pdf));
  uint32_t size = 0;
  const char* bytes = rbpdfGetImageBuffer(pdf, &size);
  // Stops the test before bytes are compared that may not be there.
  ASSERT_GT(size, 8u);
  EXPECT_EQ(std::memcmp(bytes, "\x89PNG", 4), 0);
  rbpdfFreeImageBuffer(pdf);
  EXPECT_EQ(rbpdfGetImageBuffer(pdf, &size), nullptr);
}

TEST(ImageObject, WritingAFileLeavesThePixels) {
  const std::string file = MakePicture(), written = TestFile("written");
  CPDFImage image(plain());
  load(image, file);
  TPDFImage info;
  image.FillImageInfo(info, kAll);
  // A copy, because info.Buffer is the very memory that must not change while black and white is
  // made from it.
  const std::vector<uint8_t> before(info.Buffer, info.Buffer + info.BufSize);
  Engine pdf;
  // Colour comes second, because each file replaces the one before and the last is compared with
  // the source.
  for (const int32_t filter : {cfFlateBW, cfFlate}) {
    ASSERT_TRUE(rbpdfCreateImage(pdf, written.c_str(), 2));
    EXPECT_TRUE(rbpdfAddImage(pdf, filter, 0, &info));
    EXPECT_TRUE(rbpdfCloseImage(pdf));
    EXPECT_TRUE(std::equal(before.begin(), before.end(), info.Buffer));
  }
  EXPECT_EQ(Difference(written, file), 0);
}

TEST(ImageObject, AFullDiskIsNoSuccess) {
  CPDFImage image(plain());
  load(image, MakePicture());
  TPDFImage info;
  image.FillImageInfo(info, kAll);
  Engine pdf;
  // This device can be opened, but a write to it fails as if the disk were full.
  ASSERT_TRUE(rbpdfCreateImage(pdf, "/dev/full", 4));
  // Data may wait in a buffer until the file is closed, so either of the two calls may be the one
  // that fails.
  const bool isWritten = rbpdfAddImage(pdf, 0, 0, &info) && rbpdfCloseImage(pdf);
  EXPECT_FALSE(isWritten);
}

// The picture's fax data as an image of a PDF has it.
void makeFax(CPDFImage& image, const std::string& file, bool blackIs1) {
  // Loading the picture once codes it as fax. That data then goes into an image that is described
  // by its own entries and filter, as one read from a PDF would be.
  CPDFImage source(plain(cfCCITT4));
  load(source, file);
  image.isDictionary = true;
  image.SetImageSize(source.GetWidth(), source.GetHeight(), 1);
  TDecodeParms parms;
  // A negative k stands for Group 4, the coding that the source was made with.
  parms.k = -1;
  parms.columns = source.GetWidth();
  // Tells which bit is black without changing the data, so one of the two rounds shows the picture
  // inverted.
  parms.blackIs1 = blackIs1;
  image.filters = {{dfCCITTFaxDecode, parms}};
  const auto data = source.encoded.Contents().subspan(8);
  image.encoded.Write(data.data(), std::ssize(data));
}

TEST(ImageObject, FaxDataIsPackedAnew) {
  const std::string file = MakeImage("convert $S -monochrome png:$F");
  CGrayColorSpace gray;
  for (const bool blackIs1 : {false, true}) {
    std::string shown[2];
    for (const bool recodes : {false, true}) {
      CPDFImage image, mask;
      makeFax(image, file, blackIs1);
      makeFax(mask, file, blackIs1);
      image.colorSpace = &gray;
      // The image leads to the mask as its alternate and the mask leads back to the image.
      // Recoding has to reach both of them and still come to an end.
      image.alternates = {&mask};
      mask.softMask = &image;  // files can do that
      mask.colorSpace = &gray;
      if (recodes) image.RecodeCCITT();
      EXPECT_EQ(image.filters[0].filter, recodes ? dfFlateDecode : dfCCITTFaxDecode);
      EXPECT_EQ(mask.filters[0].filter, recodes ? dfFlateDecode : dfCCITTFaxDecode);
      // Opens the ring again before the image is written.
      mask.softMask = nullptr;
      shown[recodes] = render(image, recodes ? "after" : "before");
    }
    // Compared within a round, where both pictures have the same meaning of black.
    EXPECT_EQ(Difference(shown[0], shown[1]), 0);
  }
}

// A damaged file can say anything; PDF has components of 1, 2, 4, 8 and 16 bits.
TEST(ImageObject, RefusesSamplesOfAnOddDepth) {
  CRGBColorSpace rgb;
  for (const uint16_t bits : std::initializer_list<uint16_t>{1, 2, 3, 4, 5, 8, 12, 16, 32}) {
    CPDFImage image;
    image.isDictionary = true;
    image.colorSpace = &rgb;
    image.SetImageSize(4, 1, bits);
    // Enough for the largest case, 4 pixels of 3 components with 32 bits, which are 48 bytes. A
    // refusal is therefore due to the depth and not to missing data.
    image.encoded.Write(std::string(48, 'a'));
    TPDFImage info;
    // Powers of two pass the first condition, and the limit takes out 32. That leaves 1, 2, 4, 8
    // and 16.
    if (std::has_single_bit(bits) && bits <= 16) {
      image.FillImageInfo(info, kAll);
      // Whatever the depth was, the reader gets 8 bits for each of the three components.
      EXPECT_EQ(info.BitsPerPixel, 24u) << bits;
    } else {
      EXPECT_THROW(image.FillImageInfo(info, kAll), CDrvException) << bits;
    }
  }
}

TEST(ImageObject, ImagesOfAPdfKeepTheirEntries) {
  CRGBColorSpace rgb;
  CPDFImage image, mask, alternate;
  for (CPDFImage* each : {&image, &mask, &alternate}) {
    each->isDictionary = true;
    each->SetImageSize(1, 1, 8);
    each->encoded.Write("abc");
  }
  image.colorSpace = &rgb;
  image.decode = {1, 0, 1, 0, 1, 0.5f};
  // A colour key and a mask image are both set, and the key is what /Mask shows in the result.
  image.colorKey = {1, 2, 3, 4, 5, 6};
  image.mask = &mask;
  image.softMask = &mask;
  image.intent = riPerceptual;
  image.interpolate = true;
  image.structParent = 7;
  image.alternates = {&alternate};
  alternate.isDefaultForPrinting = true;
  // textOf() numbers the image alone, so the objects it refers to get their numbers by hand; they
  // return as "8 0 R" and "9 0 R".
  mask.SetNumber(8);
  alternate.SetNumber(9);
  mask.SetInUse();
  alternate.SetInUse();
  EXPECT_EQ(textOf(image),
            "5 0 obj\r<</Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB"
            "/Decode[1 0 1 0 1 0.5]/Intent/Perceptual/Interpolate true/Mask[1 2 3 4 5 6]/SMask 8 0 R"
            "/StructParent 7/Alternates[<</Image 9 0 R/DefaultForPrinting true>>]/Filter/FlateDecode"
            "/Length 14>>");
}

}  // namespace
