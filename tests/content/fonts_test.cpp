// Selecting and loading fonts through the engine's flat functions.
#include "content/fonts/form_fonts.h"
#include "content/fonts/select.h"
#include "fontdriver/host_font_folder.h"
#include "fontdriver/type1_font.h"
#include "pdffonts/manager.h"
#include "public/ipdf.h"
#include "support/engine.h"

namespace {

// Selects and loads fonts and checks which handle, error text or page content comes back. The
// Fonts fixture gives its tests three small font files in a folder and an open page. Handles count
// up from 0 as new fonts are taken into the document, so the expected numbers depend on the calls
// made before. Error texts wait in the engine until TakeErrors fetches them. FontManager and
// TextFont go past the flat functions and use the classes behind them.
constexpr uint32_t kItalic = 1, kBold = 2, kUnderlined = 4;
constexpr int32_t kLatin = 2, kUnicode = 39;

class Fonts : public testing::Test {
 protected:
  Fonts() {
    // The tests of missing styles rely on Book having no bold and Strict having no italic. Strict
    // is also the font that forbids embedding.
    folder.add("Book.ttf", {"Book", "Book-Regular"});
    folder.add("BookItalic.ttf", {"Book", "Book-Italic", 400, 1});
    folder.add("Strict.ttf", {"Strict", "Strict", 400, 0x40, 2});
    EXPECT_EQ(rbpdfAddFontSearchPath(pdf, folder.path().c_str(), false), 3);
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    rbpdfAppend(pdf);
  }
  int32_t setFont(const char* name, uint32_t style = 0, int32_t codePage = kLatin) {
    return rbpdfSetFontA(pdf, name, style, 10, true, codePage);
  }
  // Closes the document, so call it once and after all drawing.
  std::string contentOfPage() {
    rbpdfEndPage(pdf);
    EXPECT_TRUE(rbpdfCloseFile(pdf));
    EXPECT_TRUE(IsValidPdf(path));
    return ContentOf(path);
  }

