// The pixels that a reader of page content gets of the images of an imported page.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/engine.h"
#include "support/small_pdf.h"

namespace Vidudi {
namespace {

// A test case becomes a one-page PDF whose content shows one image, two pixels wide and one high.
// The file goes from fileWith through openPage, which imports it and opens page 1, to imageOf,
// which parses the page and copies the pixels out of the InsertImage callback. An expected result
// is six numbers: red, green and blue of the left pixel, then of the right one.
struct Case {
  const char* name;
  std::string keys;  // of an image of two pixels
  const char* hex;
  std::vector<int> rgb;
};

// Objects 6 and 7 are a profile for Lab and a spot colour from white to red.
std::string fileWith(const Case& image) {
  // The data are hex digits, so keys that bring their own filters must still begin with
  // ASCIIHexDecode. The ">" added below is its end mark.
  const std::string filter = image.keys.find("/Filter") == std::string::npos ? "/Filter/ASCIIHexDecode" : "";
  const std::string keys = "/Width 2/Height 1" + filter + image.keys, data = std::string(image.hex) + ">";
  // The place in this list is the object number, counted from 1, so the image is object 5. A
  // string put in between would shift the later objects away from their references.
  return SmallPdf({
      "<</Pages 2 0 R>>",
      "<</Kids[3 0 R]/Count 1>>",
      "<</MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</XObject<</I 5 0 R>>>>>>",
      StreamOf("/I Do"),
      StreamOf(data, "/Subtype/Image" + keys),
      StreamOf(std::string(128, ' '),
               "/N 3/Alternate[/Lab<</WhitePoint[.95 1 1.09]/Range[-128 127 -128 127]>>]"),
      "[/Separation/Red/DeviceRGB<</FunctionType 2/Domain[0 1]/C0[1 1 1]/C1[1 0 0]/N 1>>]",
  });
}

// The tests pass a temporary, so the file's bytes are gone before imageOf reads the pixels.
void openPage(Engine& pdf, const std::string& file) {
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  rbpdfOpenImportBuffer(pdf, file.data(), static_cast<uint32_t>(file.size()), ptOpen, "");
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  rbpdfEditPage(pdf, 1);
}

struct Heard {
  std::vector<int> rgb;
  uint32_t filter = 0;
};

Heard imageOf(Engine& pdf) {
  TPDFParseInterface events;
  // Capturing nothing, the callback reaches its Heard through the data pointer of the parse.
  // Casting the const away is allowed because the object behind it is the plain local below.
  events.InsertImage = [](const void* data, const TPDFImage* image) {
    *static_cast<Heard*>(const_cast<void*>(data)) = {{image->Buffer, image->Buffer + image->BufSize},
                                                     image->OrgFilter};
    return 0;
  };
  Heard heard;
  rbpdfParseContent(pdf, &heard, &events, pfDecomprAllImages | pfConvImagesToRGB);
  EXPECT_EQ(pdf.TakeErrors(), "");
  return heard;
}

std::string samples(const std::string& space, int bits, const std::string& decode = {}) {
  return "/ColorSpace " + space + "/BitsPerComponent " + std::to_string(bits) +
         (decode.empty() ? "" : "/Decode[" + decode + "]");
}

TEST(ImportedImages, HaveTheColoursThatThePageShows) {
  // Gray lies at the start of this range, not in its middle.
  const std::string lab = "[/Lab<</WhitePoint[.95 1 1.09]/Range[0 50 0 50]>>]";
  const std::string table = "[/Indexed/DeviceRGB 3<FF0000 00FF00 0000FF 808080>]";
  // Decode maps the lowest sample to its first number and the highest to its second. With ".2 .6"
  // the byte 00 gives .2 * 255 = 51 and FF gives 153. "0A" holds the 4-bit levels 0 and 10, which
  // reversed are 1 and 1 - 10/15, or 255 and 85. For a table the result is an index: "20" holds 0
  // and 2, and "3 0" turns them into entries 3 and 1.
  const Case cases[] = {
      {"a part of the grays", samples("/DeviceGray", 8, ".2 .6"), "00FF", {51, 51, 51, 153, 153, 153}},
      {"two grays", samples("/DeviceGray", 1, ".6 .2"), "40", {153, 153, 153, 51, 51, 51}},
      {"reversed bits", samples("/DeviceGray", 1, "1 0"), "40", {255, 255, 255, 0, 0, 0}},
      {"reversed levels", samples("/DeviceGray", 4, "1 0"), "0A", {255, 255, 255, 85, 85, 85}},
      {"red reversed", samples("/DeviceRGB", 8, "1 0 0 1 0 1"), "001020 FF3040", {255, 16, 32, 0, 48, 64}},
      {"half a tint", samples("7 0 R", 2, "0 .5"), "30", {255, 255, 255, 255, 127, 127}},
      {"reversed indexes", samples(table, 2, "3 0"), "20", {128, 128, 128, 0, 255, 0}},
      {"two indexes reversed", samples(table, 1, "1 0"), "40", {0, 255, 0, 255, 0, 0}},
      {"two other indexes", samples(table, 1, "1 2"), "40", {0, 255, 0, 0, 0, 255}},
      {"Lab", samples(lab, 8), "FF0000 000000", {255, 255, 255, 0, 0, 0}},
      {"Lab decoded", samples(lab, 8, "100 0 0 0 0 0"), "FFFFFF 00FFFF", {0, 0, 0, 255, 255, 255}},
      {"Lab in a table",
       samples("[/Indexed" + lab + "1<FF0000 000000>]", 8),
       "0100",
       {0, 0, 0, 255, 255, 255}},
      {"a Lab profile", samples("[/ICCBased 6 0 R]", 8), "FF8080 008080", {255, 255, 255, 0, 0, 0}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    Engine pdf;
    openPage(pdf, fileWith(c));
    const std::vector<int> rgb = imageOf(pdf).rgb;
    // A wrong size must end the test here, as the loop indexes both vectors.
    ASSERT_EQ(rgb.size(), c.rgb.size());
    // Tints and Lab colours are rounded on their way to RGB: half a tint is 127.5.
    for (size_t i = 0; i < rgb.size(); ++i) EXPECT_NEAR(rgb[i], c.rgb[i], 3) << i;
  }
}

// The 16 columns of a fax line are two bytes, FF and F0, as white is a 1 bit. Read as 8-bit grays
// they are the two pixels 255 and 240.
TEST(ImportedImages, FaxDataMayHoldDeeperSamples) {
  // A line of 12 white and 4 black bits.
  const Case fax = {"",
                    samples("/DeviceGray", 8) +
                        "/Filter[/ASCIIHexDecode/CCITTFaxDecode]/DecodeParms[null<</K 0/Columns 16>>]",
                    "2180",
                    {255, 255, 255, 240, 240, 240}};
  Engine pdf;
  openPage(pdf, fileWith(fax));
  EXPECT_EQ(imageOf(pdf).rgb, fax.rgb);
  rbpdfEndPage(pdf);
  EXPECT_EQ(rbpdfCheckConformance(pdf, ctNormalize, coReplCCITTFaxWithFlate, nullptr, nullptr, nullptr), 0);
  rbpdfEditPage(pdf, 1);
  const Heard recoded = imageOf(pdf);
  // The filter proves that the image was recoded at all; equal pixels alone would not.
  EXPECT_EQ(recoded.filter, uint32_t{dfFlateDecode});
  EXPECT_EQ(recoded.rgb, fax.rgb);
}

}  // namespace
}  // namespace Vidudi
