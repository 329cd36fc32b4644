// CheckConformance on documents of our own and on small imported files. Preflight judges what is called
// PDF/A.
#include <gtest/gtest.h>
#include <zlib.h>

#include <cstring>
#include <fstream>
#include <string>
#include <vector>

#include "foundation/errors.h"
#include "import/importing.h"

using namespace Vidudi;

namespace {

// The tests read their colour profiles from the directory of Ghostscript and fail on a machine
// without them.
const std::string kProfiles = "/usr/share/color/icc/ghostscript/";
const std::string kRGBProfile = kProfiles + "srgb.icc";
const std::string kCMYKProfile = kProfiles + "default_cmyk.icc";
const std::string kHelvetica = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>";

// Runs the validator as a process of its own and judges by the words of its report, not by an exit
// code. A Java that does not start is thus a failure too, with its output as the message. The path
// stands between single quotes and must not contain one.
testing::AssertionResult IsPDFA(const std::string& path) {
  std::string jars;
  for (const char* jar :
       {"pdfbox2", "fontbox2", "preflight", "xmpbox", "commons-logging", "javax.activation", "jaxb-api"}) {
    jars += "/usr/share/java/" + std::string(jar) + ".jar:";
  }
  // The option keeps Java to its quick first compiler, which suits a process that ends after one
  // file.
  const std::string report = OutputOf("java -XX:TieredStopAtLevel=1 -cp " + jars +
                                      " org.apache.pdfbox.preflight.Validator_A1b '" + path + "'");
  if (report.find("is a valid") != std::string::npos) return testing::AssertionSuccess();
  return testing::AssertionFailure() << report;
}

// A file of one page. The further objects count from 5.
struct Input {
  // Many tests fill these members by position, so their order matters: content, resources, further
  // objects, keys of the page, keys of the catalog. The defaults let the others name only what
  // they need.
  std::string content = {};
  std::string resources = {};
  std::vector<std::string> objects = {};
  std::string pageKeys = {};
  std::string catalogKeys = {};

  // The place in the list is the object number: 1 is the catalog, 2 the page tree, 3 the page and
  // 4 its content. An object inserted among these would shift every "5 0 R" in the tests.
  std::string File() const {
    std::vector<std::string> all = {
        "<</Type/Catalog/Pages 2 0 R" + catalogKeys + ">>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<<" + resources + ">>" +
            pageKeys + ">>",
        StreamOf(content)};
    all.insert(all.end(), objects.begin(), objects.end());
    return SmallPdf(all);
  }
};

// Expects the profile as the first of the further objects.
const std::string kIntentOfObject5 =
    "/OutputIntents[<</S/GTS_PDFA1/OutputConditionIdentifier(X)/DestOutputProfile 5 0 R>>]";

// The buffer starts at the largest size that zlib may need, and compress2() sets `size` to what it
// used. The level changes the packed bytes but not what they unpack to, as the test of repacked
// profiles needs.
std::string packedBy(int level, const std::string& text) {
  std::string packed(compressBound(static_cast<uLong>(text.size())), '\0');
  auto size = static_cast<uLongf>(packed.size());
  compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()),
            static_cast<uLong>(text.size()), level);
  return packed.substr(0, size);
}

// Such a form has no /Resources unless `keys` brings them, and several tests depend on that.
std::string formOf(const std::string& content, const std::string& keys = {}) {
  return StreamOf(content, "/Subtype/Form/BBox[0 0 200 200]" + keys);
}

// check() hands the fixture itself to the font callback, so a test steers the answers through the
// members below and reads in `asked` what was requested. startAgain() resets none of them: in a
// loop they carry over from one case to the next.
class Conformance : public Importing {
 protected:
  void SetUp() override {
    Importing::SetUp();
    // Added once for each test. Cases that follow startAgain() use these fonts without adding the
    // path again, so they rely on its outliving rbpdfFreePDF().
    rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/liberation", false);
  }

  // Fonts can be replaced here, but there is no callback for profiles. Plain colours therefore
  // have to be covered by an output intent, and the result tells which kind is needed.
  int32_t check(int32_t type = ctPDFA_1b_2005, uint32_t options = coDefault) {
    return rbpdfCheckConformance(pdf, type, options, this, &onFontNotFound, nullptr);
  }
  int32_t checkWithProfiles() {
    const auto replace = [](const void* data, int32_t type, int32_t space) {
      // Every type other than ictRGB gets the CMYK profile.
      return rbpdfReplaceICCProfile(static_cast<IPDF*>(const_cast<void*>(data)), space,
                                    (type == ictRGB ? kRGBProfile : kCMYKProfile).c_str());
    };
    return rbpdfCheckConformance(pdf, ctPDFA_1b_2005, coDefault, static_cast<IPDF*>(pdf), nullptr, replace);
  }
  // A file with a red page and this output intent, or none.
  void openRed(const std::string& profile) {
    Input input{"1 0 0 rg 0 0 9 9 re f"};
    if (!profile.empty()) {
      // The profile becomes object 5, to which the intent refers. /N 3 states its three
      // components, so only RGB profiles may be passed.
      input.objects = {StreamOf(ReadFile(profile), "/N 3")};
      input.catalogKeys = kIntentOfObject5;
    }
    // The flags are set before the file is opened and stay in force for whatever the test imports
    // from it.
    rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage | ifPrepareForPDFA);
    open(input.File());
  }
  void mergeRed(const std::string& profile) {
    openRed(profile);
    // One past the last page, so that two calls in a row make pages 1 and 2.
    rbpdfImportPDFFile(pdf, rbpdfGetPageCount(pdf) + 1, 1, 1);
  }
  // Only x varies. The squares are 9 wide, so calls with 20, 40 and 60 do not touch one another.
  void drawRed(double x) {
    rbpdfSetFillColor(pdf, PDF_RED);
    rbpdfRectangle(pdf, x, 20, 9, 9, fmFill);
  }
  // Begins a new document at the same path, so a result that is still needed must be read before
  // this. The messages are dropped so that the next comparison sees only those of its own case.
  void startAgain() {
    rbpdfFreePDF(pdf);
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    pdf.TakeErrors();
  }
  void paint(int32_t space, uint32_t color) {
    rbpdfAppend(pdf);
    rbpdfSetColorSpace(pdf, space);
    rbpdfSetFillColor(pdf, color);
    rbpdfRectangle(pdf, 10, 10, 50, 50, fmFill);
    rbpdfEndPage(pdf);
  }
  void write(const char* font, const char* text) {
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, font, fsRegular, 12, false, cp1252);
    rbpdfWriteTextA(pdf, 20, 20, text, static_cast<uint32_t>(std::strlen(text)));
    rbpdfEndPage(pdf);
  }
  // Two lines of heading are skipped. The column is counted from the end because the type of a
  // font, such as "CID TrueType", contains blanks: after "emb" come "sub", "uni" and the two
  // numbers of the object. Two embedded fonts give "yesyes".
  std::string embeddedColumn() const { return says("pdffonts", "| awk 'NR > 2 {print $(NF-4)}'"); }

  std::string asked;  // name, index and whether it is a symbol font
  // What the callback returns. Zero lets the check go on, and the test with -1 expects kCanceled.
  int32_t answer = 0;
  // With null, and no file either, the callback replaces nothing and the font stays without a
  // program.
  const char* standIn = "Liberation Sans";
  const char* standInFile = nullptr;  // is only named
  // Lets the callback free the document while the check is still running.
  bool freesDocument = false;

 private:
  static int32_t onFontNotFound(const void* data, const void* font, const char* name, uint32_t style,
                                int32_t index, int32_t isSymbolic) {
    auto& test = *static_cast<Conformance*>(const_cast<void*>(data));
    // Each request adds one piece, such as "Helvetica 4;" or "Symbol 12 symbols;", so the tests
    // see the number and the order of requests as well.
    test.asked += std::string(name) + " " + std::to_string(index) + (isSymbolic ? " symbols;" : ";");
    IPDF* pdf = test.pdf;
    // A file takes precedence over a name. Its result is returned directly, so `answer` and
    // `freesDocument` have no effect in that case.
    if (test.standInFile) return pdf->ReplaceFontExA(font, test.standInFile, false);
    if (test.standIn) pdf->ReplaceFontA(font, test.standIn, style, true);
    if (test.freesDocument) rbpdfFreePDF(test.pdf);
    return test.answer;
  }
};

