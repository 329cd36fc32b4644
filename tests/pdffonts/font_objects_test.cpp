// What the objects of a font say, beyond showing its text.
#include <algorithm>

#include "fontdriver/host_font_folder.h"
#include "fontdriver/sfnt/sfnt_tables.h"
#include "pdffonts/font_page.h"
#include "pdffonts/host_font.h"
#include "pdffonts/std14.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;
using namespace DRV_FONT;

// The objects of the font as text, without its streams' data.
std::string objectsOf(IFont& font) {
  ObjectFrame frame;
  font.SetInUse();
  EXPECT_GE(frame.Add(font), 0);
  return frame.Text();
}
// The font remembers the codes it has written, so this call also decides which widths the font
// object will list later. The text may be bytes in the code page of the font or UTF-16.
std::string writeAll(IFont& font, auto text) {
  DEDIRO::CStream out(64);
  font.WriteText(out, text, 10, {});
  const auto bytes = out.Contents();
  return {bytes.begin(), bytes.end()};
}
// Cuts out the array with its brackets, or gives an empty string if the font has none.
std::string widthsOf(const std::string& objects) {
  const size_t begin = objects.find("/Widths[");
  return begin == objects.npos ? "" : objects.substr(begin, objects.find(']', begin) + 1 - begin);
}

// The bullet has two codes in code page 1252. Both are used in turn, and the widths behind them stay right.
TEST(FontObjects, HaveOneWidthForEachCode) {
  for (const char* file : {kLiberation, kNimbus, kNimbusType1}) {
    const FontData data = readFont(file);
    if (!data) GTEST_SKIP() << file;
    const auto font = CPDFFontBase::Load(0, {.data = data});
    // The bullet is written as code 0x95 and as U+2022, over several rounds, so that a change
    // between its two codes would show. 0x81 is unassigned in code page 1252, but is written too.
    for (int i = 0; i < 3; ++i) {
      writeAll(*font, "\x95\x97");
      DEDIRO::CStream out(64);
      font->WriteText(out, u"\u2022\u2014", 10, {});
      writeAll(*font, "\x81");
    }
    const std::span<const float> widths = font->GetWidths();
    // The list begins with the space, whose width is there although no space was written. Codes
    // without use count 0, and the list ends with 0x97, the highest code in use.
    std::string expected = "/Widths[" + std::to_string(static_cast<int>(widths[0x20]));
    for (int code = 0x21; code <= 0x97; ++code) {
      const bool isUsed = code == 0x81 || code == 0x95 || code == 0x97;
      expected += " " + std::to_string(isUsed ? static_cast<int>(widths[static_cast<size_t>(code)]) : 0);
    }
    EXPECT_EQ(widthsOf(objectsOf(*font)), expected + "]") << file;
  }
}

// A font with a code map of its own: groups of a first and a last character and the first glyph.
FontData fontWithMap(const FontNames& names, std::initializer_list<std::array<uint32_t, 3>> groups) {
  DEDIRO::ByteWriter map;
  // The head of a cmap table: version 0, one subtable for platform 3 and encoding 1, its offset 12
  // as two halves, then format 12 and a reserved 0.
  for (uint32_t field : {0, 1, 3, 1, 0, 12, 12, 0}) map.u16(field);
  const auto count = static_cast<uint32_t>(groups.size());
  // The length of the subtable is its 16 bytes of head plus 12 for each group, so four groups give
  // 64. Language 0 and the number of groups follow.
  for (uint32_t field : {16 + 12 * count, uint32_t{0}, count}) map.u32(field);
  for (const auto& group : groups) {
    for (uint32_t field : group) map.u32(field);
  }
  sfnt_test::Tables tables(makeFont(names));
  tables[sfntTag("cmap")] = map.take();
  return tables.font();
}

