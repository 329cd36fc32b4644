#include "objects/annotation/border.h"

namespace Vidudi {

void TBorder::WriteStyle(KeyWriter& keys) const {
  static constexpr std::string_view kStyles[] = {"/S", "/B", "/I", "/U", "/D"};
  SubDict entries = keys.Dict("/BS");
  entries.Real("/W", width);
  if (!dashPattern.empty()) {
    entries.Name("/S", "/D");
    entries.Reals("/D", dashPattern);
  } else if (width > 0) {
    entries.Name("/S", kStyles, style);
    if (style == bsDashed) entries.Reals("/D", {3.0 * width});
  }
}

}  // namespace Vidudi
