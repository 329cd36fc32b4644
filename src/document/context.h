// Context: what the work of one operation has at hand. The guards of CPDF make it; the functions of all areas
// take it as their first argument, so that one area can use another in the middle of its own work.
//
//   int32_t drawStamp(Context& context, ...) {
//     if (!context.doc.canvas) return kNoOpenPage;                    // or throw CDrvException
//     if (isRestricted) context.Warn(kNoEmbedding, font.GetBaseFont()); // the work goes on
//     if (!font) return context.Fail(kRequiredFontNotFound, name);      // values for the message
//   }
//
// Nothing here calls the caller back by surprise: warnings wait until the operation ends. Work that does call
// back (progress, page breaks, parsing) asks Stopped afterwards, and expects that anything has changed. The
// document itself, with all its objects, outlives the context even when it has been discarded.
#pragma once

#include <memory>
#include <new>
#include <optional>
#include <type_traits>
#include <vector>

#include "document/document.h"
#include "document/error_reporter.h"
#include "foundation/errors.h"

namespace Vidudi {

// What an engine object is made of.
struct Instance {
  Instance();

  // The output is closed at once, so that its path is free for the next document.
  void Discard(Document& document) noexcept;
  // Discards the document, where there is one, if the error stops processing. Returns the code, or the fatal
  // error that stands.
  int32_t ReportError(Document* document, const ErrorReport& report, const char* operation) noexcept;

  Settings settings;
  CPDFFontManager fonts;
  ErrorState errors;
  DEDIRO::RandomNames names;
  std::shared_ptr<Document> current;  // null until an operation needs it
};

// Ends an operation whose failure the caller has been told of already.
struct AlreadyReported {
  int32_t code;
};

class Context {
  Instance& instance_;
  const std::shared_ptr<Document> document_;

 public:
  Context(Instance& instance, const char* operation);
  Context(const Context&) = delete;
  Context& operator=(const Context&) = delete;

  // Between CreateNewPDF and FreePDF.
  bool HasDocument() const { return doc.outStream && !doc.discarded; }
  // A callback has discarded the document: the work ends.
  bool Stopped() const { return doc.discarded; }

  // Something that the caller has to know and after which the work goes on. If the caller stops at it, the
  // operation fails.
  template <typename... Values>
  void Warn(int32_t code, const Values&... values) {
    warnings_.push_back({ErrorReport(code, {ErrorValue(values)...}), operation});
  }
  // Gives the code back, and keeps the values for its message.
  template <typename... Values>
  int32_t Fail(int32_t code, const Values&... values) {
    failure_.emplace(code, std::initializer_list<ErrorValue>{ErrorValue(values)...});
    return code;
  }
  // For a destructor, which has no result: the operation fails with this code when it ends.
  void FailLater(int32_t code) noexcept {
    if (lateFailure_ == 0) lateFailure_ = code;
  }
  // Tells the caller the warnings now: before a step that cannot be undone. Throws when that stops
  // processing.
  void DeliverWarnings();
  // FreePDF.
  void DiscardDocument() noexcept { instance_.Discard(doc); }
  // The last error is forgotten, also a fatal one.
  void ClearError() { instance_.errors.last = 0; }

  // For the guards: reports what there is to report of work that ended with this result.
  int32_t Finish(int32_t result) noexcept;

  Document& doc;
  Settings& settings;
  CPDFFontManager& fonts;
  DEDIRO::RandomNames& names;  // of resources
  const char* operation;       // the name in front of messages

 private:
  struct Warning {
    ErrorReport report;
    const char* operation;
  };
  int32_t deliverWarnings() noexcept;

  std::vector<Warning> warnings_;
  std::optional<ErrorReport> failure_;
  int32_t lateFailure_ = 0;
};

// The result of the work, 0 if it has none, or the code for what it throws.
template <typename Work>
int32_t codeOf(Work&& work) {
  try {
    if constexpr (std::is_void_v<decltype(work())>) {
      work();
      return 0;
    } else {
      return work();
    }
  } catch (const DEDIRO::CDrvException& exception) {
    return exception.code();
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  } catch (const std::exception&) {
    return kUnknownError;
  }
}

}  // namespace Vidudi
