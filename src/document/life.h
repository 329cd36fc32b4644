// The life of a document: created on an output, filled with pages, written by writer/close.h.
#pragma once

#include "document/context.h"

namespace Vidudi {

// The path is UTF-8; without one the document is written to memory.
int32_t createDocument(Context& context, const char* path);

// 0 when a page can be added now, or the document closed.
int32_t checkForPages(const Context& context);

// Makes the swap file if the settings ask for one. A document that has one keeps it as it is.
int32_t openSwapFile(Context& context);

}  // namespace Vidudi
