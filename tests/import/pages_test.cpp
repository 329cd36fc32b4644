// Pages and catalogues of inputs, as they come into a document.
#include <zlib.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "import/importing.h"

using namespace Vidudi;
using testing::IsSubstring;

namespace {

// The predicate of the test library wants the part first and the text second, so the macro swaps
// its arguments. A failure prints both strings.
#define EXPECT_HAS(text, part) EXPECT_PRED_FORMAT2(IsSubstring, part, text)

// The pages are the objects 3 and 4; further objects count from 7.
std::string twoPages(const std::string& catalog = {}, const std::vector<std::string>& more = {},
                     const std::string& first = {}, const std::string& second = {},
                     const std::string& font = "Helvetica") {
  // Page 1 inherits a media box whose corners are swapped; page 2 has a crop box that sticks out
  // to 900 and a rotation of 450. What a test passes as first or second comes last in the page, so
  // another /Contents there replaces the one before it.
  std::vector<std::string> objects = {
      "<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
      "<</Kids[3 0 R 4 0 R]/Count 2/MediaBox[200 100 0 0]/Resources<</Font<</F1<</Type/Font/Subtype/Type1"
      "/BaseFont/" +
          font + ">>>>>>>>",
      "<</Type/Page/Contents 5 0 R" + first + ">>",
      "<</Type/Page/Contents[6 0 R]/MediaBox[100 100 400 300]/CropBox[100 100 900 250]/Rotate 450" + second +
          ">>",
      StreamOf("BT /F1 12 Tf 20 50 Td (One) Tj ET"),
      StreamOf("BT /F1 12 Tf 120 150 Td (Two) Tj ET % (comment)")};
  // The first further object, 7, doubles as the document information. Tests that need other
  // objects but no information therefore begin their list with an empty dictionary.
  objects.insert(objects.end(), more.begin(), more.end());
  return SmallPdf(objects, more.empty() ? "" : "/Info 7 0 R");
}

// Questions without an open input give a negative number and a message. The messages pile up in
// the engine until TakeErrors hands them out, which is why two calls are checked by one string.
TEST_F(Importing, AnswersQuestionsAboutTheInput) {
  EXPECT_LT(rbpdfGetInPageCount(pdf), 0);
  EXPECT_LT(rbpdfOpenImportFileWfile(pdf, "/nowhere.pdf", ptOpen, ""), 0);
  EXPECT_EQ(pdf.TakeErrors(), "GetInPageCount: No open import file!\nOpenImportFile: Cannot open file!\n");

  open(
      twoPages("/Dests<</Alpha[4 0 R/FitH 70]/Zeta<</D[3 0 R/Fit]>>>>/Names<</Dests<</Names[(t)[4 0 R/XYZ 1 "
               "2 null]]>>>>"
               "/ViewerPreferences<</Duplex/Simplex/PrintPageRange[1 3 5 6]>>/AcroForm<</SigFlags 3>>",
               {"<</Title(\\240)/Own#0AKey<FEFF4E2D>/ModDate(D:2020)/Trapped/True>>"}, "/Rotate -90"));
  EXPECT_EQ(rbpdfGetInPageCount(pdf), 2);
  // The rotation is answered as it is written, not reduced to 0 to 270.
  EXPECT_EQ(rbpdfGetInOrientation(pdf, 1), -90);
  EXPECT_EQ(rbpdfGetInOrientation(pdf, 2), 450);
  EXPECT_EQ(rbpdfGetInIsTrapped(pdf) + rbpdfGetInIsSigned(pdf), 2);
  EXPECT_EQ(rbpdfGetInIsEncrypted(pdf) + rbpdfGetInIsXFAForm(pdf) + rbpdfGetInEncryptionFlags(pdf), 0);
  TPDFRect box;
  // The swapped corners have been put in order, so the right edge is 200. A box that the page
  // lacks still counts as an answer, with zeros in it.
  EXPECT_TRUE(rbpdfGetInBBox(pdf, 1, pbMediaBox, &box) && box.Right == 200);
  EXPECT_TRUE(rbpdfGetInBBox(pdf, 1, pbTrimBox, &box) && box.Right == 0);

  const char16_t* title = nullptr;
  EXPECT_EQ(rbpdfGetInDocInfo(pdf, diTitle, &title), 1);
  // Octal 240 is the euro sign in the encoding that PDF uses for such text.
  EXPECT_EQ(std::u16string(title), u"€");
  // Of the four entries, /ModDate and /Trapped are not counted. The own key is thus number 1, and
  // its line feed, written #0A, comes back as a space.
  EXPECT_EQ(rbpdfGetInDocInfoCount(pdf), 2);
  int32_t kind = 0, isUnicode = 0;
  const char* key = nullptr;
  const void* value = nullptr;
  EXPECT_EQ(rbpdfGetInDocInfoEx(pdf, 1, &kind, &key, &value, &isUnicode), 1);
  EXPECT_STREQ(key, "Own Key");
  EXPECT_TRUE(isUnicode);

  // Name, page and left position are joined for each destination. Alpha gives 2:70 because the one
  // number of /FitH is delivered in Left; the entry of the name tree follows those of the old
  // /Dests dictionary.
  std::string dests;
  for (int32_t i = 0; i < rbpdfGetInNamedDestCount(pdf); ++i) {
    TPDFNamedDest dest;
    ASSERT_TRUE(rbpdfGetInNamedDest(pdf, i, &dest));
    dests +=
        dest.Name + std::to_string(dest.DestPage) + ":" + std::to_string(static_cast<int>(dest.DestPos.Left));
  }
  EXPECT_EQ(dests, "Zeta1:0Alpha2:70t2:1");
  // Four numbers in /PrintPageRange make two ranges.
  TPDFPrintSettings print;
  EXPECT_TRUE(rbpdfGetInPrintSettings(pdf, &print) && print.DuplexMode == dpmSimplex &&
              print.PrintRangesCount == 2);
  EXPECT_EQ(pdf.TakeErrors(), "");

  rbpdfGetInBBox(pdf, 3, pbMediaBox, &box);
  rbpdfGetInBBox(pdf, 1, 5, &box);
  EXPECT_EQ(pdf.TakeErrors(), "GetInBBox: Page does not exist!\nGetInBBox: Bounding box does not exist!\n");
}

// The output of show has no white space, so 322[32] reads as duration 3, user unit 2, transition 2
// and the dash [3 2]. The crop box is cut at the media box, 900 to 400, and 450 degrees become 90.
TEST_F(Importing, BringsPagesWithTheirBoxes) {
  EXPECT_EQ(
      merge(twoPages({}, {}, "/Dur 3/UserUnit 2/Trans<</S/Wipe/D 2>>/BoxColorInfo<</CropBox<</D[3 2]>>>>")),
      2);
  close();
  EXPECT_EQ(says("pdftotext", "-"), "OneTwo");
  EXPECT_EQ(show("pages/1/MediaBox pages/2/CropBox pages/2/Rotate"), "[00200100][100100400250]90");
  EXPECT_EQ(show("pages/1/Dur pages/1/UserUnit pages/1/Trans/D pages/1/BoxColorInfo/CropBox/D"), "322[32]");
}

// A zlib stream without compression, which an engine that compresses anew would not make.
std::string stored(const std::string& text) {
  // The bound is large enough for any result. The size goes in as room and comes out as the length
  // used, to which the string is then cut.
  std::string packed(compressBound(static_cast<uLong>(text.size())), '\0');
  auto size = static_cast<uLongf>(packed.size());
  compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()),
            static_cast<uLong>(text.size()), Z_NO_COMPRESSION);
  return packed.substr(0, size);
}

