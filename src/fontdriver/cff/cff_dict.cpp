/*
 * Reads and writes the Top and Private DICTs of CFF fonts. DictReader splits the bytes into
 * operands and an operator; parseDict finds the operator in a table whose entry knows the member
 * to fill, and the overloads of read convert the operands by the type of that member. Writing
 * walks the same table with the overloads of write and leaves out members that equal their
 * default. Offsets and other locations are only parsed here, since their entries have no writer.
 */
#include "fontdriver/cff/cff_dict.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <string>
#include <utility>

#include "foundation/immortal.h"

namespace DRV_FONT {

using DEDIRO::ByteWriter;
using DEDIRO::CDrvException;

namespace {

using Operands = std::span<const double>;

// Counts from the end, so surplus operands in front are ignored: of 1 2 3 with n = 2, the result
// is 2 3. Too few operands throw.
Operands last(Operands operands, size_t n) {
  if (operands.size() < n) throw CDrvException(kStackUnderflow);
  return operands.last(n);
}

// Rounds down, so -2.5 gives -3. The clamp comes before the cast because converting a double
// outside the range of int32_t is undefined.
int32_t toInteger(double value) {
  return static_cast<int32_t>(std::clamp(std::floor(value), -2147483648.0, 2147483647.0));
}

// One function a kind of value; a value takes the last operands before its operator.
void read(double& value, Operands operands) { value = last(operands, 1)[0]; }
void read(int32_t& value, Operands operands) { value = toInteger(last(operands, 1)[0]); }
void read(bool& value, Operands operands) { value = toInteger(last(operands, 1)[0]) != 0; }
void read(uint32_t& value, Operands operands) {
  value = static_cast<uint32_t>(toInteger(last(operands, 1)[0]));
}
void read(uint16_t& value, Operands operands) {
  value = static_cast<uint16_t>(toInteger(last(operands, 1)[0]));
}
// Rounds to the nearest integer first, unlike the single integers: 10.6 gives 11 here and 10
// there.
void read(std::array<int32_t, 4>& box, Operands operands) {
  std::ranges::transform(last(operands, 4), box.begin(), [](double v) { return toInteger(std::round(v)); });
}
void read(std::optional<TCFFFontDict::Matrix>& matrix, Operands operands) {
  std::ranges::copy(last(operands, 6), matrix.emplace().begin());
}
// Each read takes the last operand of what it is given, so the spans of one, two and three values
// end at registry, ordering and supplement in turn.
void read(TCFFFontDict::ROS& ros, Operands operands) {
  const Operands values = last(operands, 3);
  read(ros.registry, values.first(1));
  read(ros.ordering, values.first(2));
  read(ros.supplement, values);
}
void read(TCFFFontDict::Location& range, Operands operands) {
  const Operands values = last(operands, 2);
  read(range.size, values.first(1));
  read(range.offset, values);
}
// Each operand is the distance from the value before: -20 20 450 gives -20, 0, 450. Operands
// beyond Limit are dropped, and the list is cleared first so that a repeated operator replaces it.
template <size_t Limit>
void read(TCFFDeltas<Limit>& deltas, Operands operands) {
  deltas.values.clear();
  double sum = 0;
  for (double difference : operands.first(std::min(operands.size(), Limit)))
    deltas.values.push_back(toInteger(sum += std::floor(difference)));
}

// Writes packed decimal: -0.5 becomes the nibbles E 0 A 5 and the bytes 30, E0, A5, FF with the
// first in decimal. Fixed notation needs no exponent nibbles, but can take more than 300
// characters for very large or small values, hence the buffer.
void writeReal(ByteWriter& out, double value) {
  char text[400];
  const char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr;
  std::string nibbles;
  for (const char* c = text; c != end; ++c)
    nibbles += static_cast<char>(*c == '-' ? 0xE : *c == '.' ? 0xA : *c - '0');
  // The end mark is one F after an odd number of nibbles and two after an even one, so that the
  // last byte is full.
  nibbles.append(nibbles.size() % 2 ? 1 : 2, 0xF);
  out.u8(30);
  for (size_t i = 0; i < nibbles.size(); i += 2)
    out.u8(static_cast<uint32_t>(nibbles[i] << 4 | nibbles[i + 1]));
}

void write(ByteWriter& out, double value) { writeReal(out, value); }
void write(ByteWriter& out, int32_t value) { writeDictInt(out, value); }
void write(ByteWriter& out, bool value) { writeDictInt(out, value); }
void write(ByteWriter& out, uint16_t value) { writeDictInt(out, value); }
void write(ByteWriter& out, const std::array<int32_t, 4>& box) {
  for (int32_t value : box) writeDictInt(out, value);
}
// The matrix must be present. The entry skips an empty one as long as the default is empty as
// well.
void write(ByteWriter& out, const std::optional<TCFFFontDict::Matrix>& matrix) {
  for (double value : *matrix) writeReal(out, value);
}
void write(ByteWriter& out, const TCFFFontDict::ROS& ros) {
  for (int32_t value : {int32_t{ros.registry}, int32_t{ros.ordering}, ros.supplement})
    writeDictInt(out, value);
}
template <size_t Limit>
void write(ByteWriter& out, const TCFFDeltas<Limit>& deltas) {
  int32_t previous = 0;
  for (int32_t value : deltas.values) {
    // The reverse of reading: -20, 0, 450 is written as -20 20 450. Subtracting in 64 bits avoids
    // signed overflow, which is undefined.
    const int64_t difference = int64_t{value} - std::exchange(previous, value);
    writeDictInt(out, static_cast<int32_t>(difference));
  }
}

// Ties an operator to a member of Dict. Plain function pointers allow the tables to be constexpr.
template <class Dict>
struct DictEntry {
  uint16_t op;
  void (*read)(Dict&, Operands);
  void (*write)(ByteWriter&, const Dict&, uint16_t op);  // none for what the writer of a subset places itself
};

// Serves only in decltype, to find the class that a member pointer belongs to, so it needs no
// body.
template <class Dict, class Value>
Dict dictOf(Value Dict::*);

template <auto Member>
constexpr auto location(uint16_t op) {
  using Dict = decltype(dictOf(Member));
  return DictEntry<Dict>{op, [](Dict& dict, Operands operands) { read(dict.*Member, operands); }, nullptr};
}

template <class Dict>
const Dict& defaults() {
  static const DEDIRO::Immortal<Dict> dict;
  return *dict;
}

// Adds a writer to the reading entry. Operands go out before their operator, as the reader expects
// them. A value equal to the default is omitted, so the defaults of the structs must match what a
// font reader assumes for a missing operator.
template <auto Member>
constexpr auto entry(uint16_t op) {
  auto result = location<Member>(op);
  using Dict = decltype(dictOf(Member));
  result.write = [](ByteWriter& out, const Dict& dict, uint16_t number) {
    if (dict.*Member == defaults<Dict>().*Member) return;
    write(out, dict.*Member);
    writeDictOperator(out, number);
  };
  return result;
}

// Puts both bytes of an operator into one number: escaped(7) is 0x0C07, distinct from the plain
// operator 7.
constexpr uint16_t escaped(uint16_t op) { return 12 << 8 | op; }

// In the order of writing: ROS must come first.
using Top = TCFFFontDict;
constexpr DictEntry<Top> kTopEntries[] = {
    entry<&Top::ros>(kOpROS),
    entry<&Top::version>(0),
    entry<&Top::notice>(1),
    entry<&Top::fullName>(2),
    entry<&Top::familyName>(3),
    entry<&Top::weight>(4),
    entry<&Top::fontBBox>(5),
    entry<&Top::uniqueID>(13),
    entry<&Top::copyright>(escaped(0)),
    entry<&Top::isFixedPitch>(escaped(1)),
    entry<&Top::italicAngle>(escaped(2)),
    entry<&Top::underlinePosition>(escaped(3)),
    entry<&Top::underlineThickness>(escaped(4)),
    entry<&Top::paintType>(escaped(5)),
    entry<&Top::charstringType>(escaped(6)),
    entry<&Top::fontMatrix>(escaped(7)),
    entry<&Top::strokeWidth>(escaped(8)),
    entry<&Top::postScript>(escaped(21)),
    entry<&Top::cidFontVersion>(escaped(31)),
    entry<&Top::cidFontRevision>(escaped(32)),
    entry<&Top::cidFontType>(escaped(33)),
    entry<&Top::cidCount>(escaped(34)),
    entry<&Top::uidBase>(escaped(35)),
    entry<&Top::fontName>(escaped(38)),
    location<&Top::charset>(kOpCharset),
    location<&Top::encoding>(kOpEncoding),
    location<&Top::charStrings>(kOpCharStrings),
    location<&Top::privateRange>(kOpPrivate),
    location<&Top::fdArray>(kOpFDArray),
    location<&Top::fdSelect>(kOpFDSelect),
};

using Private = TCFFPrivateDict;
constexpr DictEntry<Private> kPrivateEntries[] = {
    entry<&Private::blueValues>(6),
    entry<&Private::otherBlues>(7),
    entry<&Private::familyBlues>(8),
    entry<&Private::familyOtherBlues>(9),
    entry<&Private::blueScale>(escaped(9)),
    entry<&Private::blueShift>(escaped(10)),
    entry<&Private::blueFuzz>(escaped(11)),
    entry<&Private::stdHW>(10),
    entry<&Private::stdVW>(11),
    entry<&Private::stemSnapH>(escaped(12)),
    entry<&Private::stemSnapV>(escaped(13)),
    entry<&Private::forceBold>(escaped(14)),
    entry<&Private::languageGroup>(escaped(17)),
    entry<&Private::expansionFactor>(escaped(18)),
    entry<&Private::initialRandomSeed>(escaped(19)),
    entry<&Private::defaultWidthX>(20),
    entry<&Private::nominalWidthX>(21),
    location<&Private::subrs>(19),
};

// An operator without an entry is passed over with its operands, and a repeated one overwrites the
// earlier value.
template <class Dict>
void parseDict(std::span<const uint8_t> data, std::span<const DictEntry<Dict>> entries, Dict& dict) {
  for (DictReader reader(data); reader.next();) {
    const auto found = std::ranges::find(entries, reader.op(), &DictEntry<Dict>::op);
    if (found != entries.end()) found->read(dict, reader.operands());
  }
}

template <class Dict>
void writeDict(ByteWriter& out, std::span<const DictEntry<Dict>> entries, const Dict& dict) {
  for (const DictEntry<Dict>& entry : entries)
    if (entry.write) entry.write(out, dict, entry.op);
}

}  // namespace

// Collects numbers until an operator ends them. The operands of the previous operator are dropped
// at the start, and numbers at the end of the data with no operator after them are not reported.
bool DictReader::next() {
  for (depth_ = 0; at_ < data_.size();) {
    const uint8_t byte = data_.u8(at_);
    if (byte <= 27 || byte == 31) {
      ++at_;
      op_ = byte == 12 ? escaped(data_.u8(at_++)) : byte;
      return true;
    }
    // Checked before storing, because the stack does not grow.
    if (depth_ == stack_.size()) throw CDrvException(kStackOverflow);
    stack_[depth_++] = readNumber();
  }
  return false;
}

double DictReader::readNumber() {
  const uint8_t first = data_.u8(at_++);
  // The exchange hands over the old position for reading and moves at_ past the number.
  if (first == 28) return data_.i16(std::exchange(at_, at_ + 2));
  if (first == 29) return data_.i32(std::exchange(at_, at_ + 4));
  if (first == 30) return readReal();
  if (first <= 246) return first - 139;
  const int second = data_.u8(at_++);
  // The second byte extends the range on both sides of the one-byte numbers: 247 0 is 108, 250 255
  // is 1131, and 251 0 is -108.
  return first <= 250 ? (first - 247) * 256 + second + 108 : -(first - 251) * 256 - second - 108;
}

// Packed decimal: digits, A point, B exponent, C negative exponent, E minus, F end.
double DictReader::readReal() {
  std::string text;
  // The high nibble comes first, and at_ moves on only after the low one. The bytes E1 A5 FF give
  // the text -1.5.
  for (bool low = false;; low = !low) {
    const uint8_t byte = data_.u8(at_);
    const uint8_t nibble = low ? byte & 15 : byte >> 4;
    if (nibble == 0xD || nibble == 0xF) break;
    if (low) ++at_;
    constexpr const char* symbols[] = {"0", "1", "2", "3", "4",  "5", "6", "7",
                                       "8", "9", ".", "e", "e-", "",  "-"};
    text += symbols[nibble];
  }
  // The loop leaves at_ on the byte with the end mark, whichever half that is in, so one step
  // passes it.
  ++at_;
  double value = 0;
  // Text that is no number, or one that a double cannot hold, counts as 0 instead of failing the
  // font.
  if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc()) return 0;
  return value;
}

