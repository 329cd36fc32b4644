/*
 * Converts between UTF-16, WinAnsi, PDFDocEncoding, UTF-8 and code pages given by the caller. The
 * fixed tables are computed at compile time: each starts as the identity and has its differing
 * bytes replaced, and the search table from Unicode to WinAnsi is derived from the forward one, so
 * the two cannot drift apart. Looking up a single character gives 0 when the target lacks it;
 * UnicodeToAnsi and PDFDocToAnsi turn that into "?", but keep a zero that was in the text.
 */
#include "foundation/text/encoding.h"

#include <algorithm>
#include <utility>

#include "foundation/list.h"

namespace DEDIRO {
namespace {

constexpr char16_t kBullet = 0x2022;
using CodeTable = std::array<char16_t, 256>;
using ByteTable = std::array<uint8_t, 256>;

// Replaces the entries from first on in its own copy of the table, so calls can be nested. The run
// must end within the 256 entries.
constexpr CodeTable withRun(CodeTable table, size_t first, std::initializer_list<char16_t> codes) {
  std::copy(codes.begin(), codes.end(), table.begin() + static_cast<ptrdiff_t>(first));
  return table;
}

constexpr CodeTable identity() {
  CodeTable table{};
  for (size_t i = 0; i < 256; ++i) table[i] = static_cast<char16_t>(i);
  table[0x7F] = kBullet;
  return table;
}

// The five bytes that WinAnsi leaves undefined, 0x81, 0x8D, 0x8F, 0x90 and 0x9D, show as bullets.
constexpr CodeTable kWinAnsiToUnicode =
    withRun(identity(), 0x80,
            {0x20AC, kBullet, 0x201A,  0x0192, 0x201E,  0x2026,  0x2020, 0x2021,  0x02C6, 0x2030, 0x0160,
             0x2039, 0x0152,  kBullet, 0x017D, kBullet, kBullet, 0x2018, 0x2019,  0x201C, 0x201D, 0x2022,
             0x2013, 0x2014,  0x02DC,  0x2122, 0x0161,  0x203A,  0x0153, kBullet, 0x017E, 0x0178});

// The second run has 33 entries and so reaches 0xA0, which is the Euro sign here and not a space.
constexpr CodeTable kPDFDocToUnicode =
    withRun(withRun(identity(), 0x18, {0x02D8, 0x02C7, 0x02C6, 0x02D9, 0x02DD, 0x02DB, 0x02DA, 0x02DC}), 0x80,
            {0x2022, 0x2020, 0x2021, 0x2026, 0x2014, 0x2013, 0x0192, 0x2044, 0x2039, 0x203A, 0x2212,
             0x2030, 0x201E, 0x201C, 0x201D, 0x2018, 0x2019, 0x201A, 0x2122, 0xFB01, 0xFB02, 0x0141,
             0x0152, 0x0160, 0x0178, 0x017D, 0x0131, 0x0142, 0x0153, 0x0161, 0x017E, 0xFFFD, 0x20AC});

// The undefined WinAnsi bytes carry the fraction, minus, fi, fl and L with stroke of PDFDocEncoding.
constexpr std::pair<uint8_t, uint8_t> kWinAnsiPDFDoc[] = {
    {0x80, 0xA0}, {0x81, 0x87}, {0x82, 0x91}, {0x83, 0x86}, {0x84, 0x8C}, {0x85, 0x83},
    {0x86, 0x81}, {0x87, 0x82}, {0x88, 0x1A}, {0x89, 0x8B}, {0x8A, 0x97}, {0x8B, 0x88},
    {0x8C, 0x96}, {0x8D, 0x8A}, {0x8E, 0x99}, {0x8F, 0x93}, {0x90, 0x94}, {0x91, 0x8F},
    {0x92, 0x90}, {0x93, 0x8D}, {0x94, 0x8E}, {0x95, 0x80}, {0x96, 0x85}, {0x97, 0x84},
    {0x98, 0x1F}, {0x99, 0x92}, {0x9A, 0x9D}, {0x9B, 0x89}, {0x9D, 0x95}, {0x9F, 0x98},
};

constexpr ByteTable identityBytes() {
  ByteTable table{};
  for (size_t i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(i);
  return table;
}

constexpr ByteTable kWinAnsiToPDFDoc = [] {
  ByteTable table = identityBytes();
  for (auto [ansi, doc] : kWinAnsiPDFDoc) table[ansi] = doc;
  // The no-break space of WinAnsi becomes a plain one, because 0xA0 would read as the Euro sign.
  table[0xA0] = ' ';
  return table;
}();

constexpr ByteTable kPDFDocToWinAnsi = [] {
  ByteTable table = identityBytes();
  for (auto [ansi, doc] : kWinAnsiPDFDoc) table[doc] = ansi;
  // These bytes have no counterpart in WinAnsi. The identity would turn them into other letters,
  // so 0 marks them as missing.
  table[0x9A] = table[0x9B] = table[0x9F] = 0;
  return table;
}();

// The characters of the bytes 80 to 9F, sorted by their code.
constexpr auto kUnicodeToWinAnsi = [] {
  // 27 is the 32 bytes less the five undefined ones. If the table above defines another byte, this
  // size must follow.
  std::array<std::pair<char16_t, uint8_t>, 27> pairs{};
  size_t count = 0;
  for (int byte = 0x80; byte < 0xA0; ++byte) {
    const char16_t code = kWinAnsiToUnicode[static_cast<size_t>(byte)];
    // Of the bytes that decode to a bullet only 0x95 is the real one, so a bullet is always
    // written as that.
    if (code != kBullet || byte == 0x95) pairs[count++] = {code, static_cast<uint8_t>(byte)};
  }
  std::sort(pairs.begin(), pairs.end());
  return pairs;
}();

}  // namespace

char16_t WinAnsiToUnicode(uint8_t byte) { return kWinAnsiToUnicode[byte]; }
char16_t PDFDocToUnicode(uint8_t byte) { return kPDFDocToUnicode[byte]; }
uint8_t WinAnsiToPDFDoc(uint8_t byte) { return kWinAnsiToPDFDoc[byte]; }
uint8_t PDFDocToWinAnsi(uint8_t byte) { return kPDFDocToWinAnsi[byte]; }

uint8_t UnicodeToWinAnsi(char16_t unit) {
  if (unit < 0x80) return static_cast<uint8_t>(unit);
  if (unit == 0xAD) return '-';  // soft hyphen
  // 0x80 to 0xA0 are left to the search, as WinAnsi has other characters at 0x80 to 0x9F. They are
  // not in the table and give 0, while 0x20AC is found and gives 0x80.
  if (unit > 0xA0 && unit < 0x100) return static_cast<uint8_t>(unit);
  const auto found = std::lower_bound(kUnicodeToWinAnsi.begin(), kUnicodeToWinAnsi.end(), unit,
                                      [](const auto& pair, char16_t code) { return pair.first < code; });
  return found != kUnicodeToWinAnsi.end() && found->first == unit ? found->second : 0;
}

std::string UnicodeToAnsi(std::u16string_view text) {
  std::string result(text.size(), '?');
  for (size_t i = 0; i < text.size(); ++i) {
    const uint8_t byte = UnicodeToWinAnsi(text[i]);
    // Places without a WinAnsi byte keep the "?" they were filled with.
    if (byte != 0 || text[i] == 0) result[i] = static_cast<char>(byte);
  }
  return result;
}

// Keeps the low byte of each unit and drops the high one without a check: 0x0141 becomes 0x41, an
// "A".
std::string UnicodeToAnsiLow(std::u16string_view text) {
  std::string result(text.size(), '\0');
  std::transform(text.begin(), text.end(), result.begin(),
                 [](char16_t unit) { return static_cast<char>(unit); });
  return result;
}

static std::u16string decode(std::string_view text, const CodeTable& table) {
  std::u16string result(text.size(), u'\0');
  std::transform(text.begin(), text.end(), result.begin(),
                 [&](char c) { return table[static_cast<uint8_t>(c)]; });
  return result;
}

std::u16string AnsiToUnicode(std::string_view text) { return decode(text, kWinAnsiToUnicode); }
std::u16string PDFDocToUnicode(std::string_view text) { return decode(text, kPDFDocToUnicode); }

void AnsiToPDFDoc(std::string& text) {
  for (char& c : text) c = static_cast<char>(WinAnsiToPDFDoc(static_cast<uint8_t>(c)));
}

void PDFDocToAnsi(std::string& text) {
  for (char& c : text) {
    const uint8_t byte = PDFDocToWinAnsi(static_cast<uint8_t>(c));
    // The lookup gives 0 both for a zero byte and for a missing character, so c itself has to tell
    // them apart.
    if (c != 0) c = byte != 0 ? static_cast<char>(byte) : '?';
  }
}

// Writes the byte-order mark FE FF and then the high byte of each unit before the low one: "A"
// becomes 00 41. Surrogates go through unit by unit.
std::string UnicodeToPDFText(std::u16string_view text) {
  std::string result("\xFE\xFF");
  result.reserve(2 + 2 * text.size());
  for (char16_t unit : text) {
    result += static_cast<char>(unit >> 8);
    result += static_cast<char>(unit);
  }
  return result;
}

// maximum limits the bytes of the result, and a character that does not fit whole is left out with
// all that follow: two Euro signs with a maximum of 4 give one, in 3 bytes.
std::string UnicodeToUTF8(std::u16string_view text, size_t maximum) {
  const auto isSurrogate = [](char16_t unit, char16_t first) {
    return unit >= first && unit < first + 0x400;
  };
  std::string result;
  result.reserve(std::min(maximum, text.size()));
  for (size_t i = 0; i < text.size(); ++i) {
    uint32_t code = text[i];
    if (isSurrogate(text[i], 0xD800) && i + 1 < text.size() && isSurrogate(text[i + 1], 0xDC00)) {
      // Each half carries ten bits: D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600. The index
      // moves on, so the second half is not read again.
      code = 0x10000 + ((code - 0xD800) << 10) + (text[++i] - 0xDC00u);
    } else if (isSurrogate(text[i], 0xD800) || isSurrogate(text[i], 0xDC00)) {
      // Half a pair stands for no character and is dropped.
      continue;
    }
    const size_t length = code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
    // The result is not longer than maximum at this point, so the subtraction cannot wrap.
    if (maximum - result.size() < length) break;
    if (length == 1) {
      result += static_cast<char>(code);
      continue;
    }
    constexpr uint32_t kLead[] = {0, 0, 0xC0, 0xE0, 0xF0};
    // Six bits go into each byte, highest first, and the lead byte also tells the length: 0x20AC
    // becomes E2 82 AC.
    for (size_t rest = length; rest-- > 0;) {
      const uint32_t bits = code >> (6 * rest);
      result += static_cast<char>(rest == length - 1 ? kLead[length] | bits : 0x80 | (bits & 0x3F));
    }
  }
  return result;
}

std::string UnicodeToCodePage(std::u16string_view text, std::span<const char16_t, 256> codePage) {
  const auto upper = codePage.subspan<0x80>();
  std::string result;
  result.reserve(text.size());
  for (char16_t unit : text) {
    if (unit < 0x80) {
      // A zero in the text becomes "?", so a zero in the result means only that the code page
      // lacks the character.
      result += unit ? static_cast<char>(unit) : '?';
      continue;
    }
    const int64_t found = findFromBothEnds(upper, [&](char16_t code) { return code == unit; });
    // The search covers the upper half alone, so its index counts from 0x80.
    result += found < 0 ? '\0' : static_cast<char>(0x80 + found);
  }
  return result;
}

std::u16string DecodeNameString(bool unicode, std::span<const uint8_t> bytes) {
  // Some fonts store UTF-16 where 8-bit text is announced; its first byte is zero then.
  if (!unicode && !bytes.empty() && bytes[0] != 0) return std::u16string(bytes.begin(), bytes.end());
  // Two bytes make a unit, high byte first: 00 41 is "A". An odd last byte is ignored.
  std::u16string result(bytes.size() / 2, u'\0');
  for (size_t i = 0; i < result.size(); ++i) {
    result[i] = static_cast<char16_t>(bytes[2 * i] << 8 | bytes[2 * i + 1]);
  }
  return result;
}

}  // namespace DEDIRO
