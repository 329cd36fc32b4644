/*
 * Keeps the page labels as ranges sorted by their first page, each of which holds until the next
 * begins. LabelOf derives the label of a single page, and the methods that edit the ranges use it
 * to keep the labels of other pages. Ranges with goesOn take their first number from the pages in
 * front of them; countFrom works it out again after Set, Append and the removal of a page from
 * plain labels. Labels that say no more than the plain page numbers get no object.
 */
#include "objects/navigation/page_labels.h"

#include <algorithm>
#include <charconv>
#include <functional>
#include <iterator>
#include <string>
#include <string_view>
#include <utility>

#include "objects/core/key_writer.h"
#include "objects/core/standard_names.h"

namespace Vidudi {

using Origin = TPageLabel::Origin;

// Index of the first range that begins on the page or behind it, or the size of the list if there
// is none. The binary search relies on the sorting.
size_t PageLabels::placeOf(int32_t page) const {
  return static_cast<size_t>(std::ranges::lower_bound(ranges, page, {}, &TPageLabel::startPage) -
                             ranges.begin());
}

// A range that begins on the same page is replaced and those behind it may stay; a new start drops
// the ranges behind it, except those from a later file. With ranges at 0, 5 and 10, none from a
// later file, a label at 5 leaves all three starts, while one at 3 leaves 0 and 3. A label that is
// not a mere name also drops the ranges of later files from its page on.
size_t PageLabels::Set(TPageLabel label) {
  const int32_t page = label.startPage;
  const bool isName = label.style == plfNone;
  std::erase_if(ranges, [&](const TPageLabel& other) {
    return !isName && other.origin == Origin::LaterFile && other.startPage >= page;
  });
  size_t place = placeOf(page);
  if (place == ranges.size() || ranges[place].startPage != page) {
    std::erase_if(ranges, [&](const TPageLabel& other) {
      return other.origin != Origin::LaterFile && other.startPage > page;
    });
    // The tree of labels must have an entry for page 0.
    if (ranges.empty() && page != 0) ranges.emplace_back();
    // Searched again, since the range just added in front moves the place from 0 to 1.
    place = placeOf(page);
    ranges.emplace(ranges.begin() + static_cast<ptrdiff_t>(place));
  }
  ranges[place] = std::move(label);
  countFrom(place);
  return place;
}

// Replaces everything from the first new label on. The labels must be sorted and not empty.
void PageLabels::Append(std::vector<TPageLabel> labels) {
  const size_t place = placeOf(labels.front().startPage);
  ranges.resize(place);
  std::ranges::move(labels, std::back_inserter(ranges));
  countFrom(place);
}

// On the first page of a range this is the range itself, with goesOn and a first number that may
// be -1. Further on the number is counted up: a range from page 4 with first number 1 gives 3 for
// page 6. The sum is made in 64 bits and capped, so it cannot overflow.
TPageLabel PageLabels::LabelOf(int32_t page) const {
  const auto next = std::ranges::upper_bound(ranges, page, {}, &TPageLabel::startPage);
  TPageLabel label = next == ranges.begin() ? TPageLabel() : *std::prev(next);
  if (label.startPage == page) return label;
  // It goes on counting where the range does.
  const int64_t number = int64_t{std::max(label.firstNumber, 1)} + page - label.startPage;
  label.firstNumber = static_cast<int32_t>(std::min<int64_t>(number, INT32_MAX));
  label.startPage = page;
  label.goesOn = false;
  return label;
}

void PageLabels::SetForPage(TPageLabel label, int32_t pages) {
  const int32_t page = label.startPage;
  if (ranges.empty()) ranges.emplace_back();
  // Taken before the change, as the next page would otherwise count on from the new label. In a
  // plain decimal range, a label for page 3 is followed by a range at page 4 with number 5.
  const TPageLabel following = LabelOf(page + 1);
  replaceAt(page, std::move(label));
  if (page + 1 < pages) replaceAt(page + 1, following);
}

// A label that only goes on with the one before it needs no place of its own.
void PageLabels::replaceAt(int32_t page, TPageLabel label) {
  const auto place = ranges.begin() + static_cast<ptrdiff_t>(placeOf(page));
  const bool isThere = place != ranges.end() && place->startPage == page;
  if (page == 0) {
    *place = std::move(label);
    return;
  }
  const auto rest = isThere ? ranges.erase(place) : place;
  // Asked after the old range is gone, so that it tells what the range in front makes of this
  // page.
  const TPageLabel before = LabelOf(page);
  const bool goesOn = before.style == label.style && before.firstNumber == std::max(label.firstNumber, 1) &&
                      before.prefix.toUnicode() == label.prefix.toUnicode();
  if (!goesOn) ranges.insert(rest, std::move(label));
}

void PageLabels::RemovePage(int32_t page, int32_t pagesLeft) {
  if (IsPlain()) {
    // Ranges at 4 and 5 both begin at 4 once page 4 is removed; the first of them stays.
    for (TPageLabel& label : ranges) label.startPage -= label.startPage > page;
    const auto isTwice = [](const TPageLabel& a, const TPageLabel& b) { return a.startPage == b.startPage; };
    ranges.erase(std::unique(ranges.begin(), ranges.end(), isTwice), ranges.end());
    return countFrom(0);
  }
  // Other pages keep their labels, so the numbers get a gap: without page 2, pages 1, 2, 3, 4
  // become 1, 2, 4. This has to be read before the ranges move.
  TPageLabel rest = LabelOf(page + 1);
  rest.startPage = page;
  const auto next = std::ranges::upper_bound(ranges, page, {}, &TPageLabel::startPage);
  // `pagesLeft` is the count after the removal, and so the index of the page that was last before
  // it.
  const bool endsHere = next == ranges.end() ? page == pagesLeft : next->startPage == page + 1;
  for (auto label = next; label != ranges.end(); ++label) --label->startPage;
  if (next == ranges.begin()) return;
  const auto label = std::prev(next);
  const bool beginsHere = label->startPage == page;
  if (endsHere) {
    // A range of one page goes with its page, unless it is the only one.
    if (beginsHere && ranges.size() > 1) ranges.erase(label);
    return;
  }
  // The rest of the range goes on counting where it did.
  if (beginsHere) {
    *label = std::move(rest);
  } else {
    ranges.insert(next, std::move(rest));
  }
}

bool PageLabels::IsPlain() const {
  return std::ranges::all_of(ranges, [](const TPageLabel& label) {
    const bool goesOn = label.goesOn && label.firstNumber == label.startPage + 1;
    const bool begins = label.startPage == 0 && label.firstNumber == -1;
    return label.style == 0 && label.prefix.empty() && (goesOn || begins);
  });
}

// By which the page is called, if nothing else is said of it.
std::optional<int32_t> PageLabels::numberOf(int32_t page) const {
  const TPageLabel label = LabelOf(page);
  if (label.style == plfDecimalArabic && label.prefix.empty()) return std::max(label.firstNumber, 1);
  if (label.style != plfNone) return std::nullopt;
  // Some programs write the number of each page as a text.
  const std::string text = label.prefix.toAnsi();
  int32_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  // Writing the number back rejects texts such as "07" or "7a", which are not just a number.
  return number > 0 && std::to_string(number) == text ? std::optional(number) : std::nullopt;
}

bool PageLabels::CountFromOne(int32_t pages) const {
  int32_t end = pages;
  for (auto label = ranges.rbegin(); label != ranges.rend(); ++label) {
    if (label->startPage >= pages) continue;
    // First and last page are enough, as a range counts in steps of one. A name that spans several
    // pages fails, because its text does not change.
    if (numberOf(label->startPage) != label->startPage + 1 || numberOf(end - 1) != end) return false;
    end = label->startPage;
  }
  return true;
}

// Whether the range in front of it would call its pages the same.
bool PageLabels::continuesRange(const TPageLabel& label) const {
  if (label.startPage == 0) return false;
  const TPageLabel last = LabelOf(label.startPage - 1);
  return last.style == label.style && last.prefix.empty() &&
         std::max(last.firstNumber, 1) == label.firstNumber - 1;
}

void PageLabels::countFrom(size_t place) {
  if (std::none_of(ranges.begin() + static_cast<ptrdiff_t>(place), ranges.end(),
                   std::mem_fn(&TPageLabel::goesOn)))
    return;
  int32_t last = 0;
  // Looks back for the last page called by a number, in case the range directly in front has none.
  // With a decimal range at 0, a Roman one at 5 and goesOn at 8, page 4 gives 5 and the range at 8
  // begins with 6.
  for (size_t before = place; before-- > 1 && last == 0;)
    last = numberOf(ranges[before].startPage - 1).value_or(0);
  // In ascending order, since each range may count on from one that was just renumbered.
  for (; place < ranges.size(); ++place) {
    TPageLabel& label = ranges[place];
    if (place > 0) last = numberOf(label.startPage - 1).value_or(last);
    if (label.goesOn) label.firstNumber = std::min(last, INT32_MAX - 1) + 1;
  }
}

uint32_t PageLabels::AssignNumber(uint32_t next, bool defer, bool assign) {
  return IsPlain() ? next : CBaseObject::AssignNumber(next, defer, assign);
}

int32_t PageLabels::WriteObject(ObjectWriter& writer) {
  ObjectDict tree(writer, GetNumber());
  tree.Raw("/Nums").Write("[");
  for (const TPageLabel& label : ranges) {
    if (label.goesOn && continuesRange(label)) continue;
    SubDict keys = tree.Dict(std::to_string(label.startPage));
    const bool isKnown = label.style >= 0 && label.style <= plfNone;
    keys.Name("/S", kPageLabelStyles, isKnown ? label.style : 0);
    // Without "/St" a viewer begins with 1, as LabelOf does for numbers below 1.
    if (label.firstNumber > 0) keys.Int("/St", label.firstNumber);
    keys.Text("/P", label.prefix);
  }
  writer.Out().Write("]");
  return tree.End();
}

}  // namespace Vidudi