// Both pages start from the same packed bytes. Drawing on page 2 makes its content new, so the
// bytes must occur exactly once in the file, for page 1, while both pages still show the first
// rectangle.
TEST_F(Importing, KeepsTheCompressedStreamOfAPageThatNobodyDrawsOn) {
  const std::string packed = stored("0 0 9 9 re f");
  const std::string file = SmallPdf({"<</Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
                                     "<</Type/Page/MediaBox[0 0 99 99]/Contents 4 0 R>>",
                                     StreamOf(packed, "/Filter/FlateDecode")});
  merge(file);
  merge(file);
  rbpdfEditPage(pdf, 2);
  rbpdfRectangle(pdf, 20, 20, 7, 7, fmFill);
  rbpdfEndPage(pdf);
  close();
  const std::string written = ReadFile(path);
  const size_t first = written.find(packed);
  EXPECT_TRUE(first != written.npos && written.find(packed, first + 1) == written.npos);
  EXPECT_HAS(ContentOf(path, 1), "0 0 9 9 re f");
  EXPECT_HAS(ContentOf(path, 2), "0 0 9 9 re f");
  EXPECT_HAS(ContentOf(path, 2), "20 20 7 7 re");

  // With compression switched off, the packed stream may not be passed on as it is, even though
  // nobody draws on the page.
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfSetCompressionLevel(pdf, clNone);
  merge(file);
  close();
  EXPECT_EQ(ReadFile(path).find("FlateDecode"), std::string::npos);
}

// The page itself still comes and is counted; its rectangle is what must be missing.
TEST_F(Importing, LeavesTheContentOutWhereOnlyFontsAreListed) {
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage | ifEnumFonts);
  open(SmallPdf({"<</Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
                 "<</Type/Page/MediaBox[0 0 99 99]/Contents 4 0 R>>",
                 StreamOf(stored("0 0 9 9 re f"), "/Filter/FlateDecode")}));
  EXPECT_EQ(rbpdfImportPDFFile(pdf, 1, 1, 1), 1);
  close();
  EXPECT_EQ(ContentOf(path, 1).find("re"), std::string::npos);
}

// The import starts at page 2 of an empty document, so page 2 of the input becomes page 3. With
// factors 0.5 and 2 its box [100 100 400 300] turns into [50 200 200 600], and the bookmark's
// position 100 200 into 50 400. The bookmark has to follow both the move and the scaling.
TEST_F(Importing, ScalesPagesAndWhatLeadsToThem) {
  open(twoPages("/Outlines<</First 8 0 R>>", {"<<>>", "<</Title(a)/Dest[4 0 R/XYZ 100 200 1]>>"}));
  EXPECT_EQ(rbpdfImportPDFFile(pdf, 2, 0.5, 2), 3);
  close();
  EXPECT_EQ(show("pages/3/MediaBox"), "[50200200600]");
  EXPECT_HAS(says("pdftotext -f 3 -bbox", "-"), "yMin=\"10.000000\"");
  EXPECT_HAS(show("Root/Outlines/First/Dest"), "/XYZ504002]");
  EXPECT_HAS(says("mutool show", "outline"), "#page=3");
}

// Asking again for a page gives the handle of the first time, also for a page with empty content.
// The scale belongs to the placing and not to the template: the page of 200 becomes 100 wide while
// the handle stays the same.
TEST_F(Importing, MakesOneTemplateOfAPage) {
  open(twoPages({}, {"<<>>", StreamOf("")}, {}, "/Contents 8 0 R"));
  const int32_t handle = rbpdfImportPage(pdf, 1);
  const int32_t blank = rbpdfImportPage(pdf, 2);
  EXPECT_EQ(rbpdfImportPage(pdf, 1), handle);
  EXPECT_EQ(rbpdfImportPage(pdf, 2), blank);
  for (int page = 0; page < 2; ++page) {
    rbpdfAppend(pdf);
    EXPECT_EQ(rbpdfImportPageEx(pdf, 1, 0.5, 0.5), handle);
    EXPECT_EQ(rbpdfGetPageWidth(pdf), 100);
    rbpdfEndPage(pdf);
  }
  close();
  EXPECT_EQ(says("pdftotext", "-"), "OneOne");
}

// The engine remembers which template a page became. Were that memory to outlast the deleted
// template, the first page would come without its text.
TEST_F(Importing, ReadsAPageAnewWhoseTemplateWasDeleted) {
  open(twoPages());
  rbpdfDeleteTemplate(pdf, rbpdfImportPage(pdf, 1));
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  close();
  EXPECT_EQ(says("pdftotext", "-"), "OneTwo");
}

// The pages merged before have boxes of their own, and page 2 a crop box too. Neither may rub off
// on the next new page, which gets 595 by 842 at the origin and no crop box.
TEST_F(Importing, LeavesNewPagesTheFormatThatIsSetForThem) {
  merge(twoPages());
  rbpdfSetPageFormat(pdf, pfDIN_A4);
  rbpdfAppend(pdf);
  rbpdfEndPage(pdf);
  close();
  EXPECT_EQ(show("pages/3/MediaBox pages/3/CropBox"), "[00595842]null");
}

