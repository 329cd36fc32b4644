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
  std::vector<float> dashPattern;  // makes any border a dashed one
  bool isStated = false;           // by an input: it is written also where it would be left to the viewer

  bool HasBevels() const { return style == bsBevelled || style == bsInset; }

  // The border style dictionary: "/BS<</W 2/S/D/D[6]>>". Without a pattern, dashes have three times the
  // width.
  void WriteStyle(KeyWriter& keys) const;
};

}  // namespace Vidudi
