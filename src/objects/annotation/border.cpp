#include "objects/annotation/border.h"

#include "objects/core/standard_names.h"

namespace Vidudi {

void TBorder::WriteStyle(KeyWriter& keys) const {
  SubDict entries = keys.Dict("/BS");
  entries.Real("/W", width);
  if (!dashPattern.empty()) {
    entries.Name("/S", "/D");
    entries.Reals("/D", dashPattern);
  } else if (width > 0) {
    entries.Name("/S", kBorderStyles, style);
    if (style == bsDashed) entries.Reals("/D", {3.0 * width});
  }
}

}  // namespace Vidudi
