// The character encodings of the engine: WinAnsi (Windows code page 1252, the 8-bit text of callers),
// PDFDocEncoding (8-bit text inside a PDF file) and UTF-16. Everything here works on plain text and owns
// nothing; foundation/text/text.h holds the record that remembers which encoding its text has.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace DEDIRO {

// One character. The undefined WinAnsi bytes 81, 8D, 8F, 90, 9D and 7F are bullets.
char16_t WinAnsiToUnicode(uint8_t byte);
char16_t PDFDocToUnicode(uint8_t byte);
uint8_t UnicodeToWinAnsi(char16_t unit);  // 0 when code page 1252 does not have the character
uint8_t WinAnsiToPDFDoc(uint8_t byte);
uint8_t PDFDocToWinAnsi(uint8_t byte);  // 0 for dotless i, l with stroke and the undefined 9F
// Whether code page 1252 has the character of a PDFDocEncoding byte.
inline bool isInWinAnsi(uint8_t pdfDocByte) {
  return WinAnsiToUnicode(PDFDocToWinAnsi(pdfDocByte)) == PDFDocToUnicode(pdfDocByte);
}

// Whole texts. Characters that the target cannot hold become "?".
std::string UnicodeToAnsi(std::u16string_view text);
std::string UnicodeToAnsiLow(std::u16string_view text);  // the low byte of every unit
std::u16string AnsiToUnicode(std::string_view text);
std::u16string PDFDocToUnicode(std::string_view text);
void AnsiToPDFDoc(std::string& text);
void PDFDocToAnsi(std::string& text);

// The bytes of a PDF text string: FE FF and big-endian units.
std::string UnicodeToPDFText(std::u16string_view text);

// Joins surrogate pairs, drops single surrogates, and stops before a character that would exceed `maximum`.
std::string UnicodeToUTF8(std::u16string_view text, size_t maximum = SIZE_MAX);

// One byte for each unit, looked up in the upper half of a code page; 0 when absent, "?" for a zero.
std::string UnicodeToCodePage(std::u16string_view text, std::span<const char16_t, 256> codePage);

// A name string of a font's name table: big-endian UTF-16, or 8-bit text that is widened byte by byte.
std::u16string DecodeNameString(bool unicode, std::span<const uint8_t> bytes);

}  // namespace DEDIRO
