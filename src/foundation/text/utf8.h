// Reading UTF-8. Writing it is UnicodeToUTF8 of foundation/text/encoding.h.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace DEDIRO {

// Removes the first character from the text. Nothing when it is not well-formed; the text then stays.
std::optional<char32_t> TakeUTF8(std::string_view& text);

// Nothing when the text is not well-formed.
std::optional<std::u16string> UTF8ToUnicode(std::string_view text);

}  // namespace DEDIRO
