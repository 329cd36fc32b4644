// The guards, and the operations on errors and callbacks.
#include "document/cpdf.h"

#include <algorithm>
#include <string_view>

#include "document/page_list.h"
#include "document/state/protection.h"

namespace Vidudi {
namespace {

#define OPERATION(...)
#define DIRECT(...)
#define QUESTION(name) #name,
constexpr std::string_view kQuestions[] = {
#include "public/operations/all.inc"
};

// The forms of an operation for 8-bit text and for UTF-16 may report under one name, without the last letter.
bool isNamed(std::string_view row, std::string_view operation) {
  if (!row.starts_with(operation)) return false;
  row.remove_prefix(operation.size());
  return row.empty() || row == "A" || row == "W";
}

// A progress callback finds the objects numbered and some of them written. Whatever it changed would leave
// references that lead nowhere, so it may only ask questions.
bool comesTooLate(const Document& doc, std::string_view operation) {
  if (!doc.writing || doc.closed || doc.protection->waiting) return false;
  return std::ranges::none_of(kQuestions, [&](std::string_view row) { return isNamed(row, operation); });
}

// These stand between the deletions of a loop, and look at no destination.
bool leavesDeletionsOpen(std::string_view operation) {
  return operation == "DeletePage" || operation == "GetPageCount";
}

}  // namespace

CPDF::~CPDF() = default;

CPDF::Entry::~Entry() {
  if (--pdf_.entries_ == 0 && pdf_.deletePending_) delete &pdf_;
}

void CPDF::DeleteWhenIdle() {
  const Entry entry(*this);
  SetOnErrorProc(nullptr, nullptr);
  SetOnPageBreakProc(nullptr, nullptr);
  SetProgressProc(nullptr, nullptr, nullptr);
  FreePDF();
  deletePending_ = true;
}

int32_t CPDF::run(const char* operation, void* closure, int32_t (*work)(void*, Context&)) noexcept {
  const Entry entry(*this);
  try {
    Context context(instance_, operation);
    try {
      return context.Finish(codeOf([&] {
        if (comesTooLate(context.doc, operation)) return kPageIsOpen;
        if (hasDeletions(context.doc) && !leavesDeletionsOpen(operation)) followDeletions(context.doc);
        return work(closure, context);
      }));
    } catch (const AlreadyReported& stop) {
      return stop.code;
    } catch (...) {  // of a callback
      return context.Finish(kUnknownError);
    }
  } catch (const std::bad_alloc&) {  // not even an empty document could be made
    return instance_.ReportError(nullptr, ErrorReport(kOutOfMemory), operation);
  }
}

// What follows cannot fail, and works also when memory has run out.

int32_t CPDF::FreePDF() {
  if (instance_.current) instance_.Discard(*instance_.current);
  return 0;
}

int32_t CPDF::HaveOpenDoc() { return instance_.current && instance_.current->outStream; }

const char* CPDF::GetErrorMessage() { return lastErrorMessage(instance_.errors); }

int32_t CPDF::SetErrorMode(uint32_t mode) {
  instance_.errors.mode = mode;
  return 0;
}
uint32_t CPDF::GetErrorMode() { return instance_.errors.mode; }

int32_t CPDF::SetOnErrorProc(const void* data, TErrorProc onError) {
  instance_.settings.errorData = data;
  instance_.settings.onError = onError;
  return 0;
}

int32_t CPDF::SetOnPageBreakProc(const void* data, TOnPageBreakProc onPageBreak) {
  instance_.settings.pageBreakData = data;
  instance_.settings.onPageBreak = onPageBreak;
  return 0;
}

int32_t CPDF::SetProgressProc(const void* data, TInitProgressProc onStart, TProgressProc onPage) {
  instance_.settings.progressData = data;
  instance_.settings.onProgressStart = onStart;
  instance_.settings.onPage = onPage;
  return 0;
}

}  // namespace Vidudi
