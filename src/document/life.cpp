#include "document/life.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include "document/cpdf.h"
#include "document/state/protection.h"
#include "foundation/text/encoding.h"
#include "security/octets.h"
#include "security/random.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr int32_t kClosed = withType(E_SYNTAX_ERROR, kNoDocument);  // not fatal: GetBuffer still has the file
constexpr uint32_t kMemoryStep = 65536;
constexpr const char* kCreate = "w+be";
constexpr size_t kFileBuffer = 256 * 1024;

// Null when the file cannot be created.
std::unique_ptr<CStream> createFile(const char* path) {
  auto out = std::make_unique<CStream>();
  if (!path || !out->Open(path, kCreate)) return nullptr;
  out->SetFileBuffer(kFileBuffer);
  return out;
}

void setDefaultProducer(CPDFDocInfo& info) {
  if (info.FindDocInfoEntry(diProducer)) return;
  info.SetDocInfoEntry(diProducer, {}, TDualString(std::string("Vidudi ") + VIDUDI_VERSIONSTRING));
}

int32_t beginDocument(Context& context, std::unique_ptr<CStream> out) {
  Document& doc = context.doc;
  const Settings& settings = context.settings;
  if (const int32_t code = openSwapFile(doc, settings.swapFolder, settings.swapLimit); code < 0) return code;
  doc.id = makeDocumentId();
  setDefaultProducer(doc.info);
  doc.outStream = std::move(out);
  return 0;
}

int32_t beginOnFile(Context& context, FILE* file) {
  if (context.doc.outStream) return kCannotOpenPDF;
  if (!file) return kNullOutputStream;
  auto out = std::make_unique<CStream>();
  out->SetFile(file);
  return beginDocument(context, std::move(out));
}

// The file that waits for its signature stays in the memory of the output.
int32_t redirectSignedFile(Document& doc, const char* path) {
  doc.outStream->CloseFile();
  const bool isOpen = path && doc.outStream->Open(path, kCreate);
  doc.protection->outputWasMemory = !isOpen;
  return isOpen ? 0 : kCannotOpenFile;
}

int32_t openOutputFile(Context& context, const char* path) {
  Document& doc = context.doc;
  if (!context.HasDocument()) return kNoDocument;
  if (doc.protection->waiting) return redirectSignedFile(doc, path);
  if (doc.writing) return checkForPages(context);  // the output is in use, or holds the finished file
  doc.outStream = std::make_unique<CStream>(kMemoryStep);
  auto file = createFile(path);
  if (!file) return kCannotOpenFile;
  doc.outStream = std::move(file);
  return 0;
}

std::string utf8Path(const char16_t* path) { return path ? UnicodeToUTF8(path) : std::string(); }

// The callback of a fatal error may start the next document before this one is discarded.
void forgetError(Instance& instance) {
  const std::shared_ptr<Document> document = instance.current;
  if (isFatal(instance.errors.last) && document && document->outStream) instance.Discard(*document);
  instance.errors.last = 0;
}

int32_t setAllocBy(Context& context, int32_t kilobytes) {
  constexpr int32_t kMostKilobytes = INT32_MAX / 1024;
  const bool isTooLarge = kilobytes > kMostKilobytes;
  const int32_t taken = isTooLarge ? 1024 : std::max(kilobytes, 1);
  context.settings.allocBy = static_cast<uint32_t>(taken) * 1024;
  return isTooLarge ? 1000 : taken;  // callers know the megabyte by this answer
}

}  // namespace

std::string makeDocumentId() {
  Octets bytes(16);
  RandBytes(bytes);
  return upperHexOf(bytes);
}

int32_t createDocument(Context& context, const char* path) {
  if (context.doc.outStream) return kCannotOpenPDF;
  auto out = path && *path ? createFile(path) : std::make_unique<CStream>(kMemoryStep);
  return out ? beginDocument(context, std::move(out)) : kCannotOpenFile;
}

int32_t checkForPages(const Context& context) {
  if (!context.HasDocument()) return kNoDocument;
  if (context.doc.closed) return kClosed;
  return context.doc.canvas || context.doc.writing ? kPageIsOpen : 0;
}

int32_t openSwapFile(Document& doc, const std::string& folder, int64_t limit) {
  if (doc.swapFile || limit == 0) return 0;
  auto file = std::make_unique<TSwapFile>();
  const int32_t code = file->Create(folder.empty() ? nullptr : folder.c_str(), limit);
  if (code == 0) doc.swapFile = std::move(file);
  return code;
}

int32_t CPDF::CreateNewPDF(const char* path) {
  forgetError(instance_);
  return Guarded("CreateNewPDF", createDocument, path);
}
int32_t CPDF::CreateNewPDFW(const char16_t* path) {
  forgetError(instance_);
  return Guarded("CreateNewPDF",
                 [&](Context& context) { return createDocument(context, utf8Path(path).c_str()); });
}
int32_t CPDF::BeginDoc(FILE* file) {
  forgetError(instance_);
  return Guarded("BeginDoc", beginOnFile, file);
}

int32_t CPDF::SetDefaultProducer() {
  return Guarded("SetDefaultProducer", [](Context& context) {
    context.ClearError();
    setDefaultProducer(context.doc.info);
  });
}

int32_t CPDF::OpenOutputFile(const char* path) { return Guarded("OpenOutputFile", openOutputFile, path); }
int32_t CPDF::OpenOutputFileW(const char16_t* path) {
  return Guarded("OpenOutputFile",
                 [&](Context& context) { return openOutputFile(context, utf8Path(path).c_str()); });
}

int32_t CPDF::SetAllocBy(int32_t kilobytes) { return Guarded("SetAllocBy", setAllocBy, kilobytes); }
int32_t CPDF::GetAllocBy() {
  return Guarded("GetAllocBy", [](Context& context) { return context.settings.allocBy; });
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
