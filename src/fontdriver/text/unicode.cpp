/*
 * Converts between UTF-16, UTF-32 and UTF-8 text for XML. Reading UTF-16 goes through
 * forEachCharacter, which joins surrogate pairs, and writing it goes through appendUtf16, which
 * splits them. The XML functions first blank the control characters in the caller's own string,
 * then escape it character by character.
 */
#include "fontdriver/text/unicode.h"

#include "foundation/text/encoding.h"

namespace DRV_FONT {
namespace {

constexpr char16_t kReplacement = 0xFFFD;

// Calls use(character) for each character of the text and use(surrogate) for a single one at the end.
template <class Use>
void forEachCharacter(std::u16string_view text, Use use) {
  for (size_t i = 0; i < text.size(); ++i) {
    const char32_t unit = text[i];
    const bool surrogate = isHighSurrogate(unit) || isLowSurrogate(unit);
    if (!surrogate || i + 1 == text.size()) {
      use(unit);
      continue;
    }
    // The second unit is used up whether or not the two match, and a mismatched pair gives
    // nothing.
    const char32_t next = text[++i];
    if (isHighSurrogate(unit) && isLowSurrogate(next)) {
      // D83D DE00 gives 0x10000 + 0xF400 + 0x200, which is U+1F600.
      use(0x10000 + ((unit - 0xD800) << 10) + (next - 0xDC00));
    }
  }
}

void appendXml(std::string& xml, char32_t character) {
  switch (character) {
    case '"':
      xml += "&quot;";
      return;
    case '&':
      xml += "&amp;";
      return;
    case '\'':
      xml += "&apos;";
      return;
    case '<':
      xml += "&lt;";
      return;
    case '>':
      xml += "&gt;";
      return;
    default:
      break;
  }
  if (character < 0x80) {
    xml += static_cast<char>(character);
    return;
  }
  // One of these would make the whole XML document unreadable.
  const bool forbidden =
      (character >= 0xD800 && character < 0xE000) || character == 0xFFFE || character == 0xFFFF;
  std::u16string units;
  // appendUtf16 would silently drop a surrogate, so the replacement is chosen before the call.
  appendUtf16(units, forbidden ? kReplacement : character);
  xml += DEDIRO::UnicodeToUTF8(units);
}

template <class Text>
void blankControls(Text& text) {
  for (auto& unit : text) {
    // True for 0 to 1F, so tabs and line breaks become spaces too.
    if ((unit & ~0x1F) == 0) unit = ' ';
  }
}

}  // namespace

void appendUtf16(std::u16string& text, char32_t character) {
  if (character > 0x10FFFF) character = kReplacement;
  if (character > 0xFFFF) {
    text += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
    // The low ten bits of 0x10000 are zero, so they need no subtraction here: U+1F600 gives D83D
    // DE00. A single surrogate matches neither branch and is dropped.
    text += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
  } else if (!isHighSurrogate(character) && !isLowSurrogate(character)) {
    text += static_cast<char16_t>(character);
  }
}

std::string AnsiToXmlUtf8(std::string& text) {
  blankControls(text);
  std::string xml;
  xml.reserve(text.size() + 14);
  for (char byte : text) appendXml(xml, DEDIRO::WinAnsiToUnicode(static_cast<uint8_t>(byte)));
  return xml;
}

std::string UnicodeToXmlUtf8(std::u16string& text) {
  blankControls(text);
  std::string xml;
  xml.reserve(text.size() + 14);
  forEachCharacter(text, [&](char32_t character) { appendXml(xml, character); });
  return xml;
}

// A single surrogate at the end is kept as it is, unlike in the XML text, where it becomes U+FFFD.
std::u32string Utf16ToUtf32(std::u16string_view text) {
  std::u32string result;
  result.reserve(text.size());
  forEachCharacter(text, [&](char32_t character) { result += character; });
  return result;
}

std::u16string Utf32ToUtf16(std::u32string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (char32_t character : text) appendUtf16(result, character);
  return result;
}

}  // namespace DRV_FONT
