/*
 * Checks the reordering of text from reading order to the order in which it is seen. A table and a
 * few special cases compare in-place results with expected strings, and the pooled variant must
 * also carry one value per UTF-16 unit along with its character. A reader of the Unicode
 * conformance data then turns lists of character classes into sample texts and compares both
 * variants with the order given there.
 */
#include "fontdriver/text/bidi.h"

#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <numeric>
#include <sstream>

namespace DRV_FONT {
namespace {

// BidiReorderText works in place and may shorten the text, as controls drop out; taking it by
// value leaves the caller's copy alone.
std::u16string reordered(std::u16string text, uint8_t baseLevel) {
  BidiReorderText(text, baseLevel);
  return text;
}

struct Reordered {
  std::u16string text;
  std::vector<int32_t> order;
  bool operator==(const Reordered&) const = default;
};

Reordered reorderedPooled(std::u16string text) {
  DEDIRO::CMemPool pool;
  // The values start as 0, 1, 2 and so on, so afterwards each tells where its unit stood in the
  // input.
  std::vector<int32_t> order(text.size());
  std::iota(order.begin(), order.end(), 0);
  BidiReorderTextPooled(pool, text, order);
  return {text, order};
}

// Hebrew letters are written as \u05D0 (alef), \u05D1 (bet) and so on: an editor would turn them round.
TEST(Bidi, ReordersParagraphs) {
  const struct {
    const char* name;
    std::u16string text;
    uint8_t baseLevel;
    // Expected texts are in visual order. In Arabic text the letters change places while the
    // digits 12 keep theirs, and a bracket between Hebrew letters is mirrored.
    std::u16string expected;
  } cases[] = {
      {"one unit", u"\u200E", 0, u"\u200E"},
      {"a Hebrew word in Latin text", u"abc \u05D0\u05D1\u05D2", 0, u"abc \u05D2\u05D1\u05D0"},
      {"Latin text from right to left", u"ab \u05D0", 1, u"\u05D0 ab"},
      {"European digits in Arabic text", u"\u062712\u0628", 1, u"\u062812\u0627"},
      {"paragraphs", u"\u05D0\u05D1\r\n\u05D2\u05D3", 0, u"\u05D1\u05D0\r\n\u05D3\u05D2"},
      {"Latin paragraphs", u"ab\r\ncd", 1, u"ab\r\ncd"},
      {"only controls", u"\u200E\u200F", 0, u""},
      {"a control before another paragraph", u"a\u200Eb\n\u05D0\u05D1", 0, u"ab\n\u05D1\u05D0"},
      {"brackets", u"(a) \u05D0(\u05D1", 0, u"(a) \u05D1)\u05D0"},
      {"a symbol with a mirror image", u"\u05D0\u2A2D\u05D1", 0, u"\u05D1\u2A2E\u05D0"},
      {"spaces at the end", u"\u05D0\u05D1  ", 0, u"\u05D1\u05D0  "},
      {"a tab between words", u"\u05D0\u05D1\t\u05D2\u05D3", 0, u"\u05D1\u05D0\t\u05D3\u05D2"},
      {"a soft hyphen in a word", u"\u05D0\u00AD\u05D1", 0, u"\u05D1\u00AD\u05D0"},
      {"ideographs and syllables", u"\u4E2D\uAC01\u05D0", 1, u"\u05D0\u4E2D\uAC01"},
      {"an override", u"\u202Eabc\u202C", 0, u"cba"},
      {"an override with a surrogate pair", u"\u202Ea\U0001F600\u202C", 0, u"\U0001F600a"},
      {"an override with two pairs", u"\u202E\U0001F600\U00020000\u202C", 0, u"\U00020000\U0001F600"},
      {"two pairs in a row", u"\U0001F600\U00020000", 0, u"\U0001F600\U00020000"},
      {"two pairs in Hebrew text", u"\u05D0\U0001F600\U00020000", 1, u"\U0001F600\U00020000\u05D0"},
      {"a control without a beginning", u"\u05D0\u202C\u05D1", 0, u"\u05D1\u05D0"},
      {"a high base level", u"ab\u05D0\u05D1", 61, u"\u05D1\u05D0ab"},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(reordered(test.text, test.baseLevel), test.expected) << test.name;
  }
}

TEST(Bidi, ResolvesLongNeutralRuns) {
  const std::u16string spaces(300, u' ');
  // Spaces between Hebrew letters take their direction, so the whole text turns round. 300 is more
  // than one byte can count.
  EXPECT_EQ(reordered(u"\u05D0\u05D1" + spaces + u"\u05D2", 0), u"\u05D2" + spaces + u"\u05D1\u05D0");
}

TEST(Bidi, IgnoresEmbeddingsThatAreTooDeep) {
  // The ignored embeddings still have to be counted: otherwise the 70 closing codes would also end
  // the override, and cd would not come out as dc.
  const std::u16string in(70, u'\u202A'), out(70, u'\u202C');
  // The last letters are outside of all embeddings again: the override reaches them and no embedded one.
  EXPECT_EQ(reordered(u"\u202E" + in + u"ab" + out + u"cd\u202C", 0), u"dcab");
}

TEST(Bidi, MovesValuesWithTheText) {
  EXPECT_EQ(reorderedPooled(u"ab \u05D0\u05D1"), (Reordered{u"ab \u05D1\u05D0", {0, 1, 2, 4, 3}}));
  // Units 0 and 5 are controls and vanish with their values; the bracket, unit 1, ends up last and
  // mirrored.
  EXPECT_EQ(reorderedPooled(u"\u200F(\u05D0 a\u200E"), (Reordered{u"a \u05D0)", {4, 3, 2, 1}}));
  EXPECT_EQ(reorderedPooled(u"\u200E"), (Reordered{u"\u200E", {0}}));
}

// The conformance test of the Unicode consortium names the classes of a text and the order in which it is
// seen.
class BidiConformance {
 public:
  // An order line holds for the data lines after it until the next one; comments and other @ lines
  // are skipped.
  explicit BidiConformance(std::istream& file) {
    for (std::string line; std::getline(file, line);) {
      if (line.starts_with("@Reorder:")) {
        readOrder(line.substr(9));
      } else if (!line.empty() && line[0] != '#' && line[0] != '@') {
        check(line);
      }
    }
  }
  // Counts compared lines, so that a file whose lines are all skipped cannot pass.
  size_t checked = 0;
  std::vector<std::string> failures;

