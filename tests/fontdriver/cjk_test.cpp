/*
 * Checks the converters from CJK encodings to UTF-16 in three ways: against samples written by
 * hand, against every pair of bytes to bound the length of the result, and against iconv of the C
 * library. SystemConverter wraps iconv and serves both as decoder, to compare single characters,
 * and as encoder, to produce texts with escape sequences. Where the library lacks an encoding, the
 * test that needs it is skipped.
 */
#include "fontdriver/text/cjk.h"

#include <gtest/gtest.h>
#include <iconv.h>

#include <algorithm>
#include <vector>

#include "foundation/errors.h"

namespace DRV_FONT {
namespace {

using Converter = std::u16string (*)(std::string_view);

// Stands for a code without a character, which CP932 turns into U+0000. The table writes it in
// braces because a string made from a literal would end at the zero.
constexpr char16_t kHole = 0;

TEST(CJK, ConvertsSamples) {
  // Broken input mostly gives nothing: a lead byte at the end is dropped in CP932, and so is text
  // shifted to a set that was never designated in ISO-2022-KR. One code can also give two
  // characters, as 88 62 in Big5 gives U+00CA U+0304. In HZ, ~~ is a tilde, while ~ before a line
  // end vanishes together with it.
  const struct {
    Converter convert;
    std::string bytes;
    std::u16string text;
  } cases[] = {
      {ConvertCP932, "\x5C\x7E\x41", u"\u00A5\u203E\u0041"},
      {ConvertCP932, "\x81\xAD", {kHole}},
      {ConvertCP932, "\x82\xA0\xB1\x81", u"\u3042\uFF71"},
      {ConvertCP932, "\xF0\x40\xFA\x40\x81\x20\xFD\x40", u"\uE000\u2170"},
      {ConvertCP950, "\x81\x40\x8E\x40\xF9\xD6\xA3\xE1", u"\uEEB8\uE311\u7881"},
      {ConvertBig5, "\x88\x62\x88\x66", u"\u00CA\u0304\u00CA"},
      {ConvertJohab, "\x88\x41\x88\x61\x5C\xD9", u"\u3131\uAC00\u20A9\u00D9"},
      {ConvertCP949, "\x81\x41\xA0\x41\xA0\xFE\x81\xFF\xC6\x53\xC6\x52", u"\uAC02\uC7B8\uC8A4\uD7A3"},
      {ConvertGBK, "\xA1\xA4\xA2\xA1\x80\xFF", u"\u00B7\u2170\u0080\u00FF"},
      {ConvertEUCJP, "\x8E\xB1\x8F\xA2\xAF\x8F\xF5\xA1\xF5\xA1\xA4\xA2\x8E",
       u"\uFF71\u02D8\uE3AC\uE000\u3042"},
      {ConvertEUCKR, "\x80\xB0\xA1\xA0\xFD\xFE", u"\uAC00\u8A70"},
      {ConvertEUCTW, "\x8E\xA2\xA1\xA1\xA7\xA8\x8E\xA3", u"\u4E42\u4EA0"},
      {ConvertGB12345, "AB\x30\x21\x30", u"\u8AD2\u554A"},
      {ConvertISOIR165, "\x28\x21\x2B\x21\x2A\x24\x30\x21\x41", u"\u0101\u0101\u00A5\u554A\u0041"},
      {ConvertISOIR165, "A", u"A"},
      {ConvertISO646CN, "\x24\x7E\x80\x41", u"\u00A5\u203E\u0020\u0041"},
      {ConvertISO646JP, "\x24\x5C", u"\u0024\u00A5"},
      {ConvertHZ, "~{\x30\x21~}A~~~\n~", u"\u554AA~"},
      {ConvertHZ, "~{~}A", u""},
      {ConvertISO2022JP, "\x1B$B\x24\x22\x1B(BA\x1B(J\\", u"\u3042A\u00A5"},
      {ConvertISO2022KR, "\x1B$)C\x0E\x30\x21\x0F\x41\x0E\x30\x21", u"\uAC00A\uAC00"},
      {ConvertISO2022KR, "A\x0E\x30\x21", u"A"},
      {ConvertISO2022KR, "A\x1B$(C\x0E\x30\x21", u"A"},
      {ConvertISO2022CN, "\x1B$)A\x0E\x30\x21\x0F\x41\x1BN\x21\x21", u"\u554AA\u4E42"},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(test.convert(test.bytes), test.text) << testing::PrintToString(test.bytes);
  }
}

TEST(CJK, ChoosesTheConverterByCodePage) {
  // The bytes are ones that the encodings read differently: 5C, for example, is the yen sign in
  // CP932 and the won sign in Johab.
  const std::string bytes = "~\x5C$\xB0\xA1\x88\x61\x30\x21\x0E";
  EXPECT_EQ(ConvertCJKText(40, bytes), ConvertBig5(bytes));
  EXPECT_EQ(ConvertCJKText(46, bytes), ConvertHZ(bytes));
  EXPECT_EQ(ConvertCJKText(50, bytes), ConvertISO646CN(bytes));
  EXPECT_EQ(ConvertCJKText(53, bytes), ConvertCP932(bytes));
  EXPECT_EQ(ConvertCJKText(56, bytes), ConvertJohab(bytes));
  // The neighbours of the valid range, which runs from 40 to 56.
  for (int32_t codePage : {39, 57}) {
    try {
      ConvertCJKText(codePage, bytes);
      // Reached only if the call did not throw.
      ADD_FAILURE() << codePage;
    } catch (const DEDIRO::CDrvException& error) {
      EXPECT_EQ(error.code(), DEDIRO::errorCode(Vidudi::E_VALUE_ERROR, 141));
    }
  }
}

// Every pair of bytes, alone and behind the sequences that switch to another set.
TEST(CJK, TakesAnyBytes) {
  for (const std::string prefix :
       {"", "~{", "\x1B$B", "\x1B$)C\x0E", "\x1B$)G\x0E", "\x1B$+IN\x1BO", "\x8E\xA4"}) {
    for (int code = 0; code < 0x10000; ++code) {
      // The two bytes are appended as characters, so zero bytes are part of the test.
      const std::string bytes = prefix + static_cast<char>(code >> 8) + static_cast<char>(code);
      for (int32_t codePage = 40; codePage <= 56; ++codePage) {
        // No converter may give more UTF-16 units than it got bytes; Big5 reaches this bound with
        // its codes for two characters. ASSERT ends the test at the first failure, as the loops
        // make more than seven million calls.
        ASSERT_LE(ConvertCJKText(codePage, bytes).size(), bytes.size())
            << codePage << std::hex << ' ' << code;
      }
    }
  }
}

// The converter of the C library, as the other opinion. It gives nothing for bytes that it cannot decode.
class SystemConverter {
 public:
  SystemConverter(const char* to, const char* from) : handle_(iconv_open(to, from)) {}
  // The destructor closes the handle, so a copy would close it a second time.
  SystemConverter(const SystemConverter&) = delete;
  ~SystemConverter() {
    if (isOpen()) iconv_close(handle_);
  }
  bool isOpen() const { return handle_ != reinterpret_cast<iconv_t>(-1); }