// The content opens a layer that is off and does not close it. The stamp is visible only if the
// open layer is ended before the new text is added. The page's own text is replaced by object 9,
// so nothing else is found.
TEST_F(Importing, ShowsAStampOnAPageThatEndsInsideAHiddenLayer) {
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  open(twoPages("/OCProperties<</OCGs[8 0 R]/D<</OFF[8 0 R]>>>>",
                {"<<>>", "<</Type/OCG/Name(Notes)>>", StreamOf("/OC/L BDC")},
                "/Contents 9 0 R/Resources<</Properties<</L 8 0 R>>>>"));
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  rbpdfEditPage(pdf, 1);
  rbpdfSetFontA(pdf, "Helvetica", fsNone, 10, false, cp1252);
  rbpdfWriteTextA(pdf, 30, 30, "Paid", 4);
  rbpdfEndPage(pdf);
  close();
  EXPECT_EQ(says("pdftotext -l 1", "-"), "Paid");
}

// The contents end inside a string or an inline image, where an added operator would be swallowed
// as data. The packed variant checks that such an end is noticed in a compressed stream as well.
TEST_F(Importing, ShowsAStampOnAPageThatIsCutOff) {
  const std::string contents[] = {"BT (The rest of this li", "q\nBI\nQ\n", "1 w q BI Q"};
  for (const std::string& content : contents) {
    for (const bool isPacked : {false, true}) {
      SCOPED_TRACE(content);
      const std::string stream =
          isPacked ? StreamOf(stored(content), "/Filter/FlateDecode") : StreamOf(content);
      // The fixture opened the document for the first round; later rounds find it closed by the
      // round before.
      if (!rbpdfHaveOpenDoc(pdf)) rbpdfCreateNewPDFWfile(pdf, path.c_str());
      merge(twoPages("", {"<<>>", stream}, "/Contents 8 0 R"));
      rbpdfEditPage(pdf, 1);
      rbpdfSetFontA(pdf, "Helvetica", fsNone, 10, false, cp1252);
      rbpdfWriteTextA(pdf, 30, 30, "Paid", 4);
      rbpdfEndPage(pdf);
      close();
      EXPECT_EQ(says("pdftotext -l 1", "-"), "Paid");
    }
  }
}

// Each content leaves a scale of 2 in force. A stamp at 30 would then land at 60, so the state
// must be restored before it is written. Counting the letters q and Q is not enough: one Q stands
// in a string, one in a comment, one in image data, and one has no q before it.
TEST_F(Importing, LetsAStampStandWhereItIsPut) {
  const std::string contents[] = {"q Q 2 0 0 2 0 0 cm", "q 2 0 0 2 0 0 cm q /T<</A(Q)>>DP q",
                                  "Q 2 0 0 2 0 0 cm",
                                  "q 2 0 0 2 0 0 cm q BI/W 3/H 1/BPC 8/CS/G ID  Q  EI % Q"};
  for (const std::string& content : contents) {
    const std::string file = twoPages({}, {"<<>>", StreamOf(content)}, "/Contents 8 0 R");
    // In one round the page arrives with the file and is opened afterwards; in the other it is
    // imported while the page is already being edited. Both ways have to shield the stamp.
    for (const bool isWholeFile : {true, false}) {
      rbpdfSetImportFlags(pdf, ifImportAsPage);
      open(file);
      if (isWholeFile) rbpdfImportPDFFile(pdf, 1, 1, 1);
      rbpdfEditPage(pdf, 1);
      if (!isWholeFile) rbpdfImportPageEx(pdf, 1, 1, 1);
      rbpdfSetFontA(pdf, "Helvetica", fsNone, 10, false, cp1252);
      rbpdfWriteTextA(pdf, 30, 30, "Paid", 4);
      rbpdfEndPage(pdf);
      rbpdfCloseFile(pdf);
      EXPECT_HAS(says("pdftotext -bbox", "-"), "<wordxMin=\"30.0") << content;
      rbpdfCreateNewPDFWfile(pdf, path.c_str());
    }
  }
}

