// The words for weights in font names and font programs. Where one is the end of another, it comes behind it.
#pragma once

#include <cstdint>
#include <string_view>

namespace DRV_FONT {

struct WeightWord {
  std::string_view word;
  uint16_t weight;
};
inline constexpr WeightWord kWeightWords[] = {
    {"Thin", 100},       {"UltraLight", 200}, {"ExtraLight", 200}, {"Light", 300}, {"Book", 400},
    {"Regular", 400},    {"Normal", 400},     {"Medium", 500},     {"Demi", 600},  {"Semi", 600},
    {"DemiBold", 600},   {"SemiBold", 600},   {"ExtraBold", 800},  {"Bold", 700},  {"Heavy", 800},
    {"UltraBlack", 900}, {"ExtraBlack", 900}, {"Black", 900},      {"Ultra", 900}, {"Fat", 1000},
};

}  // namespace DRV_FONT
