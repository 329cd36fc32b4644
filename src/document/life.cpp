// The life of a document: created on an output, filled with pages, written by CloseFile in one pass.
#include <sys/random.h>

#include <ctime>

#include "document/cpdf.h"
#include "foundation/syntax/format.h"
#include "objects/core/key_writer.h"
#include "objects/core/object_tree.h"
#include "objects/core/pdf_date.h"
#include "writer/document_writer.h"
#include "writer/page_tree.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr int32_t kClosed = withType(E_SYNTAX_ERROR, kNoDocument);  // not fatal: GetBuffer still has the file
constexpr uint32_t kMemoryStep = 65536;

std::string makeDocumentId() {
  uint32_t words[4] = {};
  if (getrandom(words, sizeof words, 0) != sizeof words) throw CDrvException(kUnknownError);
  char id[33];
  FormatStr(id, id + 32, "%.8X%.8X%.8X%.8X", words[0], words[1], words[2], words[3]);
  return id;
}

}  // namespace

int32_t CPDF::CreateNewPDF(const char* path) {
  // The callback of a fatal error may start the next document before this one is discarded.
  if (isFatal(errors_.last) && HasDocument() && !setAside_.empty()) setAside();
  errors_.last = 0;
  return Guarded("CreateNewPDF", [&] {
    if (doc_->outStream) return kCannotOpenPDF;
    std::unique_ptr<CStream> out;
    if (path && *path) {
      out = std::make_unique<CStream>();
      if (!out->Open(path, "w+b")) return kCannotOpenFile;
    } else {
      out = std::make_unique<CStream>(kMemoryStep);
    }
    if (const int32_t code = openSwapFile(); code < 0) return code;
    doc_->id = makeDocumentId();
    doc_->outStream = std::move(out);
    if (!doc_->info.FindDocInfoEntry(diProducer)) {
      doc_->info.SetDocInfoEntry(diProducer, {}, TDualString(std::string("Vidudi ") + VIDUDI_VERSIONSTRING));
    }
    return 0;
  });
}

int32_t CPDF::HaveOpenDoc() { return HasDocument(); }

// Whether a page can be added now, or the document closed.
int32_t CPDF::checkForPages() const {
  if (!HasDocument()) return kNoDocument;
  if (doc_->closed) return kClosed;
  return HasOpenPage() || doc_->writing ? kPageIsOpen : 0;
}

int32_t CPDF::CloseFile() {
  if (const int32_t code = checkForPages(); code < 0) return ReportError(code, "CloseFile");
  errors_.last = 0;
  if (doc_->pages.empty()) {
    if (const int32_t code = Append(); code < 0) return code;
    if (const int32_t code = EndPage(); code < 0) return code;
  }
  doc_->writing = true;
  const int32_t result = codeOf([this] {
    const int32_t code = writeDocument();
    // What the C library still holds back may be what a full disk refuses.
    return code < 0 ? code : doc_->outStream->CloseFile();
  });
  if (result < 0)
    return ReportError(errorCode(static_cast<uint32_t>(-result) | E_FATAL_ERROR, 0), "CloseFile");
  if (doc_->outStream->IsMemoryMode()) return doc_->closed = true, 0;
  return FreePDF();
}

int32_t CPDF::writeDocument() {
  CStream& out = *doc_->outStream;
  DocumentWriter writer(out, settings_.compressLevel);
  if (const int32_t code = writer.WriteHeader(doc_->pdfVersion); code < 0) return code;

  // The first page and all that it uses are numbered last, together with the catalogue.
  auto& pages = doc_->pages;
  DocumentWriter::Numbers numbers;
  uint32_t next = NumberObjects(*pages[0], 1, true, false);
  for (size_t i = 1; i < pages.size(); ++i) next = NumberObjects(*pages[i], next, false, true);
  PageTree tree;
  next = tree.Number(pages, next);
  next = NumberObjects(doc_->info, next, false, true);
  numbers.info = doc_->info.GetNumber();
  numbers.first = numbers.root = next++;
  numbers.end = NumberObjects(*pages[0], next, true, true);
  for (const auto& page : pages) writer.pageNumbers.push_back(page->GetNumber());
  writer.writeDate.AssignAnsi(FormatPDFDate(std::time(nullptr)));
  writer.SetNumbers(numbers);

  ObjectDict catalogue(writer, numbers.root);
  catalogue.Name("/Type", "/Catalog");
  catalogue.Ref("/Pages", tree.GetRoot());
  catalogue.End();
  if (const int32_t code = writer.ReserveFirstXRef(); code < 0) return code;

  if (settings_.onProgressStart) {
    settings_.onProgressStart(settings_.progressData, 1, static_cast<int32_t>(pages.size()));
  }
  for (size_t i = 0; i < pages.size(); ++i) {
    if (settings_.onPage && settings_.onPage(settings_.progressData, static_cast<int32_t>(i + 1)))
      return kCanceled;
    if (discarded_) return kCanceled;
    if (const int32_t code = WriteObjects(*pages[i], writer); code < 0) return code;
  }
  if (const int32_t code = tree.Write(pages, writer); code < 0) return code;

  doc_->info.pdfVersion = doc_->pdfVersion;
  if (const int32_t code = WriteObjects(doc_->info, writer); code < 0) return code;
  return writer.WriteXRefAndTrailer(doc_->id);
}

const char* CPDF::GetBuffer(uint32_t* size) {
  if (!size) return ReportError(kNullPointer, "GetBuffer"), nullptr;
  *size = 0;
  if (!HasDocument()) return ReportError(kNoDocument, "GetBuffer"), nullptr;
  if (!doc_->outStream->IsMemoryMode()) return ReportError(kNotInMemory, "GetBuffer"), nullptr;
  const auto contents = doc_->outStream->Contents();
  if (contents.size() > UINT32_MAX) return ReportError(kOutOfMemory, "GetBuffer"), nullptr;
  *size = static_cast<uint32_t>(contents.size());
  return reinterpret_cast<const char*>(contents.data());
}

}  // namespace Vidudi
