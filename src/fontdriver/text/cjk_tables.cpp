/*
 * Builds the character tables from the included run data and turns lookup results into UTF-16. A
 * converter asks a table for a character and hands the number to one of the append functions,
 * which decide what a hole or a miss writes. The planes of CNS 11643 stay local and are reached
 * through appendCns alone.
 */
#include "fontdriver/text/cjk_tables.h"

#include "fontdriver/text/unicode.h"

namespace DRV_FONT {
namespace {

using namespace std::string_view_literals;

#include "fontdriver/text/cjk_tables.inc"

// Planes 1 and 2 fit into 16-bit units; the others use 32-bit units, which can hold characters
// above U+FFFF.
constexpr CharacterTable16 kCnsPlane1(kCnsPlane1Runs), kCnsPlane2(kCnsPlane2Runs);
constexpr CharacterTable32 kCnsPlane3(kCnsPlane3Runs), kCnsPlane4(kCnsPlane4Runs), kCnsPlane5(kCnsPlane5Runs),
    kCnsPlane6(kCnsPlane6Runs), kCnsPlane7(kCnsPlane7Runs), kCnsPlane15(kCnsPlane15Runs);

}  // namespace

// With constinit the tables are ready before any code runs, even for a converter called while
// other globals are being initialized.
constinit const CharacterTable16 kJisX0208(kJisX0208Runs);
constinit const CharacterTable16 kJisX0212(kJisX0212Runs);
constinit const CharacterTable16 kKsX1001(kKsX1001Runs);
constinit const CharacterTable16 kGb2312(kGb2312Runs);
constinit const CharacterTable16 kGb12345(kGb12345Runs);
constinit const CharacterTable16 kIsoIr165(kIsoIr165Runs);
constinit const CharacterTable16 kBig5(kBig5Runs);
constinit const CharacterTable16 kCp950(kCp950Runs);
constinit const CharacterTable16 kCp932(kCp932Runs);
constinit const CharacterTable16 kGbkUpper(kGbkUpperRuns);
constinit const CharacterTable16 kGbkLower(kGbkLowerRuns);
constinit const CharacterTable32 kHkscs(kHkscsRuns);

void appendAny(std::u16string& text, int32_t character) {
  if (character >= 0) appendUtf16(text, static_cast<char32_t>(character));
}

void appendAssigned(std::u16string& text, int32_t character) {
  if (character > 0) appendUtf16(text, static_cast<char32_t>(character));
}

// A row or cell out of range comes back as kOutside, so callers need not check them first.
void appendCns(std::u16string& text, int32_t plane, int32_t row, int32_t cell) {
  switch (plane) {
    case 1:
      return appendAny(text, kCnsPlane1.at(row, cell));
    case 2:
      return appendAny(text, kCnsPlane2.at(row, cell));
    case 3:
      return appendAssigned(text, kCnsPlane3.at(row, cell));
    case 4:
      return appendAssigned(text, kCnsPlane4.at(row, cell));
    case 5:
      return appendAssigned(text, kCnsPlane5.at(row, cell));
    case 6:
      return appendAssigned(text, kCnsPlane6.at(row, cell));
    case 7:
      return appendAssigned(text, kCnsPlane7.at(row, cell));
    case 15:
      return appendAssigned(text, kCnsPlane15.at(row, cell));
    default:
      return;
  }
}

}  // namespace DRV_FONT
