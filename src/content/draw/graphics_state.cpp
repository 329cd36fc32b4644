// The graphics state of callers. Nothing is written here: the next drawing operation writes what has changed.
#include <algorithm>
#include <span>

#include "content/writer/content_writer.h"
#include "document/cpdf.h"
#include "foundation/syntax/scan.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr size_t kLongestDash = 64;

std::vector<double> parseDash(const char* text) {
  std::vector<double> values;
  const auto* p = reinterpret_cast<const uint8_t*>(text);
  const uint8_t* end = p + std::char_traits<char>::length(text);
  double value = 0;
  while (values.size() < kLongestDash && ParseDouble(p, end, p, value)) {
    values.push_back(value);
    while (p < end && *p <= 0x20) ++p;
  }
  return values;
}

int32_t setDash(TGraphicState& state, std::span<const double> values, int32_t phase) {
  values = values.first(std::min(values.size(), kLongestDash));
  const auto isNegative = [](double value) { return !(value >= 0); };
  if (values.size() < 2 || std::any_of(values.begin(), values.end(), isNegative)) return kInvalidValue;
  const double scale = state.matrix.scale();
  // Readers refuse a page whose dashes and gaps are all written as 0.
  const auto isNothing = [&](double value) { return value * scale < 0.000005; };
  if (std::all_of(values.begin(), values.end(), isNothing)) return kInvalidValue;
  state.dash.clear();
  for (double value : values) state.dash.push_back(static_cast<float>(value * scale));
  state.dashPhase = phase;
  return 0;
}

void clearDash(TGraphicState& state) {
  state.dash.clear();
  state.dashPhase = 0;
}

uint8_t byteOf(uint32_t color, int byte) { return static_cast<uint8_t>(color >> (8 * byte)); }

int32_t setColor(TColorValue& value, uint32_t color) {
  auto& c = value.components;
  const uint8_t single = static_cast<uint8_t>(std::min<uint32_t>(color, 255));
  const auto asRGB = [&] { c[0] = byteOf(color, 0), c[1] = byteOf(color, 1), c[2] = byteOf(color, 2); };
  const auto fromTop = [&](uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) c[i] = byteOf(color, static_cast<int>(3 - i));
  };
  if (value.count > 4) return kWrongComponents;
  switch (value.kind) {
    case esDeviceRGB:
    case esCalRGB:
    case esLab:
      asRGB();
      break;
    case esDeviceCMYK:
      fromTop(4);
      break;
    case esDeviceGray:
    case esCalGray:
    case esIndexed:
    case esSeparation:
      c[0] = single;
      break;
    case esICCBased:
      if (value.count == 3) asRGB();
      if (value.count == 4) fromTop(4);
      if (value.count == 1) c[0] = single;
      break;
    case esDeviceN:
    case esNChannel:
      fromTop(value.count);
      break;
    default:
      break;
  }
  return 0;
}

int32_t setComponents(TColorValue& value, const uint8_t* components, uint32_t count) {
  if (!components) return kNullPointer;
  if (count != value.count) return kWrongComponents;
  std::copy_n(components, count, value.components.begin());
  return 0;
}

void setDeviceSpace(TColorValue& value, int32_t space) {
  value.space = nullptr;
  value.kind = space == esDeviceCMYK || space == esDeviceGray ? space : esDeviceRGB;
  value.count = space == esDeviceCMYK ? 4 : space == esDeviceGray ? 1 : 3;
}

uint32_t packColor(const TColorValue& value) {
  const auto& c = value.components;
  if (value.count == 1) return c[0];
  return value.count == 4 ? PackCMYK(c[0], c[1], c[2], c[3]) : PackRGB(c[0], c[1], c[2]);
}

}  // namespace

int32_t CPDF::SaveGraphicState() {
  return OnPage("SaveGraphicState", [this](CContentWriter& page) {
    doc_->savedStates.push_back({doc_->gState, page.GetLevel()});
    ++doc_->currPage->savedStates;
    return 0;
  });
}

void CPDF::restoreState(TGraphicState saved) {
  if (!(doc_->gState.flags & gfRestorePageCoords)) saved.pageCoords = doc_->gState.pageCoords;
  saved.fontOrigin = doc_->gState.fontOrigin;
  doc_->gState = std::move(saved);
}

