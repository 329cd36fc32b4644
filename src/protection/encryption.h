// Closing a document with the standard security handler.
#pragma once

#include <memory>
#include <string>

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

// Where a file is written.
struct Output {
  DEDIRO::CStream& stream;
  const std::string& id;  // 32 hexadecimal digits
  int32_t& pdfVersion;    // is raised to what the cipher needs
  int32_t compressLevel = clDefault;
};

// Without `encryption` the plain writer. Throws, and changes nothing, for settings that do not exist.
std::unique_ptr<DocumentWriter> makeWriter(const Output& output, const Encryption* encryption);
// For the output of the document.
std::unique_ptr<DocumentWriter> makeWriter(Context& context, const Encryption* encryption);

// CloseFileEx, and without `encryption` CloseFile.
int32_t closeProtected(Context& context, const Encryption* encryption);

}  // namespace Vidudi
