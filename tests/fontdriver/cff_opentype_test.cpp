// OpenType fonts with CFF outlines, on fonts that Debian installs. A font that is missing is skipped.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "fontdriver/cff/opentype.h"

namespace {

using namespace DRV_FONT;

// One installed font: `member` picks a font in a collection, and widthOfA is the expected width of
// the letter A.
struct FontCase {
  const char* path;
  int32_t member;
  std::u32string_view text;
  uint16_t widthOfA;
};

// Found by googletest through the namespace of FontCase, so that a failure names the font rather
// than printing raw bytes.
void PrintTo(const FontCase& font, std::ostream* out) { *out << std::filesystem::path(font.path).stem(); }

constexpr std::u32string_view kLatin = U"AVHamburgefonstiv 0123 ÄÖÜäöüßéèêçñÅø.,;:!? fi Ł€";
// The character 𠮷 lies above U+FFFF, so looking it up needs the whole char32_t.
constexpr std::u32string_view kJapanese = U"A日本語の文章、カタカナとひらがな。𠮷野家 Latin 123";

class OpenTypeFont : public testing::TestWithParam<FontCase> {
 protected:
  // Reads the whole file again for each test; a skip here also keeps the test body from running.
  void SetUp() override {
    std::ifstream file(GetParam().path, std::ios::binary);
    if (!file) GTEST_SKIP() << "not installed";
    data_ = std::make_shared<const FontBytes>(std::istreambuf_iterator<char>(file),
                                              std::istreambuf_iterator<char>());
  }

  // Compares what a CFF reader of its own finds in the subset; `glyphs` are those of the source, in its
  // order.
  void compare(std::span<const uint8_t> subset, const std::vector<uint16_t>& glyphs) {
    // A skip leaves only this function, so it is called last in a test.
    if (std::system("/usr/bin/python3 -c 'import fontTools' 2>/dev/null") != 0)
      GTEST_SKIP() << "no fontTools";
    std::string test = testing::UnitTest::GetInstance()->current_test_info()->name();
    // Names of parameterized tests contain a slash, as in WritesASimpleFont/0, which cannot be
    // part of a file name.
    std::ranges::replace(test, '/', '_');
    const std::string path = testing::TempDir() + "cff_" + test + ".cff";
    // The temporary stream closes at the end of the statement, so the file is complete before
    // Python reads it.
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(subset.data()), static_cast<std::streamsize>(subset.size()));
    std::string command = std::string("/usr/bin/python3 ") + TEST_DATA + "/cff_compare.py " +
                          GetParam().path + " " + std::to_string(GetParam().member) + " " + path;
    for (uint16_t glyph : glyphs) command += ' ' + std::to_string(glyph);
    EXPECT_EQ(std::system(command.c_str()), 0);
    std::filesystem::remove(path);
  }

  FontData data_;
  TFontMetrics metrics_;
};

TEST_P(OpenTypeFont, WritesASimpleFont) {
  COpenType font(data_, metrics_);
  ASSERT_EQ(font.Open({.collectionIndex = GetParam().member}), 0);
  if (font.IsCIDKeyed()) GTEST_SKIP() << "never a simple font";
  IGlyphManager& manager = *font.glyphManager();
  EXPECT_EQ(manager.GetCodeWidth('A'), GetParam().widthOfA);
  // Glyph 0 goes in first, so that .notdef leads the subset.
  manager.AddGlyph(0, 0, manager.GetGlyphWidth(0), 0);
  for (char32_t c : GetParam().text) {
    // The text repeats letters; a character already added is passed over.
    if (manager.FindByUnicode(c)) continue;
    const uint16_t glyph = manager.CodeToGlyph(c);
    ASSERT_NE(glyph, 0) << static_cast<uint32_t>(c);
    EXPECT_EQ(font.cff().GetGlyphWidth(glyph), manager.GetGlyphWidth(glyph)) << static_cast<uint32_t>(c);
    manager.AddGlyph(c, glyph, manager.GetGlyphWidth(glyph), static_cast<uint16_t>(manager.count() + 31));
  }
  const auto file = font.WriteFontProgram({}, "Subset", false);
  EXPECT_LT(file.size(), 20000u);

  // In the order of their names.
  const CCFFProgram subset(std::make_shared<const FontBytes>(file));
  // The written font may order glyphs differently from subsetGlyphs(), so each position is matched
  // with its source glyph by name.
  std::vector<uint16_t> glyphs;
  for (uint16_t i = 0; i < subset.numGlyphs(); ++i)
    for (const TCFFGlyph& glyph : font.cff().subsetGlyphs())
      if (glyph.name == subset.glyphName(i)) glyphs.push_back(glyph.glyph);
  compare(file, glyphs);
}

TEST_P(OpenTypeFont, WritesACIDFont) {
  COpenType font(data_, metrics_);
  ASSERT_EQ(font.Open({.collectionIndex = GetParam().member, .cidMode = true}), 0);
  CCFFProgram& cff = font.cff();
  cff.AddSubsetGlyph(0, 0);
  for (char32_t c : GetParam().text) {
    const uint16_t glyph = font.glyphManager()->CodeToGlyph(c);
    ASSERT_NE(glyph, 0) << static_cast<uint32_t>(c);
    // Only the low 16 bits are kept as the code: U+20BB7 gives 0x0BB7. The comparison goes by
    // position, so codes play no part in it.
    cff.AddSubsetGlyph(glyph, static_cast<uint16_t>(c));
  }
  std::vector<uint16_t> glyphs;
  // A CID font keeps the order in which glyphs were added, so no names are needed.
  for (const TCFFGlyph& glyph : cff.subsetGlyphs()) glyphs.push_back(glyph.glyph);
  compare(font.WriteFontProgram({}, "Subset", false), glyphs);
}

INSTANTIATE_TEST_SUITE_P(
    Debian, OpenTypeFont,
    testing::Values(FontCase{"/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf", 0, kLatin, 722},
                    FontCase{"/usr/share/texmf/fonts/opentype/public/tex-gyre/texgyretermes-regular.otf", 0,
                             kLatin, 722},
                    FontCase{"/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc", 0, kJapanese, 608}));

}  // namespace
