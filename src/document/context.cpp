/*
 * Does the bookkeeping around one operation: it finds or makes the document, gathers warnings and
 * failures, and reports them when the work ends. A Context holds its own share of the document, so
 * the work can finish on it after a callback has had it discarded. Warnings wait until Finish or
 * DeliverWarnings passes them to Instance::ReportError, which discards the document if the error
 * stops processing.
 */
#include "document/context.h"

#include <sys/random.h>

#include <utility>

namespace Vidudi {
namespace {

uint64_t randomSeed() {
  uint64_t seed = 0;
  if (getrandom(&seed, sizeof seed, 0) != sizeof seed) seed = reinterpret_cast<uintptr_t>(&seed);
  return seed;
}

const std::shared_ptr<Document>& documentOf(Instance& instance) {
  if (!instance.current) {
    instance.current = std::make_shared<Document>();
    instance.current->useVisibleCoords = instance.settings.useVisibleCoords;
  }
  return instance.current;
}

}  // namespace

Instance::Instance() : names(randomSeed()) {}

void Instance::Discard(Document& document) noexcept {
  document.discarded = true;
  if (document.outStream) document.outStream->CloseFile();
  if (current.get() != &document) return;
  // This destroys the document when no Context holds a share of it, so it is not touched
  // afterwards.
  current.reset();
  fonts.EndConversion();
}

int32_t Instance::ReportError(Document* document, const ErrorReport& report, const char* operation) noexcept {
  bool stop = false;
  const int32_t result = reportError(errors, settings.onError, settings.errorData, report, operation, stop);
  if (!stop) return result;
  if (document) Discard(*document);
  if (current && current->outStream) errors.last = 0;  // a callback has gone on with another document
  return result;
}

Context::Context(Instance& instance, const char* operation)
    : instance_(instance),
      document_(documentOf(instance)),
      doc(*document_),
      settings(instance.settings),
      fonts(instance.fonts),
      names(instance.names),
      operation(operation) {}

// 0, or the code of the warning that stopped processing.
int32_t Context::deliverWarnings() noexcept {
  const bool wasStopped = Stopped();
  // The list is taken out first, so that no warning is delivered twice. If the document was
  // discarded before, the loop still runs to its end.
  for (const Warning& warning : std::exchange(warnings_, {})) {
    const int32_t code = instance_.ReportError(&doc, warning.report, warning.operation);
    if (Stopped() && !wasStopped) return code;
  }
  return 0;
}

void Context::DeliverWarnings() {
  // AlreadyReported passes through codeOf, so the guard returns its code without a second report.
  if (const int32_t code = deliverWarnings(); code < 0) throw AlreadyReported{code};
}

int32_t Context::Finish(int32_t result) noexcept {
  if (result >= 0 && lateFailure_ < 0) result = lateFailure_;
  // Streams keep their first error to themselves. Drawing that was lost ends the document.
  if (result >= 0 && doc.canvas && !Stopped()) {
    if (const int32_t code = doc.canvas->writer->GetError(); code < 0) result = asFatal(code);
  }
  if (!warnings_.empty()) {
    if (const int32_t code = deliverWarnings(); code < 0) return code;
  }
  if (result >= 0) return result;
  // Values kept by Fail go into the message only if the work ended with the same error number;
  // those of a failure handled on the way stay unused.
  ErrorReport report =
      failure_ && errorNumber(failure_->code) == errorNumber(result) ? *failure_ : ErrorReport(result);
  report.code = result;
  return instance_.ReportError(&doc, report, operation);
}

}  // namespace Vidudi
