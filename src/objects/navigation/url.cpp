/*
 * Turns the text of an address into percent-encoded bytes; the narrow overload first decodes its
 * text to UTF-16 and hands it to the wide one.
 */
#include "objects/navigation/url.h"

#include "foundation/text/encoding.h"
#include "foundation/text/text.h"
#include "objects/navigation/file_name.h"

namespace Vidudi {

std::string urlBytes(std::u16string_view url) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string bytes;
  for (const char each : DEDIRO::UnicodeToUTF8(url)) {
    const auto byte = static_cast<uint8_t>(each);
    if (byte < 0x80) {
      bytes += each;
    } else {
      // The letter é, C3 A9 in UTF-8, becomes %C3%A9.
      bytes += {'%', kDigits[byte / 16], kDigits[byte % 16]};
    }
  }
  return bytes;
}

std::string urlBytes(std::string_view url) {
  const DEDIRO::TDualString text(url);
  return urlBytes(text.isUnicode() ? text.unicode() : fileNameText(text.ansi()).toUnicode());
}

}  // namespace Vidudi
