/*
 * Holds the input of a document and prepares it for the readers. An opening drops the earlier
 * input, parses the whole contents and stores the file beside a fresh record; with global files
 * on, the settings keep the file too, and a later document takes it from there when it first asks.
 * An operation gets its copy of file and record from openInput, passes it to beginImport, and
 * reads through the importer that this returns.
 */
#include "import/engine/input.h"

#include <algorithm>
#include <filesystem>
#include <system_error>
#include <utility>

#include "document/state/findings.h"
#include "document/state/structure.h"
#include "foundation/stream.h"
#include "import/document/page_copies.h"
#include "import/file/decryption.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

void addImportFile(Context& context, std::shared_ptr<const CPDFFile> file) {
  Document& doc = context.doc;
  // The version only rises: a document at 7 stays at 7 when an input with 4 is opened.
  doc.pdfVersion = std::max(doc.pdfVersion, file->GetPDFVersion());
  if (file->HasStructTree()) doc.structure->inputHasTree = true;
  doc.import->input = {std::move(file), std::make_shared<TImportFileRec>()};
}

template <class Read>
int32_t open(Context& context, int32_t passwordType, const char* password, Read readContents) {
  // This also drops the shared file, so that a failed opening cannot bring the earlier input back
  // through currentInput.
  closeImportFile(context);
  return codeOf([&] {
    const Password given{
        .text = password, .type = passwordType, .exact = context.doc.import->useExactPassword};
    const auto file = std::make_shared<const CPDFFile>(readContents(), given);
    addImportFile(context, file);
    ImportSettings& settings = *context.settings.import;
    settings.userRights = file->GetEncryptionFlags();
    if (settings.useGlobalFiles) settings.globalFile = file;
  });
}

// The input of an earlier document becomes that of this one when it is first asked for.
const OpenInput& currentInput(Context& context) {
  const std::shared_ptr<const CPDFFile>& global = context.settings.import->globalFile;
  if (!context.doc.import->input.file && global) addImportFile(context, global);
  return context.doc.import->input;
}

}  // namespace

Bytes readWholeFile(const char* path) {
  CStream file;
  std::error_code ignored;
  // Some systems open a directory like a file, hence the test before. An error in that test counts
  // as no directory, and Open decides.
  if (!path || std::filesystem::is_directory(path, ignored) || !file.Open(path, "rb")) {
    throw CDrvException(kCannotOpenFile);
  }
  const int64_t size = file.GetFileSize();
  if (size < 0) throw CDrvException(kReadFailed);
  Bytes contents(static_cast<size_t>(size));
  // An empty file gives empty contents without a read; a short read is a failure, not a shorter
  // input.
  if (size > 0 && file.ReadFile(contents.data(), size) != size) throw CDrvException(kReadFailed);
  return contents;
}

int32_t openImportFile(Context& context, const char* path, int32_t passwordType, const char* password) {
  return open(context, passwordType, password, [&] { return readWholeFile(path); });
}

int32_t openImportBuffer(Context& context, std::span<const uint8_t> buffer, int32_t passwordType,
                         const char* password) {
  return open(context, passwordType, password, [&] { return Bytes(buffer); });
}

void closeImportFile(Context& context) {
  context.doc.import->input = {};
  context.settings.import->globalFile.reset();
}

void setUseGlobalImportFiles(Context& context, bool on) {
  // Asking first lets this document take over the shared file before the settings let go of it.
  // Switched off, it still has its input, but the next document finds none.
  const OpenInput& input = currentInput(context);
  context.settings.import->useGlobalFiles = on;
  context.settings.import->globalFile = on ? input.file : nullptr;
}

OpenInput openInput(Context& context) {
  const OpenInput& input = currentInput(context);
  if (!input.file) throw CDrvException(kNoImportFile);
  return input;
}

Import beginImport(Context& context, const OpenInput& input, uint32_t flags, uint32_t flags2) {
  Import importer(context, *input.file, *input.record);
  const Decryption* decryption = input.file->GetDecryption();
  importer.flags = decryption && !decryption->HasKey() ? flags & ~ifEmbeddedFiles : flags;
  importer.flags2 = flags2;
  input.record->contentBytes = input.record->pageBytes;
  enterCurrentSet(*input.record);
  return importer;
}

void noteFindings(const Import& importer) {
  const uint32_t found = importer.file.GetDocFlags();
  importer.context.doc.findings->Add({.longName = (found & kFoundLongName) != 0,
                                      .signatureFields = (found & kFoundSignature) != 0,
                                      .opiComments = (found & kFoundInImage) != 0,
                                      .metadataStreams = (found & kFoundMetadata) != 0});
}

}  // namespace Vidudi
