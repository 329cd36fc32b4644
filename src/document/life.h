// The life of a document: created on an output, filled with pages, written by writer/close.h.
#pragma once

#include <string>

#include "document/context.h"

namespace Vidudi {

// The path is UTF-8; without one the document is written to memory.
int32_t createDocument(Context& context, const char* path);

// 32 hexadecimal digits that no other file has.
std::string makeDocumentId();

// 0 when a page can be added now, or the document closed.
int32_t checkForPages(const Context& context);

// A document that has a swap file keeps it as it is; with a limit of 0 bytes it needs none.
int32_t openSwapFile(Document& doc, const std::string& folder, int64_t limit);

}  // namespace Vidudi
