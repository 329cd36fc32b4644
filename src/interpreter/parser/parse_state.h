// ParseState: the graphics state of a content stream that is being read. A plain value: "q" copies it. Fonts
// and colour spaces belong to the document.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "foundation/math/matrix.h"
#include "metafile/geometry/bounds.h"
#include "objects/color/color_space.h"
#include "pdffonts/font.h"

namespace Vidudi {

// An operand can be any number; one that a float cannot hold becomes a very large one.
inline float narrowOperand(double value) {
  constexpr double kLargest = 1e30;
  return std::isnan(value) ? 0 : static_cast<float>(std::clamp(value, -kLargest, kLargest));
}

// A colour in a device space: 1 byte of gray, 3 of RGB or 4 of CMYK.
struct ColorBytes {
  static constexpr int32_t kPattern = 0;         // its colours are those of its cell
  static constexpr int32_t kUnconvertible = -1;  // the components do not fit the space

  int32_t count = kUnconvertible;
  std::array<uint8_t, 4> values = {};

  // No light is missing beyond `darkest`, or there is no ink.
  bool IsWhite(uint8_t darkest = 255) const;
};

// The fill or the stroke colour.
class PaintColor {
 public:
  // Both set the initial colour of the space.
  void SetSpaceKind(int32_t kind);
  void SetSpace(IPDFColorSpace& space);
  void SetComponents(std::span<const double> components);

  // The kind of the values: for Indexed and Pattern spaces that of their base.
  int32_t Kind() const { return kind_; }
  IPDFColorSpace* Space() const { return space_; }  // null for the spaces that have a name of their own
  size_t Count() const { return count_; }
  bool IsPattern() const { return (space_ ? space_->GetKind() : kind_) == esPattern; }
  // Converts once for each colour.
  const ColorBytes& ColorToBytes() const;

 private:
  void setInitialColor(int32_t family, size_t count);
  ColorBytes convert() const;

  int32_t kind_ = esDeviceGray;
  IPDFColorSpace* space_ = nullptr;
  size_t count_ = 1;
  std::array<float, kMaxColorants> components_ = {};
  mutable std::optional<ColorBytes> bytes_;
};

// Which of the two colours something is painted with.
struct PaintedSides {
  bool fill = false;
  bool stroke = false;
};
PaintedSides sidesOfPath(int32_t fillMode);
PaintedSides sidesOfText(int32_t drawMode);

struct ParseState {
  DEDIRO::Matrix ctm;
  TBounds clip;  // in the space of the page; kept by those who measure
  PaintColor fill;
  PaintColor stroke;
  double lineWidth = 1;

  DRV_FONT::IFont* font = nullptr;
  double fontSize = 1;
  DRV_FONT::TextSpacing spacing;
  double leading = 0;
  double textRise = 0;
  int32_t textDrawMode = dmNormal;
  // In text space: where the line began, and how far its text has come; vertical writing goes down.
  DEDIRO::Point lineOrigin;
  DEDIRO::Point lineAdvance;

  // How far a number in the array of "TJ" takes the text on. A positive one pulls it back, but pushes it down
  // a column. The font is set.
  double Shift(double adjustment) const {
    return font->IsVertical() ? adjustment : -adjustment * static_cast<double>(spacing.scaling) / 100;
  }
  // The place at this distance along the line or down the column.
  DEDIRO::Point Along(double length) const {
    return font->IsVertical() ? DEDIRO::Point{0, -length} : DEDIRO::Point{length, 0};
  }

  // Whether the test holds for one of the colours that are painted with.
  template <class Test>
  bool AnyColor(PaintedSides sides, Test test) const {
    return (sides.fill && test(fill)) || (sides.stroke && test(stroke));
  }
};

}  // namespace Vidudi
