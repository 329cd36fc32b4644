/*
 * Formats a time as a PDF date string: the local date and time first, then its distance from UTC.
 */
#include "objects/core/pdf_date.h"

#include <cstdio>
#include <cstdlib>

#include "foundation/clock.h"

namespace Vidudi {

std::string FormatPDFDate(std::time_t time) {
  std::tm local;
  int32_t zone;
  if (!DEDIRO::GetLocalTimeEx(local, time, zone)) return {};
  char date[96];
  // tm_year counts from 1900 and tm_mon from 0, so 124 and 0 give "202401".
  int length = std::snprintf(date, sizeof date, "D:%04d%02d%02d%02d%02d%02d", local.tm_year + 1900,
                             local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec);
  std::string text(date, static_cast<size_t>(length));
  // At UTC itself "Z" stands in place of sign and offset.
  if (zone == 0) return text + "Z";
  length = std::snprintf(date, sizeof date, "%c%02d'%02d'", zone < 0 ? '-' : '+', std::abs(zone / 3600),
                         std::abs(zone % 3600));
  return text.append(date, static_cast<size_t>(length));
}

}  // namespace Vidudi
