// Text on the rendered page against the outlines of its font. Reading the text back does not show wrong
// glyphs.
#include "foundation/text/encoding.h"
#include "support/engine.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;

// Writes text in installed fonts and compares the finished page with the outlines, codes, names
// and widths that the font and encoding call for. A test opens a page for a face, sets a font,
// writes, and then closes the file before external tools read it. The table of cases runs through
// one parameterised test, and the tests behind it cover handles, subsets, vertical text and word
// spacing. They share one path and one engine in the fixture.
struct Face {
  const char *folder, *file, *family;
};
// The first two give U+0000 a glyph, Nanum that of the space. Cantarell has an encoding of its own.
constexpr Face kNanum = {"truetype/nanum", "NanumGothicCoding.ttf", "NanumGothicCoding"};
constexpr Face kDroid = {"truetype/droid", "DroidSansFallbackFull.ttf", "Droid Sans Fallback"};
constexpr Face kCantarell = {"opentype/cantarell", "Cantarell-Regular.otf", "Cantarell"};
constexpr Face kNoto = {"opentype/noto", "NotoSansCJK-Regular.ttc", "Noto Sans CJK JP"};
constexpr Face kDejaVu = {"truetype/dejavu", "DejaVuSans.ttf", "DejaVu Sans"};

std::string folderOf(const Face& face) { return std::string("/usr/share/fonts/") + face.folder; }

class RenderedText : public testing::Test {
 protected:
  // Leaves a page open, which close() or expectOutlines() has to end. A second call in one test
  // writes to the same path again, so the results of the first must have been read by then.
  void open(const Face& face) {
    rbpdfAddFontSearchPath(pdf, folderOf(face).c_str(), false);
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    rbpdfAppend(pdf);
    rbpdfSetBBox(pdf, pbMediaBox, 0, 0, 500, 60);
    rbpdfSetFontOrigin(pdf, 0);
  }
  // The directory has to be known before the CMap is loaded by its name. The result is the handle
  // of the font, negative on failure.
  int32_t setCIDFont(const Face& face, const char* cmap, bool embed) {
    rbpdfSetCMapDir(pdf, "/usr/share/poppler/cMap", true);
    return rbpdfSetCIDFont(pdf, rbpdfLoadCMap(pdf, cmap, false), face.family, 0, 24, embed);
  }
  // The length goes along, so the text needs no zero at its end.
  void write(std::string_view text) {
    rbpdfWriteTextA(pdf, 10, 20, text.data(), static_cast<uint32_t>(text.size()));
  }
  void write(std::u16string_view text) {
    rbpdfWriteTextW(pdf, 10, 20, text.data(), static_cast<uint32_t>(text.size()));
  }
  uint32_t countMissing() {
    uint32_t count = 0;
    rbpdfGetMissingGlyphs(pdf, &count);
    return count;
  }
  void close() {
    rbpdfEndPage(pdf);
    EXPECT_TRUE(rbpdfCloseFile(pdf));
  }
  // Closes the file itself, so nothing can be written after it. The script prints nothing when all
  // is equal. The text stands in single quotes for the shell and must not contain one.
  void expectOutlines(const Face& face, std::u16string_view text) {
    close();
    EXPECT_EQ(OutputOf("/usr/bin/python3 " TEST_DATA "/same_outlines.py " + folderOf(face) + "/" + face.file +
                       " '" + path + "' '" + DEDIRO::UnicodeToUTF8(text) + "'"),
              "");
  }

  const std::string path = TestFile("text.pdf");
  Engine pdf;
};

struct Case {
  const char* name;
  Face face;
  int32_t codePage;
  // What the page has to show, in whichever form it was written.
  std::u16string_view text;
  std::string_view bytes = {};  // the same in the code page; without them it is written as UTF-16
  uint32_t missing = 0;
  // If set, the font is made with this CMap and codePage is not used.
  const char* cmap = nullptr;
};
// Found by googletest through the namespace of Case; without it a failure would print the raw
// bytes of the structure.
void PrintTo(const Case& each, std::ostream* out) { *out << each.name; }

