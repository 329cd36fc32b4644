// Every scanner function on the same bytes. Positions must stay in the range and readers must move on.
#include <cstdlib>

#include "foundation/syntax/scan.h"

using namespace DEDIRO;

namespace {

// Null passes, as the answer of a search that found nothing. The end itself is a valid position,
// since it means that all was read.
const uint8_t* within(const uint8_t* at, const uint8_t* p, const uint8_t* end) {
  if (at && (at < p || at > end)) std::abort();
  return at;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static constexpr std::string_view kKeys[] = {"/Type", "/Length", "/Kids"};
  const uint8_t* end = data + size;
  for (std::string_view key : kKeys) within(FindDictValue(key, data, end), data, end);
  within(FindToken("obj", data, end), data, end);
  // Searches backwards, so the range is given from its end to its start.
  within(FindKeywordBack("startxref", end, data), data, end);

  for (const uint8_t* p = data; p < end;) {
    const uint8_t* start = p;
    // Set before the first parser runs, so that one which refuses and leaves it alone still yields
    // a valid position.
    const uint8_t* next = p;
    uint32_t count = 0;
    int32_t number = 0;
    double real = 0;
    ParseUInt(p, end, next, count);
    within(next, p, end);
    ParseIntEx(p, end, next, number);
    within(next, p, end);
    ParseDouble(p, end, next, real);
    within(next, p, end);
    TPDFString text = ParsePDFString(p, end);
    within(text.next, p, end);
    // Converts in place: two hex digits become one byte, so the output cannot overtake the input.
    if (text.isHex) HexToBin(text.value, text.value);
    within(SkipPSArray(p, end), p, end);
    next = p;
    SkipNameAndValue(next, end);
    within(next, p, end);
    MatchKeyword(kKeys, p, end);
    // A round has to move p by at least one byte even if no key matched, or the loop would not
    // end.
    if (within(p, start, end) == start) std::abort();
  }
  return 0;
}
