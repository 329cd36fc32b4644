#include "pdffonts/std14.h"

#include <algorithm>
#include <array>

#include "foundation/encoding.h"
#include "objects/key_writer.h"

namespace Vidudi {
namespace {

struct TextWidths {
  char16_t unicode;
  std::array<uint16_t, 6> widths;
};
#include "pdffonts/standard_widths.inc"

using DRV_FONT::fsBoldWeight;
using DRV_FONT::fsItalic;
using DRV_FONT::fsRegular;

constexpr int kFixedWidth = -1;
constexpr int kOwnCodes = -2;

struct StandardFont {
  const char* name;
  const char* family;
  uint32_t style;
  int column;  // of kTextWidths
  DRV_FONT::TFontMetrics metrics;
};
constexpr std::array<StandardFont, kStandardFonts> kFonts = {{
    {"Courier", "Courier", fsRegular, kFixedWidth, {629, -157, 562, -100, 50, 281, 50, 0, true}},
    {"Courier-Bold", "Courier", fsBoldWeight, kFixedWidth, {629, -157, 562, -100, 50, 281, 50, 0, true}},
    {"Courier-Oblique",
     "Courier",
     fsRegular | fsItalic,
     kFixedWidth,
     {629, -157, 562, -100, 50, 281, 50, -12, true}},
    {"Courier-BoldOblique",
     "Courier",
     fsBoldWeight | fsItalic,
     kFixedWidth,
     {629, -157, 562, -100, 50, 281, 50, -12, true}},
    {"Helvetica", "Helvetica", fsRegular, 0, {718, -207, 718, -100, 50, 259, 50, 0, false}},
    {"Helvetica-Bold", "Helvetica", fsBoldWeight, 1, {718, -207, 718, -100, 50, 259, 50, 0, false}},
    {"Helvetica-Oblique",
     "Helvetica",
     fsRegular | fsItalic,
     0,
     {718, -207, 718, -100, 50, 259, 50, -12, false}},
    {"Helvetica-BoldOblique",
     "Helvetica",
     fsBoldWeight | fsItalic,
     1,
     {718, -207, 718, -100, 50, 259, 50, -12, false}},
    {"Times-Roman", "Times", fsRegular, 2, {683, -217, 662, -100, 50, 231, 50, 0, false}},
    {"Times-Bold", "Times", fsBoldWeight, 3, {683, -217, 676, -100, 50, 238, 50, 0, false}},
    {"Times-Italic", "Times", fsRegular | fsItalic, 4, {683, -217, 653, -100, 50, 226, 50, -12, false}},
    {"Times-BoldItalic",
     "Times",
     fsBoldWeight | fsItalic,
     5,
     {683, -217, 669, -100, 50, 234, 50, -12, false}},
    {"Symbol", "Symbol", fsRegular, kOwnCodes, {1010, -293, 717, -100, 50, 258, 50, 0, false}},
    {"ZapfDingbats", "ZapfDingbats", fsRegular, kOwnCodes, {820, -143, 677, -100, 50, 338, 50, 0, false}},
}};
constexpr int32_t kSymbol = 12;

uint16_t textWidth(char16_t unicode, size_t column) {
  const auto place = std::lower_bound(kTextWidths.begin(), kTextWidths.end(), unicode,
                                      [](const TextWidths& row, char16_t u) { return row.unicode < u; });
  const bool found = place != kTextWidths.end() && place->unicode == unicode;
  return found ? place->widths[column] : 0;
}

}  // namespace

int32_t FindStdFont(std::string_view name, uint32_t style) {
  const uint32_t row =
      DRV_FONT::weightOf(style) > 600 || (DRV_FONT::weightOf(style) == 0 && style & DRV_FONT::fsBold)
          ? fsBoldWeight
          : fsRegular;
  const uint32_t wanted = row | (style & fsItalic);
  for (size_t i = 0; i < kFonts.size(); ++i) {
    const bool single = static_cast<int32_t>(i) >= kSymbol;
    if (name == kFonts[i].family && (single || kFonts[i].style == wanted)) return static_cast<int32_t>(i);
  }
  for (size_t i = 0; i < kFonts.size(); ++i) {
    if (name == kFonts[i].name) return static_cast<int32_t>(i);
  }
  return -1;
}

CPDFStdFont::CPDFStdFont(uint32_t handle, int32_t index, uint32_t style)
    : IFont(handle), index_(index), name_(kFonts[static_cast<size_t>(index)].name) {
  const StandardFont& font = kFonts[static_cast<size_t>(index)];
  metrics_ = font.metrics;
  fileStyle_ = font.style;
  style_ = style;

  std::array<char16_t, 256> encoding{};
  std::array<uint16_t, 256> widths{};
  if (font.column == kOwnCodes) {
    for (size_t code = 0; code < 256; ++code) encoding[code] = static_cast<char16_t>(0xF000 + code);
    widths = index == kSymbol ? kSymbolWidths : kDingbatsWidths;
  } else {
    for (size_t code = 0; code < 256; ++code) {
      encoding[code] = DEDIRO::WinAnsiToUnicode(static_cast<uint8_t>(code));
      widths[code] =
          font.column == kFixedWidth ? 600 : textWidth(encoding[code], static_cast<size_t>(font.column));
    }
    encoding[0xA0] = 0x20;
  }
  setCodes(font.column == kOwnCodes ? DRV_FONT::cpSymbol : DRV_FONT::cp1252, encoding, widths);
}

int32_t CPDFStdFont::WriteObject(ObjectWriter& writer) {
  ObjectDict font(writer, GetNumber());
  font.Name("/Type", "/Font");
  font.Name("/Subtype", "/Type1");
  font.Name("/BaseFont", "/" + name_);
  if (GetCodePage() == DRV_FONT::cp1252) font.Name("/Encoding", "/WinAnsiEncoding");
  return font.End();
}

}  // namespace Vidudi