// U+0000 has a narrow glyph of its own, and the bullet is listed as missing.
TEST(FontObjects, CountTheWidthThatTheyWrite) {
  constexpr std::string_view kBullet = "\x95", kNoBreakSpace = "\xA0";
  const FontData data =
      fontWithMap({"F", "F"}, {{0, 0, 13}, {' ', ' ', 1}, {'A', 'C', 2}, {0x2022, 0x2022, 0}});
  const auto font = CPDFFontBase::Load(0, {.data = data});
  writeAll(*font, kBullet);
  // At size 1000 the width of the text has the unit of /Widths, so the two can be compared. The
  // bullet is the last code in use and must end the list.
  const std::string width = std::to_string(static_cast<int>(font->GetTextWidth(kBullet, 1000, {})));
  EXPECT_TRUE(widthsOf(objectsOf(*font)).ends_with(" " + width + "]")) << width;

  // Many fonts map the plain space alone.
  const auto unicode = CPDFFontBase::Load(1, {.data = data, .codePage = cpUnicode});
  // The map has no entry for the no-break space. It takes the width of the plain space, as a code
  // and as a Unicode character, and does not count as missing.
  EXPECT_EQ(font->GetTextWidth(kNoBreakSpace, 1000, {}), font->GetSpaceWidth(1000));
  EXPECT_EQ(unicode->GetTextWidth(u"\u00A0", 1000, {}), font->GetSpaceWidth(1000));
  FontPage page(*unicode);
  page.write(u"A\u00A0B");
  page.save(TestFile("space.pdf"));
  EXPECT_TRUE(unicode->GetMissingCodes().empty());
  EXPECT_EQ(OutputOf("pdftotext -raw '" + TestFile("space.pdf") + "' - | head -1"), "A B\n");
}

// Readers choose a stand-in for a font that is not embedded by its stems.
TEST(FontObjects, TellHowBoldTheyAre) {
  for (const auto& [weight, stem] : {std::pair(400, "/StemV 80/"), std::pair(700, "/StemV 140/")}) {
    // Without embedding, the descriptor has to describe the font: a weight of 400 is expected to
    // give a stem of 80, and 700 one of 140.
    const auto bytes = sfnt_test::share(makeFont({"F", "F", static_cast<uint16_t>(weight)}));
    const std::string objects = objectsOf(*CPDFFontBase::Load(0, {.data = bytes, .embed = false}));
    EXPECT_NE(objects.find(stem), objects.npos) << objects;
  }
}

TEST(FontObjects, ExplainGlyphNamesOfTheirOwn) {
  const FontData data = readFont(kNimbus);
  if (!data) GTEST_SKIP() << kNimbus;
  auto renamed = std::make_shared<FontBytes>(std::vector<uint8_t>(*data));
  constexpr std::string_view kEuro = "Euro";
  // Changes the first letter of the glyph's name in a copy of the file. The length stays the same,
  // so offsets in the font still hold. A reader can no longer tell the sign by its name, and the
  // font object must explain it.
  const auto name = std::search(renamed->begin(), renamed->end(), kEuro.begin(), kEuro.end());
  ASSERT_NE(name, renamed->end());
  *name = 'N';
  const auto font = CPDFFontBase::Load(0, {.data = renamed});
  FontPage page(*font);
  page.write("10 \x80");
  page.save(TestFile("names.pdf"));
  EXPECT_EQ(OutputOf("pdftotext '" + TestFile("names.pdf") + "' - | head -1"), "10 €\n");
}

TEST(FontObjects, OfTheFontsOfFormsShareOneEncoding) {
  const FontData data = readFont(kNimbusType1);
  if (!data) GTEST_SKIP() << kNimbusType1;
  const auto shared = CPDFEncoding::PDFDoc();
  CPDFStdFont helvetica(0, 5, fsBold);
  const auto roman = CPDFFontBase::Load(1, {.data = data});
  ObjectFrame frame;
  for (IFont* font : {static_cast<IFont*>(&helvetica), static_cast<IFont*>(roman.get())}) {
    // Both fonts get the same encoding object before they are written.
    font->InitEncoding(*shared);
    font->SetInUse();
    EXPECT_GE(frame.Add(*font), 0);
  }
  const std::string objects = frame.Text();
  // The first and the last place where an encoding starts are the same, so it was written just
  // once.
  EXPECT_EQ(objects.find("/Type/Encoding"), objects.rfind("/Type/Encoding"));
  EXPECT_NE(objects.find("/Name/HeBo/BaseFont/Helvetica-Bold/Encoding " + frame.Ref(*shared)), objects.npos);
  EXPECT_NE(objects.find(
                "/BaseFont/NimbusRoman-Regular/Name/NimbusRoman-Regular/FirstChar 32/LastChar 255/Encoding " +
                frame.Ref(*shared)),
            objects.npos);
  EXPECT_NE(objects.find("[24/breve/caron/circumflex/dotaccent/hungarumlaut/ogonek/ring/tilde 39/quotesingle "
                         "96/grave 128/bullet/dagger/"),
            objects.npos);
  EXPECT_EQ(roman->GetTextWidth(u"Ž", 10, {}) > 0, true);
}

