/*
 * Converts between the digits of ASN.1 times and std::tm. Reading takes two digits at a time,
 * first for the year and then for a table of fields; writing builds one text with a four-digit
 * year and cuts the century off for UTCTime. Both directions check the kind first, because it
 * decides how year and month are stored.
 */
#include "security/asn1/times.h"

#include <string>
#include <string_view>

#include "security/asn1/der_writer.h"

namespace Pki {
namespace {

constexpr int kTmBaseYear = 1900;
// UTCTime has two digits for the year: 49 becomes 149, which is 2049, while 50 stays 50, which is
// 1950.
constexpr int kFirstUtcYear = 50;  // of the hundred that UTCTime has, since 1900

void checkKind(uint8_t kind) {
  if (kind != kUtcTime && kind != kGeneralizedTime && kind != kPrintableString)
    fail(Reason::kBadStructure, Module::kTimes);
}

// Removes the digits from the caller's view, so that successive calls walk through the text.
int takeTwoDigits(std::string_view& text) {
  const std::string_view digits = text.substr(0, 2);
  if (digits.size() < 2 || digits.find_first_not_of("0123456789") != digits.npos)
    fail(Reason::kBadStructure, Module::kTimes);
  text.remove_prefix(2);
  return 10 * (digits[0] - '0') + (digits[1] - '0');
}

}  // namespace

std::tm Asn1TimeToTm(const DerElement& element) {
  checkKind(element.tag);
  std::string_view text = charsOf(element.contents);
  std::tm time{};
  time.tm_year = takeTwoDigits(text);
  // "2024" gives 20 and then 100 * 20 + 24 = 2024. GeneralizedTime then becomes 124, the stored
  // kind stays at 2024.
  if (element.tag != kUtcTime) time.tm_year = 100 * time.tm_year + takeTwoDigits(text);
  if (element.tag == kGeneralizedTime) time.tm_year -= kTmBaseYear;
  if (element.tag == kUtcTime && time.tm_year < kFirstUtcYear) time.tm_year += 100;

  const struct {
    int& value;
    int first;  // as it is written
    int count;
    int base;  // what the first becomes
  } fields[] = {{time.tm_mon, 1, 12, 0},
                {time.tm_mday, 1, 31, 1},
                {time.tm_hour, 0, 24, 0},
                {time.tm_min, 0, 60, 0},
                {time.tm_sec, 0, 60, 0}};
  for (const auto& field : fields) {
    // Fields that the text leaves out keep the zero of the initialisation.
    if (text.empty() || text[0] == 'Z' || text[0] == '+' || text[0] == '-') break;
    field.value = takeTwoDigits(text);
    // Month 12 becomes (12 - 1) % 12 + 0 = 11, and day 31 becomes (31 - 1) % 31 + 1 = 31.
    if (element.tag != kPrintableString) field.value = (field.value - field.first) % field.count + field.base;
  }
  return time;
}

Octets TmToAsn1Time(const std::tm& time, uint8_t kind) {
  checkKind(kind);
  const bool asStored = kind == kPrintableString;
  const int year = time.tm_year + (asStored ? 0 : kTmBaseYear);
  std::string text;
  // Only the last two digits of a value are written, so 2024 / 100 gives "20" and 2024 itself
  // gives "24".
  for (int value : {year / 100, year, time.tm_mon + (asStored ? 0 : 1), time.tm_mday, time.tm_hour,
                    time.tm_min, time.tm_sec}) {
    text += static_cast<char>('0' + value / 10 % 10);
    text += static_cast<char>('0' + value % 10);
  }
  text += 'Z';
  return DerWrap(kind, octetsOf(text).subspan(kind == kUtcTime ? 2 : 0));
}

Octets Asn1TimeEncode(const std::tm& time) {
  return TmToAsn1Time(time, time.tm_year < kFirstUtcYear + 100 ? kUtcTime : kGeneralizedTime);
}

}  // namespace Pki
