// The interpreter of Type 1 charstrings. It draws nothing: it measures a glyph, or finds the number in the
// charstring that gives the width and changes it.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <span>

#include "fontdriver/glyph_budget.h"
#include "fontdriver/type1/type1_program.h"

namespace DRV_FONT {

class Type1Machine {
 public:
  explicit Type1Machine(CType1Program& program)
      : program_(program), budget_(std::min(program.private_.size(), kMostCounted)) {}

  // Fills the glyph's metrics and widens the outline box of the program. Throws CDrvException.
  void measure(TType1Glyph& glyph);
  // `width` in thousandths of an em. A failure changes nothing; a charstring without a width is left as it
  // is.
  void setWidth(TType1Glyph& glyph, uint16_t width);

 private:
  // Of the private part, which may be padded. Of 800 fonts none needed a hundredth of what that allows.
  static constexpr size_t kMostCounted = 400'000;

  struct Operand {
    int32_t value = 0;
    uint32_t place = 0;  // of its number in the private part of the program; 0: it is not written there
    // A quotient keeps what it was divided by.
    int32_t divisor = 1;
    uint32_t divisorPlace = 0;
  };
  struct Point {
    int32_t x = 0;
    int32_t y = 0;
  };
  enum class Next { kOperator, kReturn, kEndGlyph, kEndAll };

  void runGlyph(TType1Code charstring, Point origin);
  Next run(TType1Code charstring);
  Next execute(uint32_t op, const uint8_t*& p, const uint8_t* end);
  void push(const Operand& operand);
  std::span<const Operand> pop(size_t count);
  void pushNumber(const uint8_t*& p, const uint8_t* end);
  void divide(const Operand& dividend, const Operand& divisor);
  void callOtherSubr(uint32_t count, uint32_t number, const uint8_t*& p, const uint8_t* end);
  void RunSeac(std::span<const Operand> operands);

  void moveBy(int64_t dx, int64_t dy);
  void lineBy(int32_t dx, int32_t dy);
  void curveBy(Point first, Point second, Point last);
  void track(Point point);
  void trackHeight(int32_t y);

  void EncodeWidth(const Operand& operand);

  CType1Program& program_;
  GlyphBudget budget_;
  TType1Glyph* glyph_ = nullptr;
  std::optional<uint16_t> newWidth_;
  Point origin_, current_;
  std::array<Operand, 31> stack_;
  size_t depth_ = 0;
  uint32_t calls_ = 0;
  uint32_t glyphSteps_ = 0;
};

}  // namespace DRV_FONT
