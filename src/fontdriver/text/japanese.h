// Japanese text from any of five encodings into any other: JIS X 0208, ASCII and half-width katakana. It is
// the converter of the certificate library, and fails as that does (security/lib_error.h); it stands here
// beside the table that it shares with the code pages.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace DRV_FONT {

enum class JapaneseCharset { kIso2022Jp = 1, kShiftJis, kEucJp, kUcs2, kUtf8 };  // UCS-2 is big-endian

// The whole characters that fit into `capacity` bytes. Throws Pki::LibError for a character that is invalid,
// or that the target does not have. ISO-2022-JP gets no escape back to ASCII at its end.
std::string ConvertJapaneseCharset(JapaneseCharset from, JapaneseCharset to, std::string_view source,
                                   size_t capacity = SIZE_MAX);

}  // namespace DRV_FONT
