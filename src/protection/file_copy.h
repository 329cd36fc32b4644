// Writing a file anew with all that it has: every object is copied as it stands, also what the engine knows
// nothing of. Only the object numbers change, and how strings and streams are encrypted.
#pragma once

#include "document/context.h"
#include "import/document/pdf_file.h"
#include "writer/document_writer.h"

namespace Vidudi {

// Tells the progress callback of each page. Throws where a copy would lose something: objects that the file
// should have, or a signature, which covers the bytes of the file.
void copyFile(Context& context, const CPDFFile& input, DocumentWriter& writer, int32_t pdfVersion,
              const std::string& id);

}  // namespace Vidudi
