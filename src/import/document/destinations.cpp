#include "import/document/destinations.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>

#include "foundation/syntax/format.h"

namespace Vidudi {
namespace {

constexpr double kLargestValue = 32766;  // beyond it a coordinate counts as not given
constexpr double kLargestScaledValue = 32767;
constexpr int kMaxHops = 8;  // from a name to its dictionary to the next name

struct DestType {
  std::string_view name;
  int32_t type;
  std::string_view axes;  // of its numbers: x, y or the zoom
};

constexpr DestType kDestTypes[] = {
    {"/XYZ", dtXY_Zoom, "xyz"},   {"/Fit", dtFit, ""},           {"/FitH", dtFitH_Top, "y"},
    {"/FitV", dtFitV_Left, "x"},  {"/FitR", dtFit_Rect, "xyxy"}, {"/FitB", dtFitB, ""},
    {"/FitBH", dtFitBH_Top, "y"}, {"/FitBV", dtFitBV_Left, "x"},
};

double scaled(double value, char axis, const PagePlacement& placement) {
  if (std::abs(value) > kLargestValue) return 0;
  if (axis == 'z') return value / placement.scaleX;
  return value * (axis == 'x' ? placement.scaleX : placement.scaleY);
}

void readDestType(const Array& array, const PagePlacement& placement, CPDFDestination& dest) {
  const Value name = array[1];
  const auto* row =
      std::ranges::find_if(kDestTypes, [&](const DestType& type) { return name.IsName(type.name); });
  dest.type = dtFitB;
  if (row == std::end(kDestTypes)) return;
  dest.type = row->type;
  for (size_t i = 0; i < row->axes.size(); ++i) {
    dest.values[i] = scaled(array[i + 2].Real().value_or(0), row->axes[i], placement);
  }
  const auto isTooLarge = [](double value) { return std::abs(value) > kLargestScaledValue; };
  if (dest.type == dtFit_Rect && std::ranges::any_of(dest.values, isTooLarge)) dest.values = {};
  std::ranges::replace_if(dest.values, isTooLarge, 0);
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
  dest.page = static_cast<int32_t>(std::min<int64_t>(index + placement.pageOffset, INT32_MAX - 1));
  readDestType(array, placement, dest);
  return dest;
}

void appendDest(const CPDFDestination& dest, TImportRef& target) {
  const DestType& type = *std::ranges::find(kDestTypes, dest.type, &DestType::type);
  std::string text(type.name);
  for (size_t i = 0; i < type.axes.size(); ++i) {
    char number[32] = "null";
    if (dest.values[i] != 0 || dest.type == dtFit_Rect) DEDIRO::RealToStr(number, dest.values[i]);
    text.append(" ").append(number);
  }
  target.AddText("[");
  target.AddPage(static_cast<uint32_t>(dest.page));
  target.AddText(text + "]");
}

}  // namespace Vidudi