int32_t CPDF::RestoreGraphicState() {
  return OnPage("RestoreGraphicState", [this](CContentWriter& page) {
    if (doc_->currPage->savedStates == 0) return kNotSaved;
    --doc_->currPage->savedStates;
    SavedState saved = std::move(doc_->savedStates.back());
    doc_->savedStates.pop_back();
    page.RestoreTo(saved.level);
    restoreState(std::move(saved.state));
    updatePageMatrix();
    return 0;
  });
}

int32_t CPDF::SetLineDashPattern(const char* dash, int32_t phase) {
  return OnPage("SetLineDashPattern", [&](CContentWriter&) {
    if (!dash || !*dash) return clearDash(doc_->gState), 0;
    return setDash(doc_->gState, parseDash(dash), phase);
  });
}

int32_t CPDF::SetLineDashPatternEx(const double* dash, uint32_t count, int32_t phase) {
  return OnPage("SetLineDashPatternEx", [&](CContentWriter&) {
    if (!dash || count == 0) return clearDash(doc_->gState), 0;
    return setDash(doc_->gState, {dash, count}, phase);
  });
}

int32_t CPDF::ResetLineDashPattern() { return clearDash(doc_->gState), 0; }

int32_t CPDF::SetLineWidth(double value) { return doc_->gState.lineWidth = static_cast<float>(value), 0; }
double CPDF::GetLineWidth() { return doc_->gState.lineWidth; }
int32_t CPDF::SetLineCapStyle(int32_t style) { return doc_->gState.lineCap = style, 0; }
int32_t CPDF::GetLineCapStyle() { return doc_->gState.lineCap; }
int32_t CPDF::SetLineJoinStyle(int32_t style) { return doc_->gState.lineJoin = style, 0; }
int32_t CPDF::GetLineJoinStyle() { return doc_->gState.lineJoin; }
int32_t CPDF::SetMiterLimit(double value) {
  return doc_->gState.miterLimit = static_cast<float>(std::max(value, 1.0)), 0;
}
double CPDF::GetMiterLimit() { return doc_->gState.miterLimit; }
int32_t CPDF::SetDrawDirection(int32_t direction) { return doc_->gState.drawDirection = direction, 0; }
int32_t CPDF::GetDrawDirection() { return doc_->gState.drawDirection; }

int32_t CPDF::SetColorSpace(int32_t space) {
  SetFillColorSpace(space);
  return SetStrokeColorSpace(space);
}
int32_t CPDF::SetFillColorSpace(int32_t space) {
  setDeviceSpace(doc_->gState.fillColor, space);
  if (space < esDeviceRGB || space > esDeviceGray) return 0;
  return SetTransparentColor(RGBToColorSpace(0xFFFFFF, space));
}
int32_t CPDF::SetStrokeColorSpace(int32_t space) {
  return setDeviceSpace(doc_->gState.strokeColor, space), 0;
}

int32_t CPDF::SetColors(uint32_t color) {
  const int32_t code = SetFillColor(color);
  return code < 0 ? code : SetStrokeColor(color);
}
int32_t CPDF::SetFillColor(uint32_t color) {
  return Guarded("SetFillColor", [&] { return setColor(doc_->gState.fillColor, color); });
}
int32_t CPDF::SetStrokeColor(uint32_t color) {
  return Guarded("SetStrokeColor", [&] { return setColor(doc_->gState.strokeColor, color); });
}
int32_t CPDF::SetFillColorEx(const uint8_t* components, uint32_t count) {
  return Guarded("SetFillColorEx", [&] { return setComponents(doc_->gState.fillColor, components, count); });
}
int32_t CPDF::SetStrokeColorEx(const uint8_t* components, uint32_t count) {
  return Guarded("SetStrokeColorEx",
                 [&] { return setComponents(doc_->gState.strokeColor, components, count); });
}
uint32_t CPDF::GetFillColor() { return packColor(doc_->gState.fillColor); }
uint32_t CPDF::GetStrokeColor() { return packColor(doc_->gState.strokeColor); }

}  // namespace Vidudi
