// Dates as the strings of a PDF file.
#pragma once

#include <ctime>
#include <string>

namespace Vidudi {

// Local time with its distance from UTC, as in "D:20240131235900+01'00'". Empty when the time cannot be
// converted. Written as KeyWriter::Text, which leaves out an empty date.
std::string FormatPDFDate(std::time_t time);

}  // namespace Vidudi
