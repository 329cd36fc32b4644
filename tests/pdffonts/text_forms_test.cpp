// The forms in which text reaches a font with two bytes a code, and external CMaps.
#include <cstdio>

#include "fontdriver/cff/opentype.h"
#include "foundation/text/encoding.h"
#include "pdffonts/font_page.h"
#include "pdffonts/host_font.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;
using namespace DRV_FONT;

// head cuts off the newline and the form feed that pdftotext puts at the end of the page.
std::string textOf(const std::string& path) {
  return OutputOf("pdftotext -raw '" + path + "' - | head -c -2");
}

std::unique_ptr<CPDFFontBase> load(const FontSource& source) { return CPDFFontBase::Load(0, source); }

TEST(TextForms, ComeFromCJKCodePages) {
  const FontData data = readFont(kNotoCJK);
  if (!data) GTEST_SKIP() << kNotoCJK;
  const auto font = load({.data = data, .codePage = cpCJK_JOHAB_Uni - 3});  // 932
  const std::string path = TestFile("932.pdf");
  FontPage page(*font);
  // Codes of one and two bytes are mixed: 0x96 0x7B is one character although 0x7B alone is a
  // brace, and 0xB1 is a half-width katakana by itself.
  page.write(std::string_view("\x93\xFA\x96{\x8C\xEA ABC \xB1"));
  // The same font takes other text when it is asked for again.
  EXPECT_TRUE(font->SetCodePage(cpUnicode));
  page.write(std::u16string_view(u"日本 Ω"));
  EXPECT_TRUE(font->SetCodePage(cpGlyphIndexes));
  TFontMetrics metrics;
  // A second view of the same data, opened only to learn the glyph numbers that the next line of
  // text consists of.
  COpenType program(data, metrics);
  ASSERT_EQ(program.Open({.codePage = cpUnicode, .cidMode = true}), 0);
  const auto glyphOf = [&](char16_t c) {
    return static_cast<char16_t>(program.glyphManager()->CodeToGlyph(c));
  };
  // The last entry, 0xFFFF, must leave nothing in the text that is read back.
  const char16_t glyphs[] = {glyphOf(u'本'), glyphOf(u' '), glyphOf(u'a'), 0xFFFF};
  // The array has no terminator, so its length is given.
  page.write(std::u16string_view(glyphs, 4));
  page.save(path);
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(textOf(path), "日本語 ABC ｱ\n日本 Ω\n本 a");
}

TEST(TextForms, MeasureAsTheyWrite) {
  TextSpacing spacing{.character = 0.5f, .word = 2, .scaling = 80};
  for (const char* file : {kLiberation, kNimbus, kNimbusType1}) {
    const FontData data = readFont(file);
    if (!data) GTEST_SKIP() << file;
    for (int32_t codePage : {cp1252, cpUnicode}) {
      // This compares addresses, which works because the list above holds the same array.
      if (file == kNimbusType1 && codePage == cpUnicode) continue;
      const auto font = load({.data = data, .codePage = codePage});
      constexpr double kSize = 20;
      DEDIRO::CStream out(128);
      const std::u16string_view text = u"Ein Text\u2014mit (Klammern)";
      // The two widths are to differ by one character spacing, 0.5 at 80 percent, which is 0.4.
      const double measured = font->GetTextWidth(text, kSize, spacing);
      const TextRun run = font->WriteText(out, text, kSize, spacing);
      EXPECT_EQ(run.spaces, 2u);
      // The count covers what went into the stream, so the backslashes that escape the parentheses
      // are part of it.
      EXPECT_EQ(run.bytes, out.GetSize());
      // Writing counts the character spacing behind the last character too.
      EXPECT_NEAR(run.width, measured + 0.5 * 0.8, 1e-9) << file << codePage;
      // An empty text has no last character whose spacing could be taken off, so the width is 0
      // and not -0.4.
      EXPECT_EQ(font->GetTextWidth("", kSize, spacing), 0);
    }
  }
}

// A reader comes to the same width: the widths in the file are those of the font.
TEST(TextForms, MeasureAsReadersDo) {
  for (const char* file : {kLiberation, kNimbus, kNimbusPFB, kNotoCJK}) {
    const FontData data = readFont(file);
    if (!data) GTEST_SKIP() << file;
    for (int32_t codePage : {cp1252, cpUnicode}) {
      if (file == kNimbusPFB && codePage == cpUnicode) continue;
      const auto font = load({.data = data, .codePage = codePage});
      const std::string path = TestFile("width.pdf");
      FontPage page(*font);
      page.write(std::string_view("Hamburgefonstiv"));
      page.save(path);
      // The text has no space, so it makes one word whose box is as wide as the whole line.
      const std::string box = OutputOf("pdftotext -bbox '" + path + "' - | grep '<word'");
      double left = 0, right = 0;
      // Without a match both numbers stay 0, and the comparison fails because the page's width is
      // not 0.
      std::sscanf(box.c_str(), " <word xMin=\"%lf\" yMin=\"%*f\" xMax=\"%lf\"", &left, &right);
      EXPECT_NEAR(right - left, page.width(), 1e-5) << file << " " << codePage << box;
    }
  }
}

// The parameters are the name of the CMap, whether the font is embedded and whether the CMap is
// embedded.
class ExternalCMaps : public testing::TestWithParam<std::tuple<const char*, bool, bool>> {
 protected:
  void SetUp() override {
    catalogue_.SetCMapDir("/usr/share/poppler/cMap/Adobe-Japan1", false);
    if (catalogue_.count() == 0) GTEST_SKIP() << "poppler-data is not installed";
  }
  CMapCatalogue catalogue_;
};
TEST_P(ExternalCMaps, ReadTheCodesOfTheText) {
  const auto [name, embedFont, embedCMap] = GetParam();
  const FontData data = readFont(kDejaVu);
  const FontData cjk = readFont("/usr/share/fonts/truetype/droid/DroidSansFallbackFull.ttf");
  if (!data || !cjk) GTEST_SKIP();
  // Declared before the font, which gets a bare pointer to it, and therefore destroyed after it.
  const auto cmaps = TCMapEntry::Load(catalogue_, name, embedCMap);
  const auto font = load({.data = cjk, .embed = embedFont, .cmaps = cmaps.get()});
  const std::string path = TestFile("cmap.pdf");
  FontPage page(*font);
  // The CMap decides the form of the input: the 90ms names read Shift-JIS bytes, the UniJIS-UTF16
  // names read UTF-16. Both branches write the same words.
  if (std::string_view(name).starts_with("90")) {
    page.write(std::string_view("\x93\xFA\x96{\x8C\xEA \x82\xA9\x82\xC8"));
  } else {
    page.write(std::u16string_view(u"日本語 かな"));
  }
  page.save(path);
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_TRUE(font->GetMissingCodes().empty());
  std::string found = textOf(path);  // of a column each character is a line
  std::erase_if(found, [](char c) { return c == ' ' || c == '\n'; });
  EXPECT_EQ(found, "日本語かな");
}
INSTANTIATE_TEST_SUITE_P(
    All, ExternalCMaps,
    testing::Values(std::tuple("UniJIS-UTF16-H", true, false), std::tuple("UniJIS-UTF16-H", false, false),
                    std::tuple("UniJIS-UTF16-V", false, true), std::tuple("90ms-RKSJ-H", true, false),
                    std::tuple("90ms-RKSJ-H", false, true), std::tuple("90ms-RKSJ-V", true, false)));

}  // namespace