TEST_F(Conformance, ADocumentOfOurOwnPassesPreflight) {
  rbpdfSetDocInfoW(pdf, diTitle, u"Grüße & <more>");
  rbpdfSetDocInfoA(pdf, diSubject, "What is kept");
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Liberation Serif", fsRegular, 14, true, cpUnicode);
  rbpdfWriteTextW(pdf, 50, 780, u"Embedded Ελληνικά", 17);
  rbpdfSetFontA(pdf, "Liberation Mono", fsRegular, 14, false, cp1252);
  rbpdfWriteTextA(pdf, 50, 760, "Only named", 10);
  rbpdfSetFontA(pdf, "Helvetica", fsBold, 14, false, cp1252);
  rbpdfSetFillColor(pdf, 0x2040C0);
  rbpdfWriteTextA(pdf, 50, 740, "Standard", 8);
  // Two pictures of 2 by 2 pixels as plain text: P3 holds three numbers a pixel, P2 one. The
  // document thereby has both RGB and gray images.
  const std::string color = "P3 2 2 255 255 0 0 0 255 0 0 0 255 9 9 9\n", gray = "P2 2 2 255 0 80 160 255\n";
  rbpdfInsertImageFromBuffer(pdf, 50, 600, 100, 100, color.data(), color.size(), 1);
  rbpdfInsertImageFromBuffer(pdf, 160, 600, 100, 100, gray.data(), gray.size(), 1);
  rbpdfWebLinkA(pdf, 50, 736, 80, 16, "https://example.com/");
  rbpdfFileLink(pdf, 50, 700, 80, 16, "other.txt");
  rbpdfTextAnnotA(pdf, 300, 700, 100, 50, "Author", "A note", aiNote, false);
  rbpdfFreeTextAnnotA(pdf, 300, 600, 150, 50, "Author", "Free text", taLeft);
  rbpdfSetTextFieldValueExW(pdf, rbpdfCreateTextField(pdf, "name", -1, false, 0, 50, 500, 150, 20),
                            u"Filled in");
  rbpdfEndPage(pdf);
  rbpdfAddBookmarkA(pdf, "Start", -1, 1, true);
  rbpdfAddJavaScriptA(pdf, "script", "app.beep();");
  rbpdfAttachFileEx(pdf, "secret", 6, "a.txt", "", false);

  ASSERT_EQ(check(), niRGB) << pdf.TakeErrors();
  EXPECT_EQ(
      pdf.TakeErrors(),
      "CheckConformance: One or more embedded files were deleted!\nCheckConformance: 1 Actions deleted!\n"
      "CheckConformance: Print flag of 1 annotations changed to printable!\n");
  // The first check has named the kind of profile that is wanted. With it in place, the second
  // finds nothing left to ask for.
  rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
  EXPECT_EQ(check(), niNone);
  close();
  EXPECT_TRUE(IsPDFA(path));
  // The value of the field and the free text are drawn by annotations, not by the page, so this
  // also shows that their pictures have survived. Blanks are stripped from the output.
  EXPECT_EQ(says("pdftotext -raw", "-"), "EmbeddedΕλληνικάOnlynamedStandardFilledinFreetext");
  EXPECT_EQ(embeddedColumn().find("no"), std::string::npos);
  EXPECT_EQ(ReadFile(path).find("secret"), std::string::npos);
}

TEST_F(Conformance, AnImportedFileLosesWhatIsForbiddenAndNotSeen) {
  // Each part tries one rule: a transfer function, text in the invisible mode 3, a form with
  // transparency that the page lists but does not draw, a link that leads on to a Launch action,
  // and a mask that names a colour space.
  merge(Input{
      .content = "/Tr gs /Used Do 0 0 0 1 k BT/F 12 Tf 20 20 Td(Seen)Tj/G 9 Tf 3 Tr(unseen)Tj ET /M Do",
      .resources = "/Font<</F 5 0 R/G 6 0 R>>/XObject<</Used 7 0 R/Unused 8 0 R/M 9 0 R>>"
                   "/ExtGState<</Tr<</TR/Identity>>/Half<</ca .5>>>>",
      .objects = {kHelvetica, "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
                  formOf("0 0 9 9 re f", "/Resources<<>>/Group<</S/Transparency>>/LastModified(D:2020)"),
                  formOf("/A gs", "/Resources<</ExtGState<</A<</CA .5>>>>>>"),
                  StreamOf("x",
                           "/Subtype/Image/Width 1/Height 1/ImageMask true/BitsPerComponent 1"
                           "/ColorSpace/DeviceGray")},
      .pageKeys = "/Group<</S/Transparency>>/Annots["
                  "<</Subtype/Link/F 4/Rect[0 0 9 9]/A<</S/URI/URI(a)/Next<</S/Launch/F(b)>>>>>>"
                  "<</Subtype/Stamp/F 4/Rect[0 0 9 9]/AP<</N 8 0 R>>>>"
                  "<</Subtype/Square/F 4/Rect[0 0 9 9]/CA .5/AP<</N 7 0 R>>>>]"}
            .File());
  ASSERT_EQ(check(), niCMYK) << pdf.TakeErrors();
  EXPECT_EQ(asked, "Helvetica 4;");
  EXPECT_EQ(pdf.TakeErrors(),
            "CheckConformance: Removed 1 transfer functions in extendet graphic states!\n"
            "CheckConformance: 1 Actions deleted!\nCheckConformance: 1 Damaged annotations deleted!\n");
  rbpdfAddRenderingIntent(pdf, kCMYKProfile.c_str());
  close();
  EXPECT_TRUE(IsPDFA(path));
}

TEST_F(Conformance, RefusesWhatItMayNotDeleteAndLeavesNoDocument) {
  const std::string image = "/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray";
  // Some of the numbers lie just past a limit of PDF 1.4: reals end at 32767, and strings at 65535
  // bytes, so 65536 letters are one too many. The profile is made one of version 4 by its byte 8,
  // where ICC keeps the major version. In the last case two forms draw each other, so the search
  // for transparency has to end in spite of the loop.
  const struct {
    Input input;
    int32_t error;
    // Zero in the cases where the default options would let the check take the offending entry out
    // instead of refusing.
    uint32_t options = coDefault;
  } cases[] = {
      {{"/A gs", "/ExtGState<</A<</ca .5>>>>"}, kHasTransparency},
      {{"1 0 0 rg 0 0 9 9 re f 0 0 0 1 k 0 0 9 9 re f"}, kMixedDeviceSpaces},
      {{"0 0 m 50000.5 0 9 9 99 99 c S"}, kNumberExceedsLimits},
      {{"BT 32767.5 Tz ET"}, kNumberExceedsLimits},
      {{"/A gs", "/ExtGState<</A<</Font[5 0 R 32767.5]>>>>", {kHelvetica}}, kNumberExceedsLimits},
      {{"BT/F 9 Tf(" + std::string(65536, 'a') + ")Tj ET", "/Font<</F 5 0 R>>", {kHelvetica}},
       kWrongStringLength},
      {{"/A gs", "/ExtGState<</A<</TR<</FunctionType 2/Domain[0 1]/N 1/C0[1]/C1[0]>>>>>>"},
       kHasTransferFunctions,
       0},
      {{"BI/W 1/H 1/BPC 8/CS/G/Intent/Odd ID a EI"}, kBadRenderingIntent, 0},
      {{"/I Do", "/XObject<</I 5 0 R>>", {StreamOf("xx", image + "/BitsPerComponent 16")}},
       kColorDepthUnsupported},
      {{"/OC/L BDC EMC",
        "/Properties<</L 5 0 R>>",
        {"<</Type/OCG/Name(a)>>"},
        "",
        "/OCProperties<</OCGs[5 0 R]/D<<>>>>"},
       kHasLayers},
      {{"BT/F 9 Tf<0041>Tj ET", "/Font<</F 5 0 R>>", {kHelvetica}}, kMissingGlyph},
      {{"/C cs",
        "/ColorSpace<</C[/ICCBased 5 0 R]>>",
        {StreamOf(ReadFile(kRGBProfile).replace(8, 1, "\4"), "/N 3")}},
       kICCVersionUnsupported},
      // The picture of the stamp fails first. What it draws is no better on the page.
      {{"/Even Do",
        "/XObject<</Even 5 0 R>>",
        {formOf("/Odd Do", "/Resources<</XObject<</Odd 6 0 R>>>>"),
         formOf("/Even Do /A gs", "/Resources<</XObject<</Even 5 0 R>>/ExtGState<</A<</ca .5>>>>>>"),
         formOf("q /Odd Do Q", "/Resources<</XObject<</Odd 6 0 R>>>>")},
        "/Annots[<</Subtype/Stamp/F 4/Rect[0 0 9 9]/AP<</N 7 0 R>>>>]"},
       kHasTransparency},
  };
  for (const auto& [input, error, options] : cases) {
    startAgain();
    merge(input.File());
    EXPECT_EQ(check(ctPDFA_1b_2005, options), asFatal(error)) << input.content << pdf.TakeErrors();
    // After a fatal error there is no document left, so nothing can be closed and no
    // half-converted file is taken for a result.
    EXPECT_FALSE(rbpdfCloseFile(pdf));
  }
}