// A licence that forbids embedding holds where the text can be shown without the program.
TEST(FontObjects, RespectTheLicence) {
  const FontData data = readFont(kLiberation);
  if (!data) GTEST_SKIP() << kLiberation;
  auto restricted = std::make_shared<FontBytes>(std::vector<uint8_t>(*data));
  // The copy is changed in place: the start of the OS/2 table is worked out from its pointer, and
  // byte 9 is the low half of the embedding rights. The value 2 there stands for a restricted
  // licence.
  const auto os2 = readTableDirectory(*restricted, 0, -1);
  const auto table = std::ranges::find(os2, sfntTag("OS/2"), &SfntTable::tag);
  (*restricted)[static_cast<size_t>(table->data.data() - restricted->data()) + 9] = 2;
  const auto simple = CPDFFontBase::Load(0, {.data = restricted});
  const auto unicode = CPDFFontBase::Load(1, {.data = restricted, .codePage = cpUnicode});
  const auto greek = CPDFFontBase::Load(2, {.data = restricted, .codePage = 3});
  EXPECT_TRUE(simple->IsEmbeddingRestricted() && unicode->IsEmbeddingRestricted());
  EXPECT_FALSE(simple->IsEmbedded());
  // Unlike the simple font, a font with Unicode text cannot be shown without its program, so it is
  // embedded despite the licence.
  EXPECT_TRUE(unicode->IsEmbedded());
  const std::string objects = objectsOf(*simple);
  EXPECT_NE(objects.find("/BaseFont/LiberationSans/"), objects.npos);
  EXPECT_NE(objects.find("/Encoding/WinAnsiEncoding"), objects.npos);
  // Greek codes have to be explained to the reader's own font.
  writeAll(*greek, "\xE1");
  EXPECT_NE(objectsOf(*greek).find("225/alpha"), std::string::npos);
}

TEST(FontObjects, ReadTheFontsOwnCJKCodes) {
  const FontData data = readFont(TEST_DATA "/shift_jis.ttf");
  const auto font = CPDFFontBase::Load(0, {.data = data, .codePage = cpShiftJIS});
  const std::string path = TestFile("sjis.pdf");
  FontPage page(*font);
  // Four characters in Shift JIS: 93 FA, 96 7B (the brace is the second byte), a space and 8C EA.
  // The last 93 opens a pair that never ends. It gives no text and is reported as missing.
  page.write(std::string_view("\x93\xFA\x96{ \x8C\xEA\x93"));
  page.save(path);
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(OutputOf("pdftotext -raw '" + path + "' -"), "日本 語\n\f");
  EXPECT_EQ(font->GetMissingCodes(), std::vector<uint32_t>{0x93});
}

TEST(FontObjects, RefuseWhatTheFontCannotDo) {
  const FontData type1 = readFont(kNimbusType1), latin = readFont(kLiberation);
  if (!type1 || !latin) GTEST_SKIP();
  // Turns the exception of a failed load into its code, and gives 0 when the font loads.
  const auto codeOf = [](const FontSource& source) {
    try {
      CPDFFontBase::Load(0, source);
      return 0;
    } catch (const DEDIRO::CDrvException& e) {
      return e.code();
    }
  };
  EXPECT_EQ(codeOf({.data = type1, .codePage = cpUnicode}), kNoUnicodeInType1);
  EXPECT_EQ(codeOf({.data = type1, .codePage = cpSymbol}), static_cast<int32_t>(0xEFFFFED8));
  EXPECT_LT(codeOf({.data = latin, .codePage = cpBig5}), 0);
  EXPECT_LT(codeOf({.data = std::make_shared<FontBytes>(100)}), 0);
  // The first 5000 bytes keep the head of the file, while tables that lie behind them are cut off.
  auto cut = std::make_shared<FontBytes>(latin->begin(), latin->begin() + 5000);
  EXPECT_LT(codeOf({.data = cut}), 0);
}

// The name of a family in a font file must not become anything else than a name.
TEST(FontObjects, WriteNamesAsNames) {
  const FontData data = readFont(kLiberation);
  if (!data) GTEST_SKIP() << kLiberation;
  auto renamed = std::make_shared<FontBytes>(std::vector<uint8_t>(*data));
  // The file has it as ASCII and as UTF-16.
  constexpr std::string_view kNarrow = "n Sans", kWide("n\0 \0S\0a\0n\0s", 11);
  for (const std::string_view name : {kNarrow, kWide}) {
    auto at = renamed->begin();
    // Each change destroys the match at its place, so the next search moves on and the loop ends.
    // The family becomes "Liberation /ans", and in the PDF name the space is dropped and the slash
    // written as #2F.
    while ((at = std::search(at, renamed->end(), name.begin(), name.end())) != renamed->end()) {
      *std::find(at, renamed->end(), 'S') = '/';
    }
  }
  const auto font = CPDFFontBase::Load(0, {.data = renamed, .embed = false});
  const std::string objects = objectsOf(*font);
  EXPECT_NE(objects.find("/BaseFont/Liberation#2Fans/"), objects.npos) << objects;
}