// The second base adds the parameter, while the plain fixture stays usable for the tests without
// one.
class RenderedTexts : public RenderedText, public testing::WithParamInterface<Case> {};

TEST_P(RenderedTexts, HaveTheOutlinesOfTheirFont) {
  const Case& each = GetParam();
  open(each.face);
  ASSERT_GE(each.cmap ? setCIDFont(each.face, each.cmap, true)
                      : rbpdfSetFontA(pdf, each.face.family, 0, 24, true, each.codePage),
            0);
  each.bytes.empty() ? write(each.text) : write(each.bytes);
  EXPECT_EQ(countMissing(), each.missing);
  expectOutlines(each.face, each.text);
}

// A hex escape takes in every hex digit behind it, so the letters b and d that follow one directly
// are written as \x62 and \x64.
constexpr Case kCases[] = {
    {"CodeZeroIsTheSpace", kNanum, cpUnicode, u"int \u0E01main ( ) ;", {}, 1},
    {"CodeZeroIsTheSpaceIn8Bits", kNanum, cp1252, u"int main ( ) ;"},
    {"CodeZeroIsTheSpaceWithACMap", kNanum, cpExtCMap, u"가 a b", {}, 0, "UniKS-UTF16-H"},
    {"SoftHyphenWithoutAHyphen", kDejaVu, cp1252, u"a-b", "a\xAD\x62"},
    {"Korean", kNanum, cpCJK_949_Uni, u"가 a b", "\xB0\xA1 a b"},
    {"MissingWithACMap", kDroid, cpExtCMap, u"日 A本", {}, 1, "UniJIS-UTF16-H"},
    {"MissingInJapanese", kDejaVu, cpCJK_932_Uni, u"a 日 b", "a \x93\xFA b", 1},
    {"OwnEncodingAndLatin2", kCantarell, cp8859_2, u"Łódź i", "\xA3\xF3\x64\xBC i"},
    {"OwnEncodingAndCyrillic", kCantarell, cp8859_5, u"Да и", "\xB4\xD0 \xD8"},
    {"OwnEncodingAndLatin9", kCantarell, cp8859_15, u"5 €", "5 \xA4"},
    {"OwnEncodingAndBytesForUnicode", kCantarell, cpUnicode, u"5 €", "5 \x80"},
};
// The names become parts of test names, so they must differ and consist of letters and digits.
INSTANTIATE_TEST_SUITE_P(All, RenderedTexts, testing::ValuesIn(kCases),
                         [](const auto& info) { return info.param.name; });

TEST_F(RenderedText, AskingForSymbolsMakesNoSymbolFont) {
  open(kDejaVu);
  const int32_t symbols = rbpdfSetFontA(pdf, kDejaVu.family, 0, 24, true, cpSymbol);
  EXPECT_GE(symbols, 0);
  // The same face with another code page must not return the font that was set up for symbols, or
  // the Cyrillic bytes would be read wrongly.
  EXPECT_NE(rbpdfSetFontA(pdf, kDejaVu.family, 0, 24, true, cp1251), symbols);
  write("\xCF\xF0\xE8\xE2\xE5\xF2");
  expectOutlines(kDejaVu, u"Привет");
}

TEST_F(RenderedText, AFontWithCIDsKeepsTheCodePageOfItsBytes) {
  open(kNoto);
  const int32_t cyrillic = rbpdfSetFontA(pdf, kNoto.family, 0, 24, true, cp1251);
  EXPECT_NE(rbpdfSetFontA(pdf, kNoto.family, 0, 24, true, cpUnicode), cyrillic);
  // The font for cpUnicode is the current one here, and E9 is é in it. With the code page 1251 of
  // the first font it would be й.
  write("\xE9t\xE9");
  EXPECT_EQ(rbpdfSetFontA(pdf, kNoto.family, 0, 24, true, cp1251), cyrillic);
  close();
  EXPECT_TRUE(TextOf(path).starts_with("été"));
}