  // Members are destroyed in reverse order, so the engine goes first, while the folder with its
  // fonts is still there. The constructor also needs all three.
  const std::string path = TestFile("fonts.pdf");
  const FontFolder folder;
  Engine pdf;
};

TEST_F(Fonts, AreFoundByFamilyOrName) {
  const int32_t regular = setFont("Book"), italic = setFont("Book", kItalic);
  EXPECT_EQ(regular, 0);
  EXPECT_EQ(italic, 1);
  EXPECT_EQ(setFont("Book"), regular) << "used again";
  EXPECT_EQ(setFont("Book", kBold | kUnderlined), regular) << "the nearest one";
  EXPECT_EQ(setFont("Book", 0, kUnicode), 2) << "other text needs another font";
  // SetFontEx ignores case and the blanks around the hyphen, whereas SetFont fails for "book" in
  // the table below.
  EXPECT_EQ(rbpdfSetFontExA(pdf, "BOOK - italic", 0, 10, true, kLatin), italic);
  EXPECT_EQ(rbpdfSetFontExW(pdf, u"book", kItalic, 10, true, kLatin), italic);
  EXPECT_EQ(setFont("Helvetica"), 3);
  EXPECT_EQ(pdf.TakeErrors(), "");

  const struct {
    const char* name;
    double size;
    int32_t codePage;
    const char* error;
  } cases[] = {
      {"book", 10, kLatin, "SetFont: Font \"book\" not found!\n"},
      {"", 10, kLatin, "SetFont: Font \"\" not found!\n"},
      {"Book", 0.05, kLatin, "SetFont: Font size must be greater zero!\n"},
      {"Book", 10, 64, "SetFont: Code page is not supported!\n"},
      {"Helvetica", 10, kUnicode, "SetFont: Unicode is not supported with Type1 fonts!\n"},
  };
  for (const auto& each : cases) {
    // A failure has to be negative, because 0 is a valid handle. A size of 0.05 is refused like
    // zero.
    EXPECT_LT(rbpdfSetFontA(pdf, each.name, 0, each.size, true, each.codePage), 0);
    EXPECT_EQ(pdf.TakeErrors(), each.error);
  }
  EXPECT_EQ(rbpdfGetActiveFont(pdf), 3) << "a failure leaves the font";

  rbpdfSetFontSelMode(pdf, 1);
  // In this mode the name of the single face is enough, and it leads to the same handle as the
  // family with kItalic.
  EXPECT_EQ(setFont("Book-Italic"), italic);
  rbpdfSetUseStdFonts(pdf, false);
  EXPECT_LT(setFont("Courier"), 0);
}

TEST_F(Fonts, AreMadeBoldWhereBoldIsWanted) {
  folder.add("more/Thin.ttf", {"Thin", "Thin", 100});
  // The constructor has searched its folder before this font was added, so the new folder needs a
  // search of its own.
  rbpdfAddFontSearchPath(pdf, (folder.path() + "/more").c_str(), false);
  setFont("Thin");
  rbpdfWriteTextA(pdf, 50, 700, "A", 1);
  setFont("Book", kBold);
  rbpdfChangeFontStyle(pdf, kUnderlined);  // it stays bold
  rbpdfWriteTextA(pdf, 50, 650, "B", 1);
  const std::string content = contentOfPage();
  // 2 Tr fills and strokes the glyphs, which thickens them. "A" must come earlier: a light font
  // that was not asked to be bold is left as it is.
  const size_t outline = content.find("0.3 w\n2 Tr");
  EXPECT_LT(content.find("(A)"), outline) << content;
  EXPECT_LT(outline, content.find("(B)")) << content;
}

TEST_F(Fonts, AreSearchedInTheOrderOfTheCaller) {
  // The array goes in without a length, so it must have room for all four entries.
  int32_t order[4];
  rbpdfGetFontSearchOrder(pdf, order);
  EXPECT_EQ(std::vector(order, order + 4), (std::vector{0, 2, 1, 3}));
  folder.add("more/Courier.ttf", {"Courier", "MyCourier"});
  rbpdfAddFontSearchPath(pdf, (folder.path() + "/more").c_str(), false);
  // This order prefers the built-in Courier, which has no font file, to MyCourier from the folder.
  const int32_t standardFirst[] = {3, 0, 99, 4};
  rbpdfSetFontSearchOrder(pdf, standardFirst);
  Vidudi::TPDFFont font;
  ASSERT_TRUE(rbpdfGetFontEx(pdf, setFont("Courier"), &font));
  EXPECT_STREQ(font.BaseFont, "Courier");
  EXPECT_EQ(font.FontFile, nullptr);
  rbpdfSetFontSearchOrder(pdf, nullptr);
  // MyCourier is upright, so the oblique standard font fits the request better.
  ASSERT_TRUE(rbpdfGetFontEx(pdf, setFont("Courier", kItalic), &font));
  EXPECT_STREQ(font.BaseFont, "Courier-Oblique") << "the right style comes before the order";
}

TEST_F(Fonts, EmulateMissingStyles) {
  const auto write = [&](const char* text) { rbpdfWriteTextA(pdf, 10, 10, text, 1); };
  setFont("Book", kBold);
  write("A");
  // After this call the same request for bold is drawn without the outline: "B" follows 0 Tr.
  rbpdfSetFontWeight(pdf, 700);
  setFont("Book", kBold);
  write("B");
  // Strict has no italic face, so the text matrix slants it; 0.26795 is the tangent of 15 degrees.
  // Style 0 sets the text upright again without selecting the font anew.
  setFont("Strict", kItalic);
  write("C");
  rbpdfChangeFontStyleEx(pdf, 0);
  write("U");
  const std::string content = contentOfPage();
  const auto order = {
      "0.3 w\n", "2 Tr\n", "(A)", "0 Tr\n", "(B)", "1 0 0.26795 1 10 10 Tm\n", "(C)", "1 0 0 1 10 10 Tm\n",
      "(U)"};
  size_t at = 0;
  for (const std::string part : order) {
    // Each search starts where the last part was found. So the parts must come in this order, but
    // other operators may stand between them.
    at = content.find(part, at);
    ASSERT_NE(at, content.npos) << part << " in\n" << content;
  }
}

TEST_F(Fonts, KeepWhatTheyAreMadeFrom) {
  auto file = makeFont({"Buffer", "Buffer-Regular"});
  constexpr int32_t kWithCMap = 67;
  EXPECT_LT(rbpdfLoadFont(pdf, file.data(), static_cast<uint32_t>(file.size()), 0, 12, true, kWithCMap), 0);
  EXPECT_EQ(pdf.TakeErrors(), "LoadFont: Code page is not supported!\n");
  EXPECT_EQ(rbpdfLoadFont(pdf, file.data(), static_cast<uint32_t>(file.size()), 0, 12, true, kLatin), 0);
  // The buffer is wiped before any text is written, so "ABC" can only come from a copy held by the
  // engine. Loading the wiped buffer then fails and must not add to the font count.
  std::ranges::fill(file, uint8_t{0});
  rbpdfWriteTextA(pdf, 10, 10, "ABC", 3);
  EXPECT_LT(rbpdfLoadFont(pdf, file.data(), static_cast<uint32_t>(file.size()), 0, 12, true, kLatin), 0);
  EXPECT_TRUE(pdf.TakeErrors().starts_with("LoadFont: "));
  EXPECT_EQ(rbpdfGetFontCount(pdf), 1);

  setFont("Book", 0, kUnicode);
  // The file disappears after the selection and before the first text, so the engine cannot count
  // on opening it by name later.
  std::filesystem::remove(folder.path() + "/Book.ttf");
  rbpdfWriteTextW(pdf, 10, 30, u"aÜ", 2);
  EXPECT_TRUE(rbpdfChangeFont(pdf, 0));
  // Just two handles exist here: 0 for the buffer and 1 for Book.
  EXPECT_FALSE(rbpdfChangeFont(pdf, 2));
  contentOfPage();
  // The text at y = 30 stands above the one at y = 10 and is therefore read first, though it was
  // written last.
  EXPECT_EQ(TextOf(path), "aÜ\n\nABC\n\f");
}

// The light font serves for regular text by its own name alone.
TEST_F(Fonts, AreToldApartWithinAFamily) {
  folder.add("more/Light.ttf", {"Probe Light", "Probe-Light", 300, 0x40, 0, "Probe"});
  folder.add("more/Regular.ttf", {"Probe", "Probe-Regular", 400, 0x40, 0, "Probe"});
  rbpdfAddFontSearchPath(pdf, (folder.path() + "/more").c_str(), false);
  // The second round has to find both fonts again under the handles of the first.
  for (int page = 0; page < 2; ++page) {
    EXPECT_EQ(setFont("Probe Light"), 0);
    EXPECT_EQ(setFont("Probe"), 1);
  }
}

TEST_F(Fonts, AreLoadedOnceForAllPages) {
  const auto file = makeFont({"Buffer", "Buffer-Regular", 350});
  const auto load = [&](uint32_t style, int32_t codePage = kLatin) {
    return rbpdfLoadFont(pdf, file.data(), static_cast<uint32_t>(file.size()), style, 12, true, codePage);
  };
  // The same bytes give three handles, since style and code page tell loaded fonts apart. The
  // later rounds must not add more.
  for (int page = 0; page < 3; ++page) {
    EXPECT_EQ(load(0), 0);
    EXPECT_EQ(load(kBold), 1) << "each keeps the style in which ChangeFont brings it back";
    EXPECT_EQ(load(0, kUnicode), 2);
    rbpdfChangeFontStyle(pdf, kUnderlined);  // of the text; the font stays the one that was loaded
  }
  rbpdfWriteTextW(pdf, 10, 10, u"A", 1);
  rbpdfEndPage(pdf);
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  // The weight of 350 is cut down to 300, not rounded up.
  EXPECT_NE(ReadFile(path).find("/FontWeight 300"), std::string::npos) << "in whole hundreds";
}

// Many a family is installed in both formats.
TEST_F(Fonts, OfType1LeaveUnicodeToOthers) {
  const std::string program =
      DRV_FONT::TestFont{.dictionary =
                             "/FontName /Both-Bold def\n/FamilyName (Both) def\n/Weight (Bold) def\n"
                             "/Encoding StandardEncoding def\n"}
          .binary();
  // The Type 1 font is the true bold, but such fonts cannot serve Unicode. The TrueType one with
  // weight 600 has to be taken instead, without an error on the way.
  folder.addFile("more/Both.pfa", {program.begin(), program.end()});
  folder.add("more/Both.ttf", {"Both", "Both-Demi", 600});
  rbpdfAddFontSearchPath(pdf, (folder.path() + "/more").c_str(), false);
  EXPECT_EQ(setFont("Both", kBold, kUnicode), 0) << pdf.TakeErrors();
}

TEST_F(Fonts, OfUnknownFormatAreNotCalledType1) {
  for (const int32_t codePage : {kLatin, kUnicode}) {
    // The length is given as 8 because the data contains zero bytes, at which a C string would
    // end.
    EXPECT_LT(rbpdfLoadFont(pdf, "wOFF\0\1\0\0", 8, 0, 12, true, codePage), 0);
    EXPECT_EQ(pdf.TakeErrors(), "LoadFont: Unknown font format!\n");
  }
}

TEST_F(Fonts, AreLoadedForRealCodePagesOnly) {
  const auto file = makeFont({"Buffer", "Buffer-Regular"});
  for (const int32_t codePage : {-1, 64, 67, 99}) {
    // The font itself is good, as other tests load the same kind with kLatin, so the code page
    // alone is the reason for the refusal.
    EXPECT_LT(rbpdfLoadFont(pdf, file.data(), static_cast<uint32_t>(file.size()), 0, 12, true, codePage), 0);
    EXPECT_EQ(pdf.TakeErrors(), "LoadFont: Code page is not supported!\n");
  }
}

TEST_F(Fonts, WarnOnceOfTheirLicence) {
  // The message is a warning: the font is selected and gets its handle. Selecting it again returns
  // the same handle in silence.
  EXPECT_EQ(setFont("Strict"), 0);
  EXPECT_EQ(pdf.TakeErrors(), "SetFont: Font \"Strict\" does not allow embedding!\n");
  EXPECT_EQ(setFont("Strict"), 0);
  EXPECT_EQ(pdf.TakeErrors(), "");
}

TEST_F(Fonts, AreKnownByTheirAddressWhileTheyLive) {
  setFont("Book");
  setFont("Book", kItalic);
  rbpdfWriteTextA(pdf, 10, 10, "A", 1);
  const void* address = nullptr;
  // The lambda captures nothing, so it converts to a plain function pointer, and the address has
  // to travel through the data argument. The comma operator makes it return 0 instead of the
  // stored pointer.
  const auto keep = [](const void* data, const void* font, int32_t type, const char* name, const char*,
                       int32_t, int32_t, uint32_t) {
    EXPECT_EQ(type, 1);
    EXPECT_STREQ(name, "Book-Italic");
    return *static_cast<const void**>(const_cast<void*>(data)) = font, 0;
  };
  EXPECT_EQ(rbpdfEnumDocFonts(pdf, &address, keep), 1) << "only the one in use";
  Vidudi::TPDFFont font;
  ASSERT_TRUE(rbpdfGetFont(address, &font));
  EXPECT_EQ(static_cast<const char16_t*>(font.FontFamily), std::u16string(u"Book"));
  EXPECT_EQ(static_cast<const char*>(font.FontFile), folder.path() + "/BookItalic.ttf");
  EXPECT_EQ(font.WidthsCount, 256u);
  EXPECT_GT(rbpdfGetSpaceWidth(address, 10), 0);
  char16_t text[2];
  // The result is the full length of 4 although the buffer takes just 2 units, so the caller can
  // tell that the text was cut.
  EXPECT_EQ(rbpdfTranslateString(address, "ABCA", 4, text, 2), 4);
  EXPECT_EQ(text[1], u'B');
  // Returns how many bytes the first code takes. Even a length of 0 gives 1, so a loop that adds
  // up the results moves on.
  const auto bytesOfFirstCode = [&](uint32_t length) {
    char16_t units[32];
    uint32_t count = 0, isDecoded = 0;
    double width = 0;
    return rbpdfTranslateRawCode(address, "AB", length, &width, units, &count, &isDecoded, 0, 0, 100);
  };
  EXPECT_EQ(bytesOfFirstCode(2), 1);
  EXPECT_EQ(bytesOfFirstCode(0), 1);

  // From here on the address belongs to a font that is gone. The lookups have to notice that and
  // answer with a failure, as they do for the last address, which never was a font.
  rbpdfFreePDF(pdf);
  EXPECT_LT(bytesOfFirstCode(2), 0) << "with 0, a loop over the codes would never end";
  EXPECT_FALSE(rbpdfGetFont(address, &font));
  EXPECT_EQ(rbpdfGetSpaceWidth(address, 10), 0);
  EXPECT_FALSE(rbpdfGetFont(&font, &font));
}

// Fonts of form fields.
TEST(FontManager, FindsStandIns) {
  const FontFolder folder;
  Vidudi::CPDFFontManager manager;
  Vidudi::FontList fonts;
  const auto encoding = Vidudi::CPDFEncoding::PDFDoc();
  const auto substitute = [&](const char* name, int32_t codePage, bool forPDFA) {
    const auto* font =
        manager.FindSubstituteFont(fonts, name, Vidudi::fsRegular, codePage, forPDFA, *encoding);
    return font ? font->GetBaseFont() : "none";
  };
  // Otherwise the answers would depend on the fonts installed on the machine.
  manager.hostFonts.SetUseSystemFonts(false);
  EXPECT_EQ(substitute("Times-Roman", kLatin, false), "Times-Roman");
  EXPECT_EQ(substitute("Unknown", kLatin, false), "Helvetica");
  EXPECT_EQ(substitute("Unknown", 0, false), "Helvetica");
  // PDF/A demands embedded fonts, and the built-in Helvetica has no file to embed. Once Arial lies
  // in the folder, the same request finds it.
  EXPECT_EQ(substitute("Unknown", kLatin, true), "none");
  // Three calls succeeded, but two of them share Helvetica.
  EXPECT_EQ(fonts.size(), 2u) << "each font once";
  folder.add("Arial.ttf", {"Arial", "ArialMT"});
  manager.hostFonts.AddSearchPath(folder.path(), false);
  EXPECT_EQ(substitute("Unknown", kLatin, true), "ArialMT");
}

TEST_F(Fonts, OfANearStyleServeAgainAfterAConvertedDocument) {
  rbpdfEndPage(pdf);
  EXPECT_GE(rbpdfCheckConformance(pdf, Vidudi::ctNormalize, 0, nullptr, nullptr, nullptr), 0);
  // What the conformance check changed in the choice of fonts must end with its document. In the
  // new one bold falls back to the handle of the regular font, as in AreFoundByFamilyOrName.
  rbpdfFreePDF(pdf);
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfAppend(pdf);
  const int32_t regular = setFont("Book");
  EXPECT_EQ(setFont("Book", kBold), regular);
}

TEST(TextFont, IsTheGivenOneOrOneOfTheForm) {
  Vidudi::Instance instance;
  instance.fonts.hostFonts.SetUseSystemFonts(false);
  Vidudi::Context context(instance, "Test");
  DRV_FONT::IFont* times = SelectTextFont(context, "Times-Roman", nullptr, 9);
  ASSERT_TRUE(times);
  EXPECT_EQ(times->GetBaseFont(), "Times-Roman");
  EXPECT_TRUE(times->IsInUse());
  // A font that is passed in wins over the name, while the size of the call still takes effect.
  EXPECT_EQ(SelectTextFont(context, "Courier", times, 14), times);
  EXPECT_EQ(context.doc.gState.fontSize, 14);

  instance.fonts.stdFonts.SetUseStdFonts(false);
  EXPECT_EQ(SelectTextFont(context, "Unknown", nullptr, 9), nullptr);
  // A failure here clears the current font, unlike a failed SetFont, which leaves the active one
  // in place.
  EXPECT_EQ(context.doc.gState.font, nullptr);
}

TEST_F(Fonts, AnswerWithoutOne) {
  EXPECT_EQ(rbpdfGetActiveFont(pdf), -1);
  EXPECT_EQ(rbpdfGetAscent(pdf), -67108965.0);
  EXPECT_EQ(pdf.TakeErrors(), "GetAscent: No active font!\n");
  setFont("Book");
  // The descent is given as a positive distance, though it lies below the baseline.
  EXPECT_GT(rbpdfGetDescent(pdf), 0);
}

TEST_F(Fonts, TakeCodesOfCMaps) {
  const char* folderOfCMaps = "/usr/share/poppler/cMap";
  if (!std::filesystem::exists(folderOfCMaps)) GTEST_SKIP() << "no CMaps";
  // No CMap folder has been set yet, so even a valid name is not found.
  EXPECT_LT(rbpdfLoadCMap(pdf, "UniJIS-UTF16-H", false), 0);
  EXPECT_EQ(pdf.TakeErrors(), "LoadCMap: CMap file not found!\n");
  EXPECT_GT(rbpdfSetCMapDir(pdf, folderOfCMaps, true), 100);
  const int32_t cmap = rbpdfLoadCMap(pdf, "UniJIS-UTF16-H", false);
  EXPECT_EQ(cmap, 0);
  // Names are compared without regard to case, and a CMap that is loaded already keeps its handle.
  EXPECT_EQ(rbpdfLoadCMap(pdf, "unijis-utf16-h", false), cmap);
  EXPECT_GE(rbpdfSetCIDFont(pdf, cmap, "Book", 0, 10, true), 0);
  // The only CMap has handle 0, so 1 is out of range.
  EXPECT_LT(rbpdfSetCIDFont(pdf, 1, "Book", 0, 10, true), 0);
  EXPECT_EQ(pdf.TakeErrors(), "LoadCIDFont: Invalid handle!\n");

  IPDF& engine = *static_cast<IPDF*>(pdf);
  // Either argument may be evaluated first. That does no harm, as the same font is already active
  // from the call above.
  EXPECT_EQ(engine.SetCIDFontW(0, u"Book", 0, 10, true), rbpdfGetActiveFont(pdf));
  EXPECT_GT(engine.SetCMapDirW(u"/usr/share/poppler/cMap", true), 100);
  // Searching the folder again reports its 3 fonts but does not list them twice, as the next line
  // shows.
  EXPECT_EQ(engine.AddFontSearchPathW(std::filesystem::path(folder.path()).u16string().c_str(), false), 3);
  EXPECT_EQ(engine.GetHostFontCount(), 3);
  EXPECT_LT(engine.AddFontSearchPathW(u"", false), 0);
  EXPECT_EQ(pdf.TakeErrors(), "AddFontSearchPath: Path does not exist!\n");

  Vidudi::TPDFCMap record{};
  // The record is zeroed, so StructSize is 0 and the call refuses it. The caller has to fill in
  // the size before each first use of a record.
  EXPECT_FALSE(rbpdfGetCMap(pdf, 0, &record));
  EXPECT_TRUE(pdf.TakeErrors().starts_with("GetCMap: Structur size"));
  record.StructSize = sizeof record;
  EXPECT_TRUE(rbpdfGetCMap(pdf, 0, &record));
  EXPECT_STREQ(record.Registry, "Adobe");
}

}  // namespace
