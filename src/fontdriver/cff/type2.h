// CType2CharString: measures, copies and draws glyphs whose programs ("charstrings") are in the Type 2
// format.
//
// Make one for the font DICT of a glyph and hand it the glyph's bytes; it keeps nothing from glyph to glyph.
// An accented glyph may name two others as its parts. These are left to the caller, who knows the glyphs:
// the result gives their codes in StandardEncoding. All operations throw CDrvException on malformed data.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "fontdriver/cff/cff_dict.h"
#include "fontdriver/cff/cff_index.h"
#include "fontdriver/glyph_budget.h"

namespace DRV_FONT {

// A glyph's outline. Coordinates are font units in 16.16 fixed point: a point for a move or line, three for a
// curve, none for a close.
struct CGlyphPath {
  enum Operation : uint8_t { kCurve, kClose, kLine, kMove };
  struct Point {
    int32_t x = 0;
    int32_t y = 0;
    bool operator==(const Point&) const = default;
  };

  void MoveTo(Point to);  // only when no contour is open
  void LineTo(Point to);
  void CurveTo(Point control1, Point control2, Point to);
  void ClosePath();

  std::vector<Operation> operations;
  std::vector<Point> points;
};

// A glyph that draws the path, without hints. `width` is the operand that states its advance width.
std::vector<uint8_t> charStringOf(const CGlyphPath& path, int32_t width);

struct TAccentParts {
  CGlyphPath::Point offset;  // of the accent
  uint16_t baseCode = 0;
  uint16_t accentCode = 0;
};

struct TCharStringCopy {
  std::vector<uint8_t> bytes;  // without calls of subroutines
  int32_t width = 0;           // font units
  std::optional<TAccentParts> accent;
};

class CType2CharString {
 public:
  // All must outlive the object.
  CType2CharString(const TCFFIndex& globalSubrs, const TCFFFontDict& dict, GlyphBudget& budget)
      : globalSubrs_(globalSubrs), dict_(dict), budget_(budget) {}

  // The advance width in font units.
  int32_t ParseGlyph(std::span<const uint8_t> charString) const;

  TCharStringCopy RewriteGlyph(std::span<const uint8_t> charString) const;
  // A copy that carries another width; none when the glyph's own width is not a plain number at its start.
  std::optional<TCharStringCopy> RewriteGlyphEx(std::span<const uint8_t> charString, int32_t width) const;

  // Appends the outline to the path, moved by `origin`.
  std::optional<TAccentParts> BuildOutline(std::span<const uint8_t> charString, CGlyphPath& path,
                                           CGlyphPath::Point origin) const;

 private:
  const TCFFIndex& globalSubrs_;
  const TCFFFontDict& dict_;
  GlyphBudget& budget_;
};

}  // namespace DRV_FONT
