/*
 * Passes the engine's page break and progress callbacks on to the script. Each takes the script
 * object from the user data, writes a trace line and then raises its event; without an object it
 * does neither, and returns 0 if it has a result.
 */
#include "plugin/events.h"

#include "plugin/classes/main_class.h"
#include "plugin/numbers.h"

namespace plugin {

int32_t MyTOnPageBreakProc(const void* data, double lastX, double lastY, int32_t pageBreak) {
  HostObject* object = scriptObject(data);
  if (!object) return 0;
  TraceWrite(pdfData(object).trace, "%s with LastPosX: %f, LastPosY: %f PageBreak: %d\n",
             "MyTOnPageBreakProc", lastX, lastY, pageBreak);
  // The trace shows the engine's number, the script gets a Boolean: 2 is traced as 2 and raised as
  // true.
  return toInt32(MainEvents::raise<"PageBreak">(object, lastX, lastY, pageBreak != 0));
}

void MyInitProgressProc(const void* data, int32_t kind, int32_t maximum) {
  HostObject* object = scriptObject(data);
  if (!object) return;
  TraceWrite(pdfData(object).trace, "%s with ProgType: %d, MaxCount: %d\n", "MyInitProgressProc", kind,
             maximum);
  MainEvents::raise<"InitProgress">(object, kind, maximum);
}

int32_t MyProgressProc(const void* data, int32_t page) {
  HostObject* object = scriptObject(data);
  if (!object) return 0;
  TraceWrite(pdfData(object).trace, "%s with ActivePage: %d\n", "MyProgressProc", page);
  return toInt32(MainEvents::raise<"Progress">(object, page));
}

}  // namespace plugin
