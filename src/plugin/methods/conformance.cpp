// PDF/A and PDF/X.
#include "plugin/events.h"
#include "plugin/method_table.h"
#include "plugin/numbers.h"

namespace plugin {

namespace {

// Runs the conformance check for a script and passes what the engine reports during it back to the
// script as events. The script's object travels through the engine as the data pointer, so both
// callbacks can recover it, write a trace line and raise their event on it. What the event
// returns, converted to 32 bits, is the callback's answer to the engine.
int32_t MyTOnFontNotFoundProc(const void* data, const void* font, const char* name, uint32_t style,
                              int32_t stdFontIndex, int32_t isSymbolFont) {
  HostObject* object = scriptObject(data);
  TraceWrite(pdfData(object).trace,
             "%s with PDFFont: %zx, FontName: %s Style: %d, StdFontIndex: %d, IsSymbolFont: %d\n",
             "MyTOnFontNotFoundProc", reinterpret_cast<size_t>(font), name, static_cast<int32_t>(style),
             stdFontIndex, isSymbolFont);
  return toInt32(MainEvents::raise<"OnFontNotFound">(
      object, reinterpret_cast<intptr_t>(font), engineText(name), style, stdFontIndex, isSymbolFont != 0));
}

int32_t MyTOnReplaceICCProfile(const void* data, int32_t type, int32_t colorSpace) {
  HostObject* object = scriptObject(data);
  TraceWrite(pdfData(object).trace, "%s with Type: %d, ColorSpace: %d\n", "MyTOnReplaceICCProfile", type,
             colorSpace);
  return toInt32(MainEvents::raise<"OnReplaceICCProfile">(object, type, colorSpace));
}

constexpr auto checkConformance = [](Caller caller, int32_t type, uint32_t options) {
  // caller.object must stay the data argument, because scriptObject turns that same pointer back
  // into the object in both callbacks.
  return rbpdfCheckConformance(caller, type, options, caller.object, &MyTOnFontNotFoundProc,
                               &MyTOnReplaceICCProfile);
};

const MethodDefinition rows[] = {
    METHOD("CheckConformance(ConformanceType as integer, CheckOptions as integer) as integer",
           checkConformance, Silent),
};

}  // namespace

const std::span<const MethodDefinition> kConformanceMethods = rows;

}  // namespace plugin
