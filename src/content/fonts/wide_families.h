// Where to look for characters that the font of a text lacks.
#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "pdffonts/font.h"

namespace Vidudi {

// Families with many scripts that Linux, Windows and macOS usually have; the small ones first.
inline constexpr std::u16string_view kWideFamilies[] = {u"Arial",
                                                        u"Liberation Sans",
                                                        u"DejaVu Sans",
                                                        u"Noto Sans",
                                                        u"Arial Unicode MS",
                                                        u"Noto Sans CJK JP",
                                                        u"Noto Sans CJK SC",
                                                        u"Droid Sans Fallback",
                                                        u"Microsoft YaHei",
                                                        u"Yu Gothic",
                                                        u"Malgun Gothic",
                                                        u"Hiragino Sans",
                                                        u"PingFang SC",
                                                        u"WenQuanYi Zen Hei",
                                                        u"IPAGothic",
                                                        u"NanumGothic",
                                                        u"FreeSerif"};

// Tells how well a font suits a text, so that candidates can be compared: 0 means that it has
// every character, and a lower count is a better fit. Repeated characters count each time, so a
// font without the letter a misses 2 in "aab", which gives frequent characters more weight. An
// empty text gives 0 with any font. The text has to be UTF-32: a character beyond the 16-bit range
// is then one element and is looked up and counted once.
inline ptrdiff_t countMissing(const DRV_FONT::IFont& font, std::u32string_view characters) {
  return std::ranges::count_if(characters, [&](char32_t character) { return !font.HasCharacter(character); });
}

}  // namespace Vidudi