TEST_F(Conformance, DeletesInteractivePartsOnlyWhereTheOptionsAllow) {
  // Each row names the one option that permits the removal, the error without it, and the message
  // with it. The empty message belongs to flattening: the field is turned into page content, and
  // nothing is reported as lost.
  const struct {
    void (*add)(IPDF*);
    uint32_t option;
    int32_t refusal;
    std::string warning;
  } cases[] = {
      {[](IPDF* p) { rbpdfAddJavaScriptA(p, "a", "1;"); }, coDeleteActionsAndScripts, kHasScripts,
       "1 JavaScripts deleted!"},
      {[](IPDF* p) {
         rbpdfAddActionToObj(p, otPageLink, oeOnMouseUp, rbpdfCreateJSActionA(p, "1;"),
                             rbpdfPageLink(p, 1, 1, 9, 9, 1));
       },
       coDeleteActionsAndScripts, kHasProhibitedActions, "1 Actions deleted!"},
      {[](IPDF* p) {
         rbpdfSetAnnotFlagsEx(p, rbpdfTextAnnotA(p, 1, 1, 90, 90, "", "x", aiNote, false), afHidden);
       },
       coDeleteMultiMediaContents, kHasMultimedia, "1 Prohibited annotations deleted!"},
      {[](IPDF* p) { rbpdfAttachFileEx(p, "x", 1, "a", "", false); }, coDeleteEmbeddedFiles,
       kHasEmbeddedFiles, "One or more embedded files were deleted!"},
      {[](IPDF* p) { rbpdfCreateTextField(p, "a", -1, false, 0, 1, 1, 90, 20); }, coFlattenFormFields,
       kHasFormFields, ""},
  };
  for (const auto& [add, option, refusal, warning] : cases) {
    // The initialised capture makes a variable of the structured binding, for compilers that do
    // not let a lambda capture the binding itself.
    const auto checkWith = [&, add = add](uint32_t options) {
      startAgain();
      rbpdfAppend(pdf);
      add(pdf);
      rbpdfEndPage(pdf);
      return check(ctPDFA_1b_2005, options);
    };
    // First all defaults except this option, then this option alone. So the refusal stems from the
    // missing bit, and the removal needs no other.
    EXPECT_EQ(checkWith(coDefault & ~option), refusal);
    EXPECT_GE(checkWith(option), 0);
    // The second checkWith() has begun a new document and dropped the messages of the refusal, so
    // only the warning of the removal is left.
    EXPECT_EQ(pdf.TakeErrors(), warning.empty() ? "" : "CheckConformance: " + warning + "\n");
    close();
    // All four keys are searched for in every case, since none of the removed parts may stay
    // behind as an object that nothing refers to.
    for (const char* key : {"/JavaScript", "/EmbeddedFile", "/Subtype/Text", "/Widget"}) {
      EXPECT_EQ(ReadFile(path).find(key), std::string::npos) << key;
    }
  }
}

TEST_F(Conformance, TellsOfFieldsThatAreSeenAndDoNotPrint) {
  // With 0 the field is seen on the screen but not on paper, so its removal changes what a reader
  // sees and is reported. A printing field stays, and a hidden one showed nothing: both pass in
  // silence.
  for (const int32_t flags : {0, int32_t{ffPrint}, int32_t{ffHidden}}) {
    startAgain();
    rbpdfAppend(pdf);
    const int32_t field = rbpdfCreateTextField(pdf, "name", -1, false, 0, 50, 500, 150, 20);
    rbpdfSetTextFieldValueExW(pdf, field, u"Margaret");
    rbpdfEndPage(pdf);
    rbpdfSetFieldFlags(pdf, field, flags, true);
    EXPECT_GE(check(), 0);
    EXPECT_EQ(pdf.TakeErrors(), flags ? "" : "CheckConformance: 1 Prohibited annotations deleted!\n");
  }
}

// Fields that do not print are removed, but only one that showed something is worth a message.
// Each pair of rows differs in just that: a box on or off, a button with or without caption, a
// list with or without a chosen entry.
TEST_F(Conformance, AFieldThatShowsNothingIsNoLoss) {
  const struct {
    const char* name;
    int32_t (*create)(IPDF* pdf);
    bool isLoss;
  } cases[] = {
      {"empty text", [](IPDF* p) { return rbpdfCreateTextField(p, "t", -1, false, 0, 50, 500, 99, 20); },
       false},
      {"background",
       [](IPDF* p) {
         rbpdfSetFieldBackColor(p, PDF_WHITE);
         return rbpdfCreateTextField(p, "t", -1, false, 0, 50, 500, 99, 20);
       },
       true},
      {"border",
       [](IPDF* p) {
         rbpdfSetFieldBorderColor(p, PDF_BLACK);
         return rbpdfCreateTextField(p, "t", -1, false, 0, 50, 500, 99, 20);
       },
       true},
      {"box off", [](IPDF* p) { return rbpdfCreateCheckBox(p, "c", "Yes", false, -1, 50, 500, 20, 20); },
       false},
      {"box on", [](IPDF* p) { return rbpdfCreateCheckBox(p, "c", "Yes", true, -1, 50, 500, 20, 20); }, true},
      {"caption", [](IPDF* p) { return rbpdfCreateButtonA(p, "b", "Send", -1, 50, 500, 99, 20); }, true},
      {"no caption", [](IPDF* p) { return rbpdfCreateButtonA(p, "b", "", -1, 50, 500, 99, 20); }, false},
      {"choice",
       [](IPDF* p) {
         const int32_t field = rbpdfCreateComboBox(p, "l", false, -1, 50, 500, 99, 20);
         rbpdfAddValToChoiceField(p, field, "a", "Austria", true);
         return field;
       },
       true},
      {"no choice",
       [](IPDF* p) {
         const int32_t field = rbpdfCreateComboBox(p, "l", false, -1, 50, 500, 99, 20);
         rbpdfAddValToChoiceField(p, field, "a", "Austria", false);
         return field;
       },
       false},
  };
  for (const auto& [name, create, isLoss] : cases) {
    startAgain();
    rbpdfAppend(pdf);
    // Without these two lines a default background or border could count as something seen. A row
    // that wants one sets it again in its own function.
    rbpdfSetFieldBackColor(pdf, NO_COLOR);
    rbpdfSetFieldBorderColor(pdf, NO_COLOR);
    const int32_t field = create(pdf);
    rbpdfEndPage(pdf);
    // Zero takes away the print flag, which is what makes the check remove the field at all.
    EXPECT_TRUE(rbpdfSetFieldFlags(pdf, field, 0, true)) << pdf.TakeErrors();
    EXPECT_GE(check(), 0);
    EXPECT_EQ(pdf.TakeErrors(), isLoss ? "CheckConformance: 1 Prohibited annotations deleted!\n" : "")
        << name;
  }
}

