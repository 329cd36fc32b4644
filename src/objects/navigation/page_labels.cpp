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

void PageLabels::RemovePage(int32_t page, int32_t pagesLeft) {
  if (IsPlain()) return;
  const auto next = std::ranges::upper_bound(ranges, page, {}, &TPageLabel::startPage);
  const bool endsHere = next == ranges.end() ? page == pagesLeft : next->startPage == page + 1;
  for (auto label = next; label != ranges.end(); ++label) --label->startPage;
  if (next == ranges.begin()) return;
  const auto label = std::prev(next);
  const bool beginsHere = label->startPage == page;
  if (endsHere) {
    if (beginsHere && ranges.size() > 1) ranges.erase(label);
    return;
  }
  // The rest of the range goes on counting where it did.
  TPageLabel rest = *label;
  const int64_t number = int64_t{std::max(label->firstNumber, 1)} + page - label->startPage + 1;
  rest.firstNumber = static_cast<int32_t>(std::min<int64_t>(number, INT32_MAX));
  rest.startPage = page;
  if (beginsHere) {
    *label = std::move(rest);
  } else {
    ranges.insert(next, std::move(rest));
  }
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
