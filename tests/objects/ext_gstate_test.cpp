/*
 * Checks how extended graphics states are written, compared and combined. The small tests fill a
 * CPDFExtGState directly or from a TPDFExtGState record, and dictOf turns it into text to compare.
 * Then() is tested as the rule for two states applied one after the other. The large test builds
 * one state with soft mask, font, halftones and functions, saves it in a document and has that
 * validated. The objects a state refers to are held by pointer, so they live in the test beside it
 * until the document is saved.
 */
#include "objects/graphics/ext_gstate.h"

#include <gtest/gtest.h>

#include "objects/color/color_space.h"
#include "objects/graphics/transparency_group.h"
#include "objects/page/page.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

// Helvetica is one of the standard Type 1 fonts, so these three names are enough for a font that
// can be used, without widths or a font file.
struct Font : DEDIRO::CBaseResource {
  Font() : CBaseResource(DEDIRO::ResourceKind::Font) {}
  int32_t WriteObject(ObjectWriter& writer) override {
    ObjectDict keys(writer, GetNumber());
    keys.Name("/Type", "/Font");
    keys.Name("/Subtype", "/Type1");
    keys.Name("/BaseFont", "/Helvetica");
    return keys.End();
  }
};

// Writes the state directly instead of adding it to the frame, so this suits states that refer to
// no other objects. The 2 in the length keeps the closing brackets in the result.
std::string dictOf(CPDFExtGState& state) {
  ObjectFrame frame;
  frame.Text();
  EXPECT_EQ(state.WriteObject(frame), 0);
  const std::string text = frame.Text();
  return text.substr(text.find("<<"), text.find(">>\r") - text.find("<<") + 2);
}

}  // namespace

TEST(ExtGState, WritesOnlyWhatIsSet) {
  CPDFExtGState state;
  EXPECT_EQ(dictOf(state), "<</Type/ExtGState>>");
  // Zero is a real value for the two alphas, meaning fully transparent. For flatness, miter limit
  // and smoothness it counts as not set.
  state.fillAlpha = state.strokeAlpha = state.flatness = state.miterLimit = state.smoothness = 0;
  EXPECT_EQ(dictOf(state), "<</Type/ExtGState/CA 0/ca 0>>");

  const auto blend = [](std::vector<int32_t> modes) {
    CPDFExtGState blended;
    blended.blendModes = std::move(modes);
    return dictOf(blended);
  };
  EXPECT_EQ(blend({bmMultiply}), "<</Type/ExtGState/BM/Multiply>>");
  // An unknown mode drops out of the list. An array is written from two modes on; a single one is
  // a plain name, and with none left the key disappears.
  EXPECT_EQ(blend({bmMultiply, 99, bmScreen}), "<</Type/ExtGState/BM[/Multiply/Screen]>>");
  EXPECT_EQ(blend({bmNotSet, 17, -1}), "<</Type/ExtGState>>");

  CPDFExtGState lines;
  // An empty dash pattern is still a setting: it means a solid line and has to be written, as it
  // ends a pattern set before.
  lines.dash.emplace();
  EXPECT_EQ(dictOf(lines), "<</Type/ExtGState/D[[]0]>>");
  lines.dash = {{3, 1.5f}, 2};
  lines.alphaIsShape = false;
  // A transfer function is either an object or, with a null pointer, a name. One alone is written
  // without an array.
  lines.transfer = {{nullptr, TPDFName("Identity")}};
  EXPECT_EQ(dictOf(lines), "<</Type/ExtGState/AIS false/D[[3 1.5 ]2]/TR/Identity>>");
}

TEST(ExtGState, ComparesWithRecords) {
  TPDFExtGState record;
  record.FillAlpha = 0.5f;
  record.BlendMode = bmScreen;
  record.OverPrintFill = 1;
  CPDFExtGState state;
  EXPECT_FALSE(state.Equals(record));
  state.SetValues(record);
  EXPECT_TRUE(state.Equals(record));
  EXPECT_EQ(dictOf(state), "<</Type/ExtGState/BM/Screen/ca 0.5/op true>>");
  EXPECT_FALSE(state.IsPlain());
  state.lineWidth = 2;  // the record does not say that
  EXPECT_FALSE(state.Equals(record));

  CPDFExtGState plain;
  // Line width and dash pattern leave a state plain, unlike the blend mode, alpha and overprint of
  // the record above.
  plain.lineWidth = 2;
  plain.dash.emplace();
  EXPECT_TRUE(plain.IsPlain());
}

TEST(ExtGState, HoldsUntilAnotherSetsTheSame) {
  // The text that both states give when the second is set after the first. What the second sets
  // wins, the rest of the first lasts: alpha 0.5 for filling and 1 for stroking, then 0.25 for
  // filling, leaves 1 and 0.25. In the last case the fill value has to go, since written beside
  // /OP it would outlast a state that replaced it.
  const struct {
    TPDFExtGState first, second;
    const char* both;
  } cases[] = {
      {{.FillAlpha = 0.5f}, {.StrokeAlpha = 0.25f}, "/CA 0.25/ca 0.5"},
      {{.FillAlpha = 0.5f, .StrokeAlpha = 1}, {.FillAlpha = 0.25f}, "/CA 1/ca 0.25"},
      {{.OverPrintFill = 1}, {.OverPrintMode = 1}, "/OPM 1/op true"},
      {{.OverPrintFill = 1}, {.OverPrintStroke = 0}, "/OP false"},  // which also is for filling then
  };
  for (const auto& [first, second, both] : cases) {
    CPDFExtGState state;
    static_cast<ExtGStateValues&>(state) = ExtGStateValues(first).Then(ExtGStateValues(second));
    EXPECT_EQ(dictOf(state), std::string("<</Type/ExtGState") + both + ">>");
  }
}

