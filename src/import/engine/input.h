// The open input. An engine has at most one; it is closed by the next one and with the document, unless the
// caller keeps it for the following documents.
//
//   throwIfFailed(openImportFile(context, path, ptOpen, password));
//   context.settings.import->flags = ifImportAll | ifImportAsPage;
//   throwIfFailed(importPDFFile(context, 1, 1, 1));           // import/engine/whole_file.h
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "document/context.h"
#include "foundation/buffer.h"
#include "import/document/import.h"
#include "public/constants.h"

namespace Vidudi {

// An operation holds a copy while it works: a callback may close the input.
struct OpenInput {
  std::shared_ptr<const CPDFFile> file;
  std::shared_ptr<TImportFileRec> record;
};

struct ImportState {
  OpenInput input;
  bool useExactPassword = true;
  bool isMarkedTrapped = false;  // because all pages come from files that are
};

struct ImportSettings {
  uint32_t flags = ifImportAll;
  uint32_t flags2 = 0;
  uint32_t userRights = 0;  // withheld by the input that was opened last
  bool useGlobalFiles = false;
  std::shared_ptr<const CPDFFile> globalFile;  // the open input, while it is to outlive the document
};

// The path is UTF-8, the password Mac Roman or null. The input is read whole, so that its file may be
// overwritten while it is open. After a failure no input is open.
int32_t openImportFile(Context& context, const char* path, int32_t passwordType, const char* password);
int32_t openImportBuffer(Context& context, std::span<const uint8_t> buffer, int32_t passwordType,
                         const char* password);
void closeImportFile(Context& context);
void setUseGlobalImportFiles(Context& context, bool on);

// Throws kNoImportFile.
OpenInput openInput(Context& context);

// What the readers get. Attachments that are locked are left out whatever the flags say.
Import beginImport(Context& context, const OpenInput& input, uint32_t flags, uint32_t flags2);
// Adds what the readers have met to the findings of the document.
void noteFindings(const Import& importer);

// Throws.
DEDIRO::Bytes readWholeFile(const char* path);

}  // namespace Vidudi