// Members whose operator is missing keep the value that dict came with.
void parseTopDict(std::span<const uint8_t> data, TCFFFontDict& dict) {
  parseDict<Top>(data, kTopEntries, dict);
}

void parsePrivateDict(std::span<const uint8_t> data, TCFFPrivateDict& dict) {
  parseDict<Private>(data, kPrivateEntries, dict);
  // The lower zones mean nothing alone.
  if (dict.blueValues.values.empty()) dict.otherBlues = {};
  if (dict.familyBlues.values.empty()) dict.familyOtherBlues = {};
}

void writeTopDict(ByteWriter& out, const TCFFFontDict& dict) { writeDict<Top>(out, kTopEntries, dict); }

void writePrivateDict(ByteWriter& out, const TCFFPrivateDict& dict) {
  writeDict<Private>(out, kPrivateEntries, dict);
}

// Picks the shortest integer form, in ranges that mirror readNumber: 500 becomes F8 88, which
// reads back as 1 * 256 + 136 + 108, and -500 becomes FC 88.
void writeDictInt(ByteWriter& out, int32_t value) {
  if (value >= -107 && value <= 107) {
    out.u8(static_cast<uint32_t>(value + 139));
  } else if (value >= 108 && value <= 1131) {
    out.u16(static_cast<uint32_t>(247 * 256 + value - 108));
  } else if (value >= -1131 && value <= -108) {
    out.u16(static_cast<uint32_t>(251 * 256 - value - 108));
  } else if (value >= -32768 && value <= 32767) {
    out.u8(28);
    out.u16(static_cast<uint32_t>(value));
  } else {
    out.u8(29);
    out.u32(static_cast<uint32_t>(value));
  }
}

// Numbers made by escaped() exceed 0xFF and put out their high byte, 12, first.
void writeDictOperator(ByteWriter& out, uint16_t op) {
  if (op > 0xFF) out.u8(op >> 8);
  out.u8(op);
}

}  // namespace DRV_FONT
