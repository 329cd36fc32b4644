// The DICT structures of a CFF font as plain records. A new record holds the format's defaults; reading and
// writing go through one table for each DICT (cff_dict.cpp), and a value that equals its default is not
// written.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "fontdriver/cff/cff_index.h"
#include "foundation/bytes.h"

namespace DRV_FONT {

constexpr uint16_t kNoString = 0xFFFF;

// Alignment zones and stem widths: absolute values, stored in the font as differences.
template <size_t Limit>
struct TCFFDeltas {
  std::vector<int32_t> values;
  bool operator==(const TCFFDeltas&) const = default;
};

struct TCFFPrivateDict {
  TCFFDeltas<14> blueValues;
  TCFFDeltas<10> otherBlues;
  TCFFDeltas<14> familyBlues;
  TCFFDeltas<10> familyOtherBlues;
  double blueScale = 0.039625;
  int32_t blueShift = 7;
  int32_t blueFuzz = 1;
  int32_t stdHW = 0;
  int32_t stdVW = 0;
  TCFFDeltas<13> stemSnapH;
  TCFFDeltas<13> stemSnapV;
  bool forceBold = false;
  int32_t languageGroup = 0;
  double expansionFactor = 0.06;
  int32_t initialRandomSeed = 0;
  int32_t defaultWidthX = 0;
  int32_t nominalWidthX = 0;
  uint32_t subrs = 0;  // offset from this DICT; not written: the copied charstrings call nothing
};

// The Top DICT, and each font DICT of a CID-keyed font. Strings are given by their numbers.
struct TCFFFontDict {
  struct ROS {
    uint16_t registry = kNoString;
    uint16_t ordering = kNoString;
    int32_t supplement = 0;
    bool operator==(const ROS&) const = default;
  };
  struct Location {
    uint32_t size = 0;
    uint32_t offset = 0;
  };
  using Matrix = std::array<double, 6>;

  ROS ros;
  uint16_t version = kNoString;
  uint16_t notice = kNoString;
  uint16_t fullName = kNoString;
  uint16_t familyName = kNoString;
  uint16_t weight = kNoString;
  std::array<int32_t, 4> fontBBox{};
  int32_t uniqueID = 0;
  uint16_t copyright = kNoString;
  bool isFixedPitch = false;
  int32_t italicAngle = 0;
  int32_t underlinePosition = -100;
  int32_t underlineThickness = 50;
  int32_t paintType = 0;
  int32_t charstringType = 2;
  std::optional<Matrix> fontMatrix;  // 0.001 0 0 0.001 0 0 when left out
  int32_t strokeWidth = 0;
  uint16_t postScript = kNoString;
  int32_t cidFontVersion = 0;
  int32_t cidFontRevision = 0;
  int32_t cidFontType = 0;
  int32_t cidCount = 8720;
  int32_t uidBase = 0;
  uint16_t fontName = kNoString;

  // Where other parts of the font lie. The writer of a subset places them anew.
  uint32_t charset = 0;
  uint32_t encoding = 0;
  uint32_t charStrings = 0;
  uint32_t fdArray = 0;
  uint32_t fdSelect = 0;
  Location privateRange;

  TCFFPrivateDict privateDict;
  TCFFIndex localSubrs;

  bool isCIDKeyed() const { return ros.registry != kNoString; }
};

enum DictOperator : uint16_t {
  kOpCharset = 15,
  kOpEncoding = 16,
  kOpCharStrings = 17,
  kOpPrivate = 18,
  kOpROS = 12 << 8 | 30,
  kOpFDArray = 12 << 8 | 36,
  kOpFDSelect = 12 << 8 | 37,
};

// Walks through DICT data: next() reads the operands and the operator that follows them.
class DictReader {
 public:
  explicit DictReader(std::span<const uint8_t> data) : data_(data, kBadFontDictionary) {}

  // False at the end of the data; operands without an operator are dropped.
  bool next();
  uint16_t op() const { return op_; }
  std::span<const double> operands() const { return {stack_.data(), depth_}; }

 private:
  double readNumber();
  double readReal();

  DEDIRO::ByteReader data_;
  uint64_t at_ = 0;
  uint16_t op_ = 0;
  size_t depth_ = 0;
  std::array<double, 97> stack_{};
};

// Reads DICT data into a record that holds the defaults. Throws CDrvException.
void parseTopDict(std::span<const uint8_t> data, TCFFFontDict& dict);
void parsePrivateDict(std::span<const uint8_t> data, TCFFPrivateDict& dict);

// Writes the values that differ from their defaults, without the locations of other parts.
void writeTopDict(DEDIRO::ByteWriter& out, const TCFFFontDict& dict);
void writePrivateDict(DEDIRO::ByteWriter& out, const TCFFPrivateDict& dict);

void writeDictInt(DEDIRO::ByteWriter& out, int32_t value);  // in its shortest form
void writeDictOperator(DEDIRO::ByteWriter& out, uint16_t op);

// The strings of a font DICT, in the order in which a subset numbers them.
constexpr uint16_t TCFFFontDict::*kDictStrings[] = {
    &TCFFFontDict::copyright,  &TCFFFontDict::version, &TCFFFontDict::notice,     &TCFFFontDict::fullName,
    &TCFFFontDict::familyName, &TCFFFontDict::weight,  &TCFFFontDict::postScript, &TCFFFontDict::fontName};

}  // namespace DRV_FONT
