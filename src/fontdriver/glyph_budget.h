// GlyphBudget: how much the glyphs of a font program may take together. Subroutines that call others can make
// a megabyte of a few bytes, and each of thousands of glyphs can call them.
//
// Whoever runs a glyph takes the length of its charstring, and of every subroutine that it calls. That is at
// least what a copy without subroutines needs.
#pragma once

#include <cstdint>

#include "foundation/errors.h"

namespace DRV_FONT {

class GlyphBudget {
 public:
  explicit GlyphBudget(uint64_t programSize);

  // Throws kTooManyCalls when that much is not left.
  void Take(uint64_t length) {
    if (length > all_ - taken_) throw DEDIRO::CDrvException(kTooManyCalls);
    taken_ += length;
  }
  void Renew() { taken_ = 0; }

 private:
  uint64_t all_;
  uint64_t taken_ = 0;
};

}  // namespace DRV_FONT