// Colour, character spacing and font are set before the import. The imported text must still be
// black and its letters must stay together: with the spacing of 30 left in force, the word One
// would be torn apart.
TEST_F(Importing, ShowsAPageAsItWasWhateverWasDrawnBefore) {
  open(twoPages());
  rbpdfSetImportFlags(pdf, ifImportAsPage);
  rbpdfAppend(pdf);
  rbpdfSetOrientationEx(pdf, 90);
  rbpdfSetFillColor(pdf, 0xFF);
  rbpdfSetCharacterSpacing(pdf, 30);
  rbpdfSetFontA(pdf, "Courier", fsNone, 10, false, cp1252);
  rbpdfWriteTextA(pdf, 0, 0, "x", 1);
  rbpdfImportPageEx(pdf, 1, 1, 1);
  rbpdfEndPage(pdf);
  close();
  EXPECT_EQ(show("pages/1/MediaBox"), "[00200100]");
  EXPECT_HAS(TextOf(path), "One");
  EXPECT_HAS(says("mutool draw -q -F stext -o -"), R"(color="#000000"c="O")");
}

// The page is turned by 90 degrees before the import, with and without importing as a page.
// Afterwards the box is upright, no rotation is written, and text put at 30 is found at 30, so the
// coordinates were turned back along with the page.
TEST_F(Importing, TurnsThePageAndItsCoordinatesBack) {
  for (const uint32_t flags : {uint32_t{ifImportAll}, ifImportAll | ifImportAsPage}) {
    rbpdfSetImportFlags(pdf, flags);
    open(twoPages());
    rbpdfAppend(pdf);
    rbpdfSetOrientationEx(pdf, 90);
    rbpdfImportPageEx(pdf, 1, 1, 1);
    rbpdfSetFontA(pdf, "Helvetica", fsNone, 10, false, cp1252);
    rbpdfWriteTextA(pdf, 30, 20, "Paid", 4);
    rbpdfEndPage(pdf);
    close();
    EXPECT_EQ(show("pages/1/MediaBox pages/1/Rotate"), "[00200100]null");
    EXPECT_HAS(says("pdftotext -bbox", "-"), "<wordxMin=\"30.0");
    // The next round needs an open document again.
    SetUp();
  }
}

// The text stands at 20 in units of 2, which makes 40, and the template is placed at 10: the word
// starts at 50. Zero for width and height asks for the natural size.
TEST_F(Importing, PlacesAPageInItsUserUnit) {
  open(twoPages({}, {}, "/UserUnit 2"));
  rbpdfAppend(pdf);
  rbpdfPlaceTemplateEx(pdf, rbpdfImportPage(pdf, 1), 10, 0, 0, 0);
  rbpdfEndPage(pdf);
  close();
  EXPECT_HAS(says("pdftotext -bbox", "-"), "<wordxMin=\"50.0") << "20 units from the edge";
}

// The mark would tell a press that it need not spread the inks of the other pages.
TEST_F(Importing, KeepsTheTrappedMarkWhileAllPagesHaveIt) {
  // One page without the mark takes it from the document. A further trapped file does not bring it
  // back, because the unmarked pages are still there.
  const std::string trapped = twoPages({}, {"<</Trapped/True>>"});
  merge(trapped);
  merge(trapped);
  EXPECT_EQ(rbpdfGetTrapped(pdf), 1);
  merge(twoPages());
  EXPECT_EQ(rbpdfGetTrapped(pdf), 0);
  merge(trapped);
  EXPECT_EQ(rbpdfGetTrapped(pdf), 0);
}

// Page 2 is taken four times with other flags or another scale. The first copy has no content,
// hence three words for four pages. The annotation keeps its place at full size, and at half size
// [120 120 160 160] becomes [60 60 80 80]. The copy with content alone is still rotated.
TEST_F(Importing, GivesEachCopyOfAPageItsRotationAndItsAnnotationsInPlace) {
  open(twoPages({}, {"<<>>", "<</Subtype/Square/Rect[120 120 160 160]>>"}, {}, "/Annots[8 0 R]"));
  const std::pair<uint32_t, double> copies[] = {
      {ifNoContent, 1}, {ifImportAll, 1}, {ifImportAll, 0.5}, {ifContentOnly, 1}};
  for (const auto& [flags, scale] : copies) {
    rbpdfSetImportFlags(pdf, flags);
    rbpdfAppend(pdf);
    rbpdfImportPageEx(pdf, 2, scale, scale);
    rbpdfEndPage(pdf);
  }
  close();
  EXPECT_EQ(says("pdftotext", "-"), "TwoTwoTwo");
  EXPECT_EQ(show("pages/2/Annots/1/Rect pages/3/Annots/1/Rect"), "[120120160160][60608080]");
  EXPECT_EQ(show("pages/4/Rotate"), "90");
}

// The page's own empty box hides the one it would inherit. The new page gets 612 by 792 instead of
// a size of zero.
TEST_F(Importing, ShowsAPageWithoutAnAreaThroughItsTemplate) {
  open(twoPages({}, {}, "/MediaBox[0 0 0 0]"));
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  close();
  EXPECT_EQ(show("pages/1/MediaBox"), "[00612792]");
}

// The second template contains inner and then takes the page. Importing the same page while inner
// is open would close a circle, inner within the second within inner, and is refused with a
// negative number.
TEST_F(Importing, PlacesNoTemplateInsideItself) {
  open(twoPages());
  rbpdfSetImportFlags(pdf, ifImportAsPage);
  const int32_t inner = rbpdfBeginTemplate(pdf, 9, 9);
  rbpdfEndTemplate(pdf);
  rbpdfBeginTemplate(pdf, 9, 9);
  rbpdfPlaceTemplate(pdf, inner, 0, 0, 9, 9);
  EXPECT_EQ(rbpdfImportPageEx(pdf, 1, 1, 1), 0);
  rbpdfEndTemplate(pdf);
  rbpdfEditTemplate2(pdf, inner);
  EXPECT_LT(rbpdfImportPageEx(pdf, 1, 1, 1), 0);
}

TEST_F(Importing, DoesNotBringBackInformationThatAnUpdateRemoved) {
  std::string file = twoPages({}, {"<</Author(Secret)>>"});
  // The added section marks object 7 as free, and its trailer names no /Info. The right side is
  // worked out before the file grows, so its size at that moment is the offset of the new section;
  // the search finds the old table, which stands before the word startxref.
  file += "xref\n7 1\n0000000000 00001 f \ntrailer<</Size 8/Root 1 0 R/Prev " +
          std::to_string(file.find("xref")) + ">>\nstartxref\n" + std::to_string(file.size()) + "\n%%EOF\n";
  EXPECT_EQ(open(file), 0);
  EXPECT_EQ(rbpdfGetInDocInfoCount(pdf), 0);
}

// In run-length coding the byte 0x81 repeats the next byte 257 - 129 = 128 times. So 16 KiB unpack
// to 1 MiB, and naming the stream 4000 times would ask for nearly 4 GiB. The limit has to hold for
// the sum of a page's streams, and reaching it must not spoil the other page.
TEST_F(Importing, DoesNotUnpackOneStreamWithoutEnd) {
  std::string runs;  // 128 spaces each
  for (int i = 0; i < 8192; ++i) runs += "\x81 ";
  std::string contents = "/Contents[";
  for (int i = 0; i < 4000; ++i) contents += "8 0 R ";
  open(twoPages({}, {"<<>>", StreamOf(runs, "/Filter/RL")}, contents + "]"));
  EXPECT_LT(rbpdfImportPage(pdf, 1), 0);
  EXPECT_EQ(pdf.TakeErrors(), "ImportPage: Error decompressing stream!\n");
  EXPECT_GE(rbpdfImportPage(pdf, 2), 0);
}

// Page 0, a factor of 0, an import without an open page and one with an open page each leave a
// message. The first import as a page succeeds with 0, and repeating it on the same page gives the
// last message.
TEST_F(Importing, RefusesWhatItCannotDo) {
  open(twoPages());
  rbpdfImportPage(pdf, 0);
  rbpdfImportPDFFile(pdf, 1, 0, 1);
  rbpdfSetImportFlags(pdf, ifImportAsPage);
  rbpdfImportPageEx(pdf, 1, 1, 1);
  rbpdfAppend(pdf);
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  EXPECT_EQ(rbpdfImportPageEx(pdf, 1, 1, 1), 0);
  rbpdfImportPageEx(pdf, 1, 1, 1);
  const std::string errors = pdf.TakeErrors();
  for (const char* message : {"ImportPage: Page does not exist!", "Scale factor", "you must open a page",
                              "Open page detected", "Page is already imported"}) {
    EXPECT_HAS(errors, message);
  }
}

// Both files call their font F1. Drawn onto one page, the second must get another name there, or
// one text would appear in the other's font.
TEST_F(Importing, KeepsTheResourcesOfTwoInputsOnOnePageApart) {
  merge(twoPages());
  open(twoPages({}, {}, {}, {}, "Courier"));
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  close();
  EXPECT_HAS(says("pdffonts -l 1"), "Helvetica");
  EXPECT_HAS(says("pdffonts -l 1"), "Courier");
}

// The broken stream is skipped, but the next one of the same page still shows its text.
TEST_F(Importing, ReportsWhatAPageLosesAndGoesOn) {
  EXPECT_EQ(merge(twoPages({}, {"<<>>", StreamOf("x", "/Filter/DCTDecode")}, "/Contents[8 0 R 5 0 R]")), 2);
  // The page without a media box keeps its number, so the result is 4 and the next merge ends at
  // 6.
  EXPECT_EQ(merge(SmallPdf(
                {"<</Pages 2 0 R>>", "<</Kids[3 0 R 4 0 R]/Count 2>>", "<<>>", "<</MediaBox[0 0 9 9]>>"})),
            4);
  EXPECT_EQ(pdf.TakeErrors(),
            "ImportPDFFile: Error decompressing stream!\nImportPDFFile: Error reading page: Media box not "
            "found!\n");
  // Here /Contents is a plain number. Its page stays empty and the second page adds the last word.
  EXPECT_EQ(merge(twoPages({}, {}, "/Contents 7")), 6);
  EXPECT_EQ(pdf.TakeErrors(), "ImportPDFFile: Invalid object reference!\n");
  close();
  EXPECT_EQ(says("pdftotext", "-"), "OneTwoTwo");
}

// Both pages share object 8, which refers to itself, to a page, to a missing object and to a
// stream. Within one merge it is copied once, and its links lead to the copies of that merge: from
// page 3 to page 4, not back to page 2. The stream must keep its filter so that 41 still decodes
// to A.
TEST_F(Importing, CopiesRawObjectsOnceAndMovesTheirPages) {
  const std::string file =
      twoPages({},
               {"<<>>", "<</Self 8 0 R/Gone 99 0 R/Page 4 0 R/Dest[4 0 R/Fit]/Data 9 0 R/Text(a)>>",
                StreamOf("41>", "/Filter/AHx")},
               "/Trans 8 0 R", "/Trans 8 0 R");
  merge(file);
  merge(file);
  close();
  EXPECT_EQ(show("pages/3/Trans"), show("pages/4/Trans/Self"));
  EXPECT_EQ(show("pages/3/Trans/Page"), show("pages/4"));
  EXPECT_EQ(show("pages/3/Trans/Dest/1"), show("pages/4"));
  EXPECT_EQ(says("mutool show -b", "pages/1/Trans/Data"), "A");
}

// Object 8 is the outline and 9 to 11 are its items. The last item leads back to the first, so
// reading must end at an item seen before. The names z and end are not in sorted order, and the
// first item has no destination.
const std::string kBook = twoPages(
    "/Outlines 8 0 R/Lang(de)/PageMode/UseOutlines/PageLayout/TwoPageRight/ViewerPreferences<</FitWindow "
    "true/PrintPageRange[1 2]>>"
    "/PageLabels<</Kids[<</Nums[0<</S/r>>1<</S/D/P(A-)/St 7>>]>>]>>"
    "/Names<</Dests<</Names[(z)[3 0 R/Fit](end)<</D[4 0 R/Fit]>>]>>>>",
    {"<</Author(Theirs)/Subject(Kept)>>", "<</First 9 0 R>>",
     "<</Title(Part)/First 10 0 R/Count 1/Next 11 0 R>>", "<</Title(End)/Dest(end)>>",
     "<</Title(Loop)/Dest[3 0 R/Fit]/Next 9 0 R>>"});

// The book becomes pages 3 and 4, so the print range [1 2] must turn into [3 4] and the labels
// must start at index 2. An author set by the caller wins over that of the input, while the
// subject, which nobody set, is taken.
TEST_F(Importing, BringsTheCatalogueAlong) {
  rbpdfSetDocInfoA(pdf, diAuthor, "Mine");
  merge(twoPages());
  merge(kBook);
  EXPECT_TRUE(rbpdfImportCatalogObjects(pdf));
  EXPECT_EQ(rbpdfImportBookmarks(pdf), 6) << "once with the catalogue, once more now";
  close();
  EXPECT_HAS(says("mutool show", "outline"), "\"End\"#page=4");
  EXPECT_EQ(show("Root/Outlines/First/Dest Root/Outlines/First/First/Title"), "null(End)");
  EXPECT_EQ(show("Root/Lang Root/PageMode Root/PageLayout Root/ViewerPreferences/FitWindow"),
            "(de)/UseOutlines/TwoPageRighttrue");
  EXPECT_EQ(show("Root/ViewerPreferences/PrintPageRange"), "[34]");
  EXPECT_EQ(show("Info/Author Info/Subject"), "(Mine)(Kept)");
  EXPECT_EQ(show("Root/PageLabels/Nums"), "[0<</S/D>>2<</S/r>>3<</S/D/St7/P(A-)>>]");
  EXPECT_HAS(says("pdfinfo -dests"), "4[Fit]\"end\"");
}

// The catalogue comes either before the pages or after them. Until the page is there, the bookmark
// counts as the input does; later it has to be translated to the place where the page went.
TEST_F(Importing, BookmarksAndLabelsFindTheirPagesWheneverTheyCome) {
  const auto bookmarkOf = [&](int32_t handle) {
    TPDFBookmark bookmark{};
    rbpdfGetBookmark(pdf, handle, &bookmark);
    return bookmark.DestPage;
  };
  for (const bool areEarly : {true, false}) {
    open(kBook);
    // Bookmarks are left out of the catalogue here, as they are imported by a call of their own
    // and would otherwise come twice. Handle 1 is then the item End.
    rbpdfSetImportFlags(pdf, ifImportAll & ~ifBookmarks);
    const auto bringCatalogue = [&] {
      rbpdfImportBookmarks(pdf);
      rbpdfImportCatalogObjects(pdf);
    };
    if (areEarly) {
      bringCatalogue();
      EXPECT_EQ(bookmarkOf(1), 2) << "as the input counts";
    }
    // The order is now blank, input page 2, input page 1, so End leads to page 2. In the late
    // round page 3 moves to the front, which pushes input page 2 back to place 3 and gives the
    // blank page the label 2.
    rbpdfAppend(pdf);
    rbpdfEndPage(pdf);
    takePage(2);
    takePage(1);
    if (!areEarly) {
      rbpdfMovePage(pdf, 3, 1);
      bringCatalogue();
    }
    EXPECT_EQ(bookmarkOf(1), areEarly ? 2 : 3);
    close();
    EXPECT_HAS(says("mutool show", "outline"), areEarly ? "\"End\"#page=2" : "\"End\"#page=3");
    EXPECT_EQ(show("Root/PageLabels/Nums"), areEarly ? "[0<</S/D>>1<</S/D/St7/P(A-)>>2<</S/r>>]"
                                                     : "[0<</S/r>>1<</S/D/St2>>2<</S/D/St7/P(A-)>>]");
    SetUp();
  }
}

// The pages are taken as 1, 2, 1, 2, so the labels r and A-7 must alternate. It makes no
// difference whether the catalogue comes before the first page or after the last. Once the caller
// has deleted the labels and set one, the copies that follow add none.
TEST_F(Importing, EachCopyHasTheLabelOfItsPageUnlessTheCallerSetsOthers) {
  constexpr const char* kOwn = "[0<</S/D/St1/P(Report-)>>]";
  struct Case {
    size_t pagesBefore;  // the catalogue
    bool hasOwnLabels;
    const char* labels;
  };
  const Case cases[] = {{0, false, "[0<</S/r>>1<</S/D/St7/P(A-)>>2<</S/r>>3<</S/D/St7/P(A-)>>]"},
                        {4, false, "[0<</S/r>>1<</S/D/St7/P(A-)>>2<</S/r>>3<</S/D/St7/P(A-)>>]"},
                        {0, true, kOwn},
                        {1, true, kOwn}};
  for (const auto& [pagesBefore, hasOwnLabels, labels] : cases) {
    open(kBook);
    // The loop runs one step past the last page so that the catalogue can also come after all
    // four.
    for (size_t i = 0; i <= 4; ++i) {
      if (i == pagesBefore) {
        rbpdfImportCatalogObjects(pdf);
        if (hasOwnLabels) rbpdfDeletePageLabels(pdf);
        if (hasOwnLabels) rbpdfAddPageLabelA(pdf, 1, plfDecimalArabic, "Report-", 1);
      }
      if (i < 4) takePage(i % 2 + 1);
    }
    close();
    EXPECT_EQ(show("Root/PageLabels/Nums"), labels) << pagesBefore;
    SetUp();
  }
}

// Here the caller labels single new pages and does not delete the labels of the input. The range
// of a cover must therefore end where the next imported page begins with its own label.
TEST_F(Importing, LabelsOfACoverAndADividerLeaveTheOthersToTheirPages) {
  const auto addLabeled = [&](const char* label) {
    rbpdfAppend(pdf);
    rbpdfEndPage(pdf);
    // The page count is the number of the page just added.
    rbpdfAddPageLabelA(pdf, static_cast<uint32_t>(rbpdfGetPageCount(pdf)), plfNone, label, 1);
  };
  open(kBook);
  rbpdfImportCatalogObjects(pdf);
  addLabeled("Cover");
  takePage(1);
  addLabeled("Divider");
  takePage(2);
  close();
  EXPECT_EQ(show("Root/PageLabels/Nums"),
            "[0<</St1/P(Cover)>>1<</S/r>>2<</St1/P(Divider)>>3<</S/D/St7/P(A-)>>]");
}

// The annex comes twice, at pages 3 and 7. A numbered label set on page 5 before the second time
// runs on to the end, so that annex adds no B- again; set on page 2, it also clears the labels
// behind it.
TEST_F(Importing, EachMergedFileKeepsItsLabelsUntilTheCallerNumbersThePages) {
  const std::string annex = twoPages("/PageLabels<</Nums[0<</S/D/P(B-)>>]>>");
  struct Case {
    uint32_t callersLabel;  // the page, or 0
    const char* labels;
  };
  const Case cases[] = {{0, "[0<</S/r>>1<</S/D/St7/P(A-)>>2<</S/D/P(B-)>>4<</S/D/St1>>6<</S/D/P(B-)>>]"},
                        {5, "[0<</S/r>>1<</S/D/St7/P(A-)>>2<</S/D/P(B-)>>4<</S/D/St1/P(C-)>>]"},
                        {2, "[0<</S/r>>1<</S/D/St1/P(C-)>>]"}};
  for (const auto& [callersLabel, labels] : cases) {
    merge(kBook);
    merge(annex);
    merge(callersLabel ? twoPages() : twoPages("/PageLabels<</Nums[0<</S/D>>]>>"));  // both say nothing
    if (callersLabel) rbpdfAddPageLabelA(pdf, callersLabel, plfDecimalArabic, "C-", 1);
    merge(annex);
    EXPECT_EQ(rbpdfImportPDFFile(pdf, 1, 1, 1), 2) << "drawn over the book";
    // Each label in the expected text closes with two brackets, so half their number is the number
    // of labels.
    EXPECT_EQ(rbpdfGetPageLabelCount(pdf), std::ranges::count(std::string_view(labels), '>') / 2);
    close();
    EXPECT_EQ(show("Root/PageLabels/Nums"), labels) << callersLabel;
    SetUp();
  }
}

// Each file has two pages.
TEST_F(Importing, FilesThatOnlyCountTheirPagesAreCountedTogether) {
  // These are the /Nums of single files. A label at index 2 lies behind the last page of its file,
  // and texts spells out the numbers 1 and 2 as prefixes.
  const std::string none, plain = "0<</S/D>>", full = "0<</S/D/St 1>>", each = "0<</S/D>>1<</S/D/St 2>>",
                          texts = "0<</P(1)>>1<</P(2)>>", damaged = "0<</S/X>>",
                          behind = "0<</S/D>>2<</S/r>>", roman = "0<</S/r>>", annex = "0<</S/D/P(A-)>>",
                          plates = "0<</P(Plate)>>";
  struct Case {
    std::vector<std::string> files;
    const char* labels;
    int deleted = 0;  // of the first pages, afterwards
  };
  // Where nothing but plain counting remains, no labels are written or one range covers all. In
  // the fourth case two plain pages, two with A-, two plain, two roman and two plain give the
  // numbers 1 and 2, then 3 and 4, then 5 and 6: pages with other labels are left out of the
  // count.
  const Case cases[] = {
      {{none, plain, behind, damaged}, "null"},
      {{none, full}, "null"},
      {{full, texts, each, none}, "[0<</S/D/St1>>]"},
      {{plain, annex, full, roman, texts}, "[0<</S/D>>2<</S/D/P(A-)>>4<</S/D/St3>>6<</S/r>>8<</S/D/St5>>]"},
      {{roman, damaged, behind}, "[0<</S/r>>2<</S/D/St1>>]"},
      {{plates, none, plates}, "[0<</P(Plate)>>2<</S/D/St1>>4<</P(Plate)>>]"},
      {{"0<</S/D/St 17>>", full}, "[0<</S/D/St17>>]"},
      {{full, none, annex}, "[0<</S/D/St3>>2<</S/D/P(A-)>>]", 2},
      {{"0<</S/D>>1<</S/r>>", none, annex}, "[0<</S/D/St2>>2<</S/D/P(A-)>>]", 2}};
  for (const auto& [files, labels, deleted] : cases) {
    for (const std::string& nums : files)
      merge(twoPages(nums.empty() ? "" : "/PageLabels<</Nums[" + nums + "]>>"));
    // Deleting comes after the merging, so the pages that stay must keep the numbers they had:
    // with two gone, the next starts at 3.
    for (int i = 0; i < deleted; ++i) rbpdfDeletePage(pdf, 1);
    close();
    EXPECT_EQ(show("Root/PageLabels/Nums"), labels);
    SetUp();
  }
}

// A label without a number style names one page and does not count on. Unlike a numbered one, it
// leaves the roman pages of the next file alone, whether it is set before or after the merging.
// The value -1 leaves /St out.
TEST_F(Importing, NamesThatTheCallerGivesLeaveTheLabelsOfLaterFiles) {
  for (const bool isEarly : {true, false}) {
    const auto nameCover = [&] { rbpdfAddPageLabelA(pdf, 1, plfNone, "Cover", -1); };
    rbpdfAppend(pdf);
    rbpdfEndPage(pdf);
    if (isEarly) nameCover();
    merge(twoPages("/PageLabels<</Nums[0<</S/r>>]>>"));
    merge(twoPages());
    if (!isEarly) nameCover();
    close();
    EXPECT_EQ(show("Root/PageLabels/Nums"), "[0<</P(Cover)>>1<</S/r>>3<</S/D/St1>>]");
    SetUp();
  }
}

// The catalogue is imported when its page is already deleted. Its labels find no page, and they
// must not cling to the two pages that are merged next.
TEST_F(Importing, AFileFollowsOneWhosePagesAndLabelsAreGone) {
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  open(kBook);
  takePage(2);
  rbpdfDeletePage(pdf, 1);
  rbpdfImportCatalogObjects(pdf);
  EXPECT_EQ(merge(twoPages()), 2);
  close();
  EXPECT_EQ(show("Root/PageLabels"), "null");
}

// All pages link to the second, and so does the bookmark. The last two share a field.
TEST_F(Importing, LinksAndBookmarksLeadToTheCopiesThatAreLeft) {
  // The text stops inside the /Annots array, so that a page can close it at once or add its widget
  // first.
  const std::string page =
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest[4 0 R/Fit]>>";
  const std::string widget = "<</Subtype/Widget/F 4/Parent 8 0 R/Rect[0 0 9 9]>>";
  const std::string file =
      SmallPdf({"<</Type/Catalog/Pages 2 0 R/Outlines<</First 7 0 R>>/AcroForm<</Fields[8 0 R]>>>>",
                "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R 6 0 R]/Count 4>>", page + "]>>", page + "]>>",
                page + " 9 0 R]>>", page + " 10 0 R]>>", "<</Title(a)/Dest[4 0 R/Fit]>>",
                "<</T(name)/FT/Tx/Kids[9 0 R 10 0 R]>>", widget, widget});
  struct Case {
    std::string steps;     // a page of the input; -n deletes a page of the document; b brings the bookmark
    std::string links;     // where they lead from each page that is left; these count from 'a'
    std::string bookmark;  // where it leads
  };
  // In 12234b page 1 leads to the first copy of page 2, each copy to itself, and later pages to
  // the second copy. In 1232-2b the first copy is deleted after pages 1 and 3 had been tied to it,
  // so their links lead nowhere, while the bookmark takes the copy that is left.
  const Case cases[] = {{"12234b", "bbccc", "b"}, {"1232-2b", "..c", "c"}, {"123-22b", "c.c", "c"},
                        {"12-212b", ".cc", "c"},  {"b12-1-12", "a", "a"},  {"1212-4b", "bb.", "b"}};
  for (const auto& [steps, links, bookmark] : cases) {
    SCOPED_TRACE(steps);
    open(file);
    rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage | ifAllPageObjects);
    for (size_t i = 0; i < steps.size(); ++i) {
      if (steps[i] == 'b') {
        rbpdfImportBookmarks(pdf);
      } else if (steps[i] == '-') {
        // The digit after the minus belongs to the same step, so the index moves on here as well.
        rbpdfDeletePage(pdf, static_cast<uint32_t>(steps[++i] - '0'));
      } else {
        takePage(static_cast<uint32_t>(steps[i] - '0'));
      }
    }
    close();
    // The link's target and the page tree give the same reference when they mean the same page.
    // The search therefore relies on a target that is either null or a page of the document.
    const auto pageAt = [&](const std::string& dest) {
      const std::string target = show(dest + "/1");
      for (char name = 'a'; target != "null"; ++name) {
        if (show("pages/" + std::to_string(name - 'a' + 1)) == target) return name;
      }
      return '.';
    };
    std::string found;
    for (size_t i = 1; i <= links.size(); ++i)
      found += pageAt("pages/" + std::to_string(i) + "/Annots/1/Dest");
    EXPECT_EQ(found, links);
    EXPECT_EQ(std::string(1, pageAt("trailer/Root/Outlines/First/Dest")), bookmark);
    SetUp();
  }
}