// A field from a file is its value and what its picture shows.
TEST_F(Conformance, AnImportedFieldIsLostWithItsValueOrPicture) {
  // Object 6 is the picture, made from the second column. The rows with buttons name it for the
  // state "On" only, so a button in the state "Off" has no picture to show.
  const std::string text = "/FT/Tx/AP<</N 6 0 R>>";
  const struct {
    std::string keys, picture;
    bool isLoss;
  } cases[] = {
      {text + "/MK<</BC[0]>>", "/Tx BMC EMC", false},
      {text + "/MK<</BC[0]>>", "/Tx BMC BT/F 9 Tf( )Tj ET EMC", false},
      {text + "/MK<</BC[0]>>", "/Tx BMC BT/F 9 Tf(a)Tj ET EMC", true},
      {text, "1 g 0 0 99 20 re f", true},
      {text, "0 0 99 20 re W n", false},
      {text, "/Tx BMC BT/Missing 9 Tf ET EMC", false},
      {text + "/V(a)", "/Tx BMC BT/Missing 9 Tf(a)Tj ET EMC", true},
      // Only some viewers show these.
      {text + "/V(a)", "/Tx BMC EMC", true},
      {text + "/V(a)/Ff 8192", "/Tx BMC EMC", true},
      {"/FT/Ch/Ff 131072/Opt[(a)(b)]/V(b)/AP<</N 6 0 R>>", "", true},
      {"/FT/Ch/Ff 131072/Opt[(a)(b)]/AP<</N 6 0 R>>", "", false},
      {"/FT/Btn/V/On/AS/On/AP<</N<</On 6 0 R>>>>", "", true},
      {"/FT/Btn/V/Off/AS/Off/AP<</N<</On 6 0 R>>>>", "", false},
  };
  for (const auto& [keys, picture, isLoss] : cases) {
    startAgain();
    const std::string font = "/Resources<</Font<</F 7 0 R>>>>";
    // The widget has no /F and thus no print flag, so in every row it is removed and only the
    // message is in question. Its rectangle is 99 by 20, the size that the filled and the clipping
    // rectangle of the table cover. The font /Missing is in neither list of resources.
    merge(Input{.objects = {"<</Subtype/Widget/T(a)/Rect[9 9 108 29]" + keys + ">>", formOf(picture, font),
                            kHelvetica},
                .pageKeys = "/Annots[5 0 R]",
                .catalogKeys = "/AcroForm<</Fields[5 0 R]/DR<</Font<</F 7 0 R>>>>>>"}
              .File());
    EXPECT_GE(check(), 0);
    EXPECT_EQ(pdf.TakeErrors(), isLoss ? "CheckConformance: 1 Prohibited annotations deleted!\n" : "")
        << keys << picture;
  }
}

// Gray can be expressed by an intent of any kind, so the CMYK profile serves it. RGB next to a
// CMYK intent is asked for again, and so is RGB next to two intents, although one of the two would
// fit.
TEST_F(Conformance, KeepsAnOutputIntentOnlyWhenItIsAloneAndFits) {
  const struct {
    int32_t space;
    std::vector<std::string> intents;
    int32_t needed;
  } cases[] = {
      {csDeviceGray, {}, niGray},
      {csDeviceGray, {kCMYKProfile}, niNone},
      {csDeviceRGB, {kRGBProfile}, niNone},
      {csDeviceRGB, {kCMYKProfile}, niRGB},
      {csDeviceRGB, {kRGBProfile, kCMYKProfile}, niRGB},
      {csDeviceCMYK, {kProfiles + "sgray.icc"}, niCMYK},
  };
  for (const auto& [space, intents, needed] : cases) {
    startAgain();
    paint(space, 0x40);
    for (const std::string& intent : intents) rbpdfAddRenderingIntent(pdf, intent.c_str());
    EXPECT_EQ(check(), needed);
    // The document counts as PDF/A even while the profile is still owed. The caller has to add it
    // before closing.
    EXPECT_EQ(rbpdfGetPDFVersion(pdf), pvPDFA_2005);
    close();
    // Whenever something is needed, the intents that were there are gone from the file. A profile
    // added afterwards is then the only one.
    EXPECT_EQ(ReadFile(path).find("/GTS_PDFA1") != std::string::npos, needed == niNone);
  }
}

TEST_F(Conformance, TheCallerGivesProfilesForNewVersionsAndDeviceColours) {
  // The picture's profile is of version 4 (byte 8 of the header) and has to be exchanged, while
  // the plain RGB and CMYK each get a profile as the default of their space. No device colour then
  // depends on the intent, and niGray is all that remains.
  merge(Input{"/C cs 0 0 9 9 re f 1 0 0 rg 0 0 9 9 re f 0 0 0 1 k 0 0 9 9 re f",
              "/ColorSpace<</C[/ICCBased 5 0 R]>>",
              {StreamOf(ReadFile(kRGBProfile).replace(8, 1, "\4"), "/N 3")}}
            .File());
  EXPECT_EQ(checkWithProfiles(), niGray);
  close();
  EXPECT_NE(show("pages/1/Resources/ColorSpace").find("/DefaultRGB"), std::string::npos);
  EXPECT_NE(show("pages/1/Resources/ColorSpace").find("/DefaultCMYK"), std::string::npos);
}

TEST_F(Conformance, PlainColoursKeepTheMeaningOfTheOutputIntent) {
  // A profile other than that of the callback. If plain red, green and blue were given the
  // callback's profile here, the colours of the file would change.
  const std::string profile = StreamOf(ReadFile(kProfiles + "a98.icc"), "/N 3");
  const std::string intent =
      "/OutputIntents[<</S/GTS_PDFA1/OutputConditionIdentifier()/DestOutputProfile 5 0 R>>]";
  merge(Input{"0 .7 .4 rg 0 0 9 9 re f", "", {profile}, "", intent}.File());
  EXPECT_EQ(checkWithProfiles(), niNone);
  close();
  EXPECT_EQ(ReadFile(path).find("/DefaultRGB"), std::string::npos);
  EXPECT_TRUE(IsPDFA(path)) << "also without a name of the intent in the input";

  // It has no word for CMYK, and both cannot be left to intents.
  startAgain();
  // The ink falls back on DeviceCMYK, which an RGB intent cannot explain. Plain RGB is used on the
  // same page, so the two spaces compete for one intent.
  merge(Input{"1 0 0 rg 0 0 9 9 re f/S cs 1 sc 0 0 9 9 re f",
              "/ColorSpace<</S[/Separation/Ink/DeviceCMYK<</FunctionType 2/Domain[0 1]/N 1/C0[0 0 0 0]"
              "/C1[0 1 1 0]>>]>>",
              {profile},
              "",
              intent}
            .File());
  EXPECT_EQ(checkWithProfiles(), niCMYK);
}

TEST_F(Conformance, PlainColoursDoNotTakeTheProfileOfAPicture) {
  merge(Input{"/C cs 0 0 9 9 re f 1 0 0 rg 0 0 9 9 re f",
              "/ColorSpace<</C[/ICCBased 5 0 R]>>",
              {StreamOf(ReadFile(kProfiles + "a98.icc"), "/N 3")}}
            .File());
  // The profile belongs to /C alone and says nothing about "rg". The plain red therefore gets the
  // profile of the callback.
  EXPECT_EQ(checkWithProfiles(), niGray);
  rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
  close();
  const std::string spaces = show("pages/1/Resources/ColorSpace");
  const std::string intent = show("trailer/Root/OutputIntents/1/DestOutputProfile");
  EXPECT_NE(spaces.find("/DefaultRGB"), std::string::npos);
  // /C still refers to a98, and the default to the sRGB profile of the callback. The same object
  // for both would mean that the red had taken over the profile of its neighbour.
  EXPECT_NE(show("pages/1/Resources/ColorSpace/C/2"), show("pages/1/Resources/ColorSpace/DefaultRGB/2"));
  EXPECT_EQ(intent, show("pages/1/Resources/ColorSpace/DefaultRGB/2")) << "equal profiles are stored once";
}