// With the natural widths nothing but the codes is written; small differences add up.
TEST(TextCodes, TakeAnAdvanceForEachUnit) {
  CPDFStdFont font(0, 0, fsRegular);  // 600 for every character
  const auto write = [&](std::vector<int32_t> advances) {
    DEDIRO::CStream out(64);
    font.WriteTextCodes(out, u"abcd", advances, 1000, 100);
    const auto bytes = out.Contents();
    return std::string(bytes.begin(), bytes.end());
  };
  EXPECT_EQ(write({}), "abcd");
  EXPECT_EQ(write({600, 600, 600, 600}), "abcd");
  // Each letter is 6 narrower than its natural width. After a the difference is still let go;
  // after b it has grown to 12 and is written. The 12 that remain after d are not, since no text
  // follows.
  EXPECT_EQ(write({594, 594, 594, 594}), "ab)12(cd");
  // The wider a is set at once. After b there are 100 to take back: 50 are taken there and 50
  // after c, so d stands where it should.
  EXPECT_EQ(write({700, 500, 600, 600}), "a)-100(b)50(c)50(d");
}

TEST(StandardFonts, AreFoundByNameAndStyle) {
  CPDFStdFntHdlr fonts;
  // The weight travels in the upper bits of the style. 600 still finds the regular face and 601
  // the bold one, here together with italic.
  EXPECT_EQ(fonts.FindStdFontA("Times", 600u << kWeightShift, cp1252, smFamilyName), 8);
  EXPECT_EQ(fonts.FindStdFontA("Times", 601u << kWeightShift | fsItalic, cp1252, smFamilyName), 11);
  EXPECT_EQ(fonts.FindStdFontA("Helvetica-Oblique", fsRegular, cpMacRoman, smPostScriptName), 6);
  EXPECT_EQ(fonts.FindStdFontA("Helvetica", fsRegular, cp1250, smFamilyName), -1);
  // Symbol has an encoding of its own, so a code page that rules out Helvetica does not matter for
  // it.
  EXPECT_EQ(fonts.FindStdFontA("Symbol", fsRegular, cp1250, smFamilyName), 12);
  const uint32_t hash = DEDIRO::CalcNameHashes("helvetica")[2];
  // The search by hash finds Helvetica even for code page 1250, but the constructor below refuses
  // that pair.
  EXPECT_EQ(fonts.FindStdFontByHash(DEDIRO::NameHash::LowerCase, hash, fsRegular, cp1250, smFamilyName), 4);
  EXPECT_THROW(CPDFStdFont(0, 4, fsRegular, cp1250), DEDIRO::CDrvException);
  fonts.SetUseStdFonts(false);
  EXPECT_EQ(fonts.FindStdFontA("Times", fsRegular, cp1252, smFamilyName), -1);
}

TEST(StandardFonts, NameTheirEncoding) {
  CPDFStdFont font(0, 4, fsRegular, cpMacRoman);
  EXPECT_NE(objectsOf(font).find("/Encoding/MacRomanEncoding"), std::string::npos);
}

TEST(StandardFonts, KnowTheirWidths) {
  CPDFStdFont helvetica(0, 4, fsRegular);
  EXPECT_EQ(helvetica.GetTextWidth("\x80", 1000, {}), 556);
  EXPECT_EQ(helvetica.GetTextWidth("\x95", 1000, {}), 350);
  // A code that is not assigned has the width of the bullet.
  EXPECT_EQ(helvetica.GetTextWidth("\x81", 1000, {}), 350);
  EXPECT_EQ(helvetica.GetTextWidth("A\tB", 1000, {}), 667 * 2);  // control characters are left out
  EXPECT_EQ(CPDFStdFont(0, 12, fsRegular).GetCodePage(), cpSymbol);
  EXPECT_EQ(CPDFStdFont(0, 4, fsRegular, cpSymbol).GetCodePage(), cpSymbol);  // so that it is found again
}

