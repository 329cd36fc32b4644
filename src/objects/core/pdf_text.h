// Text records as the values of a PDF file.
#pragma once

#include <string_view>

#include "foundation/stream.h"
#include "foundation/text/text.h"
#include "objects/core/object_writer.h"

namespace Vidudi {

// The key, which may be empty, and the text as a string; also for an empty text. To leave out an empty text,
// use KeyWriter::Text.
int32_t WriteEntry(const DEDIRO::TDualString& text, std::string_view key, ObjectWriter& writer);

// The bytes alone, for text that becomes the data of a stream: PDFDocEncoding, or UTF-16 with its byte-order
// mark.
int32_t WriteRaw(const DEDIRO::TDualString& text, DEDIRO::CStream& out);

}  // namespace Vidudi