TEST_F(Conformance, PlainColoursOfEachFileKeepTheirMeaning) {
  const std::string adobe = kProfiles + "a98.icc", wide = kProfiles + "rommrgb.icc";
  // In the first row only the second file has an intent. It becomes that of the document, and page
  // 1 gets the callback's profile as its /DefaultRGB, hence "1". Without the callback page 1 has
  // to wait for an intent from the caller, so page 2 carries its own profile instead, hence "2".
  // Where both pages mean the same profile, neither needs an entry.
  const struct {
    std::vector<std::string> profiles;  // of the files, one a page
    bool hasCallback;
    int32_t needed;
    std::string saying;  // the pages that have a /DefaultRGB
  } cases[] = {
      {{"", adobe}, true, niNone, "1"},      {{adobe, ""}, true, niNone, "2"},
      {{"", adobe}, false, niRGB, "2"},      {{adobe, wide}, false, niNone, "2"},
      {{adobe, adobe}, true, niNone, ""},    {{"", kRGBProfile}, false, niNone, ""},
      {{"", kRGBProfile}, true, niNone, ""}, {{"", ""}, false, niRGB, ""},
  };
  for (const auto& [profiles, hasCallback, needed, saying] : cases) {
    startAgain();
    for (const std::string& profile : profiles) mergeRed(profile);
    EXPECT_EQ(hasCallback ? checkWithProfiles() : check(), needed) << pdf.TakeErrors();
    // In these rows the document has no intent yet, and the caller's sRGB becomes the one that
    // plain colours refer to.
    if (needed != niNone) rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
    close();
    std::string found;
    for (const char* page : {"1", "2"}) {
      const std::string spaces = show("pages/" + std::string(page) + "/Resources");
      if (spaces.find("/DefaultRGB") != std::string::npos) found += page;
    }
    EXPECT_EQ(found, saying) << profiles[0] << " " << profiles[1] << hasCallback;
    // The validator is slow, so it runs only for two of the rows in which pages of different
    // meaning stand in one file.
    const bool hasTwoProfiles = profiles[1] == adobe && !saying.empty();
    EXPECT_TRUE(!hasTwoProfiles || IsPDFA(path));
  }
}

TEST_F(Conformance, WhatIsDrawnOnPagesOfDifferentFilesMeansTheSameOnAll) {
  mergeRed("");
  mergeRed(kProfiles + "a98.icc");
  // Page 1 is edited twice and page 2 once. What is drawn must keep its meaning also when a page
  // is opened again after another one.
  for (const int32_t page : {1, 2, 1}) {
    rbpdfEditPage(pdf, page);
    drawRed(20 * page);
    rbpdfEndPage(pdf);
  }
  // The intent is that of the second file. The red of the first file came without one and needs
  // the callback's profile to stay apart.
  EXPECT_EQ(checkWithProfiles(), niNone);
  close();
  EXPECT_EQ(show("pages/1/Resources").find("/DefaultRGB"), std::string::npos);
  EXPECT_NE(ReadFile(path).find("/DefaultRGB"), std::string::npos)
      << "in the template with the page of the file";
  EXPECT_TRUE(IsPDFA(path));
}

TEST_F(Conformance, WhatIsDrawnAroundImportedPagesMeansTheSame) {
  // The page is ours, and its three squares are drawn before, between and after two placed pages
  // with different profiles. All three have to mean the same, while each placed page keeps its own
  // red.
  rbpdfAppend(pdf);
  drawRed(20);
  openRed(kProfiles + "a98.icc");
  rbpdfImportPageEx(pdf, 1, 1, 1);
  drawRed(40);
  openRed(kProfiles + "rommrgb.icc");
  rbpdfImportPageEx(pdf, 1, 1, 1);
  rbpdfEndPage(pdf);
  rbpdfEditPage(pdf, 1);
  drawRed(60);
  rbpdfEndPage(pdf);

  openRed(kProfiles + "a98.icc");
  rbpdfAppend(pdf);
  rbpdfImportPageEx(pdf, 1, 1, 1);
  const std::string content = "1 0 0 rg 9 9 9 9 re f";
  // Replaces the content of the page after a file has been placed on it. The new red is ours as
  // well and must not inherit the profile of that file.
  rbpdfSetContent(pdf, content.data(), content.size());
  drawRed(20);
  rbpdfEndPage(pdf);

  EXPECT_EQ(check(), niRGB) << pdf.TakeErrors();
  rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
  close();
  for (const char* resources : {"pages/1/Resources", "pages/2/Resources"}) {
    EXPECT_EQ(show(resources).find("/DefaultRGB"), std::string::npos) << resources;
  }
  const std::string file = ReadFile(path);
  size_t ownMeanings = 0;
  // Counts each occurrence by searching on from one character behind the last. Three pages were
  // placed: two on page 1 and one on page 2.
  for (size_t i = file.find("/DefaultRGB"); i != std::string::npos; i = file.find("/DefaultRGB", i + 1)) {
    ++ownMeanings;
  }
  EXPECT_EQ(ownMeanings, 3) << "the templates with the pages of the files";
}

// The document's intent comes from the flyer, and the letter beside it leads to a second pass.
TEST_F(Conformance, WhatIsDrawnBesideAContentThatNeedsMendingMeansTheSame) {
  // An inline picture, a hexadecimal string with an odd number of digits (<414> is read as 41 40)
  // and a stray brace. None of them may keep the check from telling the drawn red from that of the
  // flyer.
  for (const std::string content : {"BI/W 1/H 1/BPC 8/CS/G ID a EI", "BT/F 9 Tf<414>Tj ET", "} n"}) {
    startAgain();
    mergeRed("");
    Input flyer{"1 0 0 rg 0 0 9 9 re f " + content,
                "/Font<</F 6 0 R>>",
                {StreamOf(ReadFile(kProfiles + "a98.icc"), "/N 3"), kHelvetica}};
    flyer.catalogKeys = kIntentOfObject5;
    open(flyer.File());
    rbpdfImportPDFFile(pdf, 2, 1, 1);
    rbpdfEditPage(pdf, 2);
    drawRed(20);
    rbpdfEndPage(pdf);
    EXPECT_EQ(check(), niRGB) << pdf.TakeErrors();
    EXPECT_GE(rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str()), 0);
    close();
    // The square belongs to us and refers to the intent that is added later. An entry here would
    // give it the profile of the flyer.
    EXPECT_EQ(show("pages/2/Resources").find("/DefaultRGB"), std::string::npos) << content;
  }
}

// Preflight looks for them in the list of the page.
TEST_F(Conformance, AFormWithoutResourcesKeepsThoseOfThePageThatIsDrawnOn) {
  mergeRed("");
  // /X has no resources and finds the font /F only through the page. /Y has a list of its own and
  // draws /X too, so the same form is reached in two ways.
  Input flyer{"1 0 0 rg 0 0 9 9 re f/X Do/Y Do",
              "/Font<</F 6 0 R>>/XObject<</X 7 0 R/Y 8 0 R>>",
              {StreamOf(ReadFile(kProfiles + "a98.icc"), "/N 3"), kHelvetica, formOf("BT/F 9 Tf(a)Tj ET"),
               formOf("/X Do", "/Resources<</XObject<</X 7 0 R>>/Font<</F 6 0 R>>>>")}};
  flyer.catalogKeys = kIntentOfObject5;
  // The same flyer twice, so that what was done for page 2 must hold for page 3 as well.
  for (const int32_t page : {2, 3}) {
    open(flyer.File());
    rbpdfImportPDFFile(pdf, page, 1, 1);
    rbpdfEditPage(pdf, page);
    drawRed(20);
    rbpdfEndPage(pdf);
  }
  EXPECT_EQ(check(), niRGB) << pdf.TakeErrors();
  rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
  close();
  EXPECT_TRUE(IsPDFA(path));
  // Drawing on the page must not move the font out of its list, even though the imported content
  // may now stand elsewhere.
  for (const char* font : {"pages/2/Resources/Font/F/Type", "pages/3/Resources/Font/F/Type"}) {
    EXPECT_EQ(show(font), "/Font");
  }
}

