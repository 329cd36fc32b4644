#include "objects/navigation/page_labels.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "objects/core/key_writer.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
size_t PageLabels::Set(TPageLabel label) {
  const auto place = std::ranges::lower_bound(ranges, label.startPage, {}, &TPageLabel::startPage);
  if (place != ranges.end() && place->startPage == label.startPage) {
    *place = std::move(label);
    return static_cast<size_t>(place - ranges.begin());
  }
  ranges.erase(place, ranges.end());
  if (ranges.empty() && label.startPage != 0) ranges.emplace_back();
  ranges.push_back(std::move(label));
  return ranges.size() - 1;
}

bool PageLabels::IsPlain() const {
  return std::ranges::all_of(ranges, [](const TPageLabel& label) {
    return label.startPage == 0 && label.style == 0 && label.firstNumber == -1 && label.prefix.empty();
  });
}

uint32_t PageLabels::AssignNumber(uint32_t next, bool defer, bool assign) {
  return IsPlain() ? next : CBaseObject::AssignNumber(next, defer, assign);
}

int32_t PageLabels::WriteObject(ObjectWriter& writer) {
  ObjectDict tree(writer, GetNumber());
  tree.Raw("/Nums").Write("[");
  for (const TPageLabel& label : ranges) {
    SubDict keys = tree.Dict(std::to_string(label.startPage));
    const bool isKnown = label.style >= 0 && label.style <= plfNone;
    keys.Name("/S", kPageLabelStyles, isKnown ? label.style : 0);
    if (label.firstNumber > 0) keys.Int("/St", label.firstNumber);
    keys.Text("/P", label.prefix);
  }
  writer.Out().Write("]");
  return tree.End();
}

}  // namespace Vidudi