// A caller stamps a book page by page, and takes the one with a form as it is.
TEST_F(Importing, BookmarksAndLabelsLeadToPagesThatBecameTemplates) {
  // In each round one page is taken as a page and the other is placed as a template on a new page.
  // Links known from the catalogue must reach both kinds.
  for (const uint32_t withForm : {1, 2}) {
    open(kBook);
    rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
    rbpdfImportCatalogObjects(pdf);
    for (const uint32_t page : {1, 2}) {
      if (page == withForm) {
        takePage(page);
        continue;
      }
      rbpdfAppend(pdf);
      rbpdfPlaceTemplate(pdf, rbpdfImportPage(pdf, page), 0, 0, 0, 0);
      rbpdfEndPage(pdf);
    }
    close();
    EXPECT_HAS(says("mutool show", "outline"), "\"End\"#page=2");
    EXPECT_HAS(says("mutool show", "outline"), "\"Loop\"#page=1");
    if (withForm == 2) {
      EXPECT_EQ(show("Root/PageLabels/Nums"), "[0<</S/r>>1<</S/D/St7/P(A-)>>]");
    }
    SetUp();
  }
}

// Programs that cut a part out of a file leave references to pages that are gone.
TEST_F(Importing, WhatLedToPagesThatWereCutOutLeadsNowhere) {
  // Object 99 does not exist. The broken bookmark loses its destination, but the chain goes on to
  // the next one, which still leads to page 2.
  merge(twoPages("/Outlines<</First 8 0 R>>/Dests<</gone[99 0 R/Fit]>>",
                 {"<<>>", "<</Title(a)/Dest[99 0 R/Fit]/Next 9 0 R>>", "<</Title(b)/Dest[4 0 R/Fit]>>"},
                 "/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest[99 0 R/Fit]>>]"));
  TPDFNamedDest dest;
  // The input stays open after the merge and can still be asked; a lost page is reported as 0.
  EXPECT_TRUE(rbpdfGetInNamedDest(pdf, 0, &dest) && dest.DestPage == 0);
  close();
  EXPECT_EQ(show("Root/Outlines/First/Dest pages/1/Annots/1/Dest Root/Names/Dests"), "nullnullnull");
  EXPECT_HAS(says("mutool show", "outline"), "\"b\"#page=2");
}