// Pages whose plain colours mean the same share the content of the page that they are placed on.
TEST_F(Conformance, TheProfileOfAFileIsKnownAgainHoweverItIsPacked) {
  const std::string profile = ReadFile(kProfiles + "a98.icc");
  const std::string packed = packedBy(Z_BEST_COMPRESSION, profile);
  const std::string flate = "/N 3/Filter/FlateDecode";
  // The files differ only in how the profile is stored, so any difference in the outcome comes
  // from comparing profiles.
  const auto fileWith = [&](const std::string& stream) {
    return Input{.content = "1 0 0 rg 0 0 9 9 re f", .objects = {stream}, .catalogKeys = kIntentOfObject5}
        .File();
  };
  const auto isTheSame = [&](const std::vector<std::string>& files) {
    startAgain();
    rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage | ifPrepareForPDFA);
    rbpdfAppend(pdf);
    for (const std::string& file : files) {
      EXPECT_GE(open(file), 0);
      EXPECT_GE(rbpdfImportPageEx(pdf, 1, 1, 1), 0) << pdf.TakeErrors();
    }
    rbpdfEndPage(pdf);
    pdf.TakeErrors();
    close();
    // Imported pages of another meaning are kept as forms of their own, which shows as /XObject.
    // Without that entry all files share the content of the page.
    return show("pages/1/Resources").find("/XObject") == std::string::npos;
  };
  const std::string usual = fileWith(StreamOf(packed, flate));
  const std::string plain = TestFile("plain.pdf"), encrypted = TestFile("encrypted.pdf");
  // The stream is a temporary and closes at the end of this statement, so the file is complete
  // before qpdf reads it.
  std::ofstream(plain, std::ios::binary) << usual;
  EXPECT_EQ(OutputOf("qpdf --encrypt '' o 128 --use-aes=y -- '" + plain + "' '" + encrypted + "'"), "");
  const std::string other = fileWith(StreamOf(packedBy(Z_BEST_SPEED, profile), flate));
  // The same profile packed in two ways, not packed and encrypted. The usual one recurs in
  // between, so that it is recognised after the others have been seen, not only next to its twin.
  EXPECT_TRUE(isTheSame({usual, usual, other, usual, other, fileWith(StreamOf(profile, "/N 3")),
                         ReadFile(encrypted), usual, other}));

  EXPECT_FALSE(isTheSame({usual, fileWith(StreamOf(packed, "/Filter/FlateDecode"))})) << "it has no /N";
  // A profile cut off after 99 packed bytes cannot be unpacked in full and may not pass for the
  // complete one.
  EXPECT_FALSE(isTheSame({usual, fileWith(StreamOf(packed.substr(0, 99), flate))}));
}

TEST_F(Conformance, ALetterheadThatIsATemplateIsPreparedToo) {
  // /Interpolate true is forbidden in PDF/A-1, so the check passes only if the picture inside the
  // template has been reached and changed.
  const std::string logo =
      "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Interpolate true";
  const std::string letterhead = Input{"/Logo Do", "/XObject<</Logo 5 0 R>>", {StreamOf("a", logo)}}.File();
  for (const bool isBegunHere : {false, true}) {
    startAgain();
    rbpdfSetImportFlags(pdf, ifImportAll | ifPrepareForPDFA);
    open(letterhead);
    // The letterhead becomes a template either as a whole or by being placed in one that is begun
    // here. Both ways have to prepare it alike.
    const int32_t form = isBegunHere ? rbpdfBeginTemplate(pdf, 200, 200) : rbpdfImportPage(pdf, 1);
    if (isBegunHere) rbpdfImportPageEx(pdf, 1, 1, 1);
    if (isBegunHere) rbpdfEndTemplate(pdf);
    rbpdfAppend(pdf);
    rbpdfPlaceTemplate(pdf, form, 0, 0, 0, 0);
    rbpdfEndPage(pdf);
    EXPECT_EQ(check(), niGray) << pdf.TakeErrors();
  }
}

// It has no list of resources, so readers look for the meaning of its colours where it is drawn.
TEST_F(Conformance, AFormThatManyPicturesDrawHasItsColoursInEach) {
  const std::string red = "1 0 0 rg 0 0 9 9 re f", stamp = "/Subtype/Stamp/F 4/Rect[0 0 9 9]/AP<</N ";
  // Two pictures, objects 6 and 7, draw the same form 5, which contains the plain red.
  const std::string picture = formOf("/Red Do", "/Resources<</XObject<</Red 5 0 R>>>>");
  merge(Input{.objects = {formOf(red), picture, picture},
              .pageKeys = "/Annots[<<" + stamp + "6 0 R>>>><<" + stamp + "7 0 R>>>>]"}
            .File());
  EXPECT_EQ(checkWithProfiles(), niGray) << pdf.TakeErrors();
  close();
  for (const char* annotation : {"pages/1/Annots/1", "pages/1/Annots/2"}) {
    // Both pictures must have the entry. If only the first one found got it, the red would be
    // undefined in the second.
    EXPECT_EQ(show(annotation + std::string("/AP/N/Resources/ColorSpace/DefaultRGB/1")), "/ICCBased");
  }
}

TEST_F(Conformance, ASecondPageOnAPageMayRestoreMoreThanItSaves) {
  mergeRed("");
  // The content takes back a graphics state that it never saved and then saves one that it never
  // takes back. Joined to the page as it is, the "Q" would undo a state of ours.
  open(Input{"1 0 0 rg 0 0 9 9 re f Q q"}.File());
  rbpdfEditPage(pdf, 1);
  drawRed(20);
  rbpdfImportPageEx(pdf, 1, 1, 1);
  rbpdfEndPage(pdf);
  // The value also shows that the check came to its end, as an error would not equal niRGB.
  EXPECT_EQ(check(), niRGB) << pdf.TakeErrors();
}

TEST_F(Conformance, APageWithoutAnAreaStaysVisibleWhenItIsDrawnOn) {
  mergeRed(kProfiles + "a98.icc");
  std::string file = Input{"1 0 0 rg 0 0 9 9 re f"}.File();
  const std::string_view box = "[0 0 200 200]";
  // Both boxes are 13 characters long, so the offsets of the objects in the file stay right.
  open(file.replace(file.find(box), box.size(), "[0 0 000 000]"));
  rbpdfImportPDFFile(pdf, 2, 1, 1);
  rbpdfEditPage(pdf, 2);
  drawRed(20);
  rbpdfEndPage(pdf);
  EXPECT_EQ(checkWithProfiles(), niNone) << pdf.TakeErrors();
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  // 612 by 792 points, the US Letter size, takes the place of the empty area. A form with an empty
  // /BBox would clip away everything in it.
  EXPECT_NE(ReadFile(path).find("/BBox[0 0 612 792]"), std::string::npos);
}

TEST_F(Conformance, TheProfileOfAPictureStandsInOnlyWhereColoursOfSeveralKindsLeaveNoOtherWay) {
  const std::vector<std::string> profile = {StreamOf(ReadFile(kProfiles + "a98.icc"), "/N 3")};
  const std::string resources = "/ColorSpace<</C[/ICCBased 5 0 R]>>";
  // With RGB alone an intent from the caller can settle the plain red, so the picture's profile is
  // not borrowed for it. In the second file there is CMYK too and only one intent to give: RGB
  // then takes the picture's profile, and CMYK is asked for.
  merge(Input{"/C cs 0 0 9 9 re f 1 0 0 rg 0 0 9 9 re f", resources, profile}.File());
  EXPECT_EQ(check(), niRGB);
  startAgain();
  merge(Input{"/C cs 0 0 9 9 re f 1 0 0 rg 0 0 9 9 re f 1 0 0 0 k 0 0 9 9 re f", resources, profile}.File());
  EXPECT_EQ(check(), niCMYK);
}

