// What font programs (sfnt, CFF, Type 1) and the font objects that use them share: the bytes of a font file,
// the code page numbers, the style word and the metrics block that a program fills when it is opened.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace DRV_FONT {

// A font file, read once. Programs hold it together with spans into it and never open the file again.
using FontData = std::shared_ptr<const std::vector<uint8_t>>;

// The numbers are the script constants.
enum ECodePage : int32_t {
  cp1250 = 0,
  cp1252 = 2,
  cp1255 = 5,
  cp1258 = 8,
  cp8859_2 = 9,
  cp8859_8 = 15,
  cp8859_16 = 21,
  cpSymbol = 22,  // a symbol font: code + base
  cp437 = 23,
  cp874 = 38,
  cpUnicode = 39,
  cpCJK_Big5_Uni = 40,  // 40 to 56: multi-byte text that is converted to Unicode
  cpCJK_JOHAB_Uni = 56,
  cpShiftJIS = 57,  // 57 to 61: native double-byte codes
  cpBig5 = 58,
  cpGB2312 = 59,
  cpWansung = 60,
  cpJohab = 61,
  cpMacRoman = 62,
  cpAdobeStd = 63,
  cpInternal = 64,
  cpGlyphIndexes = 65,
  cpPDFDocEnc = 66,
  cpExtCMap = 67,
  cpDingbats = 68,
};

// The style word: these bits, the width class (1 to 9) in bits 8-11 and the weight (100 to 1000) from bit 20.
enum EFontStyle : uint32_t {
  fsItalic = 1,
  fsBold = 2,
  fsUnderlined = 4,
  fsStriked = 8,
  fsVerticalMode = 0x10,
};
constexpr uint32_t kWidthClassShift = 8;
constexpr uint32_t kWeightShift = 20;
constexpr uint32_t fsRegular = 400u << kWeightShift;
constexpr uint32_t fsBoldWeight = 700u << kWeightShift;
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