// Reading own keys stops after 1000, K0 to K999, with one message. The title stands behind all
// 20000 and must be found nevertheless.
TEST_F(Importing, WarnsOfEndlessDocumentInformation) {
  std::string info = "<<";
  for (int i = 0; i < 20000; ++i) info += "/K" + std::to_string(i) + "(v)";
  open(twoPages({}, {info + "/Title(Kept)>>"}));
  rbpdfImportDocInfo(pdf);
  EXPECT_EQ(pdf.TakeErrors(), "ImportDocInfo: Error reading dictionary!\n");
  close();
  EXPECT_EQ(show("Info/K999 Info/K1000 Info/Title"), "(v)null(Kept)");
}

// Each level has two items, at 8 + 2 * level and the number after it, and the first leads down a
// level. The deepest leads to object 1008, which does not exist. All 1000 items must arrive
// despite the nesting.
TEST_F(Importing, LosesNoBookmarkOfADeepOutline) {
  constexpr int kDepth = 500;
  std::vector<std::string> items = {"<<>>"};
  for (int level = 0; level < kDepth; ++level) {
    const int own = 8 + 2 * level;
    items.push_back("<</Title(a)/Next " + std::to_string(own + 1) + " 0 R/First " + std::to_string(own + 2) +
                    " 0 R>>");
    items.push_back("<</Title(b)>>");
  }
  open(twoPages("/Outlines<</First 8 0 R>>", items));
  EXPECT_EQ(rbpdfImportBookmarks(pdf), 2 * kDepth);
}

