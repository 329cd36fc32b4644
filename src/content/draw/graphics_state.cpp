/*
 * Changes the caller's graphics state: saving and restoring, dashes and colours. Saved states lie
 * on one stack of the document, while each canvas counts its own, and both have to change
 * together. Dash text is parsed into numbers and then takes the same path as a dash array. Colours
 * depend on the colour space set before them, which fixes the number of components. Saving,
 * restoring and dashes need an open canvas; colours do not.
 */
#include "content/draw/graphics_state.h"

#include <algorithm>
#include <span>

#include "content/canvas.h"
#include "content/fonts/select.h"
#include "foundation/syntax/scan.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr size_t kLongestDash = 64;

// Reads numbers until one cannot be parsed or the limit is reached, and keeps those before it.
// Bytes up to 0x20 separate them.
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
  // Written as a negation so that NaN, which fails every comparison, is refused as well.
  const auto isNegative = [](double value) { return !(value >= 0); };
  if (values.size() < 2 || std::any_of(values.begin(), values.end(), isNegative)) return kInvalidValue;
  // Lengths are fixed on the page when they are set: at a scale of 2, dashes of 3 and 2 are kept
  // as 6 and 4, and a later transformation does not change them.
  const double scale = state.matrix.scale();
  // Readers refuse a page whose dashes and gaps are all written as 0.
  const auto isNothing = [&](double value) { return value * scale < 0.000005; };
  if (std::all_of(values.begin(), values.end(), isNothing)) return kInvalidValue;
  // All checks lie before this line, so a refused pattern leaves the old one in effect.
  state.dash.clear();
  for (double value : values) state.dash.push_back(static_cast<float>(value * scale));
  state.dashPhase = phase;
  return 0;
}

void clearDash(TGraphicState& state) {
  state.dash.clear();
  state.dashPhase = 0;
}

// A packed colour has 32 bits, room for four components of a byte each. The pattern is dropped so
// that the plain colour takes its place.
int32_t setColor(TColorValue& value, TPatternColor& pattern, uint32_t color) {
  if (value.count > 4) return kWrongComponents;
  pattern = {};
  setPackedColor(value, color);
  return 0;
}

int32_t setComponents(TColorValue& value, TPatternColor& pattern, const uint8_t* components, uint32_t count) {
  if (!components) return kNullPointer;
  // The count has to match the present space exactly, 3 for RGB, so the space must be set before
  // the colour.
  if (count != value.count) return kWrongComponents;
  pattern = {};
  std::copy_n(components, count, value.components.begin());
  return 0;
}

// An unknown constant gives RGB. The component values are not converted; they stay until a colour
// is set.
void setDeviceSpace(TColorValue& value, int32_t space) {
  value.space = nullptr;
  value.kind = space == esDeviceCMYK || space == esDeviceGray ? space : esDeviceRGB;
  value.count = space == esDeviceCMYK ? 4 : space == esDeviceGray ? 1 : 3;
}

}  // namespace

void restoreState(Document& doc, TGraphicState saved) {
  // The flag is read from the present state, so this has to come before the saved one replaces it.
  // The page matrix is not updated here; that is left to the caller.
  if (!(doc.gState.flags & gfRestorePageCoords)) saved.pageCoords = doc.gState.pageCoords;
  saved.fontOrigin = doc.gState.fontOrigin;
  doc.gState = std::move(saved);
  rememberFont(doc.gState);
}

int32_t saveGraphicState(Context& context) {
  CContentWriter& page = openWriter(context);
  // The level is kept with the state so that restoring can close whatever levels were begun in
  // between.
  context.doc.savedStates.push_back({context.doc.gState, page.GetLevel()});
  ++context.doc.canvas->savedStates;
  return 0;
}

int32_t restoreGraphicState(Context& context) {
  CContentWriter& page = openWriter(context);
  // Asks the canvas and not the stack, which may still hold states saved on another canvas.
  if (context.doc.canvas->savedStates == 0) return kNotSaved;
  --context.doc.canvas->savedStates;
  SavedState saved = std::move(context.doc.savedStates.back());
  context.doc.savedStates.pop_back();
  page.RestoreTo(saved.level);
  restoreState(context.doc, std::move(saved.state));
  UpdatePageMatrix(context);
  return 0;
}

int32_t setLineDashPattern(Context& context, const char* dash, int32_t phase) {
  if (!context.doc.canvas) return kNoOpenPage;
  if (!dash || !*dash) {
    clearDash(context.doc.gState);
    return 0;
  }
  // Text without any number gives an empty list, which is refused; only null or empty text makes
  // the line solid.
  return setDash(context.doc.gState, parseDash(dash), phase);
}

int32_t setLineDashPatternEx(Context& context, const double* dash, uint32_t count, int32_t phase) {
  if (!context.doc.canvas) return kNoOpenPage;
  if (!dash || count == 0) {
    clearDash(context.doc.gState);
    return 0;
  }
  return setDash(context.doc.gState, {dash, count}, phase);
}

void setColorSpace(Context& context, int32_t space) {
  setFillColorSpace(context, space);
  setStrokeColorSpace(context, space);
}

void setFillColorSpace(Context& context, int32_t space) {
  setDeviceSpace(context.doc.gState.fillColor, space);
}

void setStrokeColorSpace(Context& context, int32_t space) {
  setDeviceSpace(context.doc.gState.strokeColor, space);
}

int32_t setColors(Context& context, uint32_t color) {
  const int32_t code = setFillColor(context, color);
  // If the fill colour is refused, the stroke colour is not tried.
  return code < 0 ? code : setStrokeColor(context, color);
}

int32_t setFillColor(Context& context, uint32_t color) {
  return setColor(context.doc.gState.fillColor, context.doc.gState.fillPattern, color);
}

int32_t setStrokeColor(Context& context, uint32_t color) {
  return setColor(context.doc.gState.strokeColor, context.doc.gState.strokePattern, color);
}

int32_t setFillColorEx(Context& context, const uint8_t* components, uint32_t count) {
  return setComponents(context.doc.gState.fillColor, context.doc.gState.fillPattern, components, count);
}

int32_t setStrokeColorEx(Context& context, const uint8_t* components, uint32_t count) {
  return setComponents(context.doc.gState.strokeColor, context.doc.gState.strokePattern, components, count);
}

}  // namespace Vidudi
