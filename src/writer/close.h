// Closing a document: it is numbered and written to its output in one pass.
//
// closeDocument does all of it. Whoever encrypts or signs calls the phases:
//
//   if (const int32_t code = beginClose(context); code < 0) return code;
//   ...                                    // a signature field, on the page that now exists
//   EncryptingWriter writer(...);          // a DocumentWriter on context.doc.outStream
//   if (const int32_t code = writeDocument(context, writer); code < 0) return code;
//   ...                                    // the file is complete and open: fill in the signature
//   return finishClose(context);
#pragma once

#include <cstdint>

#include "document/context.h"
#include "writer/document_writer.h"

namespace Vidudi {

// A document in a file is discarded afterwards; one in memory stays for GetBuffer.
int32_t closeDocument(Context& context);

// Refuses a document that cannot be closed now, and leaves it as it is. One without pages gets an empty one.
int32_t beginClose(Context& context);

// Makes the appearances, numbers the objects and writes the file. It calls the progress callbacks. There is
// no way back from here: every failure is fatal.
int32_t writeDocument(Context& context, DocumentWriter& writer);

// Delivers the warnings, and closes the file or keeps the memory. Every failure is fatal.
int32_t finishClose(Context& context);

}  // namespace Vidudi
