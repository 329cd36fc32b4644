/*
 * Ties the life of a script object to that of an engine instance and keeps the optional trace log.
 * The constructor creates the engine and connects it to the events that the script handles, with
 * the host object as the callbacks' user data; the destructor silences errors, deletes the engine
 * and closes the log. Both trace functions end in writeLine, which does nothing while no log is
 * open.
 */
#include "plugin/classes/main_class.h"

#include <cstdarg>
#include <cstdlib>
#include <string_view>
#include <utility>

#include "plugin/boundary.h"
#include "plugin/events.h"
#include "plugin/script_errors.h"
#include "plugin/script_values.h"

namespace plugin {

namespace {

// Without a log, or when formatting fails, the length is negative and there is no text to free.
[[gnu::format(printf, 2, 0)]] void writeLine(FILE* trace, const char* format, va_list arguments) {
  char* text = nullptr;
  const int length = trace ? vasprintf(&text, format, arguments) : -1;
  if (length < 0) return;
  // One call is one line, whatever its texts hold.
  std::string_view line(text, static_cast<size_t>(length));
  // Looks at the format and not at the text, so a line break that ends an argument is still
  // escaped. With "%s\n" and the argument "a\n", the log gets a, a visible \n and one real line
  // end.
  if (std::string_view(format).ends_with('\n')) line.remove_suffix(1);
  for (const char c : line) {
    if (c == '\n' || c == '\r') {
      std::fputs(c == '\n' ? "\\n" : "\\r", trace);
    } else if (static_cast<uint8_t>(c) < ' ') {
      // A tab, for example, is written as \x09. The cast matters where char is signed: bytes of
      // 0x80 and above would be negative, count as control characters and break up UTF-8 text.
      std::fprintf(trace, "\\x%02X", c);
    } else {
      std::fputc(c, trace);
    }
  }
  std::fputc('\n', trace);
  std::free(text);
  std::fflush(trace);
}

void PDFConstructor(HostObject* object) {
  PDFData& pdf = pdfData(object);
  pdf.engine = contained(&rbpdfCreateInstance);  // the object's methods report a failure
  if (!pdf.engine) return;
  // A new object reports errors in one way: through the Error event if the script handles it, else
  // by exceptions. Both flags are plain properties, so a script may change this later.
  pdf.RaiseErrorEvent = MainEvents::handler<"Error">(object) != nullptr;
  pdf.RaiseException = !pdf.RaiseErrorEvent;
  rbpdfSetOnErrorProc(pdf.engine, object, &MyTErrorProc);
  // Callbacks are set just for events with a handler. The two progress callbacks go in together,
  // so one handler is enough to connect both.
  if (MainEvents::handler<"PageBreak">(object))
    rbpdfSetOnPageBreakProc(pdf.engine, object, &MyTOnPageBreakProc);
  if (MainEvents::handler<"InitProgress">(object) || MainEvents::handler<"Progress">(object))
    rbpdfSetProgressProc(pdf.engine, object, &MyInitProgressProc, &MyProgressProc);
}

void closeTrace(PDFData& pdf) {
  // Both fields are emptied as they are read, so closing twice does no harm and the item's
  // reference is released once.
  if (FILE* trace = std::exchange(pdf.trace, nullptr)) std::fclose(trace);
  ObjectRef::adopt(std::exchange(pdf.traceFile, nullptr));
}

void PDFDestructor(HostObject* object) {
  PDFData& pdf = pdfData(object);
  TraceWrite(pdf.trace, "%s\n", "PDFDestructor");
  // Nobody is left to hear of an error.
  pdf.RaiseErrorEvent = pdf.RaiseException = false;
  // The field is null before the deletion starts, so nothing that runs meanwhile finds a
  // half-deleted engine in it.
  rbpdfDeleteInstance(std::exchange(pdf.engine, nullptr));
  closeTrace(pdf);
}

// An item whose file cannot be made leaves the log as it is.
void SetTraceFile(HostObject* object, intptr_t, HostObject* item) {
  PDFData& pdf = pdfData(object);
  if (!item) return closeTrace(pdf);
  FILE* trace = contained([&] { return std::fopen(FolderItemToPath(item).c_str(), "wb"); });
  if (!trace) return;
  closeTrace(pdf);
  pdf.trace = trace;
  // Keeps a reference of its own on the item, which closeTrace gives back.
  pdf.traceFile = ObjectRef(item).release();
}

// The log's stream is no object of the host.
HostObject* GetTraceHandle(HostObject*) { return nullptr; }

PropertyDefinition properties[] = {
    FIELD("RaiseException", "Boolean", PDFData, RaiseException),
    FIELD("RaiseErrorEvent", "Boolean", PDFData, RaiseErrorEvent),
    READ_ONLY_FIELD("Handle", "Integer", PDFData, engine),
    PROPERTY("PageCoords", "Integer", &GetPageCoords, &SetPageCoords),
    SET_FIELD("TraceFile", "Folderitem", PDFData, traceFile, &SetTraceFile),
    READ_ONLY("TraceHandle", "Folderitem", &GetTraceHandle),
};

}  // namespace

void TraceWrite(FILE* trace, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  writeLine(trace, format, arguments);
  va_end(arguments);
}

void TraceRow(FILE* trace, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  writeLine(trace, format, arguments);
  va_end(arguments);
}

ClassDefinition mainClass = {
    .name = "VaveraZuri",
    .dataSize = sizeof(PDFData),
    .constructor = &PDFConstructor,
    .destructor = &PDFDestructor,
    .properties = properties,
    .events = MainEvents::records,
};

}  // namespace plugin
