// The passes of the conformance check over page content.
#include "interpreter/standards/standards.h"

#include <gtest/gtest.h>

#include "interpreter/scene.h"
#include "objects/color/color_space_cie.h"
#include "objects/graphics/ext_gstate.h"
#include "objects/image/image.h"

namespace Vidudi {
namespace {

// Answers 0, with which the passes run to their end.
int32_t noStep(CPDFPage&) { return 0; }
int32_t noSpace(const PlainColors&, IPDFColorSpace*&) { return -1; }

// The count is tested before it is lowered, so levels(2) gives "q q " and levels(0) an empty
// string.
std::string levels(int count) {
  std::string content;
  while (count-- > 0) content += "q ";
  return content;
}

// One gray pixel of eight bits, so a colour key for it has two numbers from 0 to 255.
CPDFImage& addImage(Scene& scene, std::string_view name) {
  CPDFImage& image = scene.Add<CPDFImage>(name);
  image.isDictionary = true;
  image.SetImageSize(1, 1, 8);
  image.colorSpace = &scene.context.doc.Create<CGrayColorSpace>();
  return image;
}

// The resources are there in each case but count only when the content uses them: the last case
// answers 0 although /Faint and /Masked are on the page.
TEST(Standards, LimitsAndWhatIsForbidden) {
  struct Case {
    std::string content;
    // The answers of two passes that run one after the other on the same scene, the second even
    // when the first has failed.
    int32_t normalized, built;
  };
  // The q inside the form counts on top of those outside: 26 + 1 levels are accepted, 27 + 1 are
  // not. In the TJ case the number itself passes; at size 1000 it moves the text by 40000 units,
  // which the second pass refuses. Colours that are set but not painted with don't mix: without
  // the f the red is never used.
  const Case cases[] = {
      {"-32767 32767 m", 0, 0},
      {"-32768 0 m", kNumberExceedsLimits, 0},
      {"1 0 0 1 40000 0 cm", kNumberExceedsLimits, kNumberExceedsLimits},
      {"BT /F1 1000 Tf [(A)40000(B)]TJ", 0, kNumberExceedsLimits},
      {levels(26) + "/Form Do", 0, 0},
      {levels(27) + "/Form Do", kSavesTooDeep, kSavesTooDeep},
      {"Q", kInvalidRestore, kInvalidRestore},
      {"/Pretty ri", kBadRenderingIntent, kBadRenderingIntent},
      {"/Faint gs", 0, kHasTransparency},
      {"/Masked Do", 0, kHasTransparency},
      {"/Packed Do", 0, kHasLZWInlineImage},
      {"1 0 0 rg f 0 1 0 0 K S", 0, kMixedDeviceSpaces},
      {"1 0 0 rg 0 1 0 0 K S", 0, 0},
  };
  for (const Case& c : cases) {
    Scene scene(c.content);
    scene.AddForm("/Form", "q Q");
    scene.Add<CPDFExtGState>("/Faint").fillAlpha = 0.5;
    addImage(scene, "/Masked").softMask = &addImage(scene, "/Mask");
    addImage(scene, "/Packed").filters = {{dfLZWDecode}};
    TConformanceStats stats;
    EXPECT_EQ(normalizePages(scene.context, stats, 0, noStep), c.normalized) << c.content;
    EXPECT_EQ(buildPDFAPages(scene.context, stats, 0, noSpace, noStep), c.built) << c.content;
  }
}

// Operators are blanked or commented out in place, so the content keeps its length. The second
// "/Pretty\nri } " becomes 13 blanks, and in "/I true" the slash turns into % and the last letter
// into the line feed that ends the comment.
TEST(Standards, Repairs) {
  Scene scene("/Pretty ri /Pretty\nri } BI/I true/W 1/H 1 ID a\nEI /Wide Do /Odd Do");
  CPDFImage &wide = addImage(scene, "/Wide"), &odd = addImage(scene, "/Odd");
  wide.colorKey = {300, -10};
  odd.colorKey = {1, 2, 3};
  EXPECT_EQ(normalizeContent(scene.Page(), coDeleteInvRenderingIntent), 0);
  EXPECT_EQ(scene.Content(), "%Pretty ri\n             BI%I tru\n/W 1/H 1 ID a\nEI /Wide Do /Odd Do");
  // Each number is brought into 0 to 255 by itself and the two are not swapped. Three numbers
  // don't fit one component, so that key is dropped.
  EXPECT_EQ(wide.colorKey, (std::vector{255, 0}));
  EXPECT_TRUE(odd.colorKey.empty());
}

// The data has its length from the dictionary: 8 pixels of 3 bits make 3 bytes, so the zero byte
// and the blank belong to them. Data longer than needed isn't cut. A width of 2.5 becomes 2,
// padded with blanks.
TEST(Standards, InlineImagesKeepTheirData) {
  using namespace std::string_literals;
  const std::pair<std::string, std::string> cases[] = {
      {"BI/W 8/H 1/BPC 1/CS/RGB ID a\0 \nEI"s, "BI/W 8/H 1/BPC 1/CS/RGB ID a\0 \nEI"s},
      {"BI/W 1/H 1/BPC 8 ID a bc EI", "BI/W 1/H 1/BPC 8 ID a bc EI"},
      {"BI/W 2.5/H 1/BPC 8 ID ab \rEI", "BI/W 2  /H 1/BPC 8 ID ab\n\nEI"},
  };
  for (const auto& [content, mended] : cases) {
    Scene scene(content);
    EXPECT_EQ(normalizeContent(scene.Page(), 0), 0);
    EXPECT_EQ(scene.Content(), mended);
  }
}

// What stands behind them stays, too.
TEST(Standards, HexadecimalStringsGetWholeBytesAndNothingElse) {
  // An odd digit at the end is completed with 0: 486 gives the bytes 48 and 60. Blanks fill up
  // what the shorter form leaves, and <48>, which has whole bytes, stays as it is.
  Scene scene("BT /F1 9 Tf <486>Tj [<4 8\">5<48>]TJ <5C2>Tj (B)Tj ET");
  EXPECT_EQ(normalizeContent(scene.Page(), 0), 0);
  EXPECT_EQ(scene.Content(), "BT /F1 9 Tf (H`) Tj [(H)   5<48>]TJ (\\\\ )Tj (B)Tj ET");
}

TEST(Standards, EveryPageStartsAfresh) {
  Scene scene("1 0 0 rg BT /F1 9 Tf 3 Tr (A)Tj ET");
  // Ten pages leave 30 saves open, more than the 27 levels allowed, if they were added up. The f
  // comes before the k, so it paints in the initial black unless a colour is carried over from the
  // page before.
  for (int i = 0; i < 10; ++i) scene.AddPage("q q q f 0 1 0 0 k");
  TConformanceStats stats;
  EXPECT_EQ(buildPDFAPages(scene.context, stats, 0, noSpace, noStep), 0);
  EXPECT_EQ(stats.colorUsage, cuGray);
  EXPECT_FALSE(activeFont(scene.context).ShowsVisibleText());
}

// A form without resources takes those of the page, so its default space has to go there; a form
// that has its own gets it itself.
TEST(Standards, DefaultSpacesGoWhereReadersLookForThem) {
  Scene scene("/Inheriting Do /Own Do");
  CPDFPage& inheriting = scene.AddForm("/Inheriting", "1 0 0 rg BT /F1 9 Tf (A)Tj ET");
  CPDFPage& own = newTemplate(scene.context, {0, 0, 9, 9});
  own.content.Write("0 1 0 0 k f");
  scene.Page().AddResourceAs(own, "/Own");
  // Answers a request for CMYK with an RGB space too, as the test asks where a space is put and
  // not which one it is.
  const auto makeSpace = [&](const PlainColors&, IPDFColorSpace*& space) {
    space = &scene.context.doc.Create<CCalRGBColorSpace>();
    return 0;
  };
  TConformanceStats stats;
  EXPECT_EQ(buildPDFAPages(scene.context, stats, 0, makeSpace, noStep), 0);
  EXPECT_EQ(stats.colorUsage, 0u);
  EXPECT_TRUE(scene.Page().GetDefaultRGB() && !inheriting.HasResources());
  EXPECT_TRUE(own.GetDefaultCMYK() && !scene.Page().GetDefaultCMYK());
  EXPECT_TRUE(activeFont(scene.context).ShowsVisibleText());
}

}  // namespace
}  // namespace Vidudi
