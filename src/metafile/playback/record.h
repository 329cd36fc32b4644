// Record: a view of one record of an enhanced metafile, from its type word to its end.
//
// Fields are read at their offsets in the record. Reading outside it throws kDamagedRecord, which ends this
// record and not the picture; so a handler takes all that it needs before it draws.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "foundation/bytes.h"
#include "foundation/errors.h"
#include "foundation/math/matrix.h"
#include "metafile/geometry/bounds.h"
#include "metafile/geometry/polygon_clipper.h"

namespace Vidudi::emf {

using DEDIRO::Matrix;
using DEDIRO::Point;

constexpr int32_t kDamagedRecord = DEDIRO::kShortBuffer;

// Does a step whose failure leaves the rest of the picture worth drawing. Fatal errors get through, and a
// clip that cannot be made: without it, the rest would show what is meant to be hidden. So does the end of
// what the metafile may take.
template <class Step>
void Attempt(Step step) {
  try {
    step();
  } catch (const DEDIRO::CDrvException& error) {
    if (DEDIRO::isFatal(error.code()) || error.code() == kTooEntangled) throw;
  }
}

// The types that are told apart outside the record table.
enum RecordType : uint32_t {
  EMR_HEADER = 1,
  EMR_EOF = 14,
  EMR_SETROP2 = 20,
  EMR_BEGINPATH = 59,
  EMR_FILLPATH = 62,
  EMR_STROKEANDFILLPATH = 63,
  EMR_BITBLT = 76,
  EMR_STRETCHBLT = 77,
  EMR_SETDIBITSTODEVICE = 80,
  EMR_STRETCHDIBITS = 81,
  EMR_EXTTEXTOUTA = 83,
  EMR_SMALLTEXTOUT = 108,
  EMR_ALPHABLEND = 114,
  EMR_TRANSPARENTBLT = 116,
};

// As the record has it: the sides may be in any order.
struct Rect {
  double left = 0, top = 0, right = 0, bottom = 0;

  TBounds Normalized() const { return TBounds::Around({left, top}, {right, bottom}); }
  bool operator==(const Rect&) const = default;
};

// The bounds of nothing.
constexpr Rect kNoRect = {0, 0, -1, -1};

// Some writers put integers where floats belong. Those read as 0, and so does what is no number.
double CheckFloat(uint32_t word);

class Record {
 public:
  explicit Record(std::span<const uint8_t> bytes) : in_(bytes, kDamagedRecord) {}

  uint32_t Type() const { return Word(0); }
  uint64_t Size() const { return in_.size(); }
  const uint8_t* Address() const { return Bytes(0, 0).data(); }
  bool Has(uint64_t at, uint64_t length) const { return in_.has(at, length); }
  std::span<const uint8_t> Bytes(uint64_t at, uint64_t length) const { return in_.bytes(at, length); }
  std::span<const uint8_t> From(uint64_t at) const { return Bytes(at, Size() - at); }
  Record Part(uint64_t at, uint64_t length) const { return Record(Bytes(at, length)); }

  uint8_t Byte(uint64_t at) const { return in_.u8(at); }
  uint16_t Half(uint64_t at) const { return in_.u16le(at); }
  uint32_t Word(uint64_t at) const { return in_.u32le(at); }
  int32_t Int(uint64_t at) const { return in_.i32le(at); }
  double Number(uint64_t at) const { return Int(at); }
  double Float(uint64_t at) const { return CheckFloat(Word(at)); }

  Point ReadPoint(uint64_t at) const { return {Number(at), Number(at + 4)}; }
  Point ReadPoint16(uint64_t at) const {
    return {1.0 * static_cast<int16_t>(Half(at)), 1.0 * static_cast<int16_t>(Half(at + 2))};
  }
  Rect ReadRect(uint64_t at) const { return {Number(at), Number(at + 4), Number(at + 8), Number(at + 12)}; }
  Matrix ReadXForm(uint64_t at) const;

 private:
  DEDIRO::ByteReader in_;
};

// The records one after the other. The end record ends them, and so does one whose size cannot be true.
class RecordList {
 public:
  explicit RecordList(std::span<const uint8_t> records) : rest_(records) {}
  std::optional<Record> Next();
  // Those in front of a later place in the same list.
  RecordList Until(const RecordList& later) const {
    return RecordList(rest_.first(rest_.size() - later.rest_.size()));
  }

 private:
  std::span<const uint8_t> rest_;
};

}  // namespace Vidudi::emf