TEST_F(Conformance, AnInlinePictureAsksForAnIntentOfItsColours) {
  merge(Input{"BI/W 1/H 1/BPC 8/CS/CMYK/Intent/Odd ID abcd EI"}.File());
  // The callback could offer a CMYK profile, yet the inline picture keeps its device colours and
  // still needs the intent.
  EXPECT_EQ(checkWithProfiles(), niCMYK);
  rbpdfAddRenderingIntent(pdf, kCMYKProfile.c_str());
  close();
  EXPECT_TRUE(IsPDFA(path));
  // The unknown rendering intent must be gone from the inline picture itself. The streams are
  // unpacked first, as the name would not be found in packed data, and comments are cut off.
  EXPECT_EQ(says("qpdf --qdf --normalize-content=n", "- | sed 's/%.*//' | grep -a -c /Odd"), "0");
}

TEST_F(Conformance, ACMapHasOneWritingMode) {
  const std::string collection = "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>";
  // The dictionary of the CMap says /WMode 0 in both cases, while the program inside says 0 or 1.
  // Only the second contradicts itself and is refused. The code <0024> becomes CID 36 and, by the
  // identity map, glyph 36 of the font.
  for (const bool isVertical : {false, true}) {
    startAgain();
    merge(Input{"BT/F 9 Tf<0024>Tj ET",
                "/Font<</F 5 0 R>>",
                {"<</Type/Font/Subtype/Type0/BaseFont/T/Encoding 6 0 R/DescendantFonts[7 0 R]>>",
                 StreamOf(collection + "def/CMapName/T def/WMode " + (isVertical ? "1" : "0") +
                              " def begincmap 1 begincodespacerange<0000><FFFF>endcodespacerange"
                              " 1 begincidrange<0000><00FF>0 endcidrange endcmap",
                          "/Type/CMap/CMapName/T/WMode 0" + collection),
                 "<</Type/Font/Subtype/CIDFontType2/BaseFont/T/CIDToGIDMap/Identity/FontDescriptor 8 0 R" +
                     collection + ">>",
                 "<</FontName/T/Flags 4/FontBBox[0 -200 1000 900]/FontFile2 9 0 R>>",
                 StreamOf(ReadFile("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf"))}}
              .File());
    EXPECT_EQ(check(), isVertical ? asFatal(kOtherCollection) : niGray) << pdf.TakeErrors();
  }
}

TEST_F(Conformance, WhatIsChosenOrListedButNeverPaintedPassesPreflight) {
  const std::string ink =
      "[/Separation/Ink/DeviceCMYK<</FunctionType 2/Domain[0 1]/N 1/C0[0 0 0 0]/C1[0 1 1 0]>>]";
  // A stroking colour that strokes nothing. Next come an ink that the page lists but does not use,
  // and two forms that list each other and themselves without drawing any of them.
  merge(Input{"1 0 0 rg 0 0 9 9 re f 0 0 0 1 K"}.File());
  merge(Input{"0 0 9 9 re f", "/ColorSpace<</C" + ink + ">>"}.File());
  const std::string both = "/XObject<</A 5 0 R/B 6 0 R>>";
  merge(
      Input{"/A Do/B Do", both, std::vector(2, formOf("0 0 9 9 re f", "/Resources<<" + both + ">>"))}.File());
  EXPECT_EQ(checkWithProfiles(), niGray);
  rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
  close();
  EXPECT_TRUE(IsPDFA(path));
}

TEST_F(Conformance, AColourThatIsOnlyChosenAsksForNoIntent) {
  merge(Input{"1 0 0 rg 0 0 9 9 re f 0 0 0 1 K"}.File());
  // The CMYK black is set but nothing is stroked, so it competes with the red for no intent. If it
  // counted, two kinds of colour would need one.
  EXPECT_EQ(check(), niRGB);
}

TEST_F(Conformance, TemplatesAndPatternsThatOnlyChooseGrayAskForAnIntent) {
  // In both the visible colours are plain RGB, for which the callback has a profile. What is still
  // asked for is therefore niGray and not niRGB.
  void (*const draws[])(IPDF*) = {
      [](IPDF* p) {
        const int32_t logo = rbpdfBeginTemplate(p, 100, 100);
        rbpdfSetFillColor(p, PDF_RED);
        rbpdfRectangle(p, 0, 0, 50, 50, fmFill);
        rbpdfEndTemplate(p);
        rbpdfPlaceTemplate(p, logo, 50, 600, 100, 100);
      },
      [](IPDF* p) {
        rbpdfApplyPattern(p, rbpdfCreateStdPattern(p, spCross, 1, 5, PDF_RED, PDF_YELLOW), cmFill, 0);
        rbpdfRectangle(p, 50, 500, 150, 100, fmFill);
      }};
  for (const auto draw : draws) {
    startAgain();
    rbpdfAppend(pdf);
    draw(pdf);
    rbpdfEndPage(pdf);
    EXPECT_EQ(checkWithProfiles(), niGray);
  }
}

TEST_F(Conformance, WhatWouldBreakTheStandardIsWrittenInAnotherWay) {
  // /W is just another name for DeviceGray, and the three lengths of the font program are all
  // given as 0 although the program is not empty.
  merge(Input{"/W cs 1 scn 0 0 99 99 re f BT/F 20 Tf 20 20 Td(Hi)Tj ET",
              "/ColorSpace<</W/DeviceGray>>/Font<</F 5 0 R>>",
              {"<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FontDescriptor 6 0 R>>",
               "<</FontName/Helvetica/Flags 32/FontBBox[-210 -299 1032 1075]/FontFile 7 0 R>>",
               StreamOf(ReadFile("/usr/share/fonts/type1/urw-base35/NimbusSans-Regular.t1"),
                        "/Length1 0/Length2 0/Length3 0")}}
            .File());
  write("Courier", "named");
  // Set before check(), which is when the callback reads it. A monospaced font from a file then
  // stands in for Courier.
  standInFile = "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf";
  rbpdfAppend(pdf);
  rbpdfSetExtColorSpace(pdf, rbpdfCreateICCBasedColorSpace(pdf, (kProfiles + "lab.icc").c_str()));
  rbpdfSetFillColor(pdf, 0x8090A0);
  rbpdfRectangle(pdf, 10, 10, 50, 50, fmFill);
  rbpdfEndPage(pdf);
  rbpdfAddFileCommentA(pdf, "order 4711");
  ASSERT_GE(check(), 0) << pdf.TakeErrors();
  rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
  close();
  EXPECT_TRUE(IsPDFA(path));
  EXPECT_NE(show("pages/1/Resources/ColorSpace").find("/W"), std::string::npos);
  // The comment is given after the start of the file has been settled for PDF/A and must still be
  // written.
  EXPECT_NE(ReadFile(path).find("%order 4711"), std::string::npos);
}

TEST_F(Conformance, OnlyTextThatIsShownNeedsItsGlyphs) {
  const auto checkText = [&](bool isWritten) {
    startAgain();
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Liberation Sans", fsRegular, 12, true, cpUnicode);
    // Liberation Sans has no glyph for the second character of the first text. Both texts are two
    // characters long, so the same count serves them.
    rbpdfWriteTextW(pdf, 20, 20, isWritten ? u"a日" : u"ab", 2);
    // Measures the character in both runs. Were measuring to count as use, the run without it on
    // the page would fail as well.
    rbpdfGetTextWidthW(pdf, u"日", 1);
    rbpdfEndPage(pdf);
    return check();
  };
  EXPECT_GE(checkText(false), 0) << pdf.TakeErrors();
  EXPECT_EQ(checkText(true), asFatal(kMissingGlyph));
}

