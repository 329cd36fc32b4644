// Text on a page in fonts that need more than their codes: an emulated style, columns, visual order.
#include "content/writer/content_writer.h"
#include "fontdriver/cff/opentype.h"
#include "pdffonts/font_page.h"
#include "pdffonts/host_font.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;
using namespace DRV_FONT;

// The writer sees the state by reference, so a test changes state_ between two runs and the next
// run follows. Call use first, as it gives the state its font.
class PageText : public testing::Test {
 protected:
  void use(const FontSource& source) {
    font_ = CPDFFontBase::Load(0, source);
    font_->SetResName("/F0");
    state_.font = font_.get();
  }
  std::string content() {
    writer_.CloseContent();
    const auto bytes = page_.content.Contents();
    return {bytes.begin(), bytes.end()};
  }
  CPDFPage page_;
  TGraphicState state_;
  CContentWriter writer_{page_, state_};
  std::unique_ptr<CPDFFontBase> font_;
};

TEST_F(PageText, EmulatesTheStyleThatTheFontLacks) {
  const FontData data = readFont(kLiberation);
  if (!data) GTEST_SKIP() << kLiberation;
  use({.data = data});
  state_.fontStyle = fsBold | fsItalic;
  state_.fillColor = TColorValue{};
  // Bold becomes fill plus outline: 2 Tr with a line width of 0.3 and the stroke colour set like
  // the fill colour. Italic is a shear in the text matrix, which moves a point 10 units up by
  // 2.6795 to the right.
  state_.emulateBold = state_.emulateItalic = true;
  writer_.WriteTextRun(20, 30, "a");
  // The second run returns to plain filling and an upright matrix, and repeats neither the font
  // nor the colours, which are unchanged.
  state_.emulateBold = state_.emulateItalic = false;
  writer_.WriteTextRun(20, 50, "b");
  EXPECT_EQ(content(),
            "BT\n0 Tc\n0 Tw\n100 Tz\n0 g\n0 G\n0.3 w\n2 Tr\n/F0 10 Tf\n1 0 0.26795 1 20 30 Tm\n[(a)]TJ\n"
            "0 Tr\n1 0 0 1 20 50 Tm\n[(b)]TJ\nET\n");
}

TEST_F(PageText, PutsHebrewIntoVisualOrder) {
  const FontData data = readFont(kDejaVu);
  if (!data) GTEST_SKIP() << kDejaVu;
  use({.data = data, .codePage = cp1255});
  // The three Hebrew letters are given in reading order and come out reversed, while the Latin
  // part behind them stays as it is.
  writer_.WriteTextRun(0, 0, "\xE0\xE1\xE2 (a)");
  EXPECT_NE(content().find("(\xE2\xE1\xE0 \\(a\\))"), std::string::npos) << content();
}

TEST_F(PageText, HangsColumnsFromTheirPoint) {
  const FontData data = readFont("/usr/share/fonts/truetype/droid/DroidSansFallbackFull.ttf");
  CMapCatalogue catalogue;
  catalogue.SetCMapDir("/usr/share/poppler/cMap/Adobe-Japan1", false);
  if (!data || catalogue.count() == 0) GTEST_SKIP();
  const auto cmaps = TCMapEntry::Load(catalogue, "UniJIS-UTF16-V", false);
  use({.data = data, .cmaps = cmaps.get()});
  state_.fontOrigin = orTopLeft;
  // The point is the top left corner of the column, but the text matrix sits on its middle: 100
  // plus half of the font size 10 gives 105. Two characters of height 10 take lastTextY from 500
  // down to 480.
  writer_.WriteTextRun(100, 500, u"日本");
  EXPECT_EQ(page_.lastTextX, 100);
  EXPECT_EQ(page_.lastTextY, 480);
  writer_.WriteTextRun(120, 500, u"語");
  const std::string text = content();
  EXPECT_NE(text.find("1 0 0 1 105 500 Tm"), text.npos) << text;
  EXPECT_NE(text.find("1 0 0 1 125 500 Tm"), text.npos) << text;
}

// The font with a glyph that no reader can draw.
FontData withDamagedGlyph(const FontData& font, char16_t character) {
  TFontMetrics metrics;
  COpenType program(font, metrics);
  EXPECT_EQ(program.Open({}), 0);
  auto copy = std::make_shared<FontBytes>(std::vector<uint8_t>(*font));
  // The tables are read from the copy, so that the address of the glyph's data gives an offset
  // into the bytes to be changed.
  for (const SfntTable& table : readTableDirectory(*copy, 0, -1)) {
    if (table.tag != sfntTag("CFF ")) continue;
    const DEDIRO::ByteReader cff(table.data, kBadFontDictionary);
    TCFFFontDict top;
    // Byte 2 of a CFF table is the size of its header. The name index starts there, and behind its
    // end comes the index whose element 0 is the top dictionary.
    parseTopDict(TCFFIndex(cff, TCFFIndex(cff, cff.u8(2), true).end(), true).element(0), top);
    const auto glyph =
        TCFFIndex(cff, top.charStrings, true).element(program.glyphManager()->CodeToGlyph(character));
    constexpr uint8_t kReturn = 11;  // outside of a subroutine
    (*copy)[static_cast<size_t>(glyph.data() - copy->data())] = kReturn;
  }
  return copy;
}

TEST_F(PageText, GoesOnBehindADamagedGlyph) {
  const FontData data = readFont(kNimbus);
  if (!data) GTEST_SKIP() << kNimbus;
  for (const int32_t codePage : {cp1252, cpUnicode}) {
    const auto font = CPDFFontBase::Load(0, {.data = withDamagedGlyph(data, 'a'), .codePage = codePage});
    FontPage page(*font);
    DEDIRO::CStream lost(128);
    // The second attempt shows that a glyph that failed once is not taken for one already stored.
    for (int i = 0; i < 2; ++i) EXPECT_THROW(font->WriteText(lost, "banana", 10, {}), DEDIRO::CDrvException);
    // None of these letters is damaged, so the same font object must still write them and produce
    // a valid file.
    page.write("hello");
    const std::string path = TestFile("damaged.pdf");
    page.save(path);
    EXPECT_TRUE(IsValidPdf(path));
    EXPECT_EQ(OutputOf("pdftotext -raw '" + path + "' -"), "hello\n\f");
  }
}

}  // namespace
