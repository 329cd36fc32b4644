#include "document/life.h"

#include <sys/random.h>

#include "document/cpdf.h"
#include "foundation/syntax/format.h"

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

int32_t createDocument(Context& context, const char* path) {
  Document& doc = context.doc;
  if (doc.outStream) return kCannotOpenPDF;
  std::unique_ptr<CStream> out;
  if (path && *path) {
    out = std::make_unique<CStream>();
    if (!out->Open(path, "w+b")) return kCannotOpenFile;
  } else {
    out = std::make_unique<CStream>(kMemoryStep);
  }
  if (const int32_t code = openSwapFile(context); code < 0) return code;
  doc.id = makeDocumentId();
  doc.outStream = std::move(out);
  if (!doc.info.FindDocInfoEntry(diProducer)) {
    doc.info.SetDocInfoEntry(diProducer, {}, TDualString(std::string("Vidudi ") + VIDUDI_VERSIONSTRING));
  }
  return 0;
}

int32_t checkForPages(const Context& context) {
  if (!context.HasDocument()) return kNoDocument;
  if (context.doc.closed) return kClosed;
  return context.doc.currPage || context.doc.writing ? kPageIsOpen : 0;
}

int32_t openSwapFile(Context& context) {
  const Settings& settings = context.settings;
  if (context.doc.swapFile || settings.swapLimit == 0) return 0;
  auto file = std::make_unique<TSwapFile>();
  const char* folder = settings.swapFolder.empty() ? nullptr : settings.swapFolder.c_str();
  const int32_t code = file->Create(folder, settings.swapLimit);
  if (code == 0) context.doc.swapFile = std::move(file);
  return code;
}

int32_t CPDF::CreateNewPDF(const char* path) {
  // The callback of a fatal error may start the next document before this one is discarded.
  if (isFatal(instance_.errors.last) && HaveOpenDoc()) FreePDF();
  instance_.errors.last = 0;
  return Guarded("CreateNewPDF", createDocument, path);
}

const char* CPDF::GetBuffer(uint32_t* size) {
  return Answer("GetBuffer", [&](Context& context) {
    if (!size) throw CDrvException(kNullPointer);
    *size = 0;
    if (!context.HasDocument()) throw CDrvException(kNoDocument);
    if (!context.doc.outStream->IsMemoryMode()) throw CDrvException(kNotInMemory);
    const auto contents = context.doc.outStream->Contents();
    if (contents.size() > UINT32_MAX) throw CDrvException(kOutOfMemory);
    *size = static_cast<uint32_t>(contents.size());
    return reinterpret_cast<const char*>(contents.data());
  });
}

int32_t CPDF::SetCompressionLevel(int32_t level) {
  return Guarded("SetCompressionLevel", [&](Context& context) {
    if (level < clNone || level > clMax) return kInvalidValue;
    context.settings.compressLevel = level;
    return 0;
  });
}
int32_t CPDF::GetCompressionLevel() {
  return Answer("GetCompressionLevel", [](Context& context) { return context.settings.compressLevel; });
}

int32_t CPDF::SetPDFVersion(uint32_t version) {
  return Guarded("SetPDFVersion", [&](Context& context) {
    if (version > pvPDFA_2005) return kInvalidValue;
    context.doc.pdfVersion = static_cast<int32_t>(version);
    return 0;
  });
}
int32_t CPDF::GetPDFVersion() {
  return Answer("GetPDFVersion", [](Context& context) { return context.doc.pdfVersion; });
}

}  // namespace Vidudi
