/*
 * Takes the calls that read and change the graphics state from the public class to the engine.
 * Setters run through Guarded and getters through Answer, both of which get the name of the call
 * and a function or lambda that works on the Context. Simple values go straight into
 * context.doc.gState, and the getters read them back from there. Colours, dash patterns, saved
 * states and extended states are left to free functions, whose code is passed on.
 */
#include <algorithm>

#include "content/draw/ext_gstate.h"
#include "content/draw/graphics_state.h"
#include "content/numbers.h"
#include "document/cpdf.h"

namespace Vidudi {
namespace {

// A caller who selects a device space finds its white transparent in pictures.
void makeWhiteTransparent(Context& context, int32_t space) {
  // Relies on esDeviceRGB to esDeviceGray being one unbroken range: a constant put between them
  // would count as a device space too. Other spaces leave the transparent colour as it is.
  if (space >= esDeviceRGB && space <= esDeviceGray) context.doc.images.transparentColor.reset();
}

}  // namespace

int32_t CPDF::SaveGraphicState() { return Guarded("SaveGraphicState", saveGraphicState); }

int32_t CPDF::RestoreGraphicState() { return Guarded("RestoreGraphicState", restoreGraphicState); }

int32_t CPDF::SetLineDashPattern(const char* dash, int32_t phase) {
  return Guarded("SetLineDashPattern", setLineDashPattern, dash, phase);
}

int32_t CPDF::SetLineDashPatternEx(const double* dash, uint32_t count, int32_t phase) {
  return Guarded("SetLineDashPatternEx", setLineDashPatternEx, dash, count, phase);
}

int32_t CPDF::ResetLineDashPattern() {
  return Guarded("ResetLineDashPattern", [](Context& context) {
    // An empty dash array is PDF's solid line. The phase is a distance into the pattern and goes
    // with it.
    context.doc.gState.dash.clear();
    context.doc.gState.dashPhase = 0;
  });
}

int32_t CPDF::SetLineWidth(double value) {
  return Guarded("SetLineWidth",
                 [&](Context& context) { context.doc.gState.lineWidth = checkedFloat(value); });
}
double CPDF::GetLineWidth() {
  return Answer("GetLineWidth", [](Context& context) { return context.doc.gState.lineWidth; });
}
int32_t CPDF::SetLineCapStyle(int32_t style) {
  return Guarded("SetLineCapStyle", [&](Context& context) { context.doc.gState.lineCap = style; });
}
int32_t CPDF::GetLineCapStyle() {
  return Answer("GetLineCapStyle", [](Context& context) { return context.doc.gState.lineCap; });
}
int32_t CPDF::SetLineJoinStyle(int32_t style) {
  return Guarded("SetLineJoinStyle", [&](Context& context) { context.doc.gState.lineJoin = style; });
}
int32_t CPDF::GetLineJoinStyle() {
  return Answer("GetLineJoinStyle", [](Context& context) { return context.doc.gState.lineJoin; });
}
int32_t CPDF::SetMiterLimit(double value) {
  return Guarded("SetMiterLimit", [&](Context& context) {
    // The limit is the ratio of miter length to line width, which cannot be below 1. A smaller
    // value is raised without an error: 0.5 is stored as 1, while 4 stays 4.
    context.doc.gState.miterLimit = std::max(checkedFloat(value), 1.f);
  });
}
double CPDF::GetMiterLimit() {
  return Answer("GetMiterLimit", [](Context& context) { return context.doc.gState.miterLimit; });
}
int32_t CPDF::SetDrawDirection(int32_t direction) {
  return Guarded("SetDrawDirection", [&](Context& context) { context.doc.gState.drawDirection = direction; });
}
int32_t CPDF::GetDrawDirection() {
  return Answer("GetDrawDirection", [](Context& context) { return context.doc.gState.drawDirection; });
}

int32_t CPDF::SetColorSpace(int32_t space) {
  return Guarded("SetColorSpace", [&](Context& context) {
    // Done before the space is set, and whatever code setColorSpace then gives.
    makeWhiteTransparent(context, space);
    return setColorSpace(context, space);
  });
}
int32_t CPDF::SetFillColorSpace(int32_t space) {
  return Guarded("SetFillColorSpace", [&](Context& context) {
    makeWhiteTransparent(context, space);
    return setFillColorSpace(context, space);
  });
}
int32_t CPDF::SetStrokeColorSpace(int32_t space) {
  // The stroke space has no bearing on pictures, so the transparent colour stays, unlike in the
  // two calls above.
  return Guarded("SetStrokeColorSpace", setStrokeColorSpace, space);
}

int32_t CPDF::SetColors(uint32_t color) { return Guarded("SetColors", setColors, color); }
int32_t CPDF::SetFillColor(uint32_t color) { return Guarded("SetFillColor", setFillColor, color); }
int32_t CPDF::SetStrokeColor(uint32_t color) { return Guarded("SetStrokeColor", setStrokeColor, color); }
int32_t CPDF::SetFillColorEx(const uint8_t* components, uint32_t count) {
  return Guarded("SetFillColorEx", setFillColorEx, components, count);
}
int32_t CPDF::SetStrokeColorEx(const uint8_t* components, uint32_t count) {
  return Guarded("SetStrokeColorEx", setStrokeColorEx, components, count);
}
uint32_t CPDF::GetFillColor() {
  return Answer("GetFillColor", [](Context& context) { return packColor(context.doc.gState.fillColor); });
}
uint32_t CPDF::GetStrokeColor() {
  return Answer("GetStrokeColor", [](Context& context) { return packColor(context.doc.gState.strokeColor); });
}

int32_t CPDF::CreateExtGState(const TPDFExtGState* values) {
  // The reference is formed behind the null check, so createExtGState can count on a record.
  return Guarded("CreateExtGState",
                 [&](Context& context) { return values ? createExtGState(context, *values) : kNullPointer; });
}
int32_t CPDF::SetExtGState(int32_t handle) { return Guarded("SetExtGState", setExtGState, handle); }

int32_t CPDF::SetOpacity(double value) {
  return Guarded("SetOpacity", [&](Context& context) {
    // Written as "not in range" so that NaN, for which both comparisons are false, is refused as
    // well. The ends 0 and 1 are accepted; 1.01 gives kInvalidValue and leaves the old opacity in
    // effect.
    if (!(value >= 0 && value <= 1)) return kInvalidValue;
    context.doc.gState.opacity = static_cast<float>(value);
    return 0;
  });
}
double CPDF::GetOpacity() {
  return Answer("GetOpacity", [](Context& context) { return context.doc.gState.opacity; });
}

}  // namespace Vidudi
