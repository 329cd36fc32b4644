// Writes small enhanced metafiles, record by record. The picture is 100 by 100 pixels unless it is told.
#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace emf_test {

// clang-format off
enum Type : uint32_t {
  // An entry without a number is one more than the entry before it, so kPolygon is 3 and
  // kPolyPolygon 8. An insertion has to keep the numbers behind it right.
  kPolyBezier = 2, kPolygon, kPolyline, kPolyBezierTo, kPolylineTo, kPolyPolyline, kPolyPolygon, kWindowExt,
  kWindowOrg, kViewportExt, kViewportOrg, kEnd = 14, kPixel, kMapMode = 17, kBkMode, kFillMode, kMixing, kTextAlign = 22,
  kTextColor = 24, kBkColor, kOffsetClip, kMoveTo, kMetaRgn, kExcludeClip, kIntersectClip, kScaleViewport,
  kScaleWindow, kSaveDC, kRestoreDC, kWorld, kModifyWorld, kSelect, kPen, kBrush, kDelete, kAngleArc, kEllipse,
  kRectangle, kRoundRect, kArc, kChord, kPie, kLineTo = 54, kArcTo, kPolyDraw, kArcDirection, kMiterLimit,
  kBeginPath, kEndPath, kCloseFigure, kFillPath, kStrokeAndFillPath, kStrokePath, kWidenPath = 66, kClipPath,
  kComment = 70, kFillRgn, kFrameRgn, kPaintRgn = 74, kClipRgn, kBitBlt, kStretchBlt, kMaskBlt, kPlgBlt,
  kDIBitsToDevice, kStretchDIBits, kFont, kTextW = 84, kPolyline16 = 87, kMonoBrush = 93, kPatternBrush, kExtPen,
  kSmallText = 108, kAlphaBlend = 114, kTransparentBlt = 116, kGradient = 118,
};
// clang-format on

using Words = std::vector<int64_t>;

// The high bit marks a stock object, which needs no record that creates it.
constexpr int64_t kStock = 0x80000000;
constexpr int64_t kNullBrush = kStock + 5, kNullPen = kStock + 8;

// Passes through an unsigned type, so a negative float doesn't spread its sign into the upper half
// of the word.
inline int64_t real(float value) { return std::bit_cast<uint32_t>(value); }

// Joins two lists of words. Their type belongs to the standard library, so other namespaces find
// this operator only through a using directive.
inline Words operator+(Words first, const Words& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

// Cuts or fills the text with zeros to the given number of units, rounded up to an even one. Two
// units share a word, the first in the lower half: "abc" with 3 units gives 0x00620061 and
// 0x00000063.
inline Words utf16(std::u16string text, size_t units) {
  text.resize(units + units % 2);
  Words words;
  for (size_t i = 0; i < text.size(); i += 2) words.push_back(text[i] | int64_t{text[i + 1]} << 16);
  return words;
}

// The data of a region, from four words for each rectangle.
inline Words region(const Words& rectangles) {
  // A header of 32 bytes, the count and the size in bytes come first: one rectangle gives 32, 1,
  // 1, 16 and empty bounds.
  return Words{32, 1, std::ssize(rectangles) / 4, 4 * std::ssize(rectangles), 0, 0, 0, 0} + rectangles;
}

class Metafile {
 public:
  // The frame counts hundredths of a millimetre, and at four pixels to the millimetre a pixel
  // takes 25 of them.
  explicit Metafile(int64_t width = 100, int64_t height = 100)
      : Metafile({0, 0, width, height}, {0, 0, 25 * width, 25 * height}) {}
  // The device has four pixels to the millimetre.
  Metafile(const Words& bounds, const Words& frame) {
    Add(1, bounds + frame + Words{0x464D4520, 0x10000, 0, 0, 8, 0, 0, 0, 1280, 960, 320, 240, 0, 0, 0});
  }

  // The size includes the type and the size itself, so two words make a record of 16 bytes. Of
  // each word the lower 32 bits are written, lowest byte first on any machine.
  Metafile& Add(uint32_t type, const Words& words = {}) {
    for (const int64_t word : Words{type, 8 + 4 * std::ssize(words)} + words)
      for (int shift = 0; shift < 32; shift += 8) bytes_ += static_cast<char>(word >> shift);
    return *this;
  }
  // The bounds in front stay empty, and the count is that of points, two words each.
  Metafile& Points(uint32_t type, const Words& points) {
    return Add(type, Words{0, 0, 0, 0, std::ssize(points) / 2} + points);
  }
  // Creates an object and selects it.
  Metafile& Use(uint32_t type, const Words& words) { return Add(type, Words{1} + words).Add(kSelect, {1}); }
  Metafile& Brush(int64_t color) { return Use(kBrush, {0, color, 0}); }
  // `flags` has a byte each for italic, underline, strike-out and character set.
  Metafile& Font(const std::u16string& face, int64_t height, int64_t escapement = 0, int64_t flags = 0) {
    return Use(kFont, Words{height, 0, escapement, 0, 400, flags, 0} + utf16(face, 32));
  }
  // The text begins at 76, behind 8 bytes of type and size and 17 words. The advances follow it:
  // for "abc", filled up to two words, at 84. Without advances their offset is 0.
  Metafile& Text(int64_t x, int64_t y, const std::u16string& text, const Words& advances = {},
                 int64_t options = 0, const Words& rectangle = {0, 0, -1, -1}) {
    const Words units = utf16(text, text.size());
    return Add(kTextW, Words{0, 0, 0, 20, 1, real(25), real(25), x, y, std::ssize(text), 76, options} +
                           rectangle + Words{advances.empty() ? 0 : 76 + 4 * std::ssize(units)} + units +
                           advances);
  }
  Metafile& ClipRegion(int64_t mode, const Words& rectangles) {
    return Add(kClipRgn, Words{32 + 4 * std::ssize(rectangles), mode} + region(rectangles));
  }

  // The closing record goes to a copy, so the picture can be continued afterwards.
  std::string Bytes() const { return Metafile(*this).Add(kEnd, {0, 16, 20}).bytes_; }

 private:
  std::string bytes_;
};

}  // namespace emf_test