TEST(StandardFonts, TakeSignsByTheirCodesAndTheirUnicodeValues) {
  // A character counts as present if its Unicode value has a sign in the font, or if it is the
  // code itself, plain or moved to U+F000: U+F062 gives 0x62, the letter b. The Greek capital
  // delta and the increment sign share the code D. What is not found becomes a question mark and
  // is counted.
  const struct {
    int32_t index;
    std::u16string_view text;
    std::string_view codes;
    uint32_t missing;
  } cases[] = {
      {12, u"a\xA3\xF062",
       "a\xA3"
       "b",
       0},
      {12, u"α≤Δ∆™•",
       "a\xA3"
       "DD\xD4\xB7",
       0},
      {12, u"✓", "?", 1},
      {13, u"3\xF034✓➾❨", "343\xFE\x80", 0},
      {13, u"α€", "??", 2},
  };
  for (const auto& each : cases) {
    CPDFStdFont font(0, each.index, fsRegular);
    EXPECT_EQ(writeAll(font, each.text), each.codes);
    EXPECT_EQ(font.GetMissingGlyphs(), each.missing) << each.codes;
  }
}

// The text keeps its codes and its widths when an embedded font takes over.
TEST(StandardFonts, CanBeReplacedByAnEmbeddedFont) {
  for (const char* file :
       {kLiberation, "/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf", kNimbusPFB}) {
    const FontData data = readFont(file);
    if (!data) GTEST_SKIP() << file;
    for (int32_t codePage : {cp1252, cpMacRoman, cpPDFDocEnc}) {
      // The host is loaded anew for each code page, so that no use from an earlier round remains
      // in it.
      const auto host = CPDFFontBase::Load(1, {.data = data});
      CPDFStdFont helvetica(0, 4, fsRegular, codePage);
      const std::string path = TestFile("replaced.pdf");
      // Measured before the replacement, to prove below that the embedded font keeps the standard
      // widths.
      const double width = helvetica.GetTextWidth(u"Größe •", 10, {});
      helvetica.ReplaceWith(*host);
      FontPage page(helvetica);
      page.write(std::u16string_view(u"Größe •"));
      page.save(path);
      EXPECT_TRUE(IsValidPdf(path));
      EXPECT_EQ(helvetica.GetTextWidth(u"Größe •", 10, {}), width);
      EXPECT_EQ(OutputOf("pdftotext -raw '" + path + "' -"), "Größe •\n\f") << file << codePage;
      const std::string fonts = OutputOf("pdffonts '" + path + "' | tail -n 1");
      EXPECT_NE(fonts.find("yes"), fonts.npos) << fonts;
    }
  }
}

TEST(StandardFonts, OfFormsKeepTheirEncodingWhenTheyAreReplaced) {
  const auto host = CPDFFontBase::Load(1, {.data = readFont(kLiberation)});
  const auto shared = CPDFEncoding::PDFDoc();
  CPDFStdFont helvetica(0, 4, fsRegular);
  helvetica.InitEncoding(*shared);
  FontPage page(helvetica);
  page.write(std::u16string_view(u"5 € – •"));
  // The text has been written with the shared encoding by now. Its codes cannot change any more,
  // so the new font has to follow them.
  helvetica.ReplaceWith(*host);
  const std::string path = TestFile("form.pdf");
  page.save(path);
  EXPECT_EQ(OutputOf("pdftotext -raw '" + path + "' -"), "5 € – •\n\f");
}

TEST(StandIns, TakeTheWidthsOfTheOtherFont) {
  const FontData data = readFont(kLiberation);
  if (!data) GTEST_SKIP() << kLiberation;
  const auto font = CPDFFontBase::Load(0, {.data = data});
  const float own = font->GetWidths()['A'];
  // WidthsMatch only compares and allows a difference of 10. The 0 for B sets no condition.
  EXPECT_TRUE(font->WidthsMatch('A', std::vector<float>{own - 10, 0}));
  EXPECT_FALSE(font->WidthsMatch('A', std::vector<float>{own - 11}));
  // MatchWidths is stricter, with a limit of 5, and takes over the given widths when it succeeds.
  // The check below shows the width of A changed to own - 5.
  EXPECT_FALSE(font->MatchWidths('A', std::vector<float>{own - 6}));
  EXPECT_TRUE(font->MatchWidths('A', std::vector<float>{own - 5}));
  EXPECT_EQ(font->GetWidths()['A'], own - 5);
  std::vector<float> widths(256);
  font->ResetUsedGlyphs(widths);
  // For characters that are really used the limit is wider: A may be 155 narrower than its own
  // width, and 156 is an error.
  widths['A'] = own - 156;
  EXPECT_THROW(font->GetCharWidths(widths, "A"), DEDIRO::CDrvException);
  widths['A'] = own - 155;
  font->GetCharWidths(widths, "A");
  // Widths count in thousandths of the font size, so at size 10 they are divided by 100.
  EXPECT_EQ(font->GetTextWidth("A", 10, {}), (own - 155) / 100.0);
  EXPECT_THROW(font->GetCharWidths(widths, "\x01"), DEDIRO::CDrvException);
}

}  // namespace
