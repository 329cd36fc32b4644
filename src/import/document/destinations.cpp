#include "import/document/destinations.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "document/context.h"
#include "document/state/navigation.h"
#include "foundation/syntax/format.h"
#include "objects/core/standard_names.h"
#include "objects/page/page.h"

namespace Vidudi {
namespace {

constexpr double kLargestValue = 32766;  // beyond it a coordinate counts as not given
constexpr double kLargestScaledValue = 32767;
constexpr int64_t kHighestPage = INT32_MAX - 1;
constexpr int kMaxHops = 8;  // from a name to its dictionary to the next name

double scaled(double value, char axis, const PagePlacement& placement) {
  if (std::abs(value) > kLargestValue) return 0;
  if (axis == 'z') return value / placement.scaleX;
  return value * (axis == 'x' ? placement.scaleX : placement.scaleY);
}

void readDestType(const Array& array, const PagePlacement& placement, CPDFDestination& dest) {
  const Value name = array[1];
  const auto* kind = std::ranges::find_if(
      kDestinationKinds, [&](const DestinationKind& known) { return name.IsName(known.name); });
  dest.type = dtFitB;
  if (kind == std::end(kDestinationKinds)) return;
  dest.type = static_cast<int32_t>(kind - std::begin(kDestinationKinds));
  for (size_t i = 0; i < kind->axes.size(); ++i) {
    dest.values[i] = scaled(array[i + 2].Real().value_or(0), kind->axes[i], placement);
  }
  const auto isTooLarge = [](double value) { return std::abs(value) > kLargestScaledValue; };
  if (dest.type == dtFit_Rect && std::ranges::any_of(dest.values, isTooLarge)) dest.values = {};
  std::ranges::replace_if(dest.values, isTooLarge, 0);
}

// The places of the copies in NavigationState::importedPages, by the index of the input page.
struct CopyPlaces {
  std::unordered_map<int32_t, size_t> byIndex;
};

size_t copyPlaceOf(Import& importer, int32_t index) {
  std::vector<const CPDFPage*>& copies = importer.context.doc.navigation->importedPages;
  const auto [place, isNew] = importer.State<CopyPlaces>().byIndex.try_emplace(index, copies.size());
  if (isNew) copies.push_back(nullptr);
  return place->second;
}

Value destArrayOf(const CPDFFile& file, Value value) {
  for (int hops = 0; hops < kMaxHops && value && !value.IsArray(); ++hops) {
    value = value.IsDict() ? value["/D"] : file.FindNamedDest(value);
  }
  return value;
}

}  // namespace

std::optional<CPDFDestination> readDest(const CPDFFile& file, const PagePlacement& placement,
                                        const Value& value) {
  const Array array = destArrayOf(file, value).AsArray();
  const Value page = array[0];
  const std::optional<uint32_t> number = page.UInt();
  if (!number && page.ObjectNumber() == 0) return std::nullopt;

  CPDFDestination dest;
  const int64_t index = number ? int64_t{*number} : std::max(file.FindPageIndex(page), 0);
  dest.page = static_cast<int32_t>(std::min<int64_t>(index + placement.pageOffset, kHighestPage));
  readDestType(array, placement, dest);
  return dest;
}

std::optional<CPDFDestination> readDest(Import& importer, const Value& value) {
  PagePlacement unmoved = importer;
  unmoved.pageOffset = 0;
  std::optional<CPDFDestination> dest = readDest(importer.file, unmoved, value);
  if (dest) dest->page = placeOfPage(importer, dest->page);
  return dest;
}

int32_t placeOfPage(Import& importer, int32_t index) {
  if (!importer.isPageByPage)
    return static_cast<int32_t>(std::min(int64_t{index} + importer.pageOffset, kHighestPage));
  const size_t place = copyPlaceOf(importer, index);
  const CPDFPage* copy = importer.context.doc.navigation->importedPages[place];
  return copy && copy->index >= 0 ? copy->index
                                  : NavigationState::kFirstImported + static_cast<int32_t>(place);
}

void notePageCopy(Import& importer, const Value& page, const CPDFPage& copy) {
  const size_t place = copyPlaceOf(importer, importer.file.FindPageIndex(page));
  const CPDFPage*& known = importer.context.doc.navigation->importedPages[place];
  if (!known || known->index < 0) known = &copy;
}

void appendDest(const CPDFDestination& dest, TImportRef& target) {
  const DestinationKind& kind = kDestinationKinds[dest.type];
  std::string text(kind.name);
  for (size_t i = 0; i < kind.axes.size(); ++i) {
    char number[32] = "null";
    if (dest.values[i] != 0 || dest.type == dtFit_Rect) DEDIRO::RealToStr(number, dest.values[i]);
    text.append(" ").append(number);
  }
  target.AddText("[");
  target.AddPage(static_cast<uint32_t>(dest.page));
  target.AddText(text + "]");
}

}  // namespace Vidudi