// The two parts of the article form a ring, 9 to 10 and back, and the thread starts at 10, which
// lies on page 2. It is thus met in another order than it is read.
const std::string kArticle =
    twoPages({},
             {"<<>>", "<</F 10 0 R/I<</Title(Story)>>>>", "<</N 10 0 R/V 10 0 R/R[1 1 2 2]>>",
              "<</T 8 0 R/N 9 0 R/V 9 0 R/R[3 3 4 4]>>"},
             "/B[9 0 R]", "/B[10 0 R]");

// The start must stay the part of page 2, [3 3 4 4], although page 1 is imported first. The second
// thread of the same title is kept under a changed one.
TEST_F(Importing, LinksArticlesInTheirOrder) {
  merge(kArticle);
  merge(kArticle);
  close();
  EXPECT_EQ(show("Root/Threads/1/I/Title Root/Threads/1/F/R Root/Threads/1/F/N/R"), "(Story)[3344][1122]");
  EXPECT_HAS(show("Root/Threads/2/I/Title"), "Duplicatetitle");
}

// A callback result other than 0 stops the import at page 2, and the number of the last finished
// page comes back. The thread must be usable with the part that did arrive.
TEST_F(Importing, CanBeCancelled) {
  rbpdfSetProgressProc(pdf, nullptr, nullptr, [](const void*, int32_t page) -> int32_t { return page == 2; });
  EXPECT_EQ(merge(kArticle), 1);
  close();
  EXPECT_EQ(show("Root/Threads/1/F/N/R"), "[1122]");
}

