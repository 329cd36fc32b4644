// The border of an annotation or a form field.
#pragma once

#include <cstdint>
#include <vector>

#include "objects/core/key_writer.h"
#include "public/constants.h"

namespace Vidudi {

struct TBorder {
  int32_t style = bsSolid;
  float width = 1;
  std::vector<float> dashPattern;  // of bsDashed alone; empty for dashes of three times the width
  bool isStated = false;           // it is written also where it would be left to the viewer

  bool HasBevels() const { return style == bsBevelled || style == bsInset; }

  // A pattern makes it a dashed border, none leaves it as it is.
  void SetDashPattern(std::vector<float> pattern);
  std::vector<float> Dashes() const;  // none unless it is dashed

  // The border style dictionary: "/BS<</W 2/S/D/D[6]>>".
  void WriteStyle(KeyWriter& keys) const;
};

}  // namespace Vidudi
