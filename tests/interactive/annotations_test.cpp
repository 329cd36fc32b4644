/*
 * Builds PDF files through the rbpdf interface with annotations in them, then judges the result
 * from outside: by reading the records back, by rendering pages with external tools, or by
 * searching the text of the written objects. The fixture's helpers share the `pdf` instance and
 * the `path` of the file that it writes. Rendering and searching need a finished file, so those
 * checks come after the document is closed. Several tests put two variants on two pages of one
 * file and compare these pages. The last test runs seeded random steps and checks just the
 * references of what comes out.
 */
#include <array>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <random>

#include "foundation/errors.h"
#include "interactive/form_support.h"

using namespace Vidudi;

namespace {

using Edges = std::array<double, 4>;

// Lookups need only an open document, whereas `difference` and the text searches read the file at
// `path` and so belong after closing.
class Annotations : public FormTest {
 protected:
  // A failed lookup is recorded but does not stop the test; the record starts zeroed, so later
  // comparisons then see zeros and not random memory.
  TPDFAnnotationEx annot(int32_t handle) {
    TPDFAnnotationEx record{};
    EXPECT_TRUE(rbpdfGetAnnotEx(pdf, handle, &record));
    return record;
  }
  // The order is left, bottom, right, top, so a box at 10, 10 that is 100 wide and 80 high
  // compares as {10, 10, 110, 90}.
  Edges edges(int32_t handle) {
    const TPDFRect box = annot(handle).BBox;
    return {box.Left, box.Bottom, box.Right, box.Top};
  }
  std::string fileWith(const std::string& name, const std::string& bytes) {
    // The stream is a temporary that ends with this statement, which flushes and closes the file
    // before its path is handed to the library.
    std::ofstream(TestFile(name), std::ios::binary) << bytes;
    return TestFile(name);
  }
  // The number of pixels in which two pages of the file differ.
  int difference(int first, int second) {
    const auto pixels = [&](int page) {
      // With the same number as first and last page, pdftoppm renders one page and writes it to
      // its standard output, as no output name is given.
      const std::string number = std::to_string(page);
      return OutputOf("pdftoppm -gray -r 36 -f " + number + " -l " + number + " " + path);
    };
    const std::string a = pixels(first), b = pixels(second);
    // Pages of unequal size cannot be compared byte by byte; the largest value makes any upper
    // bound in a test fail.
    if (a.size() != b.size()) return INT32_MAX;
    int count = 0;
    // The casts keep grey values above 127 from turning negative where char is signed. Only strong
    // differences count, so smoothed edges are tolerated: 200 against 90 counts, 200 against 100
    // does not. The image header is compared too, but adds nothing when both pages have the same
    // dimensions.
    for (size_t i = 0; i < a.size(); ++i) count += std::abs(uint8_t(a[i]) - uint8_t(b[i])) > 100;
    return count;
  }
  // The pieces may stand anywhere and in any order. They are written without blanks, even inside
  // strings: "drawn by hand" is looked for as "(drawnbyhand)".
  void expectObjects(std::initializer_list<const char*> pieces) {
    const std::string all = objects();
    for (const char* piece : pieces) EXPECT_NE(all.find(piece), std::string::npos) << piece;
  }

