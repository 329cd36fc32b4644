// Templates, layers and tags.
#include <utility>

#include "drawn_page.h"

namespace {

// Checks the operators, error messages and rendered colours that come from templates, optional
// layers and structure tags. Content goes to whatever was opened last, a template or the page, so
// begin and end calls must pair up, and Operators() shows what has been written there so far.
// Colours are looked at after Close, which also ends templates and layers that are still open.
// Layers and tags use the same page under other fixture names.
class Templates : public DrawnPage {
 protected:
  // 100 by 50, with a red corner at its origin.
  int32_t MakeTemplate() {
    const int32_t handle = rbpdfBeginTemplate(pdf, 100, 50);
    Fill(kRed, 0, 0, 20, 20);
    rbpdfEndTemplate(pdf);
    return handle;
  }
};

TEST_F(Templates, AreSizedByOneRule) {
  const struct {
    double width, height;
    int32_t mode;
    const char* matrix;
  } cases[] = {
      {0, 0, pcBottomUp, "1 0 0 1 10 20"},       {0.5, 0, pcBottomUp, "0.005 0 0 0.005 10 20"},
      {200, 0, pcBottomUp, "2 0 0 2 10 20"},     {0, 25, pcBottomUp, "0.5 0 0 0.5 10 20"},
      {-100, 50, pcBottomUp, "-1 0 0 1 110 20"}, {-50, 0, pcBottomUp, "-0.5 0 0 0.5 60 20"},
      {-1, 0, pcBottomUp, "-1 0 0 1 110 20"},    {0, 0, pcTopDown, "1 0 0 1 10 130"},
  };
  const int32_t handle = MakeTemplate();
  for (const auto& each : cases) {
    for (const auto place : {rbpdfPlaceTemplate, rbpdfPlaceTemplateEx}) {
      // Empties the page, so that the operators start with this placement.
      rbpdfSetContent(pdf, nullptr, 0);
      rbpdfSetPageCoords(pdf, each.mode);
      ASSERT_TRUE(place(pdf, handle, 10, 20, each.width, each.height));
      EXPECT_TRUE(Operators().starts_with(std::string("q\n") + each.matrix + " cm\n")) << Operators();
    }
  }
}

TEST_F(Templates, NeitherTakeNorLeaveGraphicsState) {
  rbpdfSetLineDashPattern(pdf, "3 2", 0);
  rbpdfSetStrokeColor(pdf, kBlue);
  rbpdfTranslateCoords(pdf, 5, 5);
  rbpdfRectangle(pdf, 0, 0, 1, 1, fmStroke);
  const int32_t handle = rbpdfBeginTemplate(pdf, 100, 50);
  EXPECT_EQ(rbpdfGetTemplHandle(pdf), handle);
  rbpdfRectangle(pdf, 0, 0, 9, 9, fmStroke);
  // Neither the dashes, the blue nor the shift by 5 of the page reach into the template; it starts
  // from the defaults.
  EXPECT_EQ(Operators(), "0 G\n1 w\n0 0 9 9 re\ns\n");
  rbpdfEndTemplate(pdf);
  rbpdfPlaceTemplate(pdf, handle, 0, 0, 0, 0);
  rbpdfRectangle(pdf, 0, 0, 2, 2, fmStroke);
  // A form inherits the graphics state in force where it is drawn, so the defaults are written
  // before Do. They stand between q and Q, which is why the last rectangle needs no new dashes or
  // colour.
  EXPECT_EQ(Operators(),
            "[3 2]0 d\n0 0 1 RG\n1 w\n5 5 1 1 re\ns\n"
            "q\n1 0 0 1 5 5 cm\n0 G\n0 g\n[]0 d\n1 w\n0 Tc\n0 Tw\n0 Tr\n100 Tz\n/TL Do\nQ\n5 5 2 2 re\ns\n");
  Close();
}

TEST_F(Templates, CannotContainThemselves) {
  const int32_t inner = MakeTemplate();
  const int32_t pattern = rbpdfBeginPattern(pdf, ptColored, ttNoDistortion, 10, 10);
  rbpdfPlaceTemplate(pdf, inner, 0, 0, 0, 0);
  rbpdfEndPattern(pdf);
  const int32_t outer = rbpdfBeginTemplate(pdf, 10, 10);
  // The outer template now contains the inner one by way of the pattern.
  rbpdfApplyPattern(pdf, pattern, cmFill, 0);
  EXPECT_FALSE(rbpdfPlaceTemplate(pdf, outer, 0, 0, 0, 0));
  // Opening the inner one while the outer is still open is allowed. From here on, placing the
  // outer one or applying the pattern would close a circle, and opening the outer one again is
  // refused as well.
  ASSERT_TRUE(rbpdfEditTemplate2(pdf, inner));
  EXPECT_FALSE(rbpdfEditTemplate2(pdf, outer));
  EXPECT_FALSE(rbpdfPlaceTemplate(pdf, outer, 0, 0, 0, 0));
  EXPECT_FALSE(rbpdfApplyPattern(pdf, pattern, cmFill, 0));
  const std::string message = ": The source and destination template cannot be the same!\n";
  EXPECT_EQ(pdf.TakeErrors(), "PlaceTemplate" + message + "EditTemplate2" + message + "PlaceTemplate" +
                                  message + "ApplyPattern" + message);
  Close();  // ends both templates and then the page
}

TEST_F(Templates, AreFoundByTheirPlaceOnThePage) {
  // Never placed, so it must not count among the templates of the page, although it has the first
  // handle.
  MakeTemplate();
  const int32_t first = MakeTemplate(), second = MakeTemplate();
  rbpdfPlaceTemplate(pdf, first, 0, 0, 0, 0);
  rbpdfPlaceTemplate(pdf, second, 0, 100, 0, 0);
  EXPECT_EQ(rbpdfGetTemplCount(pdf), 2);
  EXPECT_TRUE(rbpdfDeleteTemplateEx(pdf, 0));
  // Deleting number 0 does not move the others up: the second template is still number 1.
  ASSERT_TRUE(rbpdfEditTemplate(pdf, 1));
  Fill(kBlue, 50, 0, 20, 20);
  rbpdfEndTemplate(pdf);
  EXPECT_FALSE(rbpdfEditTemplate(pdf, 2));
  EXPECT_FALSE(rbpdfEndTemplate(pdf));
  EXPECT_EQ(rbpdfGetTemplWidth(pdf, -1), static_cast<int32_t>(0xF7FFFF74));
  EXPECT_EQ(pdf.TakeErrors(),
            "EditTemplate: Invalid template index!\nEndTemplate: No open template detected!\nGetTemplWidth: "
            "Invalid handle!\n");
  Close();
  EXPECT_TRUE(Shows(kWhite, 10, 10));
  // The second template keeps its red corner and shows the blue square added later, at 50 from its
  // origin.
  EXPECT_TRUE(Shows(kRed, 10, 110));
  EXPECT_TRUE(Shows(kBlue, 60, 110));
}

TEST_F(Templates, GoOnEveryNewPageUntilTheyAreCleared) {
  const int32_t handle = MakeTemplate();
  rbpdfAutoTemplate(pdf, handle, 10, 20, 50, 0);
  rbpdfAutoTemplate(pdf, handle, 99, 99, 0, 0);
  // Set after the template was registered, yet it counts, because the place is worked out when the
  // next page begins: 200 - 20 - 25 = 155 for the halved height of 25.
  rbpdfSetPageCoords(pdf, pcTopDown);
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  EXPECT_TRUE(Operators().starts_with("q\n0.5 0 0 0.5 10 155 cm\n")) << Operators();
  // The page that is already open keeps its template; the next one starts empty.
  rbpdfClearAutoTemplates(pdf);
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  EXPECT_EQ(Operators(), "");
  Close();
}

TEST_F(Templates, OfPagesAreTurnedAndCropped) {
  const int32_t handle = rbpdfBeginTemplate(pdf, 100, 100);
  Fill(kBlue, 0, 0, 100, 100);
  Fill(kRed, 10, 20, 10, 10);
  rbpdfSetBBox(pdf, pbCropBox, 10, 20, 90, 60);
  // 450 degrees are a full turn and 90. The crop box of 80 by 40 thereby becomes 40 by 80.
  rbpdfSetOrientation(pdf, 450);
  rbpdfEndTemplate(pdf);
  rbpdfPlaceTemplateEx(pdf, handle, 50, 20, 80, 0);  // 40 by 80, doubled
  Close();
  // Doubled, it covers 50 to 130 across and 20 to 180 up. The red square was in the lower left
  // corner of the crop box and is in the upper left one after the clockwise turn. The white
  // samples lie 5 outside each edge.
  EXPECT_TRUE(Shows(kRed, 60, 170));
  EXPECT_TRUE(Shows(kBlue, 125, 25));
  for (const auto& [x, y] : {std::pair(45, 100), {135, 100}, {90, 15}, {90, 185}})
    EXPECT_TRUE(Shows(kWhite, x, y));
}

using Layers = Templates;

TEST_F(Layers, HideWhatIsOnThem) {
  const int32_t layers[] = {rbpdfCreateOCGA(pdf, "On", true, true, oiView),
                            rbpdfCreateOCGW(pdf, u"Off", true, false, oiView)};
  const int32_t any = rbpdfCreateOCMD(pdf, ovAnyOn, layers, 2),
                all = rbpdfCreateOCMD(pdf, ovAllOn, layers, 2);
  // The handles run from 0 to 3 and also give the place of each square. Squares 0 and 2 show,
  // since one visible layer is enough for ovAnyOn, but not for ovAllOn.
  for (const int32_t layer : {layers[0], layers[1], any, all}) {
    rbpdfBeginLayer(pdf, layer);
    Fill(kRed, 50 * layer, 100, 50, 50);
    rbpdfEndLayer(pdf);
  }
  const int32_t form = MakeTemplate();
  EXPECT_TRUE(rbpdfAddObjectToLayer(pdf, layers[1], ooTemplate, form));
  rbpdfPlaceTemplate(pdf, form, 0, 0, 0, 0);
  EXPECT_FALSE(rbpdfEndLayer(pdf));
  // A membership cannot be built from another one, and objects cannot be added to it.
  EXPECT_LT(rbpdfCreateOCMD(pdf, ovAnyOn, &any, 1), 0);
  EXPECT_FALSE(rbpdfAddObjectToLayer(pdf, any, ooImage, 0));
  EXPECT_EQ(
      pdf.TakeErrors(),
      "EndLayer: No open layer in memory!\nCreateOCMD: Invalid handle!\nAddObjectToLayer: Invalid handle!\n");
  rbpdfBeginLayer(pdf, any);  // ends with the page
  Close();
  // Optional content needs PDF 1.5.
  EXPECT_TRUE(ReadFile(path).starts_with("%PDF-1.5"));
  EXPECT_TRUE(ContentOf(path).ends_with(" BDC\nEMC\n"));
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(Shows(i % 2 ? kWhite : kRed, 25 + 50 * i, 125)) << i;
  EXPECT_TRUE(Shows(kWhite, 10, 10));
}

using Tags = DrawnPage;

TEST_F(Tags, LieInsideOfAClipThatCameBefore) {
  rbpdfCreateStructureTree(pdf);
  rbpdfSaveGraphicState(pdf);
  rbpdfRectangle(pdf, 0, 0, 9, 9, fmNoFill);
  rbpdfClipPath(pdf, cmWinding, fmNoFill);
  rbpdfOpenTagA(pdf, btArtifact, nullptr, nullptr, nullptr);
  Fill(kBlack, 0, 0, 5, 5);
  rbpdfCloseTag(pdf);
  rbpdfRestoreGraphicState(pdf);
  // The clip has to be written before the tag opens. Inside it, the marked content would end
  // before the Q that belongs to the q outside.
  EXPECT_EQ(Operators(), "q\n0 0 9 9 re\nW n\n/Artifact\nBMC\n0 g\n0 0 5 5 re\nf\nEMC\nQ\n");
}

TEST_F(Tags, StructureTheText) {
  EXPECT_FALSE(rbpdfOpenTagA(pdf, btH1, nullptr, nullptr, nullptr));
  EXPECT_FALSE(rbpdfCloseTag(pdf));
  EXPECT_EQ(
      pdf.TakeErrors(),
      "OpenTag: You must create a structure before calling this function!\nCloseTag: No open tag found!\n");
  rbpdfCreateStructureTree(pdf);
  rbpdfSetFontA(pdf, "Helvetica", 0, 10, false, cp1252);
  for (const auto& [tag, text] : {std::pair(btH1, "Head"), {btArtifact, "Page"}}) {
    ASSERT_TRUE(rbpdfOpenTagW(pdf, tag, "en", u"", nullptr));
    // The number of the tag shifts the line, so the two texts stand at different heights.
    rbpdfWriteTextA(pdf, 10, 150 + tag, text, 4);
    rbpdfCloseTag(pdf);
  }
  rbpdfWriteTextA(pdf, 10, 100, "Body", 4);
  const uint8_t row[4] = {};
  rbpdfInsertRawImage(pdf, row, sizeof row, 8, 0, 1, 1, 0, 0, 10, 10);
  Close();
  // The artifact is missing from the structure. The body and the picture, written without a tag,
  // get a paragraph and a figure of their own.
  EXPECT_EQ(OutputOf("pdfinfo -struct-text '" + path + "' 2>&1 | grep -v Warning"),
            "H1 (block)\n  \"Head\"\nP (block)\n  \"Body\"\nFigure\n  \"\"\n");
}

TEST_F(Tags, MustBeClosed) {
  rbpdfCreateStructureTree(pdf);
  rbpdfOpenTagA(pdf, btP, nullptr, nullptr, nullptr);
  // The page is not ended while a tag is open; the caller has to close it first.
  EXPECT_FALSE(rbpdfEndPage(pdf));
  EXPECT_TRUE(pdf.TakeErrors().starts_with("EndPage: Open tag found!"));
}

}  // namespace
