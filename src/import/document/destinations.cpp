/*
 * Reads destinations from an input and writes them into objects copied raw. The value is followed
 * to its array, whose first item gives the page and whose second names the kind, which tells how
 * many coordinates follow and how they scale. The overload for an import then exchanges the page
 * index for a place in the document. A coordinate of 0 doubles as one that is not given.
 */
#include "import/document/destinations.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>

#include "foundation/syntax/format.h"
#include "import/document/page_copies.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

constexpr double kLargestValue = 32766;  // beyond it a coordinate counts as not given
constexpr double kLargestScaledValue = 32767;
constexpr uint32_t kHighestPage = INT32_MAX - 1;
constexpr int kMaxHops = 8;  // from a name to its dictionary to the next name

double scaled(double value, char axis, const PageScale& scale) {
  if (std::abs(value) > kLargestValue) return 0;
  // Zoom goes the other way: on a page enlarged by 2, a zoom of 1.5 becomes 0.75 and shows the
  // same part.
  if (axis == 'z') return value / scale.scaleX;
  return value * (axis == 'x' ? scale.scaleX : scale.scaleY);
}

void readDestType(const Array& array, const PageScale& scale, CPDFDestination& dest) {
  const Value name = array[1];
  const auto* kind = std::ranges::find_if(
      kDestinationKinds, [&](const DestinationKind& known) { return name.IsName(known.name); });
  dest.type = dtFitB;
  if (kind == std::end(kDestinationKinds)) return;
  dest.type = static_cast<int32_t>(kind - std::begin(kDestinationKinds));
  for (size_t i = 0; i < kind->axes.size(); ++i) {
    dest.values[i] = scaled(array[i + 2].Real().value_or(0), kind->axes[i], scale);
  }
  const auto isTooLarge = [](double value) { return std::abs(value) > kLargestScaledValue; };
  // One bad edge spoils a rectangle, so all its values go; other kinds lose just the value, as
  // 20000 scaled by 2.
  if (dest.type == dtFit_Rect && std::ranges::any_of(dest.values, isTooLarge)) dest.values = {};
  std::ranges::replace_if(dest.values, isTooLarge, 0);
}

Value destArrayOf(const CPDFFile& file, Value value) {
  // The limit ends chains that lead back to themselves.
  for (int hops = 0; hops < kMaxHops && value && !value.IsArray(); ++hops) {
    value = value.IsDict() ? value["/D"] : file.FindNamedDest(value);
  }
  return value;
}

}  // namespace

std::optional<CPDFDestination> readDest(const CPDFFile& file, const PageScale& scale, const Value& value) {
  const Array array = destArrayOf(file, value).AsArray();
  const Value page = array[0];
  const std::optional<uint32_t> number = page.UInt();
  if (!number && page.ObjectNumber() == 0) return std::nullopt;

  CPDFDestination dest;
  // The cap keeps the cast from turning negative, which would read as a lost page.
  const int32_t index =
      number ? static_cast<int32_t>(std::min(*number, kHighestPage)) : file.FindPageIndex(page);
  dest.page = index >= 0 ? index : CPDFDestination::kLostPage;
  readDestType(array, scale, dest);
  return dest;
}

std::optional<CPDFDestination> readDest(Import& importer, const Value& value) {
  std::optional<CPDFDestination> dest = readDest(importer.file, importer, value);
  if (dest && !dest->IsLost()) dest->page = placeOfPage(importer, dest->page);
  return dest;
}

void appendDest(const CPDFDestination& dest, TImportRef& target) {
  const DestinationKind& kind = kDestinationKinds[dest.type];
  std::string text(kind.name);
  for (size_t i = 0; i < kind.axes.size(); ++i) {
    char number[32] = "null";
    // A rectangle needs all its numbers, so its zeros are written; elsewhere 0 becomes null.
    if (dest.values[i] != 0 || dest.type == dtFit_Rect) DEDIRO::RealToStr(number, dest.values[i]);
    text.append(" ").append(number);
  }
  target.AddText("[");
  target.AddPage(static_cast<uint32_t>(dest.page));
  target.AddText(text + "]");
}

}  // namespace Vidudi
