// Closing a document with the standard security handler.
#pragma once

#include <memory>
#include <string_view>

#include "document/context.h"
#include "writer/document_writer.h"

namespace Vidudi {

// The passwords are Mac Roman and stay the caller's; null is an empty one.
struct Encryption {
  const char* openPassword = nullptr;
  const char* ownerPassword = nullptr;
  int32_t keyLength = kl128bit;
  uint32_t restrictions = rsDenyNothing;
};

// The writer for the document's output: without `encryption` the plain one. It raises the version of the
// document to what the cipher needs. Throws, and leaves the document as it is, for settings that do not
// exist.
std::unique_ptr<DocumentWriter> makeWriter(Context& context, const Encryption* encryption);

// CloseFileEx, and without `encryption` CloseFile.
int32_t closeProtected(Context& context, const Encryption* encryption);

}  // namespace Vidudi
