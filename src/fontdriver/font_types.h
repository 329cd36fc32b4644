// What font programs (sfnt, CFF, Type 1) and the font objects that use them share: the bytes of a font file,
// the code page numbers, the style word and the metrics block that a program fills when it is opened.
#pragma once

#include <array>
#include <cstdint>

#include "fontdriver/font_bytes.h"
#include "public/constants.h"

namespace DRV_FONT {

// In a style word, beside the fs constants: bold, whatever the weight says.
constexpr uint32_t kBoldBit = 2;
constexpr uint32_t kWidthClassShift = 8;
constexpr uint32_t kWeightShift = 20;
constexpr uint32_t weightOf(uint32_t style) { return style >> kWeightShift & 0x3FF; }

// Font-wide metrics; lengths are thousandths of an em.
struct TFontMetrics {
  int16_t ascent = 0;
  int16_t descent = 0;  // negative below the baseline
  int16_t capHeight = 0;
  int16_t underlinePosition = 0;
  int16_t underlineThickness = 0;
  int16_t strikeoutPosition = 0;
  int16_t strikeoutSize = 0;
  float italicAngle = 0;  // degrees
  bool fixedPitch = false;

  int16_t avgWidth = 0;
  uint16_t xHeight = 0;
  uint16_t lineHeight = 0;  // from ascent to descent
  int16_t lineGap = 0;
  uint16_t stemV = 0;
  uint16_t missingWidth = 0;  // of the default glyph
  uint16_t defaultAdvance = 0;
  std::array<int16_t, 4> fontBBox{};  // xMin, yMin, xMax, yMax
  uint16_t firstChar = 0xFFFF;
  uint16_t lastChar = 0xFFFF;
  bool symbolic = false;  // keeps its built-in encoding

  uint32_t style = fsRegular;
  uint32_t fileStyle = 0;  // style word of the font file
  uint16_t weight = 400;
  uint16_t widthClass = 5;
  uint16_t macStyle = 0;     // of the head table
  uint16_t fsSelection = 0;  // of the OS/2 table
};

}  // namespace DRV_FONT
