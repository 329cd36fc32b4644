// The other document that the last chapters import, read and protect: an invoice, which is made in memory.
#pragma once

#include "tour.h"

namespace tour {

// The document is still open.
Tour makeInvoice(script::Host& host);
// Closes the document.
Value bytesOf(const Tour& document);
// A new document with the pages of the file.
Tour reopen(script::Host& host, const Value& file);

// The first page of a file, as a template.
Value importPage(Tour& tour, const Value& file, const char* password = "");
// As a sheet of paper.
void placePage(Tour& tour, const Value& page, Point corner, double width);

}  // namespace tour