// One state with everything, halftones of all types among it.
TEST(ExtGState, FullStateIsRendered) {
  CGrayColorSpace gray;
  // Gives 1 for 0 and 0 for 1, so it inverts what it is applied to.
  CExponentialFunction invert;
  invert.domain = {0, 1};
  invert.c0 = {1};
  invert.c1 = {0};
  CPDFTransparencyGroup group;
  group.colorSpace = &gray;
  group.isolated = true;
  CPDFPage form(64, DEDIRO::ResourceKind::Template);
  form.mediaBox = {0, 0, 200, 200};
  form.transparencyGroup = &group;
  form.content.Write("0.5 g 0 0 100 200 re f");
  CPDFSoftMask mask;
  mask.isLuminosity = true;
  mask.group = &form;
  // One component, as the group is grey. The form paints its left half only; the right half keeps
  // this backdrop of 0, which the function turns into 1.
  mask.backdrop = {0};
  mask.transferFunction = {&invert};
  Font font;

  CPDFHalftone dots, screens, small, angled, wide;
  dots.halftoneType = 1;
  dots.halftoneName = DEDIRO::TDualString("Dots");
  dots.accurateScreens = false;
  dots.angle = 45.f;
  dots.frequency = 60.f;
  dots.spotFunction.name.Assign("Round");
  dots.transferFunction = {&invert};
  const auto threshold = [](CPDFHalftone& halftone, int32_t type, int32_t size) {
    halftone.halftoneType = type;
    halftone.width = halftone.height = 4;
    // The size is in bytes: 4 by 4 samples take 16, and 32 for type 10 with its two squares and
    // for type 16 with two bytes per sample. The values climb from 1 to 235 or 243, so they fit a
    // byte and none is 0.
    for (int32_t i = 0; i < size; ++i)
      halftone.data.Write(std::string(1, static_cast<char>(1 + 250 * i / size)));
  };
  threshold(small, 6, 16);
  threshold(angled, 10, 32);
  threshold(wide, 16, 32);
  screens.halftoneType = 5;
  screens.defaultHalftone = &dots;
  // The same halftone may serve as default and for a colour. Orange has none, which must not make
  // the writing fail.
  screens.components = {{TPDFName("Cyan"), &small},
                        {TPDFName("Magenta"), &angled},
                        {TPDFName("Yellow"), &wide},
                        {TPDFName("Black"), &dots},
                        {TPDFName("Orange"), nullptr}};

  CPDFExtGState state;
  TPDFExtGState record;
  record.AutoStrokeAdjust = record.OverPrintFill = record.OverPrintStroke = record.OverPrintMode = 1;
  record.BlendMode = bmMultiply;
  record.FlatnessTol = record.SmoothnessTol = 0.5f;
  record.RenderingIntent = riPerceptual;
  record.FillAlpha = record.StrokeAlpha = 0.75f;
  record.AlphaIsShape = 0;
  record.TextKnockout = 1;
  state.SetValues(record);
  state.softMask = {&mask};
  state.font = {&font, 12};
  state.halftone = {&screens};
  state.lineCap = state.lineJoin = 1;
  state.lineWidth = state.miterLimit = 3;
  state.dash = {{3}, 0};
  state.blackGeneration = state.undercolorRemoval = {&invert};
  state.blackGeneration2 = state.undercolorRemoval2 = {nullptr, TPDFName("Default")};
  state.transfer = {{&invert}, {nullptr, TPDFName("Identity")}, {&invert}, {&invert}};
  state.transfer2 = {{nullptr, TPDFName("Default")}};
  state.SetInUse();
  const ExtGStateValues& all = state;
  // A state that sets nothing must change nothing. Since every sort of value is filled here, a
  // member forgotten in Then() shows up as a difference.
  EXPECT_TRUE(all.Then({}) == all) << "each value lasts";

  ObjectFrame frame;
  ASSERT_EQ(frame.Add(state), 0);
  const std::string path = TestFile("state.pdf");
  ASSERT_TRUE(frame.Save(path, {.resources = "/ExtGState<</GS0 " + ObjectFrame::Ref(state) + ">>",
                                .content = "/GS0 gs 1 0 0 rg 0 0 200 200 re f 0 0 m 200 200 l S"}));
  EXPECT_TRUE(IsValidPdf(path));
  const std::string objects = ReadFile(path);
  for (const char* part : {"/S/Transparency/CS/DeviceGray/I true>>", "/Type/Mask/S/Luminosity/G ",
                           "/HalftoneType 10/Xsquare 4/Ysquare 4/Length 32", "/UCR2/Default>>"}) {
    EXPECT_NE(objects.find(part), std::string::npos) << part;
  }
}

TEST(ExtGState, RefusesUnusableParts) {
  ObjectFrame frame;
  CPDFSoftMask mask;
  EXPECT_EQ(mask.WriteObject(frame), DEDIRO::kUnknownError);
  CPDFHalftone halftone;
  // Types 6 and 16 are written in the test above; here they fail for lack of size and data. The
  // other types are refused as such.
  for (int32_t type : {0, 2, 3, 6, 16, 17}) {
    halftone.halftoneType = type;
    EXPECT_EQ(halftone.WriteObject(frame), DEDIRO::kUnknownError) << type;
  }
}