TEST_F(RenderedText, SubsetsWithTheSameCodesForOtherGlyphsHaveOtherNames) {
  open(kDejaVu);
  for (const int32_t codePage : {cp1250, cp1251, cp1253}) {
    rbpdfSetFontA(pdf, kDejaVu.family, 0, 24, true, codePage);
    write("\xE0");
  }
  close();
  // A subset has a tag of six letters and a plus sign before its name. E0 is ŕ, а and ΰ in the
  // three code pages, so three different tags must come out.
  EXPECT_EQ(OutputOf("pdffonts '" + path + "' | grep -o '^......+' | sort -u | wc -l"), "3\n");
}

TEST_F(RenderedText, SpacingLengthensAColumnAsItIsMeasured) {
  for (const bool embed : {true, false}) {
    open(kNanum);
    // The column runs below zero, so the page has to reach down there.
    rbpdfSetBBox(pdf, pbMediaBox, 0, -200, 100, 60);
    ASSERT_GE(setCIDFont(kNanum, "KSCms-UHC-V", embed), 0);
    rbpdfSetCharacterSpacing(pdf, 3);
    rbpdfSetWordSpacing(pdf, 10);
    rbpdfSetTextScaling(pdf, 50);
    write("\xB0\xA1 \xB0\xA1");
    const double end = rbpdfGetLastTextPosY(pdf);
    // Two characters and the space advance by 24 + 3 each, and the space adds 10 for the word: 20
    // - 81 - 10 = -71. The scaling of 50 percent acts horizontally and must not shorten the
    // column.
    EXPECT_NEAR(end, 20 - 3 * (24 + 3) - 10, 0.001);
    rbpdfSetTextScaling(pdf, 100);
    // The last character started 27 above the end, at -44, and this one is put beside it.
    rbpdfWriteTextA(pdf, 40, end + 24 + 3, "\xB0\xA1", 2);
    close();
    // The last character of the column and the one beside it stand at one height.
    EXPECT_EQ(OutputOf("mutool trace '" + path +
                       "' 2>&1 | grep -o '<g .* y=\"-\\?[0-9]*' | tail -2 | "
                       "grep -o 'y=.*' | uniq -d | wc -l"),
              "1\n")
        << embed;
  }
}

TEST_F(RenderedText, ACharacterThatOnlyTheReaderHasIsAsWideAsTheReaderMakesIt) {
  open(kDejaVu);
  ASSERT_GE(setCIDFont(kDejaVu, "90ms-RKSJ-H", false), 0);
  // The font has no glyph for 日 and is not embedded, so the width is a full em, 24 at this size.
  EXPECT_NEAR(rbpdfGetTextWidthA(pdf, "\x93\xFA", 2), 24, 0.001);
}

TEST_F(RenderedText, ASpaceOfOneByteGetsTheWordSpacingFromTheReader) {
  open(kNanum);
  ASSERT_GE(setCIDFont(kNanum, "90ms-RKSJ-H", false), 0);
  const double plain = rbpdfGetTextWidthA(pdf, "a b c", 5);
  rbpdfSetWordSpacing(pdf, 10);
  // Two spaces, 10 each.
  EXPECT_NEAR(rbpdfGetTextWidthA(pdf, "a b c", 5), plain + 20, 0.001);
  write("a b c");
  close();
  const std::string content = ContentOf(path);
  EXPECT_NE(content.find("10 Tw"), content.npos) << content;
  // The string must stay whole, since the reader itself adds Tw to each space of one byte. Moving
  // the text by hand as well would count the spacing twice.
  EXPECT_NE(content.find("(a b c)"), content.npos) << content;
}

TEST_F(RenderedText, ACodeOfOneByteStaysOneByteWhenItComesAsAUnit) {
  open(kNanum);
  ASSERT_GE(setCIDFont(kNanum, "90ms-RKSJ-H", false), 0);
  rbpdfSetWordSpacing(pdf, 10);
  write(u"a \x82A0z");
  close();
  const std::string content = ContentOf(path);
  // The unit 82A0 gives two bytes, but a, the space and z give one each. A space written as 0020
  // would get no word spacing from the reader.
  EXPECT_NE(content.find("[<612082a07a>]"), content.npos) << content;
}

}  // namespace
