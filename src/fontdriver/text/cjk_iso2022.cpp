// The code pages that switch between character sets within the text.
#include "fontdriver/text/cjk.h"
#include "fontdriver/text/cjk_tables.h"

namespace DRV_FONT {
namespace {

constexpr char kEscape = 0x1B, kShiftOut = 0x0E, kShiftIn = 0x0F;

// The step through uint8_t keeps a signed char from being extended: the byte E9 becomes U+00E9 and
// not U+FFE9.
char16_t unitOf(char byte) { return static_cast<uint8_t>(byte); }

}  // namespace

// GB pairs are 7-bit here, so their bytes are row and cell as they stand. A tilde is looked for
// only where a character or pair begins.
std::u16string ConvertHZ(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  bool gb = false;
  for (size_t i = 0; i < text.size();) {
    if (text[i] == '~') {
      if (i + 1 == text.size()) break;
      const char next = text[i + 1];
      i += 2;
      if (next == '~') result += u'~';
      // Other letters leave the mode alone, and both bytes of such an escape are dropped. So is a
      // tilde before a line feed, which joins the two lines.
      if (next == '{' || next == '}') gb = next == '{';
      if (next == '\n' || next == '~' || next == '}') continue;
      // What follows the others is text, even a tilde.
      if (i == text.size()) break;
    }
    if (!gb) {
      result += unitOf(text[i++]);
      continue;
    }
    if (i + 1 == text.size()) break;
    appendAssigned(result, kGb2312.at(byteAt(text, i), byteAt(text, i + 1)));
    i += 2;
  }
  return result;
}

std::u16string ConvertISO2022JP(std::string_view text) {
  // An escape sets the mode for what follows, until the next escape; text before the first one is
  // ASCII.
  enum class Set { Ascii, Roman, JisX0208 } set = Set::Ascii;
  std::u16string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    if (text[i] == kEscape) {
      const std::string_view sequence = text.substr(i + 1, 2);
      // A sequence that the end of the text cuts short ends the conversion.
      if (sequence.size() < 2) break;
      if (sequence == "(B") set = Set::Ascii;
      if (sequence == "(J") set = Set::Roman;
      if (sequence == "$B" || sequence == "$@") set = Set::JisX0208;
      // An unknown sequence is skipped with its three bytes as well, and the set stays as it was.
      i += 3;
      continue;
    }
    if (set == Set::JisX0208) {
      if (i + 1 == text.size()) break;
      appendAssigned(result, kJisX0208.at(byteAt(text, i), byteAt(text, i + 1)));
      i += 2;
      continue;
    }
    // ConvertISO646JP takes a text, so the single byte is handed over as a view of length one.
    // Bytes from 0x80 up are dropped in both one-byte sets.
    const std::string_view byte = text.substr(i++, 1);
    if (byteAt(byte, 0) < 0x80) result += set == Set::Roman ? ConvertISO646JP(byte)[0] : unitOf(byte[0]);
  }
  return result;
}

// Escapes and shifts are tested before the pairs, so they work in either state. A fault in the
// structure of the text ends the conversion and keeps what was converted so far.
std::u16string ConvertISO2022KR(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  bool designated = false, shiftedOut = false;
  for (size_t i = 0; i < text.size();) {
    const char byte = text[i];
    if (byte == kEscape) {
      // It stands in front of the text; only a shift-out calls the Korean set.
      if (text.substr(i + 1, 3) != "$)C") break;
      designated = true;
      i += 4;
    } else if (byte == kShiftOut) {
      if (!designated) break;
      shiftedOut = true;
      ++i;
    } else if (byte == kShiftIn) {
      shiftedOut = false;
      ++i;
    } else if (!shiftedOut) {
      result += unitOf(byte);
      ++i;
    } else {
      if (i + 1 == text.size()) break;
      const int32_t row = byteAt(text, i);
      // Cell 21 is a valid cell, so kOutside here means that the table has no such row, and the
      // conversion stops. A bad cell or a hole in a known row costs only that pair.
      if (kKsX1001.at(row, 0x21) == kOutside) break;
      appendAssigned(result, kKsX1001.at(row, byteAt(text, i + 1)));
      i += 2;
    }
  }
  return result;
}

namespace {

// The set that ISO-2022-CN calls with a shift-out. The others are called for single characters.
enum class ChineseSet { None, Gb2312, IsoIr165, CnsPlane1 };

// The designated set decides how a pair is read. Without one the pair is used up and nothing is
// written.
void appendChinese(std::u16string& text, ChineseSet set, int32_t row, int32_t cell) {
  switch (set) {
    case ChineseSet::None:
      return;
    case ChineseSet::Gb2312:
      // A hole within GB 2312 is written as U+0000 here, whereas ConvertHZ leaves it out.
      return appendAny(text, kGb2312.at(row, cell));
    case ChineseSet::IsoIr165:
      return DecodeISOIR165Pair(row, cell, text);
    case ChineseSet::CnsPlane1:
      return appendCns(text, 1, row, cell);
  }
}

}  // namespace

// A designation only chooses the set, and the shifts decide whether it is in use. Single shifts
// carry their own character and work in either state, without changing it.
std::u16string ConvertISO2022CN(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  ChineseSet set = ChineseSet::None;
  int32_t thirdPlane = 0;  // of CNS 11643, called by a single shift 3
  bool shiftedOut = false;
  for (size_t i = 0; i < text.size();) {
    const char byte = text[i];
    if (byte == kEscape) {
      const std::string_view sequence = text.substr(i + 1, 3);
      if (sequence.size() < 3) break;
      const int32_t row = byteAt(sequence, 1), cell = byteAt(sequence, 2);
      if (sequence == "$)A") set = ChineseSet::Gb2312;
      if (sequence == "$)E") set = ChineseSet::IsoIr165;
      if (sequence == "$)G") set = ChineseSet::CnsPlane1;
      if (sequence >= "$+I" && sequence <= "$+M") thirdPlane = 3 + cell - 'I';
      if (sequence[0] == 'N') appendCns(result, 2, row, cell);
      // Before a plane has been designated thirdPlane is 0, for which appendCns writes nothing.
      if (sequence[0] == 'O') appendCns(result, thirdPlane, row, cell);
      // A designation has three bytes behind the escape, and so has a single shift with its row
      // and cell. One step therefore fits both, and unknown sequences are skipped alike.
      i += 4;
    } else if (byte == kShiftOut || byte == kShiftIn) {
      shiftedOut = byte == kShiftOut;
      ++i;
    } else if (!shiftedOut) {
      result += unitOf(byte);
      ++i;
    } else {
      if (i + 1 == text.size()) break;
      appendChinese(result, set, byteAt(text, i), byteAt(text, i + 1));
      i += 2;
    }
  }
  return result;
}

}  // namespace DRV_FONT
