/*
 * Settles which dashes a border has and writes its style dictionary.
 */
#include "objects/annotation/border.h"

#include <utility>

#include "objects/core/standard_names.h"

namespace Vidudi {

// An empty pattern also clears the stored one, so a dashed border returns to its default dashes.
void TBorder::SetDashPattern(std::vector<float> pattern) {
  if (!pattern.empty()) style = bsDashed;
  dashPattern = std::move(pattern);
}

// Dashed with width 2 and no pattern gives {6}.
std::vector<float> TBorder::Dashes() const {
  if (style != bsDashed) return {};
  return dashPattern.empty() ? std::vector<float>{3 * width} : dashPattern;
}

void TBorder::WriteStyle(KeyWriter& keys) const {
  SubDict entries = keys.Dict("/BS");
  entries.Real("/W", width);
  // Without a positive width nothing is drawn, so /W alone is enough.
  if (!(width > 0)) return;
  entries.Name("/S", kBorderStyles, style);
  entries.Reals("/D", Dashes());
}

}  // namespace Vidudi
