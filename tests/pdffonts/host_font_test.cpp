// Text in every kind of font comes back from the file as it was written.
#include "pdffonts/host_font.h"

#include <algorithm>

#include "foundation/text/encoding.h"
#include "pdffonts/font_page.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;
using namespace DRV_FONT;

// One font under one code page, with the text to write and a piece of what pdffonts must print
// about the result.
struct TextCase {
  const char* name;
  const char* file;
  int32_t codePage;
  std::u16string_view text;
  std::string_view fontKind;  // as pdffonts calls it
  int32_t member = -1;
};

// All of this exists in cp1252, and the parentheses and the final backslash have to be escaped
// inside a PDF string.
constexpr std::u16string_view kLatin = u"Größe: 10 € – «fi» (ÿ)\\";
// The soft hyphen in the middle and the plain hyphen at the end must come back as two different
// characters although they look the same.
constexpr std::u16string_view kMixed = u"Ünï Ωλ ЖЯ Ωm µ½ #(a)\\ co\u00ADop-";
// U+2F00 and U+4E00 look alike but must stay apart, and the last two characters lie beyond U+FFFF,
// so each takes two UTF-16 units.
constexpr std::u16string_view kJapanese = u"日本語 かな ﬁ ⼀一 \U00020B9F\U0002000B";

class UnicodeText : public testing::TestWithParam<TextCase> {};
TEST_P(UnicodeText, ComesBack) {
  const TextCase& test = GetParam();
  const FontData data = readFont(test.file);
  if (!data) GTEST_SKIP() << test.file;
  const auto font =
      CPDFFontBase::Load(0, {.data = data, .collectionIndex = test.member, .codePage = test.codePage});
  const std::string path = TestFile("text.pdf");
  FontPage page(*font);
  page.write(test.text);
  page.save(path);
  EXPECT_TRUE(font->GetMissingCodes().empty());
  EXPECT_TRUE(IsValidPdf(path));
  // pdftotext ends the line with a newline and the page with a form feed, hence the tail.
  EXPECT_EQ(OutputOf("pdftotext -raw '" + path + "' -"), DEDIRO::UnicodeToUTF8(test.text) + "\n\f");
  // The expected pieces are compared with their padding, so they can cover the type, the encoding
  // and the embedded, subset and Unicode columns at once.
  const std::string fonts = OutputOf("pdffonts '" + path + "'");
  EXPECT_NE(fonts.find(test.fontKind), std::string::npos) << fonts;
}
INSTANTIATE_TEST_SUITE_P(
    All, UnicodeText,
    testing::Values(
        TextCase{"TrueTypeSimple", kLiberation, cp1252, kLatin,
                 "TrueType          WinAnsi          yes yes no"},
        TextCase{"TrueTypeUnicode", kDejaVu, cpUnicode, kMixed,
                 "CID TrueType      Identity-H       yes yes yes"},
        TextCase{"CFFSimple", kNimbus, cp1252, kLatin, "Type 1C"},
        TextCase{"CFFUnicode", kNimbus, cpUnicode, kMixed, "CID Type 0C       Identity-H       yes yes yes"},
        TextCase{"CFFCJK", kNotoCJK, cpUnicode, kJapanese, "CID Type 0C       Identity-H       yes yes yes",
                 0},
        TextCase{"CIDKeyedSimple", kNotoCJK, cp1252, kLatin, "CID Type 0C", 0},
        TextCase{"Type1", kNimbusType1, cp1252, kLatin, "Type 1            WinAnsi          yes no"},
        TextCase{"Type1Binary", kNimbusPFB, cp1252, kLatin, "Type 1            WinAnsi          yes no"}),
    [](const auto& info) { return info.param.name; });

// Every character of every 8-bit code page that the font has.
class CodePages : public testing::TestWithParam<std::tuple<const char*, int32_t>> {};
TEST_P(CodePages, ComeBack) {
  const auto [file, codePage] = GetParam();
  const FontData data = readFont(file);
  if (!data) GTEST_SKIP() << file;
  const auto font = CPDFFontBase::Load(0, {.data = data, .codePage = codePage});
  const std::string path = TestFile("codes.pdf");
  FontPage page(*font);
  std::u16string expected;
  for (int row = 0x20; row < 0x100; row += 0x10) {
    std::string codes;
    for (int code = row; code < row + 0x10; ++code) {
      const char16_t character = font->GetEncodingMap()[static_cast<uint8_t>(code)];
      // A code that maps to 0x20 or less is neither written nor expected, so both strings stay in
      // step.
      if (character > 0x20) codes += static_cast<char>(code), expected += character;
    }
    page.write(codes);
  }
  page.save(path);
  EXPECT_TRUE(IsValidPdf(path));
  // pdftotext turns right-to-left text round and marks it, and takes ligatures apart.
  const auto sorted = [](std::u16string text) {
    // Spaces, direction marks and the two ligatures drop out on both sides. After sorting, only
    // which characters occur and how often is compared, not their order.
    std::erase_if(text, [](char16_t c) {
      return c <= 0x20 || c == 0xA0 || (c >= 0x202A && c <= 0x202E) || c == 0xFB01 || c == 0xFB02;
    });
    // Both kinds of hyphen count as one, so it does not matter which of them is read back.
    std::ranges::replace(text, u'\u00AD', u'-');
    std::ranges::sort(text);
    return DEDIRO::UnicodeToUTF8(text);
  };
  const std::string text = OutputOf("pdftotext -raw -enc UTF-16 '" + path + "' -");
  std::u16string found;
  // The high byte comes first: 0x20 0xAC gives U+20AC.
  for (size_t i = 0; i + 1 < text.size(); i += 2) {
    found += static_cast<char16_t>(static_cast<uint8_t>(text[i]) << 8 | static_cast<uint8_t>(text[i + 1]));
  }
  std::erase(found, u'\uFEFF');
  // When the ligatures came back as letters, those four letters are expected too; the ligatures
  // themselves are dropped by sorted.
  if (expected.find(u'\uFB01') != expected.npos && found.find(u'\uFB01') == found.npos) expected += u"fifl";
  EXPECT_EQ(sorted(found), sorted(expected));
}
// Joins the file's extension and the code page, so kNimbusType1 with page 2 gives t1_2. The
// extension keeps the two fonts of the Named suite apart.
const auto nameOfPage = [](const auto& info) {
  const std::string file = std::get<0>(info.param);
  return file.substr(file.rfind('.') + 1) + "_" + std::to_string(std::get<1>(info.param));
};
INSTANTIATE_TEST_SUITE_P(TrueType, CodePages,
                         testing::Combine(testing::Values(kDejaVu),
                                          testing::Values(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14,
                                                          15, 16, 17, 18, 19, 20, 21, 23, 24, 25, 26, 27, 28,
                                                          29, 30, 31, 32, 33, 34, 35, 36, 37, 38, 62, 63,
                                                          66)),
                         nameOfPage);
// These are encoded by the names of their glyphs.
INSTANTIATE_TEST_SUITE_P(Named, CodePages,
                         testing::Combine(testing::Values(kNimbus, kNimbusType1),
                                          testing::Values(0, 1, 2, 3, 62, 63, 66)),
                         nameOfPage);

}  // namespace
