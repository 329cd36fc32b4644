// Converters from the multi-byte code pages of Chinese, Japanese and Korean to UTF-16.
//
//   std::u16string text = ConvertCJKText(cpCJK_932_Uni, bytes);
//
// Nothing in the bytes is an error. What cannot be decoded is left out; a code that a character set has not
// assigned becomes U+0000 in some code pages and is left out in others.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "fontdriver/font_types.h"
#include "public/constants.h"

namespace DRV_FONT {

constexpr bool isCJKCodePage(int32_t codePage) {
  return codePage >= cpCJK_Big5_Uni && codePage <= cpCJK_JOHAB_Uni;
}

// Throws CDrvException for any other code page.
std::u16string ConvertCJKText(int32_t codePage, std::string_view text);

std::u16string ConvertBig5(std::string_view text);  // with the Hong Kong supplement
std::u16string ConvertGBK(std::string_view text);
std::u16string ConvertCP932(std::string_view text);
std::u16string ConvertCP949(std::string_view text);
std::u16string ConvertCP950(std::string_view text);
std::u16string ConvertJohab(std::string_view text);

std::u16string ConvertEUCJP(std::string_view text);
std::u16string ConvertEUCKR(std::string_view text);
std::u16string ConvertEUCTW(std::string_view text);
std::u16string ConvertGB12345(std::string_view text);  // pairs of 7-bit bytes, as in ISO-IR-165
std::u16string ConvertISOIR165(std::string_view text);
std::u16string ConvertISO646CN(std::string_view text);
std::u16string ConvertISO646JP(std::string_view text);

std::u16string ConvertHZ(std::string_view text);
std::u16string ConvertISO2022CN(std::string_view text);
std::u16string ConvertISO2022JP(std::string_view text);
std::u16string ConvertISO2022KR(std::string_view text);

}  // namespace DRV_FONT