 private:
  void readOrder(const std::string& line) {
    std::istringstream numbers(line);
    order_.assign(std::istream_iterator<size_t>(numbers), {});
  }

  void check(const std::string& line) {
    // Different characters for each place, so that their order can be seen.
    static const std::map<std::string, std::u16string> characters = {
        {"L", u"abcdefgh"},
        {"R", u"\u05D0\u05D1\u05D2\u05D3\u05D4\u05D5\u05D6\u05D7"},
        {"EN", u"12345678"},
        {"ES", u"+-\u207A\u207B\u208A\u208B\uFB29\u2212"},
        {"ET", u"#$%\u00A3\u00A4\u00A5\u00B0\u00B1"},
        {"AN", u"\u0660\u0661\u0662\u0663\u0664\u0665\u0666\u0667"},
        {"CS", u",./:\u00A0,./"},
        {"S", u"\t\v\x1F\t\v\x1F\t\v"},
        {"WS", u" \f\u2000\u2001\u2002\u2003\u2004\u2005"},
        {"ON", u"!*;=?@^_"},
        {"BN", u"\u200D\u200D\u200D\u200D\u200D\u200D\u200D\u200D"},
        {"NSM", u"\u0300\u0301\u0302\u0303\u0304\u0305\u0306\u0307"},
        {"AL", u"\u0627\u0628\u0629\u062A\u062B\u062C\u062D\u062E"},
        {"LRE", u"\u202A"},
        {"RLE", u"\u202B"},
        {"PDF", u"\u202C"},
        {"LRO", u"\u202D"},
        {"RLO", u"\u202E"}};
    const size_t semicolon = line.find(';');
    std::istringstream names(line.substr(0, semicolon));
    std::u16string text;
    for (std::string name; names >> name && name != "B";) {  // the end of the paragraph
      if (text.size() > 60) return;                          // embeddings may go deeper nowadays
      const auto found = characters.find(name);
      if (found == characters.end()) return;  // an isolate
      // The position picks the character: an L in third place becomes c. Classes of a single
      // control wrap round to it.
      text += found->second[text.size() % found->second.size()];
    }
    std::u16string expected;
    for (size_t place : order_) {
      // A place past the end belongs to the paragraph separator or what follows it, which was not
      // put into the text.
      if (place < text.size()) expected += text[place];
    }
    // A hexadecimal bit set: 1 asks for the pooled variant, which gets no base level, 2 for level
    // 0 and 4 for level 1; 7 means all three.
    const int directions = std::stoi(line.substr(semicolon + 1), nullptr, 16);
    ++checked;
    // Texts under two units pass unchecked, since a lone control is returned as it is although the
    // order leaves it out.
    const bool right = (!(directions & 1) || text.size() < 2 || reorderedPooled(text).text == expected) &&
                       (!(directions & 2) || text.size() < 2 || reordered(text, 0) == expected) &&
                       (!(directions & 4) || text.size() < 2 || reordered(text, 1) == expected);
    if (!right) failures.push_back(line);
  }

  std::vector<size_t> order_;
};

TEST(Bidi, PassesTheConformanceTest) {
  std::ifstream file("/usr/share/unicode/BidiTest.txt");
  if (!file) GTEST_SKIP() << "the package unicode-data is not installed";
  const BidiConformance test(file);
  EXPECT_GT(test.checked, 200000u);
  // The message is built only on failure, when failures[0] exists.
  EXPECT_TRUE(test.failures.empty()) << test.failures.size() << " failures, the first: " << test.failures[0];
}

}  // namespace
}  // namespace DRV_FONT
