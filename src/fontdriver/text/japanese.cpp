/*
 * Converts text one character at a time: a reader takes a character off the source, and a writer
 * encodes it for the target. In between it is a set with a code, and it is mapped to or from
 * Unicode only if one side is UCS-2 or UTF-8. ISO-2022-JP needs a current set on each side, kept
 * in two separate variables by ConvertJapaneseCharset. Whatever cannot be read or written leaves
 * through refuse, which throws.
 */
#include "fontdriver/text/japanese.h"

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <utility>
#include <vector>

#include "fontdriver/text/cjk_tables.h"
#include "foundation/immortal.h"
#include "foundation/text/encoding.h"
#include "foundation/text/utf8.h"
#include "security/lib_error.h"

namespace DRV_FONT {
namespace {

using enum JapaneseCharset;
using Pki::Reason;

// What a character's code means. Between the three Japanese encodings a text does not pass through Unicode.
enum class Set {
  kSingle,    // a byte
  kKatakana,  // 21 to 5F
  kJis,       // row * 256 + cell
  kUnicode,
};

struct Character {
  Set set;
  int32_t code;
};

// Code 21 becomes U+FF61 and code 5F becomes U+FF9F.
constexpr int32_t kKatakanaBase = 0xFF40;  // from the code to Unicode
constexpr int32_t kHighBit = 0x80;
constexpr int32_t kEucKatakana = 0x8E;

// The first three are those that we write.
constexpr std::pair<std::string_view, Set> kEscapes[] = {
    {"\033(B", Set::kSingle}, {"\033(I", Set::kKatakana}, {"\033$B", Set::kJis},   {"\033$@", Set::kJis},
    {"\033(J", Set::kSingle}, {"\033(H", Set::kSingle},   {"\033H", Set::kSingle}, {"\033K", Set::kJis},
    {"\017", Set::kSingle},   {"\016", Set::kKatakana}};

[[noreturn]] void refuse(Reason reason) { Pki::fail(reason, Pki::Module::kJapanese); }

// The masks keep each part within its byte, whatever the arithmetic of the readers gives.
Character jis(int32_t row, int32_t cell) { return {Set::kJis, (row & 0xFF) << 8 | (cell & 0xFF)}; }

// ---- Between the sets ----

char16_t Jis0208ToUcs2(int32_t code) {
  constexpr int32_t kFirst = 0x2121;
  constexpr int32_t kLast = 0x7428;
  constexpr int32_t kBackslash = 0x2140;
  // The mask finds a high bit in either byte, which no 7-bit row or cell has.
  if (code < kFirst || (code & 0x8080)) refuse(Reason::kBadJisCode);
  if (code > kLast) return 0x30FB;  // a middle dot
  // The table is not asked for this code, so the result is U+005C whatever the table holds.
  if (code == kBackslash) return '\\';
  const int32_t unit = kJisX0208.at(code >> 8, code & 0xFF);
  // Holes and cells out of range become U+FFFF and are not refused.
  return unit > 0 ? static_cast<char16_t>(unit) : 0xFFFF;
}

// The JIS code of each unit; 0 where there is none.
std::vector<uint16_t> BuildJisReverseTables() {
  // There is one entry for each 16-bit unit, so a lookup needs no search. The lowest code is
  // 0x2121, which leaves 0 free to mean none. If two codes share a unit, the later one stays.
  std::vector<uint16_t> codes(0x10000);
  for (int32_t row = 0x21; row <= 0x7E; ++row) {
    for (int32_t cell = 0x21; cell <= 0x7E; ++cell) {
      if (const int32_t unit = kJisX0208.at(row, cell); unit > 0)
        codes[unit] = static_cast<uint16_t>(jis(row, cell).code);
    }
  }
  return codes;
}

char16_t toUnicode(Character c) {
  if (c.set == Set::kJis) return Jis0208ToUcs2(c.code);
  return static_cast<char16_t>(c.set == Set::kKatakana ? kKatakanaBase + c.code : c.code);
}

Character toJapanese(Character c) {
  if (c.set != Set::kUnicode) return c;
  if (c.code < kHighBit) return {Set::kSingle, c.code};
  if (isBetween(c.code, 0xFF61, 0xFF9F)) return {Set::kKatakana, c.code - kKatakanaBase};
  // The table is built on the first character that needs it and then kept. The readers give
  // Unicode codes up to 0xFFFF only, so the index fits.
  static const DEDIRO::Immortal<std::vector<uint16_t>> codes(BuildJisReverseTables());
  const uint16_t code = (*codes)[c.code];
  if (code == 0) refuse(Reason::kNotJapanese);
  return {Set::kJis, code};
}

// ---- Reading ----

int32_t takeByte(std::string_view& text) {
  if (text.empty()) refuse(Reason::kBadJisCode);
  const int32_t byte = byteAt(text, 0);
  text.remove_prefix(1);
  return byte;
}

// No sequence here is the beginning of another, so their order does not matter for reading. An
// escape that is not listed stays in the text and is read as ordinary bytes.
bool takeEscape(std::string_view& text, Set& state) {
  for (auto [escape, set] : kEscapes) {
    if (!text.starts_with(escape)) continue;
    text.remove_prefix(escape.size());
    state = set;
    return true;
  }
  return false;
}

Character takeShiftJis(int32_t lead, std::string_view& text) {
  if (isBetween(lead, 0xA1, 0xDF)) return {Set::kKatakana, lead - kHighBit};
  if (!isBetween(lead, 0x81, 0x9F) && !isBetween(lead, 0xE0, 0xFC)) return {Set::kSingle, lead};
  const int32_t trail = takeByte(text);
  // One lead covers two rows, and the trail tells which. For 88 9F the odd row is 0x110 - 0xE1 =
  // 2F; the trail is at least 9F, so the row is 30 and the cell 9F - 7E = 21. In the odd row the
  // offset changes at 7F, which is not used as a trail.
  const int32_t oddRow = 2 * lead - (lead < 0xA0 ? 0xE1 : 0x161);
  return trail >= 0x9F ? jis(oddRow + 1, trail - 0x7E) : jis(oddRow, trail - (trail < 0x7F ? 0x1F : 0x20));
}

Character takeEuc(int32_t lead, std::string_view& text) {
  if (lead < kHighBit) return {Set::kSingle, lead};
  // Tested here because takeByte would report a missing trail with a different reason.
  if (text.empty()) refuse(Reason::kUnsupportedCode);
  const int32_t trail = takeByte(text);
  if (lead == kEucKatakana) return {Set::kKatakana, trail - kHighBit};
  if (!isBetween(lead, 0xA1, 0xFE) || !isBetween(trail, 0xA1, 0xFE)) refuse(Reason::kUnsupportedCode);
  return jis(lead - kHighBit, trail - kHighBit);
}

Character take(JapaneseCharset charset, std::string_view& text, Set state) {
  if (charset == kUtf8) {
    const std::optional<char32_t> code = DEDIRO::TakeUTF8(text);
    // A character is kept as a single 16-bit unit from here on, so those above U+FFFF are refused.
    if (!code || *code > 0xFFFF) refuse(Reason::kBadUTF8);
    return {Set::kUnicode, static_cast<int32_t>(*code)};
  }
  const int32_t first = takeByte(text);
  if (charset == kUcs2) return {Set::kUnicode, first << 8 | takeByte(text)};
  if (charset == kShiftJis) return takeShiftJis(first, text);
  if (charset == kEucJp) return takeEuc(first, text);
  return state == Set::kJis ? jis(first, takeByte(text)) : Character{state, first};
}

// ---- Writing ----

std::string bytes(std::initializer_list<int32_t> values) { return {values.begin(), values.end()}; }

std::string JisToSjis(int32_t row, int32_t cell) {
  // This reverses takeShiftJis: row 30, cell 21 gives the lead 0x18 + 0x70 = 88 and the trail 21 +
  // 7E = 9F. Leads from A0 up move by 0x40, past the katakana bytes, so row 5F gets E0.
  const int32_t lead = (row + 1) / 2 + 0x70;
  const int32_t trail = row % 2 == 0 ? cell + 0x7E : cell + (cell + 0x1F > 0x7E ? 0x20 : 0x1F);
  return bytes({lead >= 0xA0 ? lead + 0x40 : lead, trail});
}

std::string encodeJapanese(JapaneseCharset charset, Character c, Set& state) {
  const int32_t row = c.code >> 8;
  const int32_t cell = c.code & 0xFF;
  if (charset == kIso2022Jp) {
    // The set serves as index into kEscapes, so its first three entries must stay in the order of
    // the enumeration. The exchange records the new set while comparing the old one, and an escape
    // is written only on a change.
    const std::string escape(
        std::exchange(state, c.set) == c.set ? "" : kEscapes[static_cast<size_t>(c.set)].first);
    return escape + (c.set == Set::kJis ? bytes({row, cell}) : bytes({cell}));
  }
  if (c.set == Set::kSingle) return bytes({cell});
  if (c.set == Set::kKatakana)
    return charset == kEucJp ? bytes({kEucKatakana, cell + kHighBit}) : bytes({cell + kHighBit});
  return charset == kEucJp ? bytes({row + kHighBit, cell + kHighBit}) : JisToSjis(row, cell);
}

std::string encode(JapaneseCharset charset, Character c, Set& state) {
  if (charset != kUcs2 && charset != kUtf8) return encodeJapanese(charset, toJapanese(c), state);
  const char16_t unit = toUnicode(c);
  if (charset == kUcs2) return bytes({unit >> 8, unit & 0xFF});
  // A surrogate cannot be written alone in UTF-8. UCS-2 has passed it on unchanged above.
  if (isBetween(unit, 0xD800, 0xDFFF)) refuse(Reason::kNotJapanese);
  return DEDIRO::UnicodeToUTF8({&unit, 1});
}

}  // namespace

std::string ConvertJapaneseCharset(JapaneseCharset from, JapaneseCharset to, std::string_view source,
                                   size_t capacity) {
  if (std::min(from, to) < kIso2022Jp || std::max(from, to) > kUtf8) refuse(Reason::kBadArgument);
  // Equal encodings are copied without decoding, so nothing in the text is refused.
  if (from == to) return std::string(source.substr(0, capacity));
  std::string result;
  Set sourceState = Set::kSingle;
  Set targetState = Set::kSingle;
  while (!source.empty()) {
    if (from == kIso2022Jp && takeEscape(source, sourceState)) continue;
    const Character c = take(from, source, sourceState);
    if (from == kIso2022Jp && to == kUtf8 && c.set == Set::kSingle && c.code >= kHighBit)
      refuse(Reason::kBadJisCode);
    const std::string encoded = encode(to, c, targetState);
    // The result stays within the capacity, so the subtraction cannot wrap. An escape and its
    // character are one piece here and are written together or not at all.
    if (encoded.size() > capacity - result.size()) break;
    result += encoded;
  }
  return result;
}

}  // namespace DRV_FONT