  // Takes the bytes by value because iconv wants a pointer that is not const. An empty result
  // means failure, which includes input that ends within a character.
  std::string operator()(std::string bytes) const {
    std::string result(8 * bytes.size() + 16, '\0');
    char* from = bytes.data();
    char* to = result.data();
    size_t left = bytes.size(), room = result.size();
    // Returns the handle to its initial state, since an earlier call may have stopped in the
    // middle of a text.
    iconv(handle_, nullptr, nullptr, nullptr, nullptr);
    // The second call, without input, writes what iconv still holds back: a character that could
    // have combined with the next one, or the sequence that returns to the initial state.
    const bool failed = iconv(handle_, &from, &left, &to, &room) == static_cast<size_t>(-1) ||
                        iconv(handle_, nullptr, nullptr, &to, &room) == static_cast<size_t>(-1);
    result.resize(failed ? 0 : result.size() - room);
    return result;
  }

 private:
  iconv_t handle_;
};

std::u16string fromUtf16(const std::string& bytes) {
  std::u16string text(bytes.size() / 2, u'\0');
  for (size_t i = 0; i < text.size(); ++i) {
    // Puts the low byte first, whatever the order of the host: 42 30 becomes U+3042. Without the
    // casts to uint8_t, bytes from 80 on would be extended with their sign.
    text[i] = static_cast<char16_t>(static_cast<uint8_t>(bytes[2 * i]) |
                                    static_cast<uint8_t>(bytes[2 * i + 1]) << 8);
  }
  return text;
}

TEST(CJK, AgreesWithTheSystemOnEveryCharacter) {
  using Codes = std::pair<int, int>;  // first and last
  const struct {
    Converter convert;
    const char* name;
    std::string prefix;
    std::vector<Codes> different;
  } cases[] = {
      // Six symbols come from JIS X 0208 itself, not from the mapping of Windows.
      {ConvertCP932, "CP932", "", {{0x8160, 0x8161}, {0x817C, 0x817C}, {0x8191, 0x8192}, {0x81CA, 0x81CA}}},
      {ConvertCP949, "CP949", "", {}},
      // The Euro and the user's own characters.
      {ConvertCP950, "BIG5", "", {{0xA3E1, 0xA3E1}, {0xC6A1, 0xC8FE}}},
      // Later additions to the Hong Kong supplement.
      {ConvertBig5, "BIG5-HKSCS", "", {{0x8740, 0x87FE}, {0x8C40, 0x8CFE}}},
      {ConvertGBK, "GBK", "", {}},
      {ConvertJohab, "JOHAB", "", {}},
      {ConvertEUCJP, "EUC-JP", "", {}},
      {ConvertEUCJP, "EUC-JP", "\x8F", {{0xA2B7, 0xA2B7}}},  // the tilde
      {ConvertEUCKR, "EUC-KR", "", {}},
      {ConvertEUCTW, "EUC-TW", "", {}},
      {ConvertEUCTW, "EUC-TW", "\x8E\xA2", {}},
      {ConvertEUCTW, "EUC-TW", "\x8E\xA3", {}},
      {ConvertEUCTW, "EUC-TW", "\x8E\xAF", {}},
  };
  for (const auto& test : cases) {
    const SystemConverter system("UTF-16LE", test.name);
    if (!system.isOpen()) GTEST_SKIP() << "the C library lacks " << test.name;
    size_t characters = 0;
    // Codes start at 0x8000 because a lead byte has its high bit set.
    for (int code = 0x8000; code < 0x10000; ++code) {
      const std::string lead = test.prefix + static_cast<char>(code >> 8);
      const std::string bytes = lead + static_cast<char>(code);
      const std::u16string expected = fromUtf16(system(bytes));
      const bool known = std::any_of(test.different.begin(), test.different.end(), [&](const Codes& codes) {
        return code >= codes.first && code <= codes.second;
      });
      // Left out are codes that the system cannot decode, the listed differences, and leads that
      // are a character by themselves, since the bytes would then not be one code of two.
      if (expected.empty() || known || !system(lead).empty()) continue;
      EXPECT_EQ(test.convert(bytes), expected) << test.name << " " << std::hex << code;
      ++characters;
    }
    // Keeps the test from passing if nearly all codes were left out.
    EXPECT_GT(characters, 5000u) << test.name;
  }
}

// Texts as the usual encoders write them: designations far in front of the text that they are for, ASCII text
// behind them, one sequence directly after another.
TEST(CJK, ReadsWhatTheSystemWrites) {
  const struct {
    Converter convert;
    const char* name;
    std::u16string text;
  } cases[] = {
      {ConvertISO2022KR, "ISO-2022-KR", u"Hello \uD55C\uAE00 \uD55C\nabc"},
      {ConvertISO2022JP, "ISO-2022-JP", u"Hello \u3042\u3044 \u6F22\nabc"},
      {ConvertISO2022CN, "ISO-2022-CN", u"Hello \u4E2D\u570B a\u56FD\n\u554A"},
      {ConvertISO2022CN, "ISO-2022-CN-EXT", u"\u4E02a \u4E2D \u4E02 \u4E42 \u4E2D\u570B a"},
  };
  for (const auto& test : cases) {
    const SystemConverter encode(test.name, "UTF-16LE");
    if (!encode.isOpen()) GTEST_SKIP() << "the C library lacks " << test.name;
    // The length is given because ASCII characters have a zero byte in UTF-16. The memory of the
    // text counts as UTF-16LE, which needs a little-endian host.
    const std::string bytes = encode({reinterpret_cast<const char*>(test.text.data()), 2 * test.text.size()});
    EXPECT_EQ(test.convert(bytes), test.text) << testing::PrintToString(bytes);
    // The second copy begins with its own designations in the middle of a text, and it reads
    // correctly only if the first has left no shift behind.
    EXPECT_EQ(test.convert(bytes + bytes), test.text + test.text);
  }
}

}  // namespace
}  // namespace DRV_FONT
