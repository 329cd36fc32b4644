/*
 * Holds the fill or stroke colour of a content stream and turns it into device bytes. Each setter
 * stores a space or components and drops the cached result; the next ColorToBytes runs convert and
 * keeps the outcome, a failure included. Device kinds are converted here by scaling, other spaces
 * by their own conversion. The functions at the end tell which of the two colours a path or text
 * mode paints with.
 */
#include "interpreter/parser/parse_state.h"

#include <algorithm>

#include "objects/color/color_space_special.h"

namespace Vidudi {
namespace {

size_t componentsOfKind(int32_t kind) {
  switch (kind) {
    case esDeviceGray:
      return 1;
    case esDeviceRGB:
      return 3;
    case esDeviceCMYK:
      return 4;
    default:
      return 0;
  }
}

// Rounds to the nearest byte: 0.5 gives 128, and 1 gives 255.5, which the clamp brings down to
// 255.
uint8_t byteOf(float component) {
  return static_cast<uint8_t>(std::clamp(component * 255 + 0.5f, 0.f, 255.f));
}

// The space that the components are in: an uncoloured pattern is painted in a colour of its base.
const IPDFColorSpace* spaceOfComponents(const IPDFColorSpace* space) {
  const auto* pattern = dynamic_cast<const CPatternColorSpace*>(space);
  return pattern ? pattern->GetPatternBase() : space;
}

}  // namespace

bool ColorBytes::IsWhite(uint8_t darkest) const {
  // Four components are ink, so white means all zeros and `darkest` plays no part. A count of 0 or
  // -1 is never white.
  if (count == 4) return values == decltype(values){};
  const auto isLight = [darkest](uint8_t value) { return value >= darkest; };
  return count > 0 && std::all_of(values.begin(), values.begin() + count, isLight);
}

void PaintColor::SetSpaceKind(int32_t kind) {
  kind_ = kind;
  space_ = nullptr;
  setInitialColor(kind, componentsOfKind(kind));
}

void PaintColor::SetSpace(IPDFColorSpace& space) {
  // A device space is kept by its kind alone, with space_ null, so that convert scales its
  // components.
  if (space.IsDevice()) return SetSpaceKind(space.GetKind());
  kind_ = space.GetValueType();
  space_ = &space;
  setInitialColor(space.GetKind(), space.GetNumComponents());
}

void PaintColor::setInitialColor(int32_t family, size_t count) {
  count_ = std::min(count, components_.size());
  std::fill_n(components_.begin(), count_, family >= esSeparation ? 1.f : 0.f);
  // CMYK starts as 0, 0, 0, 1, which is black; zeros alone would be no ink.
  if (family == esDeviceCMYK) components_[3] = 1;
  bytes_.reset();
}

void PaintColor::SetComponents(std::span<const double> components) {
  count_ = std::min(components.size(), components_.size());
  std::transform(components.begin(), components.begin() + static_cast<ptrdiff_t>(count_), components_.begin(),
                 narrowOperand);
  bytes_.reset();
}

const ColorBytes& PaintColor::ColorToBytes() const {
  if (!bytes_) bytes_ = convert();
  return *bytes_;
}

ColorBytes PaintColor::convert() const {
  if (IsPattern() && count_ == 0) return {ColorBytes::kPattern};
  ColorBytes bytes;
  const IPDFColorSpace* space = spaceOfComponents(space_);
  if (space && !space->IsDevice()) {
    // The count is checked only here, because SetComponents accepts however many operands came.
    if (count_ != space->GetNumComponents() || space_->Validate() < 0) return {};
    const ColorTarget target = space->GetDeviceType() == esLab ? ColorTarget::RGB : ColorTarget::Device;
    // The index of an Indexed space must fit a byte: 300 becomes 255, and 2.7 becomes 2.
    const auto index = static_cast<uint8_t>(std::clamp(components_[0], 0.f, 255.f));
    bytes.count = static_cast<int32_t>(
        space->GetKind() == esIndexed ? space->Convert(&index, target, bytes.values.data())
                                      : space->ConvertF(components_.data(), target, bytes.values.data()));
    return bytes;
  }
  // A pattern whose base is unknown is judged by its count: 1, 3 or 4 values pass as gray, RGB or
  // CMYK.
  const bool fits = kind_ == esPattern ? count_ != 2 && count_ <= 4 : count_ == componentsOfKind(kind_);
  if (!fits) return {};
  bytes.count = static_cast<int32_t>(count_);
  for (size_t i = 0; i < bytes.values.size() && i < count_; ++i) bytes.values[i] = byteOf(components_[i]);
  return bytes;
}

PaintedSides sidesOfPath(int32_t fillMode) {
  switch (fillMode) {
    case fmFillNoClose:
    case fmFill:
    case fmFillEvOdd:
    case fmFillEvOddNoClose:
      return {.fill = true};
    case fmStrokeNoClose:
    case fmStroke:
      return {.stroke = true};
    case fmNoFill:
    case fmClose:
      return {};
    default:
      return {.fill = true, .stroke = true};
  }
}

PaintedSides sidesOfText(int32_t drawMode) {
  // Mode 5 leaves 1, a stroke. Modes 3 and 7 leave 3, which matches neither test, so no colour is
  // used.
  const int32_t painting = drawMode % dmFillClip;  // the upper four modes also clip
  return {.fill = painting == dmNormal || painting == dmFillStroke,
          .stroke = painting == dmStroke || painting == dmFillStroke};
}

}  // namespace Vidudi
