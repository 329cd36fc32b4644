// IFont: a font as the text operations see it. It measures text and turns it into the codes of PDF strings.
//
//   font.SetFontSize(12);
//   double width = font.GetTextWidth(text, spacing);
//   TextRun run = font.WriteTextW(out, text, spacing);   // inside an open "(" of a TJ array
//
// The classes of pdffonts/ derive from it. A font belongs to the document; its handle is its index there.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "fontdriver/font_types.h"
#include "foundation/object.h"
#include "foundation/stream.h"

namespace DRV_FONT {

// What the graphics state adds to the widths of the glyphs; the scaling is a percentage.
struct TextSpacing {
  float character = 0;
  float word = 0;
  float scaling = 100;
};

struct TextRun {
  double width = 0;  // in text-space units, with all spacing
  uint32_t spaces = 0;
  int64_t bytes = 0;  // appended to the stream
};

class IFont : public DEDIRO::CBaseResource {
 public:
  explicit IFont(uint32_t handle) : CBaseResource(DEDIRO::ResourceKind::Font), handle_(handle) {}

  uint32_t GetHandle() const { return handle_; }
  virtual const std::string& GetBaseFont() const = 0;
  int32_t GetCodePage() const { return codePage_; }

  double GetFontSize() const { return size_; }
  void SetFontSize(double size) { size_ = size; }
  uint32_t GetStyle() const { return style_; }
  void SetStyle(uint32_t style) { style_ = style; }
  uint32_t GetFileStyle() const { return fileStyle_; }

  double GetAscent() const { return scaled(metrics_.ascent); }
  double GetDescent() const { return scaled(metrics_.descent); }
  double GetCapHeight() const { return scaled(metrics_.capHeight); }
  double GetUnderlinePos() const { return scaled(metrics_.underlinePosition); }
  double GetUnderlineThickness() const { return scaled(metrics_.underlineThickness); }
  double GetStrikeoutPos() const { return scaled(metrics_.strikeoutPosition); }

  // Measuring counts the character spacing between the characters, writing behind each of them.
  double GetTextWidth(std::string_view text, const TextSpacing& spacing) const;
  double GetTextWidthW(std::u16string_view text, const TextSpacing& spacing);

  // Append the codes of the text, escaped for a PDF string.
  TextRun WriteTextA(DEDIRO::CStream& out, std::string_view text, const TextSpacing& spacing);
  TextRun WriteTextW(DEDIRO::CStream& out, std::u16string_view text, const TextSpacing& spacing);

  // Characters that the font does not have are written as "?" and counted once each.
  uint32_t GetMissingGlyphs() const { return static_cast<uint32_t>(missing_.size()); }
  uint32_t GetNewMissingGlyphs();

 protected:
  // The Unicode value (0 for none) and the width of every code. Call it once the code page is known.
  void setCodes(int32_t codePage, const std::array<char16_t, 256>& encoding,
                const std::array<uint16_t, 256>& widths);
  const std::array<char16_t, 256>& encoding() const { return encoding_; }

  TFontMetrics metrics_;
  uint32_t style_ = fsRegular;
  uint32_t fileStyle_ = fsRegular;

 private:
  double scaled(double thousandths) const { return thousandths * size_ / 1000; }
  uint8_t UnicodeToCode(char16_t unit);
  std::string toCodes(std::u16string_view text);
  TextRun measure(std::string_view codes) const;

  uint32_t handle_;
  double size_ = 10;
  int32_t codePage_ = cp1252;
  std::array<char16_t, 256> encoding_{};
  std::array<uint16_t, 256> widths_{};
  std::vector<std::pair<char16_t, uint8_t>>
      codes_;  // the upper half of the encoding, sorted by Unicode value
  std::vector<char16_t> missing_;
  size_t reportedMissing_ = 0;
};

}  // namespace DRV_FONT