  void makeEveryKind() {
    rbpdfSetFontA(pdf, "Times", 0, 20, false, cp1252);
    int row = 0;
    for (const int32_t type : {atHighlight, atUnderline, atSquiggly, atStrikeOut}) {
      // The four marks start at 500, 470, 440 and 410. Each is 22 high, so 8 units stay free
      // between them.
      const double y = 500 - 30 * row++;
      rbpdfWriteTextA(pdf, 50, y + 5, "Marked words", 12);
      rbpdfHighlightAnnotA(pdf, type, 50, y, 115, 22, type == atHighlight ? 0x00FFFF : 0x0000FF, "me", "",
                           "why");
    }
    rbpdfSetFieldBackColor(pdf, 0xFFE0C0);
    // The backslash sequences look like formatting commands but have to come out as plain
    // characters, which the caller checks with pdftotext.
    rbpdfFreeTextAnnotW(pdf, 200, 460, 200, 60, u"me",
                        u"Größe € C:\\ul# \\np# and enough words for a second line", taLeft);
    rbpdfStampAnnotA(pdf, rsTopSecred, 200, 380, 160, 50, "me", "subject", "comment");
    rbpdfTextAnnotW(pdf, 420, 490, 100, 60, u"me", u"Ωμέγα", aiComment, false);
    rbpdfFileAttachAnnot(pdf, 460, 490, faiPushPin, "me", "", fileWith("a.txt", "bytes").c_str(), true);
    rbpdfWebLinkA(pdf, 50, 360, 100, 20, "https://example.com");
    // A plain-text grey image of two by two pixels serves as the picture of the model, whose own
    // file holds no more than three bytes.
    const std::string image = fileWith("a.pgm", "P2 2 2 255 0 200 200 0\n");
    rbpdfCreate3DAnnot(pdf, 400, 380, 100, 60, "me", "model", fileWith("a.u3d", "U3D").c_str(),
                       image.c_str());
  }
};

// Page 1 is flattened as soon as it ends, when page 2 does not exist yet; so page 1 holds drawn
// content and page 2 real annotations of the same look.
TEST_F(Annotations, OfEveryKindAreValidAndLookTheSameWhenFlattened) {
  for (const int32_t angle : {0, 90}) {
    start(path);
    for (int page = 1; page <= 2; ++page) {
      if (page == 2) rbpdfAppend(pdf);
      rbpdfSetOrientationEx(pdf, angle);
      makeEveryKind();
      for (int32_t i = 0; i < rbpdfGetAnnotCount(pdf); ++i) {
        const int32_t type = annot(i).Type;
        // For these kinds the viewer may draw a look of its own, which flattened content cannot
        // match. They are hidden on both pages, so the comparison covers the other kinds only.
        const bool isDrawnByViewer =
            type == atStamp || type == atText || type == atFileAttach || type == atWebLink;
        if (isDrawnByViewer) rbpdfSetAnnotFlagsEx(pdf, i, afHidden);
      }
      rbpdfEndPage(pdf);
      if (page == 1) rbpdfFlattenAnnots(pdf, 0);
    }
    ASSERT_TRUE(rbpdfCloseFile(pdf));
    EXPECT_EQ(pdf.TakeErrors(), "");
    EXPECT_TRUE(IsValidPdf(path));
    // A few pixels may differ, since one page is painted from content and the other from
    // appearances.
    EXPECT_LT(difference(1, 2), 30) << angle;
    // The option -l 1 limits the search to the flattened page, where the text has to be part of
    // the page content.
    EXPECT_NE(OutputOf("pdftotext -l 1 " + path + " -").find("Größe € C:\\ul# \\np#"), std::string::npos);
    expectObjects({"/Name/TopSecret", "/Subtype/U3D", "/BM/Multiply", "/Subtype/FileAttachment"});
  }
}

// Page 1 creates the annotations with their final properties. Page 2 creates them with others and
// sets the final ones afterwards, so equal pages prove that a change also redraws the appearance.
TEST_F(Annotations, ShowTheirChangesAlsoWhenTheyAreFlattened) {
  constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
  for (const int32_t angle : {0, 90}) {
    start(path);
    for (const bool isChanged : {false, true}) {
      if (isChanged) rbpdfAppend(pdf);
      rbpdfSetOrientationEx(pdf, angle);
      rbpdfSetOpacity(pdf, 0.5);
      double y = 500;
      for (const int32_t type : {atHighlight, atUnderline, atSquiggly, atStrikeOut}) {
        // y is lowered before its use, so the marks start at 440, 380, 320 and 260, clear of the
        // text box, which ends at 150.
        const int32_t mark =
            rbpdfHighlightAnnotA(pdf, type, 50, y -= 60, 300, 50, isChanged ? kWhite : kBlack, "", "", "old");
        if (isChanged) rbpdfSetAnnotColor(pdf, mark, fcBorderColor, csDeviceRGB, kBlack);
        rbpdfSetAnnotStringA(pdf, mark, asContent, "new");
      }
      // Page 1 takes width 8 and the dashes from the graphics state. Page 2 starts with a thin
      // solid line and gets both through the border functions below. The pages can match only if
      // bsDashed at width 8 gives dashes of 24, three times the width.
      rbpdfSetLineWidth(pdf, isChanged ? 1 : 8);
      rbpdfSetLineDashPattern(pdf, isChanged ? "" : "24 24", 0);
      const int32_t text = rbpdfFreeTextAnnotA(pdf, 50, 50, 300, 100, "", isChanged ? "old" : "new", taLeft);
      if (isChanged) {
        rbpdfSetAnnotBorderWidth(pdf, text, 8);
        rbpdfSetAnnotBorderStyle(pdf, text, bsDashed);
        rbpdfSetAnnotStringA(pdf, text, asContent, "new");
      }
      rbpdfEndPage(pdf);
    }
    // Both pages have ended by now, so one call flattens them together.
    rbpdfFlattenAnnots(pdf, affUseViewState);
    ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
    EXPECT_EQ(difference(1, 2), 0) << angle;
  }
}

// Page 1 has a filled rectangle and page 2 a highlight with the same four numbers, for each of the
// eight pairs of coordinate system and angle. If they land in different places, far more than the
// round ends differ.
TEST_F(Annotations, CoverWhatIsDrawnWithTheSameNumbers) {
  for (const int32_t coords : {pcBottomUp, pcTopDown}) {
    for (const int32_t angle : {0, 90, 180, 270}) {
      start(path);
      rbpdfSetOrientationEx(pdf, angle);
      rbpdfSetPageCoords(pdf, coords);
      rbpdfRectangle(pdf, 100, 60, 200, 50, fmFill);
      rbpdfEndPage(pdf);
      // The orientation returns to 0 before the next page is appended, so both pages are turned
      // from the same starting point.
      rbpdfSetOrientation(pdf, 0);
      rbpdfAppend(pdf);
      rbpdfSetOrientationEx(pdf, angle);
      rbpdfSetPageCoords(pdf, coords);
      rbpdfHighlightAnnotA(pdf, atHighlight, 100, 60, 200, 50, 0, "", "", "");
      close();
      EXPECT_LT(difference(1, 2), 200) << coords << " " << angle << ": only the round ends differ";
    }
  }
}

TEST_F(Annotations, HaveTheirRectanglesAndColors) {
  // The highlight reaches 2 units beyond either end, from 10 - 2 = 8 to 110 + 2 = 112, while its
  // height stays at 10 to 22.
  EXPECT_EQ(edges(rbpdfHighlightAnnotA(pdf, atHighlight, 10, 10, 100, 12, 0, "", "", "")),
            (Edges{8, 10, 112, 22}));
  // One call makes two annotations with consecutive handles: the note and its popup. The note is
  // an icon of 24 by 24 whatever size is passed; the 100 by 80 go to the popup.
  const int32_t note = rbpdfTextAnnotA(pdf, 10, 10, 100, 80, "me", "text", aiKey, true);
  EXPECT_EQ(edges(note), (Edges{10, 10, 34, 34}));
  EXPECT_EQ(edges(note + 1), (Edges{10, 10, 110, 90}));
  EXPECT_EQ(annot(note).PopUp, note + 1);
  EXPECT_EQ(annot(note + 1).Parent, note);
  EXPECT_TRUE(annot(note + 1).Open);

  rbpdfSetStrokeColorSpace(pdf, csDeviceGray);
  rbpdfSetStrokeColor(pdf, 0x80);
  // A grey value is reported as RGB with the same value in all three components.
  EXPECT_EQ(annot(rbpdfPageLink(pdf, 0, 0, 9, 9, 7)).BorderColor, 0x808080u);
  rbpdfSetPageCoords(pdf, pcTopDown);
  // Counted from the top of a page 842 high, the box spans 842 - 100 - 50 = 692 to 842 - 100 =
  // 742. The target is converted likewise, 842 - 700 = 142, and this single number is read back
  // from Left.
  const int32_t link = rbpdfPageLinkEx(pdf, 0, 100, 10, 50, dtFitH_Top, 3, 700, 1, 1, 1);
  EXPECT_EQ(edges(link), (Edges{0, 692, 10, 742}));
  EXPECT_EQ(annot(link).DestPos.Left, 142);
  EXPECT_EQ(annot(link).DestPage, 3);
  rbpdfSetPageCoords(pdf, pcBottomUp);
  rbpdfSetOrientation(pdf, 90);
  // The corner at 100, 100 stays where it is. The width of 200 now runs upwards, to 300, and the
  // height of 50 to the left, down to 50.
  EXPECT_EQ(edges(rbpdfPageLink(pdf, 100, 100, 200, 50, 1)), (Edges{50, 100, 100, 300}));
  EXPECT_EQ(pdf.TakeErrors(), "");
}

// Creating functions return a negative code in place of a handle when they refuse their input. The
// count of 0 afterwards shows that no refused call left an entry behind.
TEST_F(Annotations, AreRefusedWithoutATrace) {
  EXPECT_EQ(rbpdfPageLink(pdf, 0, 0, 9, 9, -3), kNoSuchPage);
  EXPECT_EQ(rbpdfPageLink(pdf, NAN, 0, 9, 9, 1), kNotANumber);
  EXPECT_EQ(rbpdfPageLink2(pdf, 0, 0, 9, 9, 0), kInvalidHandle);
  EXPECT_EQ(rbpdfWebLinkW(pdf, 0, 0, 9, 9, u""), kEmptyText);
  EXPECT_EQ(rbpdfFreeTextAnnotA(pdf, 0, 0, 1, 9, "", "text", 0), kFieldTooSmall);
  EXPECT_EQ(rbpdfHighlightAnnotA(pdf, atInk, 0, 0, 9, 9, 0, "", "", ""), kUnknownConstant);
  EXPECT_EQ(rbpdfFileAttachAnnot(pdf, 0, 0, 0, "", "", "/tmp", false), kCannotOpenFile);
  EXPECT_EQ(rbpdfFileAttachAnnot(pdf, 0, 0, 0, "", "", fileWith("empty", "").c_str(), false), kFileTooShort);
  rbpdfSetFillColorSpace(pdf, csDeviceCMYK);
  EXPECT_EQ(rbpdfWebLinkA(pdf, 0, 0, 9, 9, "x"), kOnlyRGBColors);
  EXPECT_EQ(rbpdfStampAnnotA(pdf, 0, 0, 0, 9, 9, "", "", ""), kOnlyRGBColors);
  EXPECT_EQ(rbpdfGetAnnotCount(pdf), 0);
  // Without this, the calls below would be refused for their colour space and not for the reason
  // under test.
  rbpdfSetFillColorSpace(pdf, csDeviceRGB);

  // Here the failure comes late: the annotation exists by the time the image turns out to be
  // missing. Its handle therefore stays taken but is marked as deleted, and the page no longer
  // lists it.
  EXPECT_EQ(rbpdfCreate3DAnnot(pdf, 0, 0, 9, 9, "", "", fileWith("m", "U3D").c_str(), "/missing"),
            kCannotOpenFile);
  EXPECT_TRUE(annot(0).Deleted);
  EXPECT_EQ(rbpdfGetPageAnnotCount(pdf), 0) << "and the page is the canvas again";
  // A height of 0 is valid for a mark and must not spoil the file.
  EXPECT_GE(rbpdfHighlightAnnotA(pdf, atSquiggly, 0, 0, 50, 0, 0, "", "", ""), 0);
  close();
  EXPECT_TRUE(IsValidPdf(path));
}

TEST_F(Annotations, LinksKeepTheirTargets) {
  const int32_t web = rbpdfWebLinkW(pdf, 0, 0, 9, 9, u"https://example.com/я?é");
  // Characters outside ASCII are stored as the percent-encoded bytes of their UTF-8 form: я
  // becomes D1 8F and é becomes C3 A9.
  EXPECT_STREQ(rbpdfGetAnnotLink(pdf, web), "https://example.com/%D1%8F?%C3%A9");
  const int32_t page = rbpdfPageLink(pdf, 0, 0, 9, 9, 1);
  // A page link has no address to change. Once a URI action is attached to it, the same call works
  // and the link is reported as a web link.
  EXPECT_FALSE(rbpdfChangeLinkAnnot(pdf, page, "x"));
  rbpdfAddActionToObj(pdf, otPageLink, oeOnMouseUp, rbpdfCreateURIAction(pdf, "old"), page);
  rbpdfChangeLinkAnnot(pdf, page, "same");
  rbpdfChangeLinkAnnot(pdf, web, "same");
  EXPECT_EQ(annot(page).Type, atWebLink);
  // Both links now have this address; the search returns the one with the lower handle until that
  // is deleted.
  EXPECT_EQ(rbpdfFindLinkAnnot(pdf, "same"), web);
  rbpdfDeleteAnnotation(pdf, web);
  EXPECT_EQ(rbpdfFindLinkAnnot(pdf, "same"), page);
  EXPECT_EQ(rbpdfFindLinkAnnot(pdf, "other"), -1);
  const int32_t file = rbpdfFileLink(pdf, 0, 0, 9, 9, "я.pdf");
  // What they do afterwards may go without them.
  const int32_t field = text("field");
  // The hide action depends on the field. After the field is deleted, the script added next must
  // still be written, though its predecessor has lost its target.
  rbpdfAddActionToObj(pdf, otPageLink, oeOnMouseUp, rbpdfCreateHideAction(pdf, field, true), file);
  rbpdfDeleteField(pdf, field);
  rbpdfAddActionToObj(pdf, otPageLink, oeOnMouseUp, rbpdfCreateJSActionA(pdf, "after()"), file);
  close();
  // The file name is expected as UTF-16 in hex: the byte order mark feff, then 044f for я, then
  // ".pdf".
  expectObjects({"/URI(same)", "/UF<feff044f002e007000640066>", "/JS(after"});
}

TEST_F(Annotations, ChangeByTheirKind) {
  const int32_t link = rbpdfWebLinkA(pdf, 0, 0, 9, 9, "x");
  const int32_t text = rbpdfFreeTextAnnotA(pdf, 50, 50, 200, 10, "", "before", 11);
  const int32_t own = rbpdfFreeTextAnnotA(pdf, 50, 100, 200, 40, "", "never shown", 0);
  const int32_t note = rbpdfTextAnnotA(pdf, 0, 0, 9, 9, "", "gone", 0, false);
  EXPECT_FALSE(rbpdfSetAnnotColor(pdf, link, fcBackColor, csDeviceRGB, 0));
  EXPECT_FALSE(rbpdfSetAnnotStringA(pdf, link, asAuthor, "me"));
  EXPECT_FALSE(rbpdfSetAnnotBorderWidth(pdf, link, -1));
  EXPECT_FALSE(rbpdfSetAnnotIcon(pdf, text, 0));
  // The handle after the note is its popup, which takes no appearance.
  EXPECT_EQ(rbpdfCreateAnnotAP(pdf, note + 1), kInvalidHandle);
  // Clears the messages of the refusals above, so that the check at the end sees only later ones.
  // The next call returns false as well, but is expected to report nothing.
  pdf.TakeErrors();
  EXPECT_FALSE(rbpdfSetAnnotOpenState(pdf, link, true));

  rbpdfSetAnnotStringW(pdf, text, asContent, u"after");
  rbpdfSetAnnotBorderStyle(pdf, text, bsBevelled);
  // A free text has no bevelled border, so the style falls back to solid.
  EXPECT_EQ(annot(text).BorderStyle, bsSolid);
  rbpdfSetAnnotColor(pdf, text, fcBorderColor, csDeviceRGB, NO_COLOR);
  // The grey 0x33 is 51 of 255, or 0.2, which is why /DA is expected to begin with three times
  // 0.2.
  rbpdfSetAnnotColor(pdf, text, fcTextColor, csDeviceGray, 0x33);
  rbpdfSetAnnotSubjectA(pdf, text, "subject");
  // The entry for a subject came with PDF 1.5, the version expected once one is set.
  EXPECT_EQ(rbpdfGetPDFVersion(pdf), pvPDF_1_5);
  // Opens the appearance as a template, so the drawing calls up to EndTemplate go into the
  // annotation and replace its text.
  rbpdfCreateAnnotAP(pdf, own);
  rbpdfSetFontA(pdf, "Courier", 0, 10, false, cp1252);
  rbpdfWriteTextA(pdf, 5, 5, "drawn by hand", 13);
  rbpdfEndTemplate(pdf);
  // Deleting a note takes its popup along; otherwise the file would keep a /Popup without a
  // parent.
  rbpdfDeleteAnnotation(pdf, note);
  EXPECT_TRUE(annot(note + 1).Deleted);
  close();
  EXPECT_EQ(pdf.TakeErrors(), "");
  expectObjects({"/DA(0.20.20.2rg/", "8Tf)", "(after)", "(drawnbyhand)"});
  EXPECT_EQ(objects().find("/Popup"), std::string::npos);
}

TEST_F(Annotations, ModelsHaveViews) {
  const int32_t model = rbpdfCreate3DAnnot(pdf, 0, 0, 90, 90, "", "", fileWith("m", "U3D").c_str(), "");
  // Nine numbers for the axes, here the identity, then three for the position, 5 units back along
  // the third axis.
  const double matrix[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, -5};
  const int32_t first = rbpdfCreate3DView(pdf, model, "old", true, nullptr, 0, rmNotSet, lsNotSet);
  // A model has one default view, so a second one takes over the handle of the first and replaces
  // its content.
  EXPECT_EQ(rbpdfCreate3DView(pdf, model, "front", true, matrix, 5, rmSolid, lsCAD), first);
  const int32_t side = rbpdfCreate3DView(pdf, model, "side", false, nullptr, 0, rmNotSet, lsNotSet);
  EXPECT_TRUE(rbpdfCreate3DProjection(pdf, first, pt3DPerspective, st3DMin, 1, 30));
  EXPECT_TRUE(rbpdfCreate3DProjection(pdf, side, pt3DOrthographic, st3DWidth, 1, 500));
  EXPECT_TRUE(rbpdfCreate3DBackground(pdf, side, 0x0000FF));
  EXPECT_TRUE(rbpdfSet3DAnnotProps(pdf, model, 1, 2, 2, 1, false, true));
  EXPECT_TRUE(rbpdfSet3DAnnotScriptA(pdf, model, "runtime", 7));
  rbpdfAddActionToObj(pdf, otPage, oeOnOpen, rbpdfCreate3DGotoViewAction(pdf, model, 0, naNext), 1);
  // Has to come before the refusals below, which report errors of their own.
  EXPECT_EQ(pdf.TakeErrors(), "");
  EXPECT_FALSE(rbpdfCreate3DProjection(pdf, side, pt3DOrthographic, 0, 1, NAN));
  EXPECT_FALSE(rbpdfCreate3DProjection(pdf, side, pt3DPerspective, 0, 1, 181));
  EXPECT_FALSE(rbpdfCreate3DBackground(pdf, side + 1, 0));
  EXPECT_EQ(rbpdfCreate3DView(pdf, model + 1, "x", false, nullptr, 0, 0, 0), 0);
  close();
  EXPECT_TRUE(IsValidPdf(path));
  expectObjects(
      {"/XN(front)", "/FOV30", "/OS500", "/A/PO/AIS/L/D/PI/DIS/U/NPtrue/TBfalse", "/OnInstantiate", "/V/N"});
}

// Each seed builds its own document out of 70 random steps. Refused steps are fine; what counts is
// that deleting, flattening and linking in any order leave no dangling reference in the file.
TEST_F(Annotations, RandomChangesLeaveNoReferenceThatLeadsNowhere) {
  const std::string file = fileWith("file", "bytes");
  for (uint32_t seed = 0; seed < 60; ++seed) {
    std::mt19937 random(seed);
    // The standard fixes the output of mt19937 but not that of its distributions, so a plain
    // remainder keeps a seed repeatable everywhere. The count must not be 0.
    const auto any = [&](int32_t count) {
      return static_cast<int32_t>(random() % static_cast<uint32_t>(count));
    };
    start(path);
    if (seed % 3 == 0) rbpdfCreateStructureTree(pdf);
    for (int step = 0; step < 70; ++step) {
      const std::string name = "n" + std::to_string(step);
      // Adding 1 avoids a remainder by 0 in an empty document and at times gives a handle one past
      // the last: with 4 annotations the result is 0 to 4.
      const int32_t annot = any(rbpdfGetAnnotCount(pdf) + 1), action = any(rbpdfGetActionCount(pdf) + 1);
      const int32_t type = any(7), object = any(3), page = 1 + any(3);
      const std::function<void()> steps[] = {
          [&] { text(name.c_str()); },
          [&] { rbpdfPageLink(pdf, 0, 0, 9, 9, page); },
          [&] {
            rbpdfPageLink2(pdf, 0, 0, 9, 9,
                           rbpdfCreateNamedDestA(pdf, name.c_str(), page, dtFit, 0, 0, 0, 0));
          },
          [&] { rbpdfHighlightAnnotA(pdf, any(2) ? atHighlight : atSquiggly, 0, 0, 9, 9, 0, "", "", ""); },
          [&] { rbpdfFreeTextAnnotA(pdf, 0, 0, 90, 20, "", "text", 0); },
          [&] { rbpdfFileAttachAnnot(pdf, 0, 0, 0, "", "", file.c_str(), false); },
          [&] { rbpdfCreate3DAnnot(pdf, 0, 0, 9, 9, "", "", file.c_str(), ""); },
          [&] {
            rbpdfCreate3DGotoViewAction(pdf, annot,
                                        rbpdfCreate3DView(pdf, annot, "v", any(2), nullptr, 0, 0, 0), 0);
          },
          [&] { rbpdfCreateGoToAction(pdf, dtFit, page, 0, 0, 0, 0); },
          [&] { any(2) ? rbpdfCreateHideAction(pdf, object, true) : rbpdfCreateJSActionA(pdf, "x"); },
          [&] { rbpdfAddActionToObj(pdf, type, any(2) ? oeOnMouseUp : oeOnOpen, action, object); },
          [&] { rbpdfAddActionToObj(pdf, otPage, oeOnOpen, action, page); },
          [&] { rbpdfDeleteActionFromObjEx(pdf, type, object, any(2)); },
          [&] { rbpdfAddBookmarkA(pdf, "title", object - 1, page, any(2)); },
          [&] {
            any(2) ? rbpdfDeleteBookmark(pdf, object)
                   : rbpdfChangeBookmarkA(pdf, object, "t", any(3), page, true);
          },
          [&] { rbpdfCreateArticleThreadA(pdf, "thread"); },
          [&] { rbpdfAddArticle(pdf, 0, 0, 9, 9); },
          [&] { any(2) ? rbpdfDeleteAnnotation(pdf, annot) : rbpdfDeleteField(pdf, object); },
          [&] { rbpdfSetAnnotStringA(pdf, annot, any(4), name.c_str()); },
          [&] {
            // Flattening and deleting need a closed page, while the drawing steps need an open
            // one; hence the page ends first and a new one is appended last.
            rbpdfEndPage(pdf);
            if (any(4) == 0) rbpdfFlattenAnnots(pdf, any(4));
            if (any(6) == 0) rbpdfFlattenForm(pdf);
            if (any(6) == 0) rbpdfDeleteJavaScripts(pdf, true);
            if (any(3) == 0) rbpdfDeletePage(pdf, page);
            rbpdfAppend(pdf);
          },
      };
      // Just one of the steps runs; they capture by reference, so they see the values drawn for
      // this round.
      steps[any(std::ssize(steps))]();
    }
    // Refusals are expected here, as handles and pages are often missing, so their messages are
    // dropped.
    pdf.TakeErrors();
    close();
    ASSERT_TRUE(EveryReferenceLeadsSomewhere(ReadFile(path))) << "seed " << seed;
  }
}

}  // namespace
