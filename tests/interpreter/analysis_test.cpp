// The box of a page, its colours, and their conversion.
#include "interpreter/analysis/analysis.h"

#include <gtest/gtest.h>

#include <sstream>

#include "interpreter/scene.h"
#include "support/engine.h"
#include "support/pdf_check.h"
#include "objects/color/color_space_special.h"
#include "objects/graphics/shading.h"

namespace Vidudi {
namespace {

// With the forms, patterns, shadings and spaces that the cases name.
struct RichScene : Scene {
  explicit RichScene(std::string_view content) : Scene(content) {
    AddForm("/Red", "1 0 0 rg 0 0 10 10 re f");
    AddForm("/Blank", "1 0 0 rg 0 0 1 1 re W n");
    AddForm("/Double", "10 10 9999 10 re f").matrix = {.a = 2, .d = 2};
    AddPattern("/Black", "0 0 1 1 re f");
    AddPattern("/Green", "0 1 0 rg 0 0 1 1 re f");

    CIndexedColorSpace& palette = Add<CIndexedColorSpace>("/Palette");
    palette.SetBase(&context.doc.Create<CRGBColorSpace>());
    // The highest index is 2, so the table has three entries of three bytes: white, a dark gray
    // with equal parts, and red.
    palette.hival = 2;
    palette.SetLookup(std::vector<uint8_t>{255, 255, 255, 9, 9, 9, 200, 0, 0});

    // The axis runs from 100 to 200 across. Band paints only between these, while Endless goes on
    // past both ends and fills the page.
    for (const bool extends : {false, true}) {
      CPDFShading& shading = Add<CPDFShading>(extends ? "/Endless" : "/Band");
      shading.shadingType = stAxial;
      shading.colorSpace = &context.doc.Create<CGrayColorSpace>();
      shading.coords = {100, 0, 200, 0};
      shading.extendStart = shading.extendEnd = extends;
    }
  }
};

std::string boxOf(std::string_view content, uint32_t flags = cbfNone) {
  RichScene scene(content);
  TPDFRect box;
  const int32_t result = computeBBox(scene.context, box, flags);
  if (result < 0) return "error";
  std::ostringstream text;
  text << box.Left << ' ' << box.Bottom << ' ' << box.Right << ' ' << box.Top;
  return result == 0 ? "none" : text.str();
}

TEST(BoundingBox, OfWhatIsPainted) {
  // Boxes are cut to the page of 595 by 842. The curve counts by its real course: with both
  // control points at height 8 it rises to 0.75 * 8 = 6. The width of a line is left out. Two
  // letters of 0.667 at size 12 take 16.008, and the invisible pair adds nothing. A clip limits
  // only what is painted after it.
  const std::pair<const char*, const char*> cases[] = {
      {"", "none"},
      {"1 g 100 100 200 50 re f", "100 100 300 150"},
      {"20 w 100 100 m 200 100 l S", "100 100 200 100"},
      {"0 0 m 0 8 8 8 8 0 c f", "0 0 8 6"},
      {"500 800 200 200 re f 900 900 5 5 re f", "500 800 595 842"},
      {"0 0 9 9 re n", "none"},
      {"q 10 10 10 10 re W n 0 0 99 99 re f Q 50 50 1 1 re f", "10 10 51 51"},
      {"50 50 10 10 re f 0 0 1 1 re W n", "50 50 60 60"},
      {"0 0 1 1 re W n 5 5 1 1 re W n 0 0 99 99 re f", "none"},
      {"BT /F1 12 Tf 100 700 Td (AB)Tj 3 Tr (AB)Tj", "100 697.3 116.008 712"},
      {"BT /F1 10 Tf 0 1 -1 0 100 100 Tm (A)Tj", "90 100 102.25 106.67"},
      {"BT /F1 10 Tf 7 Tr (A)Tj (B)Tj ET 0 0 99 99 re f", "0 0 13.34 10"},
      {"/Double Do 5 5 1 1 re f", "5 5 595 40"},
      {"/Blank Do 5 5 1 1 re f", "5 5 6 6"},
      {"/Band sh", "100 0 200 842"},
      {"/Endless sh", "0 0 595 842"},
      {"0 0 m 1000000000 0 0 1000000000 9 9 c f", "0 0 595 842"},
      {"]", "error"},
  };
  for (const auto& [content, box] : cases) EXPECT_EQ(boxOf(content), box) << content;
}

TEST(BoundingBox, WithoutWhatIsWhite) {
  EXPECT_EQ(boxOf("1 g 1 1 9 9 re f 0 0 0 0 K 1 1 9 9 re B", cbfIgnoreWhiteAreas), "none");
  // The stroke has no color set and is black by default, so the rectangle counts although its fill
  // is white.
  EXPECT_EQ(boxOf("1 g 1 1 9 9 re B", cbfIgnoreWhiteAreas), "1 1 10 10");
  EXPECT_EQ(boxOf("1 g 0 0 5 5 re f /Pattern cs /Black scn 1 1 9 9 re f", cbfIgnoreWhiteAreas), "1 1 10 10");

  // Four gray pixels cover a square of 100 points, 50 each, and only the upper left one is black.
  // Unless the flag has gray images looked into, the whole square counts.
  const std::string image = "100 0 0 100 50 50 cm BI/W 2/H 2/BPC 8/F/AHx ID ";
  EXPECT_EQ(boxOf(image + "00ffffff> EI", cbfParseColorImages), "50 50 150 150");
  EXPECT_EQ(boxOf(image + "00ffffff> EI", cbfParseGrayImages), "50 100 100 150");
  EXPECT_EQ(boxOf(image + "ffffffff> EI", cbfParseGrayImages), "none");
}

TEST(PageTests, EmptyAndInColor) {
  struct Case {
    const char* content;
    // The last column counts a gray mixed from color parts, such as .5 .5 .5 rg, as color. Gray
    // made of black ink alone, as in 0 0 0 .5 k, stays 0.
    int32_t empty, color, colorIfGrayIs;
  };
  const Case cases[] = {
      {"", 1, 0, 0},
      {"1 g f 1 1 1 rg f 0 0 0 0 k f", 1, 0, 0},
      {"1 g B", 0, 0, 0},
      {"1 0 0 RG 1 g f n", 1, 0, 0},
      {".5 .5 .5 rg f", 0, 0, 1},
      {"0 0 0 .5 k f", 0, 0, 0},
      {".2 .2 .2 0 k f", 0, 0, 1},
      {"1 0 0 rg W f", 0, 1, 1},
      {"1 0 0 rg /DeviceGray cs f", 0, 0, 0},
      {"1 0 0 rg BT /F1 9 Tf (  )Tj 3 Tr (A)Tj", 1, 0, 0},
      {"1 0 0 rg BT /F1 9 Tf ( A)Tj", 0, 1, 1},
      {"/Red Do", 0, 1, 1},
      {"/Blank Do f", 0, 0, 0},
      {"1 0 0 rg /Pattern cs /Black scn f", 0, 0, 0},
      {"/Pattern cs /Green scn f", 0, 1, 1},
      {"/Palette cs f", 1, 0, 0},
      {"/Palette cs 1 sc f", 0, 0, 1},
      {"/Palette cs 2 sc f", 0, 1, 1},
      {"/Band sh", 0, 0, 1},
      {"1 0 0 rg BI/W 1/H 1/IM true ID a EI", 0, 1, 1},
      {"1 0 0 rg BI/W 1/H 1/BPC 8 ID a EI", 0, 0, 0},
      {"BI/W 1/H 1/BPC 8/CS[/I/RGB 0<808080>] ID a EI", 0, 0, 1},
      {"BI/W 1/H 1/BPC 1/CS[/I/RGB 1<ffffffff0000>] ID a EI", 0, 1, 1},
  };
  for (const Case& c : cases) {
    RichScene scene(c.content);
    EXPECT_EQ(isEmptyPage(scene.context), c.empty) << c.content;
    EXPECT_EQ(isColorPage(scene.context, false), c.color) << c.content;
    EXPECT_EQ(isColorPage(scene.context, true), c.colorIfGrayIs) << c.content;
  }
}

TEST(ConvertColors, RewritesInPlace) {
  const std::string others = "0 1 0 0 k /DeviceRGB cs 1 0 0 sc";
  Scene all("1 0 0 rg\n0 0 1 RG " + others);
  EXPECT_EQ(convertColors(all.context, ccfRGB_To_Gray), 0);
  // A new operator is padded to the length of the old: "1 0 0 rg" with its line break, nine
  // characters, becomes "0.3 g", a break and three blanks. The CMYK color and the sc after a named
  // space stay as they were.
  EXPECT_EQ(all.Content(), "0.3 g\n   0.11 G\n  " + others);

  // Nearly black counts as black, as .001 0 .005 shows, but a middle gray is left alone.
  Scene some("1 1 1 rg .5 .5 .5 rg .001 0 .005 RG");
  EXPECT_EQ(convertColors(some.context, ccfBW_To_Gray), 0);
  EXPECT_EQ(some.Content(), "1 g\n     .5 .5 .5 rg 0 G\n          ");
}

TEST(ConvertColors, GoesOnWhereAColorCountsOnTheSpaceInEffect) {
  // Once rg has become g, the space in effect is gray and an sc with three parts would no longer
  // fit. Those that rely on the rg must therefore be converted too, also after Q.
  Scene all("0 0 0 rg q 1 0 0 sc Q 0 0 1 scn");
  EXPECT_EQ(convertColors(all.context, ccfRGB_To_Gray), 0);
  EXPECT_EQ(all.Content(), "0 g\n     q 0.3 g\n   Q 0.11 g\n  ");

  // Red is neither black nor white, but it relied on the rg that is now g. It is written as rg,
  // which sets the space again, so the green after it can stay.
  Scene some("0 0 0 rg 1 0 0 scn 0 1 0 sc 1 1 1 RG 1 1 1 SC");
  EXPECT_EQ(convertColors(some.context, ccfBW_To_Gray), 0);
  EXPECT_EQ(some.Content(), "0 g\n     1 0 0 rg  0 1 0 sc 1 G\n     1 G\n    ");
}

// Pages that are changed in the same way share one copy.
TEST(ConvertColors, LeavesTheFormsAndPatternsOfOtherPages) {
  Scene scene("/X Do /Pattern cs /P scn");
  // The form names itself, so the conversion must not follow it without end.
  CPDFPage& form = scene.AddForm("/X", "0 1 0 rg 0 0 9 9 re f /X Do");
  CPDFPattern& pattern = scene.AddPattern("/P", "0 1 0 rg 0 0 9 9 re f");
  const auto findForm = [&] { return scene.Page().FindResourceByName(DEDIRO::ResourceKind::Template, "/X"); };
  EXPECT_EQ(convertColors(scene.context, ccfRGB_To_Gray), 0);
  EXPECT_EQ(isColorPage(scene.context, false), 0);
  const DEDIRO::CBaseResource* copy = findForm();

  scene.AddPage("/X Do /Pattern cs /P scn");
  // The new page gets the originals, which still have their color. Converting it must lead to the
  // copy made for the first page.
  scene.Page().AddResourceAs(form, "/X");
  scene.Page().AddResourceAs(pattern, "/P");
  EXPECT_EQ(isColorPage(scene.context, false), 1);
  EXPECT_EQ(convertColors(scene.context, ccfRGB_To_Gray), 0);
  EXPECT_EQ(isColorPage(scene.context, false), 0);
  EXPECT_EQ(findForm(), copy);
  EXPECT_EQ(textOf(form.content), "0 1 0 rg 0 0 9 9 re f /X Do");
}

TEST(ConvertColors, LeavesTheTagsOfTemplates) {
  const std::string path = TestFile("tags.pdf");
  Engine pdf;
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfCreateStructureTree(pdf);
  rbpdfAppend(pdf);
  const int32_t letterhead = rbpdfBeginTemplate(pdf, 200, 50);
  rbpdfSetFontA(pdf, "Times", fsNone, 20, false, cp1252);
  rbpdfSetFillColor(pdf, PDF_RED);
  rbpdfOpenTagA(pdf, btP, nullptr, nullptr, nullptr);
  rbpdfWriteTextA(pdf, 9, 9, "Letterhead", 10);
  rbpdfCloseTag(pdf);
  rbpdfEndTemplate(pdf);
  rbpdfPlaceTemplate(pdf, letterhead, 50, 700, 0, 0);
  // The template is converted while its page is still open. Its text must stay tied to its tag, or
  // the structure would come out without it.
  EXPECT_TRUE(rbpdfConvertColors(pdf, ccfRGB_To_Gray) && rbpdfEndPage(pdf) && rbpdfCloseFile(pdf));
  EXPECT_EQ(pdf.TakeErrors(), "");
  EXPECT_NE(OutputOf("pdfinfo -struct-text '" + path + "'").find("\"Letterhead\""), std::string::npos);
}

}  // namespace
}  // namespace Vidudi
