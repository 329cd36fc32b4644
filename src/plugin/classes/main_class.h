// The script class VaveraZuri: each object owns one engine instance, and a trace log while a script wants
// one.
#pragma once

#include <cstdio>

#include "api/rbpdf.h"
#include "plugin/host_interface.h"
#include "plugin/script_values.h"

namespace plugin {

// Instance data; it starts as zeros.
struct PDFData {
  IPDF* engine;  // null when it could not be created
  bool RaiseException;
  bool RaiseErrorEvent;
  FILE* trace;
  HostObject* traceFile;  // the folder item of the open trace log, with a reference
  int32_t ownError;       // of the plug-in, when that came last: the engine does not know of it
};

extern ClassDefinition mainClass;

inline PDFData& pdfData(HostObject* object) { return instanceData<PDFData>(object, mainClass); }

// The property PageCoords goes the way of the methods SetPageCoords and GetPageCoords.
intptr_t GetPageCoords(HostObject* object);
void SetPageCoords(HostObject* object, intptr_t parameter, intptr_t value);

// Writes one line and flushes it, so that the log survives a crash of the host. Nothing without a trace log.
[[gnu::format(printf, 2, 3)]] void TraceWrite(FILE* trace, const char* format, ...);
// The same for the rows of methods, which check their formats themselves and pass more than these may print.
void TraceRow(FILE* trace, const char* format, ...);

}  // namespace plugin
