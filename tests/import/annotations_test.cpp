/*
 * Sends small PDF files, put together from lists of objects, through the import and examines the
 * annotations, actions and attachments in the finished file. A test brings pages in with merge, or
 * with open and takePage, changes them through the rbpdf functions and calls close; after that
 * show, has and says question the result with command line tools. The rbpdf calls count
 * annotations from 0 through the whole document, whereas the paths given to show count pages and
 * annotations from 1. Values come back from show without their spaces, so [1 2 3 4] reads [1234].
 */
#include "import/annotated.h"

using namespace Vidudi;

namespace {

class ImportedAnnotations : public ImportedParts {
 protected:
  // On the first page of the finished file, counted from its lower left corner.
  std::string colorAt(int x, int y) const {
    // At 72 dots per inch a pixel is a point. The image counts rows from the top, so on a page 200
    // high y becomes 199 - y; the last 3 bytes of the 1 x 1 picture are its red, green and blue.
    return says("pdftoppm -l 1 -r 72 -W 1 -H 1 -x " + std::to_string(x) + " -y " + std::to_string(199 - y),
                "| tail -c 3 | od -An -tx1");
  }
};

TEST_F(ImportedAnnotations, LookAsBefore) {
  // The name #42 is B in hexadecimal, so the second annotation must show its green picture and not
  // the red one. The square has no picture at all, and its look has to follow from its entries.
  const std::string file =
      Annotated{"6 0 R 7 0 R 8 0 R 9 0 R",
                {"<</Subtype/Text/Rect[20 20 40 40]/AP<</N 10 0 R>>>>",
                 "<</Subtype/Odd/Rect[50 20 70 40]/AS/#42/AP<</N<</A 10 0 R/B 11 0 R>>>>>>",
                 "<</Subtype/Square/Rect[80 20 120 60]/C[0]/IC[1]/BS<</W 4/S/S/D[2]>>>>",
                 "<</Subtype/Link/Rect[20 80 90 99]/Border[.5 .5 3]/C[0 0 1]/A<</S/GoToE>>>>",
                 SquarePicture("1 0 0"), SquarePicture("0 1 0")}};
  merge(file);
  close();
  expectLooksLike(file);
  // The action of this link is of another kind, and no destination may be made up for it.
  EXPECT_EQ(show("pages/1/Annots/4/Dest"), "null");
}

TEST_F(ImportedAnnotations, KeepBordersThatAreNotTheDefault) {
  // A width of 0, a width of 5 and an empty colour array: falling back to a border of 1 point
  // would show in the comparison of the pages.
  const std::string file =
      Annotated{"6 0 R 7 0 R 8 0 R",
                {"<</Subtype/Square/Rect[20 20 60 60]/C[1 0 0]/IC[0 1 0]/BS<</W 0>>>>",
                 "<</Subtype/Ink/Rect[70 20 120 60]/InkList[[80 30 110 50]]/BS<</W 5>>>>",
                 "<</Subtype/Link/Rect[20 80 90 99]/C[]/Dest[4 0 R/Fit]>>"}};
  merge(file);
  close();
  expectLooksLike(file);
}

TEST_F(ImportedAnnotations, ShowTheirChanges) {
  // Object 14 is the blue picture. Text stands both in Contents and in RC, so that a leftover of
  // either can be found.
  const std::string picture = "/AP<</N 14 0 R>>/F 4/Contents(old)/RC(old)";
  merge(Annotated{
      "6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R",
      {"<</Subtype/Highlight/Rect[10 10 60 60]/C[0 1 0]/QuadPoints[10 20 60 20 10 10 60 10 10 60 40 60 10 50 "
       "40 50]" +
           picture + ">>",
       "<</Subtype/Stamp/Rect[70 10 90 30]" + picture + ">>",
       "<</Subtype/Text/Rect[70 40 90 60]" + picture + ">>",
       "<</Subtype/Square/Rect[100 10 160 60]/C[1 0 0]" + picture + ">>",
       "<</Subtype/FreeText/Rect[10 100 60 150]/BS<</W 9>>/DA(1 0 0 rg/Helv 9 Tf)" + picture + ">>",
       "<</Subtype/FreeText/Rect[70 100 120 150]/DA(1 0 0 rg/Helv 9 Tf)" + picture + ">>",
       "<</Subtype/Link/Rect[130 100 160 120]/H/N/Dest[4 0 R/Fit]>>",
       "<</Subtype/Link/Rect[130 130 160 150]/Border[0 0 2[5]]/Dest[4 0 R/Fit]>>", SquarePicture("0 0 1")}});
  // All six lose their text, but just the first four get a red border. The free texts behind them
  // must take the colour of their frame from DA.
  for (int32_t annot = 0; annot < 6; ++annot) {
    rbpdfSetAnnotStringA(pdf, annot, asContent, "");
    if (annot < 4) rbpdfSetAnnotColor(pdf, annot, fcBorderColor, csDeviceRGB, 0x0000FF);
  }
  rbpdfSetAnnotIcon(pdf, 2, aiKey);
  rbpdfSetAnnotBorderWidth(pdf, 3, 9);
  rbpdfSetAnnotBorderStyle(pdf, 7, bsSolid);
  close();
  // Written without compression, the whole file can be searched: neither Contents nor RC may keep
  // the old text.
  EXPECT_EQ(says("qpdf --qdf --object-streams=disable", "-").find("old"), std::string::npos);
  // The second line of the highlight ends at x = 40, so its row is red at 25 and white at 50. Blue
  // would mean that the old picture was still shown.
  EXPECT_EQ(colorAt(50, 15), "ff0000") << "both lines of the highlight";
  EXPECT_EQ(colorAt(25, 55), "ff0000");
  EXPECT_EQ(colorAt(50, 55), "ffffff");
  // A stamp keeps its picture although its text and border colour were changed.
  EXPECT_EQ(colorAt(80, 20), "0000ff") << "the stamp";
  // With its icon changed, the note gives up the picture and leaves the drawing to the viewer.
  EXPECT_EQ(show("pages/1/Annots/3/AP"), "null");
  // The square begins at x = 100, so 106 is reached by a border of 9 but not by one of 1.
  EXPECT_EQ(colorAt(106, 30), "ff0000") << "the wide border of the square";
  EXPECT_EQ(colorAt(14, 125), "ff0000") << "the frame of the text";
  EXPECT_EQ(colorAt(70, 125), "ffffff") << "a text without one";
  EXPECT_EQ(show("pages/1/Annots/7/H"), "/N");
  EXPECT_EQ(show("pages/1/Annots/7/Border"), "null");
  // A solid line has no dashes: the array [5] goes, and the width of 2 stays.
  EXPECT_EQ(show("pages/1/Annots/8/Border"), "[002]");
}

// Viewers go by the points of a mark, wherever its rectangle is.
TEST_F(ImportedAnnotations, MarksStayOnTheirTextInAnotherColor) {
  // The rectangle is away from all the points, so a mark drawn by its rectangle would miss the
  // places that are looked at below.
  const std::string elsewhere = "/C[1 0 0]/Rect[150 150 190 190]/QuadPoints";
  merge(Annotated{
      "6 0 R 7 0 R 8 0 R 9 0 R 10 0 R",
      {"<</Subtype/Highlight" + elsewhere + "[20 40 100 40 20 20 100 20]>>",
       // Upwards, so that its top is on the left; then aslant, and upright text whose corners go round.
       "<</Subtype/StrikeOut" + elsewhere + "[110 20 110 100 146 20 146 100]>>",
       "<</Subtype/Underline" + elsewhere + "[20 124 44 148 44 100 68 124]>>",
       "<</Subtype/Underline" + elsewhere + "[20 50 100 50 100 82 20 82]>>",
       "<</Subtype/Underline" + elsewhere + "[190 82 150 82 190 50 150 50]>>"}});
  for (int32_t mark = 0; mark < 5; ++mark)
    rbpdfSetAnnotColor(pdf, mark, fcBorderColor, csDeviceRGB, 0xFF0000);
  close();
  const std::string blue = "0000ff", white = "ffffff";
  EXPECT_EQ(colorAt(25, 30) + colorAt(95, 30), blue + blue);
  // The corners go from x = 110 to 146, and the line runs upwards near their middle, at 129 from y
  // = 25 to 95.
  EXPECT_EQ(colorAt(129, 25) + colorAt(129, 95), blue + blue) << "along the text";
  EXPECT_EQ(colorAt(115, 60) + colorAt(140, 60), white + white) << "not across it";
  // The lower edge of the slanting text leads from 44, 100 to 68, 124, close to this point; 30,
  // 130 below is near the upper edge.
  EXPECT_EQ(colorAt(52, 115), blue);
  EXPECT_EQ(colorAt(30, 130), white);
  // Both quads reach from y = 50 to 82, one with its corners in a circle, the other from right to
  // left. The line must be at the foot, at 54, and not at 78.
  EXPECT_EQ(colorAt(60, 54) + colorAt(170, 54), blue + blue);
  EXPECT_EQ(colorAt(60, 78) + colorAt(170, 78), white + white);
}

// Without a stated border viewers draw one of 1 point around a free text.
TEST_F(ImportedAnnotations, FreeTextsHaveTheFrameThatTheirFileLeavesToTheViewer) {
  const std::string text = "/F 4/DA(0 g/Helv 9 Tf)/Contents(text)";
  merge(Annotated{"6 0 R 7 0 R 8 0 R",
                  {"<</Subtype/FreeText/Rect[10 10 60 60]" + text + "/AP<</N 9 0 R>>>>",
                   "<</Subtype/FreeText/Rect[70 10 120 60]" + text + "/AP<</N 9 0 R>>>>",
                   "<</Subtype/FreeText/Rect[130 10 180 60]" + text + ">>", SquarePicture("1 0 0")}});
  // A new colour makes the picture be drawn again, now with the frame of 1 point that no entry
  // mentions.
  rbpdfSetAnnotColor(pdf, 1, fcBorderColor, csDeviceRGB, 0xFF0000);
  // This one has no picture, so its frame is drawn along with the new text, in the black of DA.
  rbpdfSetAnnotStringA(pdf, 2, asContent, "new");
  close();
  EXPECT_EQ(show("pages/1/Annots/1/BS"), "null") << "nothing was changed";
  EXPECT_EQ(colorAt(70, 30), "0000ff");
  EXPECT_EQ(colorAt(130, 30), "000000");
}

TEST_F(ImportedAnnotations, TakeThePointsOfTheirDrawingsAlongWhenTheyAreMoved) {
  const std::string place = "/Rect[10 20 30 60]";
  merge(Annotated{"6 0 R 7 0 R 8 0 R 9 0 R",
                  {"<</Subtype/Ink" + place + "/InkList[[10 20 30 60][20 40]]>>",
                   "<</Subtype/Line" + place + "/L[10 60 30 20]>>",
                   "<</Subtype/PolyLine" + place + "/Vertices[10 20 20 40 30 60]>>",
                   "<</Subtype/Underline" + place + "/QuadPoints[10 60 30 60 10 20 30 20]>>"}});
  // The annotations are moved while their page is open for editing.
  rbpdfEditPage(pdf, 1);
  for (int32_t annot = 0; annot < 4; ++annot) {
    rbpdfChangeAnnotPos(pdf, annot, 0, 0, 40, 0);  // without a height, its shape must not be lost
    // The rectangle of 20 x 40 at 10, 20 becomes one of 40 x 20 at 110, 100. A point goes to 110 +
    // (x - 10) * 2 and 100 + (y - 20) / 2, so 20, 40 lands on 130, 110.
    rbpdfChangeAnnotPos(pdf, annot, 110, 100, 40, 20);
  }
  rbpdfEndPage(pdf);
  close();
  EXPECT_EQ(show("pages/1/Annots/1/InkList"), "[[110100150120][130110]]");
  EXPECT_EQ(show("pages/1/Annots/2/L"), "[110120150100]");
  EXPECT_EQ(show("pages/1/Annots/3/Vertices"), "[110100130110150120]");
  EXPECT_EQ(show("pages/1/Annots/4/QuadPoints"), "[110120150120110100150100]");
}

TEST_F(ImportedAnnotations, MarksWithoutAColourShowNothing) {
  const std::string mark = "/C[1 0 0]/Rect[50 50 90 90]/QuadPoints[50 90 90 90 50 50 90 50]/AP<</N 8 0 R>>>>";
  merge(Annotated{"6 0 R 7 0 R",
                  {"<</Subtype/Highlight" + mark, "<</Subtype/StrikeOut" + mark, SquarePicture("1 0 0")}});
  // The red picture must go too, or it would still show where the mark has no colour.
  for (const int32_t annot : {0, 1}) rbpdfSetAnnotColor(pdf, annot, fcBorderColor, csDeviceRGB, NO_COLOR);
  close();
  // Row 130 from the top is y = 69, in the middle of both marks, where the strike-out line would
  // run.
  EXPECT_EQ(says("pdftoppm -l 1 -r 72 -W 1 -H 1 -x 70 -y 130", "| tail -c 3 | od -An -tx1"), "ffffff");
}

TEST_F(ImportedAnnotations, AreSharedOnlyByPagesOfOneScale) {
  open(Annotated{"6 0 R 7 0 R",
                 {"<</Subtype/Square/Rect[2 4 6 8]>>", "<</Subtype/Widget/FT/Tx/T(a)/Rect[2 4 6 8]>>"},
                 {},
                 {},
                 "/Annots[6 0 R 7 0 R]"});
  rbpdfSetImportFlags(pdf, ifImportAll);
  takePage(1);
  takePage(2);
  // Page 2 again, at half its size. The annotations that it shares with page 1 cannot serve here,
  // since their rectangles have to shrink.
  takePage(2, 0.5);
  close();
  // The same object number means that both pages list one annotation instead of two copies.
  EXPECT_EQ(referenceTo("pages/2/Annots/1"), referenceTo("pages/1/Annots/1"));
  EXPECT_EQ(referenceTo("pages/2/Annots/2"), referenceTo("pages/1/Annots/2"));
  // [2 4 6 8] at one half, in an object of its own.
  EXPECT_EQ(show("pages/3/Annots/1/Rect"), "[1234]");
  EXPECT_EQ(show("pages/3/Annots/2/Rect"), "[1234]");
}

TEST_F(ImportedAnnotations, ComeOnlyWithTheirFlags) {
  const std::pair<uint32_t, std::string> kinds[] = {
      {ifFreeText, "FreeText"}, {ifTextAnnot, "Text"},        {ifLink, "Link"},        {ifStamp, "Stamp"},
      {if3DAnnot, "3D"},        {ifOtherAnnots, "Watermark"}, {ifFormFields, "Widget"}};
  Annotated file;
  // One template for all kinds: FT and T are there for the form field, 3DD for the model.
  for (const auto& [flag, subtype] : kinds)
    file.annots += "<</Subtype/" + subtype + "/Rect[0 0 9 9]/FT/Tx/T(a)/3DD 5 0 R>>";
  for (const auto& [flag, subtype] : kinds) {
    open(file);
    rbpdfSetImportFlags(pdf, flag | ifImportAsPage);
    // Each import goes behind the last page and adds two, so the first pages of the imports are 1,
    // 3, 5 and so on.
    rbpdfImportPDFFile(pdf, rbpdfGetPageCount(pdf) + 1, 1, 1);
  }
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  // The asterisk asks for all annotations of the page, so a single name proves that no other kind
  // came along.
  for (size_t i = 0; i < std::size(kinds); ++i)
    EXPECT_EQ(show("pages/" + std::to_string(2 * i + 1) + "/Annots/'*'/Subtype"), "/" + kinds[i].second);
}

TEST_F(ImportedAnnotations, KeepSoundsAndFixedWatermarks) {
  merge(Annotated{"6 0 R 7 0 R",
                  {"<</Subtype/Sound/Rect[0 0 9 9]/Name/Mic/Sound<</Sound 8 0 R>>>>",
                   "<</Subtype/Watermark/Rect[0 0 9 9]/FixedPrint<</Matrix[1 0 0 1 2 3]/V 4>>>>",
                   StreamOf("6C61>", "/R 8000/B 16/E/Signed/Filter/ASCIIHexDecode")}});
  close();
  EXPECT_TRUE(has("pages/1/Annots/1/Sound", "/R8000/B16/E/Signed"));
  // 6C and 61 are the letters l and a, so the samples have survived their filter.
  EXPECT_EQ(says("mutool show -b", "pages/1/Annots/1/Sound"), "la");
  EXPECT_TRUE(has("pages/1/Annots/2/FixedPrint", "/Matrix[100123]/V4"));
}

TEST_F(ImportedAnnotations, AreScaledWithTheirPage) {
  open(Annotated{"6 0 R 7 0 R",
                 {"<</Subtype/Highlight/Rect[2 4 6 8]/QuadPoints[2 4 2 4 2 4 2 4 9 9]>>",
                  "<</Subtype/Ink/Rect[2 4 6 8]/InkList[[2 4 6 8]7[2 4]]>>"}});
  rbpdfSetImportFlags(pdf, ifImportAll);
  // x is halved and y divided by 4: [2 4 6 8] becomes [1 1 3 2].
  rbpdfImportPDFFile(pdf, 1, 0.5, 0.25);
  close();
  EXPECT_TRUE(has("pages/1/Annots/1", "/Rect[1132]"));
  // A quad has eight numbers; the two that are left over, 9 9, are dropped.
  EXPECT_EQ(show("pages/1/Annots/1/QuadPoints"), "[11111111]");
  // The stray 7 and the stroke with a single point do not come along.
  EXPECT_EQ(show("pages/1/Annots/2/InkList"), "[[1132]]");
}

TEST_F(ImportedAnnotations, KeepRepliesAndPopupsButNoRing) {
  // The first two answer each other. One of the two references has to go, and it is the one of the
  // second that is missing below.
  merge(Annotated{"6 0 R 7 0 R 8 0 R",
                  {"<</Subtype/Text/Rect[0 0 9 9]/IRT 7 0 R/State(Marked)>>",
                   "<</Subtype/Text/Rect[0 0 9 9]/IRT 6 0 R/Popup 8 0 R>>",
                   "<</Subtype/Popup/Rect[0 0 50 50]/Open true>>"}});
  EXPECT_EQ(rbpdfGetAnnotCount(pdf), 3);
  close();
  EXPECT_EQ(numberAt("pages/1/Annots/1/IRT"), numberAt("pages/1/Annots/2"));
  EXPECT_EQ(show("pages/1/Annots/2/IRT"), "null");
  // The popup in the source names no parent; the import adds the one that refers to it.
  EXPECT_EQ(numberAt("pages/1/Annots/2/Popup/Parent"), numberAt("pages/1/Annots/2"));
}

TEST_F(ImportedAnnotations, ADamagedOneCostsOnlyItself) {
  // A line without end points, a file attachment whose file is a number, a sound stamp, and an
  // object that does not exist.
  merge(Annotated{"6 0 R 7 0 R 8 0 R 99 0 R",
                  {"<</Subtype/Line/Rect[0 0 9 9]>>", "<</Subtype/FileAttachment/Rect[0 0 9 9]/FS 5>>",
                   "<</Subtype/Stamp/Rect[0 0 9 9]/Name/Mine>>"}});
  // The missing object 99 is the one thing reported; the line and the attachment are left out
  // without a message.
  EXPECT_EQ(pdf.TakeErrors(), "ImportPDFFile: Object number is greater than expected!\n");
  EXPECT_EQ(rbpdfGetAnnotCount(pdf), 1);
  close();
  EXPECT_EQ(show("pages/1/Annots/1/Name"), "/Mine");
}

TEST_F(ImportedAnnotations, CannotMultiplyAValueWithoutEnd) {
  constexpr int kCount = 400;
  // 400 notes refer to one text of 1 MiB. A copy for each would turn a file of little more than 1
  // MiB into 400 MiB.
  Annotated file{.objects = {StreamOf(std::string(1 << 20, 'x'))}};
  for (int i = 0; i < kCount; ++i) file.annots += "<</Subtype/Text/Rect[0 0 9 9]/RC 6 0 R>>";
  file.annots += "<</Subtype/Stamp/Rect[0 0 9 9]>>";
  merge(file);
  EXPECT_TRUE(pdf.TakeErrors().starts_with("ImportPDFFile: Error reading file!"));
  const int32_t count = rbpdfGetAnnotCount(pdf);
  // More than half of the notes come before the limit is reached. The stamp at the end must still
  // arrive, so the limit stops the large values and not the import.
  EXPECT_GT(count, kCount / 2);
  EXPECT_LT(count, kCount);
  EXPECT_EQ(rbpdfGetAnnotType(pdf, count - 1), atStamp);
}

TEST_F(ImportedAnnotations, LinksAndBookmarksLeadToThePagesOfTheirOwnImport) {
  merge(Annotated{
      "6 0 R",
      {"<</Subtype/Link/Rect[0 0 9 9]/A 7 0 R>>", "<</S/GoTo/D[4 0 R/Fit]>>", "<</Title(Two)/A 7 0 R>>"},
      "/Outlines<</First 8 0 R>>"});
  // The second copy becomes pages 3 and 4, and its link must lead to 4 although the same object of
  // the source was first imported as page 2.
  rbpdfImportPDFFile(pdf, 3, 1, 1);
  close();
  EXPECT_TRUE(has("pages/1/Annots/1/A/D", referenceTo("pages/2")));
  EXPECT_TRUE(has("pages/3/Annots/1/A/D", referenceTo("pages/4")));
  EXPECT_TRUE(has("trailer/Root/Outlines/First/A/D", referenceTo("pages/2")));
}

TEST_F(ImportedAnnotations, LinksAndBookmarksFindThePagesThatComeOneByOne) {
  rbpdfSetImportFlags(pdf, ifImportAll | ifAllPageObjects);
  const std::string file =
      Annotated{"6 0 R",
                {"<</Subtype/Link/Rect[0 0 9 9]/Dest[4 0 R/Fit]>>", "<</Title(Two)/Dest[4 0 R/Fit]>>"},
                "/Outlines<</First 7 0 R>>"};
  // The first round never takes the page that the link leads to. The second takes it after the
  // page with the link, so the target has to be filled in later.
  const std::vector<uint32_t> pagesTaken[] = {{1}, {1, 2}};
  for (const std::vector<uint32_t>& pages : pagesTaken) {
    open(file);
    for (const uint32_t page : pages) {
      rbpdfAppend(pdf);
      rbpdfImportPageEx(pdf, page, 1, 1);
      rbpdfEndPage(pdf);
    }
    rbpdfImportBookmarks(pdf);
  }
  // The target moves from 3 to the front, which makes the page of the first round 2 and that of
  // the second 3. Links must follow the page itself and not its number.
  rbpdfMovePage(pdf, 3, 1);
  close();
  // Without its target the destination is left out, both in the link and in the bookmark.
  EXPECT_EQ(show("pages/2/Annots/1/Dest trailer/Root/Outlines/First/Dest"), "nullnull");
  EXPECT_TRUE(has("pages/3/Annots/1/Dest", referenceTo("pages/1")));
  EXPECT_TRUE(has("trailer/Root/Outlines/Last/Dest", referenceTo("pages/1")));
}

// A contract of two pages for each of two clients. The second gets no comments.
TEST_F(ImportedAnnotations, BelongToTheSetOfTheirPages) {
  open(Annotated{"6 0 R 7 0 R 8 0 R",
                 {"<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo/D[4 0 R/Fit]>>>>",
                  "<</Subtype/Text/Rect[0 0 9 9]/Popup 9 0 R>>", "<</Subtype/Stamp/Rect[0 0 9 9]/IRT 7 0 R>>",
                  "<</Subtype/Popup/Rect[0 0 50 50]>>"},
                 {},
                 {},
                 "/Annots[8 0 R]"});
  // Three sets of two pages, the last one without text annotations. A link, a reply or a shared
  // stamp must stay within its own set.
  for (const uint32_t leftOut : {0u, 0u, uint32_t{ifTextAnnot}}) {
    rbpdfSetImportFlags(pdf, (ifImportAll & ~leftOut) | ifAllPageObjects);
    takePage(1);
    takePage(2);
  }
  // Index 1 is the note of the first set. With page 1 gone as well, the sets begin at the second
  // half of the first: it is page 1, the second set is 2 and 3, the third 4 and 5.
  rbpdfDeleteAnnotation(pdf, 1);
  rbpdfDeletePage(pdf, 1);
  close();
  // Of the first set just the stamp is left, because its second page lists it too.
  EXPECT_EQ(show("pages/1/Annots"), "[" + referenceTo("pages/1/Annots/1") + "]");
  EXPECT_TRUE(has("pages/2/Annots/1/A/D", referenceTo("pages/3")));
  // The popup was not in the list of its page; it now follows its note there, which makes the
  // stamp number 4.
  EXPECT_EQ(numberAt("pages/2/Annots/2/Popup"), numberAt("pages/2/Annots/3"));
  EXPECT_EQ(numberAt("pages/2/Annots/4/IRT"), numberAt("pages/2/Annots/2"));
  EXPECT_EQ(numberAt("pages/3/Annots/1"), numberAt("pages/2/Annots/4"));
  // The popup stays away together with the note that it belongs to.
  EXPECT_EQ(show("pages/4/Annots/'*'/Subtype"), "/Link/Stamp");
  EXPECT_TRUE(has("pages/4/Annots/1/A/D", referenceTo("pages/5")));
}

// The contents are repeated at the end, where no copies of the other pages follow.
TEST_F(ImportedAnnotations, LinksOfARepeatedPageLeadToTheCopiesThatThereAre) {
  open(Annotated{"6 0 R", {"<</Subtype/Link/Rect[0 0 9 9]/Dest[4 0 R/Fit]>>"}});
  rbpdfSetImportFlags(pdf, ifImportAll | ifAllPageObjects);
  for (const uint32_t page : {1, 2, 1}) takePage(page);
  TPDFAnnotationEx link{};
  // The link of the first copy already knows its page before the file is written.
  EXPECT_TRUE(rbpdfGetAnnotEx(pdf, 0, &link) && link.DestPage == 2);
  close();
  // There is one copy of the target, so the link of the repeated page leads back to it.
  EXPECT_TRUE(has("pages/3/Annots/1/Dest", referenceTo("pages/2")));
}

TEST_F(ImportedAnnotations, ComeAnewWithAPageWhoseCopyWasDeleted) {
  open(Annotated{"6 0 R", {"<</Subtype/Link/Rect[0 0 9 9]/Dest[3 0 R/Fit]>>"}});
  rbpdfSetImportFlags(pdf, ifImportAll | ifAllPageObjects);
  // An empty page in front, so that the copy is page 2 both times.
  rbpdfAppend(pdf);
  rbpdfEndPage(pdf);
  for (const bool isAgain : {false, true}) {
    // The link leads to its own page. If the deleted copy were still remembered, the new link
    // would lead to a page that is no longer there.
    if (isAgain) rbpdfDeletePage(pdf, 2);
    rbpdfAppend(pdf);
    rbpdfImportPageEx(pdf, 1, 1, 1);
    rbpdfEndPage(pdf);
  }
  close();
  EXPECT_TRUE(has("pages/2/Annots/1/Dest", referenceTo("pages/2")));
}

// A stamp is on both pages; the answer to the note of the first page is on the second.
TEST_F(ImportedAnnotations, GoWithTheLastPageThatListsThem) {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[";
  merge(SmallPdf({"<</Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>", page + "5 0 R 7 0 R]>>",
                  page + "6 0 R 7 0 R]>>", "<</Subtype/Text/Rect[0 0 9 9]/Contents(note)>>",
                  "<</Subtype/Text/Rect[0 0 9 9]/Contents(answer)/IRT 5 0 R>>",
                  "<</Subtype/Stamp/Rect[0 0 9 9]/Contents(stamp)>>"}));
  // The note goes with its page, but the stamp stays, as the other page lists it as well.
  EXPECT_EQ(rbpdfDeletePage(pdf, 1), 1);
  close();
  EXPECT_EQ(show("pages/1/Annots/1/Contents") + show("pages/1/Annots/2/Contents"), "(answer)(stamp)");
  // The answer loses its reference, since the note is gone.
  EXPECT_EQ(show("pages/1/Annots/1/IRT"), "null");
}

TEST_F(ImportedAnnotations, ActionsKeepTheirChainsAndEvents) {
  merge(Annotated{.annots = "6 0 R",
                  .objects = {"<</Subtype/Link/Rect[0 0 9 9]/A 7 0 R>>", "<</S/Named/N/NextPage/Next 8 0 R>>",
                              "<</S/JavaScript/JS 9 0 R/Next 7 0 R>>", StreamOf("go()")},
                  .catalog = "/OpenAction[4 0 R/Fit]/AA<</WP<</S/GoToR/F(b.pdf)/D[4/Fit]>>>>"
                             "/Names<</JavaScript<</Names[(init)<</S/JavaScript/JS(var a)>>]>>>>",
                  .firstPage = "/AA<</Zz 1/O<</S/Movie/Next[<</S/URI/URI(a:b)>><</S/Named/N/Print>>]>>>>"});
  close();
  // The script was a stream in the source and is a string here, with its brackets escaped.
  EXPECT_EQ(show("pages/1/Annots/1/A/Next/JS"), "(go\\(\\))");
  // Unlike a ring of replies, a ring of actions is kept: the second step leads back to the first.
  EXPECT_EQ(numberAt("pages/1/Annots/1/A/Next/Next"), numberAt("pages/1/Annots/1/A"));
  // Print stood second in the list behind the Movie action and is now one step behind the event,
  // so the chain has become shorter.
  EXPECT_EQ(show("pages/1/AA/O/Next/N"), "/Print");
  EXPECT_TRUE(has("trailer/Root/AA/WP", "/F(b.pdf)/D[4/"));
  // A bare destination in the catalogue comes out as an action that holds it in D.
  EXPECT_TRUE(has("trailer/Root/OpenAction/D", referenceTo("pages/2")));
  EXPECT_EQ(show("trailer/Root/Names/JavaScript/Names/2/JS"), "(vara)");
}

TEST_F(ImportedAnnotations, LinksToFilesKeepTheLettersOfTheirNames) {
  merge(Annotated{"6 0 R", {"<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoToR/F<</F(_)/UF<FEFF0416>>>>>>>"}});
  close();
  // F has just an underscore for the letter, so the name would be lost without the UTF-16 bytes in
  // UF.
  EXPECT_EQ(show("pages/1/Annots/1/A/F/UF"), "<FEFF0416>");
}

TEST_F(ImportedAnnotations, LinksFindTheViewsWithWhichModelsBegin) {
  // The links stand before the model in the list and name their views by object. One view is known
  // from the annotation's 3DV, the other from DV in the model's stream, and neither is in a list
  // of views.
  merge(Annotated{"6 0 R 7 0 R 8 0 R",
                  {"<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo3DView/TA 8 0 R/V 10 0 R>>>>",
                   "<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo3DView/TA 8 0 R/V 11 0 R>>>>",
                   "<</Subtype/3D/Rect[0 0 9 9]/3DD 9 0 R/3DV 10 0 R>>",
                   StreamOf("U3D", "/Subtype/U3D/DV 11 0 R"), "<</XN(Top)>>", "<</XN(Side)>>"}});
  close();
  EXPECT_EQ(show("pages/1/Annots/1/A/V/XN"), "(Top)");
  EXPECT_EQ(show("pages/1/Annots/2/A/V/XN"), "(Side)");
}

TEST_F(ImportedAnnotations, ShareAModelAndFindItsViews) {
  // The link gives its view by number, 0, which is the first in the model's VA. The second
  // annotation reaches the model through a 3DRef dictionary.
  merge(Annotated{"6 0 R 7 0 R 8 0 R",
                  {"<</Subtype/Link/Rect[0 0 9 9]/A<</S/GoTo3DView/TA 7 0 R/V 0>>>>",
                   "<</Subtype/3D/Rect[0 0 9 9]/3DD 9 0 R/3DV/F/3DA<</A/PV/TB false>>>>",
                   "<</Subtype/3D/Rect[0 0 9 9]/3DD<</Type/3DRef/3D 9 0 R>>>>",
                   StreamOf("PRC", "/Subtype/PRC/VA[10 0 R]"),
                   "<</XN(Top)/P<</Subtype/P/FOV 30/PS/Min>>/RM<</Subtype/Vertices>>>>"}});
  close();
  // Both must end at one stream, or the model would be stored twice.
  EXPECT_EQ(numberAt("pages/1/Annots/2/3DD"), numberAt("pages/1/Annots/3/3DD"));
  EXPECT_TRUE(has("pages/1/Annots/2", "/3DV/F/3DA<</A/PV/TBfalse>>"));
  EXPECT_EQ(show("pages/1/Annots/2/3DD/Subtype"), "/PRC");
  EXPECT_EQ(show("pages/1/Annots/1/A/V/P/PS"), "/Min");
  EXPECT_EQ(show("pages/1/Annots/1/A/V/RM/Subtype"), "/Vertices");
}

// A file with one attachment named a, whose contents and checksum the caller chooses, and a
// catalogue that describes a collection sorted by size.
std::string withAttachment(const std::string& data, const std::string& checkSum) {
  return Annotated{.objects = {"<</F(a.txt)/EF<</F 7 0 R>>/CI<</Size -5>>>>",
                               StreamOf(data, "/Params<</CheckSum(" + checkSum + ")>>")},
                   .catalog =
                       "/Names<</EmbeddedFiles<</Names[(a)6 0 R]>>>>/Collection<</View/T"
                       "/Schema<</Size<</Subtype/N/N(Size)>>>>/Sort<</S[/Size]/A false>>>>"};
}

TEST_F(ImportedAnnotations, AttachmentsOfOneNameStayUnlessTheyAreTheSame) {
  merge(withAttachment("one", "0123456789abcdef"));
  // The same attachment again adds nothing. The next one has the same name but other data, and
  // must not replace the first.
  merge(withAttachment("one", "0123456789abcdef"));
  merge(withAttachment("two", "fedcba9876543210"));
  EXPECT_EQ(rbpdfGetEmbeddedFileCount(pdf), 2);
  close();
  EXPECT_EQ(says("qpdf --show-attachment=a"), "one");
  // The number in brackets keeps the two names apart, so each can be fetched with its own data.
  EXPECT_EQ(says("qpdf '--show-attachment=a (2)'"), "two");
  EXPECT_EQ(show("trailer/Root/Collection/View"), "/T");
  EXPECT_TRUE(has("trailer/Root/Collection/Sort", "false"));
}

}  // namespace