TEST_F(Conformance, ASymbolFontWithATextMapIsOneOfTheStandardFonts) {
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/opentype/urw-base35", false);
  standIn = "Standard Symbols PS";
  // The text map gives Greek alpha for the code 61. The font must still be recognised as Symbol,
  // and the map must outlast the replacement.
  merge(Input{"BT/F 20 Tf 20 20 Td(a)Tj ET",
              "/Font<</F 5 0 R>>",
              {"<</Type/Font/Subtype/Type1/BaseFont/Symbol/ToUnicode 6 0 R>>",
               StreamOf("1 begincodespacerange<00><ff>endcodespacerange 1 beginbfchar<61><03B1>endbfchar")}}
            .File());
  EXPECT_EQ(check(), niGray) << pdf.TakeErrors();
  EXPECT_EQ(asked, "Symbol 12 symbols;");
  close();
  EXPECT_EQ(says("pdftotext", "-"), "α");
}

TEST_F(Conformance, AFontThatLosesItsEncodingStillTellsItsText) {
  const std::string program = ReadFile("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf");
  const std::string shortMap =
      "1 begincodespacerange<00><ff>endcodespacerange 1 beginbfchar<61><03B1>endbfchar";
  // The codes 97 and 98 are called x and y by /Differences. The short map, where it is used,
  // covers only the first of them.
  for (const bool hasMap : {false, true}) {
    startAgain();
    const std::string font =
        "<</Type/Font/Subtype/TrueType/BaseFont/ABCDEF+T/FirstChar 97/LastChar 98/Widths[556 556]"
        "/Encoding<</Differences[97/x/y]>>/FontDescriptor 6 0 R";
    const std::string file = Input{
        "BT/F 20 Tf 20 20 Td(ab)Tj ET",
        "/Font<</F 5 0 R>>",
        {font + (hasMap ? "/ToUnicode 8 0 R>>" : ">>"),
         "<</FontName/ABCDEF+T/Flags 4/FontBBox[0 -200 1000 900]/FontFile2 7 0 R>>", StreamOf(program),
         StreamOf(shortMap)}}.File();
    rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage | ifPrepareForPDFA);
    open(file);
    rbpdfImportPDFFile(pdf, 1, 1, 1);
    EXPECT_EQ(check(), niGray) << pdf.TakeErrors();
    close();
    // When the encoding goes, its names have to pass into the text map: "ab" is read as "xy". An
    // existing map takes precedence and is only completed, so 97 stays alpha and 98 is filled in
    // as y.
    EXPECT_EQ(says("pdftotext", "-"), hasMap ? "αy" : "xy");
  }
}

TEST_F(Conformance, ReplacingTheProfileOfAColourSpaceLeavesTheOutputIntent) {
  rbpdfSetPDFVersion(pdf, pvPDFA_2005);
  const int32_t space = rbpdfCreateICCBasedColorSpace(pdf, kRGBProfile.c_str());
  rbpdfAppend(pdf);
  rbpdfSetExtColorSpace(pdf, space);
  rbpdfSetFillColor(pdf, PDF_RED);
  rbpdfRectangle(pdf, 10, 10, 50, 50, fmFill);
  rbpdfEndPage(pdf);
  rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
  // The colour space and the intent were made from the same profile, which may be stored once for
  // both. Replacing it for the one must not change the other.
  rbpdfReplaceICCProfile(pdf, space, (kProfiles + "a98.icc").c_str());
  close();
  const std::string profile = "trailer/Root/OutputIntents/1/DestOutputProfile";
  std::string expected = OutputOf("cksum < " + kRGBProfile);
  // says() returns its output without blanks, and cksum puts one between sum and length, so they
  // are removed here before comparing.
  std::erase_if(expected, [](char c) { return c == ' ' || c == '\n'; });
  EXPECT_EQ(says("mutool show -b", profile + " | cksum"), expected);
}

TEST_F(Conformance, AnImportedFontKeepsItsSecondSpaceAndHyphen) {
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Liberation Sans", fsRegular, 12, true, cp1252);
  // A plain and a no-break space, a hyphen and a soft hyphen, in cp1252. A font may show each pair
  // with one glyph, and all four codes must still be valid after the import.
  rbpdfWriteTextA(pdf, 20, 20, "a \xA0-\xAD", 5);
  rbpdfEndPage(pdf);
  close();
  // Read before startAgain(), which opens the same path for the next document.
  const std::string file = ReadFile(path);
  startAgain();
  merge(file);
  EXPECT_EQ(check(), niGray) << pdf.TakeErrors();
  rbpdfAddRenderingIntent(pdf, kRGBProfile.c_str());
  close();
  EXPECT_TRUE(IsPDFA(path));
}

TEST_F(Conformance, AStandInKeepsTheStandardEncodingAndServesAnEmptyTextToo) {
  // The octal 361 is the code 241: æ in the standard encoding of Adobe, but ñ in WinAnsiEncoding.
  // The first font names no encoding, so only æ is right. The second font shows an empty string.
  merge(Input{
      "BT/F 9 Tf 20 20 Td(\\361)Tj/G 9 Tf()Tj ET",
      "/Font<</F 5 0 R/G 6 0 R>>",
      {"<</Subtype/TrueType/BaseFont/Gone/FirstChar 241/LastChar 241/Widths[889]/FontDescriptor 7 0 R>>",
       kHelvetica, "<</FontName/Gone/Flags 32/FontBBox[0 0 9 9]>>"}}
            .File());
  EXPECT_EQ(check(), niGray);
  close();
  EXPECT_EQ(says("pdftotext", "-"), "æ");
  // Both fonts are embedded, also the one whose only text is empty.
  EXPECT_EQ(embeddedColumn(), "yesyes");
}

TEST_F(Conformance, AFontThatStaysMissingEndsTheCheck) {
  standIn = nullptr;
  write("ZapfDingbats", "4");
  EXPECT_EQ(check(), kFontNotEmbedded);
  EXPECT_EQ(asked, "ZapfDingbats 13 symbols;");

  const auto checkHelvetica = [&](uint32_t options) {
    startAgain();
    rbpdfSetUseStdFonts(pdf, true);
    write("Helvetica", "a");
    return check(ctPDFA_1b_2005, options);
  };
  answer = -1;
  EXPECT_EQ(checkHelvetica(coDefault), asFatal(kCanceled));
  // The callback would still answer -1, but with this option no font has to be embedded and the
  // check goes through. The price is that the result may not be called PDF/A.
  EXPECT_GE(checkHelvetica(coDefault | coNoFontEmbedding), 0);
  EXPECT_EQ(rbpdfGetPDFVersion(pdf), pvPDF_1_4) << "it is no PDF/A";
  answer = 0;
  freesDocument = true;
  // The callback answers 0 this time, yet the document is gone when it returns. The check has to
  // notice this and end as if it had been cancelled.
  EXPECT_EQ(checkHelvetica(coDefault), asFatal(kCanceled));
}

TEST_F(Conformance, NormalisingEmbedsFontsAlsoOfSoftMasksAndClaimsNothing) {
  write("Courier", "ours");
  // Courier is not embedded, and yet nobody is asked: this mode deals with fonts of imported pages
  // only. Zero also means that no intent is wanted.
  EXPECT_EQ(check(ctNormalize), 0);
  EXPECT_EQ(asked, "") << "nothing was imported";
  EXPECT_EQ(check(2), kUnknownConstant);

  startAgain();
  // The page shows "ab", and "XY" appears only in the form of the soft mask. A search for used
  // characters that stops at the page would miss it.
  merge(Input{"BT/F 20 Tf 20 20 Td(ab)Tj ET/S gs 0 0 200 200 re f",
              "/Font<</F 5 0 R>>/ExtGState<</S<</SMask<</S/Alpha/G 6 0 R>>>>>>",
              {kHelvetica, formOf("BT/F 90 Tf 20 90 Td(XY)Tj ET",
                                  "/Resources<</Font<</F 5 0 R>>>>/Group<</S/Transparency>>")}}
            .File());
  EXPECT_EQ(check(ctNormalize), 0);
  EXPECT_EQ(rbpdfGetPDFVersion(pdf), pvPDF_1_4);
  close();
  EXPECT_EQ(embeddedColumn(), "yes");
  // The widths of X and Y, 667 each, stand side by side in the list once the characters of the
  // mask are counted as used.
  EXPECT_NE(show("pages/1/Resources/Font/F/Widths").find("667667"), std::string::npos) << "X and Y";
}

}  // namespace
