#include "document/cpdf.h"

#include <sys/random.h>

#include <cstdarg>

namespace Vidudi {
namespace {

uint64_t randomSeed() {
  uint64_t seed = 0;
  if (getrandom(&seed, sizeof seed, 0) != sizeof seed) seed = reinterpret_cast<uintptr_t>(&seed);
  return seed;
}

}  // namespace

CPDF::CPDF() : doc_(std::make_unique<Document>()), resourceNames_(randomSeed()) {}
CPDF::~CPDF() = default;

int32_t CPDF::ReportError(int32_t code, const char* operation, ...) {
  bool stop = false;
  va_list values;
  va_start(values, operation);
  const int32_t result =
      reportError(errors_, settings_.onError, settings_.errorData, code, operation, values, stop);
  va_end(values);
  if (stop) FreePDF();
  return result;
}

int32_t CPDF::FreePDF() {
  discarded_ = true;
  return 0;
}

void CPDF::startNext() {
  doc_ = next_ ? std::move(next_) : std::make_unique<Document>();
  discarded_ = false;
  if (doc_->outStream) errors_.last = 0;  // the error that ended the old document
}

void CPDF::setAside() {
  setAside_.back() = std::move(doc_);
  startNext();
}

void CPDF::OnNestedCall() {
  setAside_.emplace_back();
  if (discarded_) setAside();
}

void CPDF::OnNestedReturn() {
  std::unique_ptr<Document> outer = std::move(setAside_.back());
  setAside_.pop_back();
  if (!outer) return;
  if (!discarded_) next_ = std::move(doc_);
  doc_ = std::move(outer);
  discarded_ = true;
}

void CPDF::OnOutermostReturn() {
  if (discarded_) startNext();
}

const char* CPDF::GetErrorMessage() { return lastErrorMessage(errors_); }

int32_t CPDF::SetErrorMode(uint32_t mode) { return errors_.mode = mode, 0; }
uint32_t CPDF::GetErrorMode() { return errors_.mode; }

int32_t CPDF::SetOnErrorProc(const void* data, TErrorProc onError) {
  settings_.errorData = data;
  settings_.onError = onError;
  return 0;
}

int32_t CPDF::SetOnPageBreakProc(const void* data, TOnPageBreakProc onPageBreak) {
  settings_.pageBreakData = data;
  settings_.onPageBreak = onPageBreak;
  return 0;
}

int32_t CPDF::SetProgressProc(const void* data, TInitProgressProc onStart, TProgressProc onPage) {
  settings_.progressData = data;
  settings_.onProgressStart = onStart;
  settings_.onPage = onPage;
  return 0;
}

int32_t CPDF::SetCompressionLevel(int32_t level) {
  if (level < 0 || level > 3) return ReportError(kInvalidValue, "SetCompressionLevel");
  return settings_.compressLevel = level, 0;
}
int32_t CPDF::GetCompressionLevel() { return settings_.compressLevel; }

int32_t CPDF::SetPDFVersion(uint32_t version) {
  if (version > 14) return ReportError(kInvalidValue, "SetPDFVersion");
  return doc_->pdfVersion = static_cast<int32_t>(version), 0;
}
int32_t CPDF::GetPDFVersion() { return doc_->pdfVersion; }

}  // namespace Vidudi
