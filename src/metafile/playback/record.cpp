/*
 * Turns the raw words of records into usable floats and transforms, and cuts the list into records
 * by the size that each one states.
 */
#include "metafile/playback/record.h"

#include <bit>
#include <cmath>

namespace Vidudi::emf {

double CheckFloat(uint32_t word) {
  constexpr double kLeast = 1e-5;
  constexpr double kLowest =
      -4294967808.0;  // the bits of the floats below are those of small negative integers
  const double value = std::bit_cast<float>(word);
  // The integer 100 read as a float is about 1.4e-43, far below kLeast, and gives 0.
  return std::isfinite(value) && std::abs(value) >= kLeast && value >= kLowest ? value : 0;
}

Matrix Record::ReadXForm(uint64_t at) const {
  Matrix m{Float(at), Float(at + 4), Float(at + 8), Float(at + 12), Float(at + 16), Float(at + 20)};
  if (m.a == 0 && m.b == 0 && m.c == 0 && m.d == 0) m.a = m.d = 1;
  return m;
}

std::optional<Record> RecordList::Next() {
  constexpr size_t kHead = 8;  // type and size
  if (rest_.size() < kHead) return {};
  const Record all(rest_);
  const uint32_t size = all.Word(4);
  // rest_ stays where it is here, so further calls return nothing either.
  if (all.Type() == EMR_EOF || size < kHead || size > rest_.size()) return {};
  rest_ = rest_.subspan(size);
  return all.Part(0, size);
}

}  // namespace Vidudi::emf
