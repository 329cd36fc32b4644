// Conversions between UTF-16 and UTF-32, and text for XML.
//
//   std::string value = AnsiToXmlUtf8(title);  // also replaces the control characters in `title`
//
// In UTF-16 a broken surrogate pair is dropped with both its units.
#pragma once

#include <string>
#include <string_view>

namespace DRV_FONT {

// UTF-8 with the characters escaped that XML reserves. Control characters become spaces, in the caller's text
// as well, so that the document information and the XMP metadata say the same.
std::string AnsiToXmlUtf8(std::string& text);  // code page 1252
std::string UnicodeToXmlUtf8(std::u16string& text);

// A single surrogate at the end stands for itself.
std::u32string Utf16ToUtf32(std::u16string_view text);
std::u16string Utf32ToUtf16(std::u32string_view text);

// Appends one character: nothing for a surrogate, U+FFFD for a value above U+10FFFF.
void appendUtf16(std::u16string& text, char32_t character);

constexpr bool isHighSurrogate(char32_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
constexpr bool isLowSurrogate(char32_t unit) { return unit >= 0xDC00 && unit < 0xE000; }
// The units of the first character of a text that is not empty: 2 for a surrogate pair, else 1.
constexpr size_t characterLength(std::u16string_view text) {
  return text.size() > 1 && isHighSurrogate(text[0]) && isLowSurrogate(text[1]) ? 2 : 1;
}

}  // namespace DRV_FONT