// The callback closes the input, or frees the document, while the import is still working with
// them. The import has to notice this and return a negative number. No closing follows, since the
// document may be gone.
TEST_F(Importing, SurvivesACallbackThatTakesEverythingAway) {
  rbpdfSetProgressProc(pdf, static_cast<IPDF*>(pdf), nullptr, [](const void* data, int32_t page) {
    IPDF* engine = static_cast<IPDF*>(const_cast<void*>(data));
    if (page == 1) rbpdfCloseImportFile(engine);
    if (page == 2) rbpdfFreePDF(engine);
    return 0;
  });
  EXPECT_LT(merge(kBook), 0);
}

// The input is opened once and serves two documents, so neither closing nor creating one may shut
// it. Taking the setting back does not shut it either; freeing does.
TEST_F(Importing, KeepsAGlobalInputForTheNextDocument) {
  open(kBook);
  rbpdfSetUseGlobalImpFiles(pdf, true);
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(rbpdfImportPDFFile(pdf, 0, 1, 1), 2);
    close();
    EXPECT_EQ(says("pdftotext", "-") + show("Root/Lang"), "OneTwo(de)");
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
  }
  rbpdfSetUseGlobalImpFiles(pdf, false);
  EXPECT_EQ(rbpdfGetInPageCount(pdf), 2);
  rbpdfFreePDF(pdf);
  EXPECT_LT(rbpdfGetInPageCount(pdf), 0);
}

// The name is listed twice for one object but must be written once, hence the null behind the
// pair. Box and annotation keep their size although the pages are scaled by 2.
TEST_F(Importing, BringsNamedTemplates) {
  open(twoPages("/Names<</Templates<</Names[(spare)8 0 R(spare)8 0 R]>>>>",
                {"<<>>", "<</Type/Template/MediaBox[0 0 7 7]/Contents 9 0 R/Annots[10 0 R]>>",
                 StreamOf("0 0 5 5 re f"), "<</Subtype/Square/Rect[0 0 5 5]>>"}));
  rbpdfImportPDFFile(pdf, 1, 2, 2);
  close();
  EXPECT_EQ(show("Root/Names/Templates/Names/2/MediaBox Root/Names/Templates/Names/3"), "[0077]null");
  EXPECT_EQ(show("Root/Names/Templates/Names/2/Annots/1/Rect"), "[0055]") << "as unscaled as its page";
}

}  // namespace
