// CPDF: the document engine. It implements every operation of IPDF; the operations of an area are defined in
// that area's folder (src/content, src/interactive ...), each thin: check, call, report.
//
//   int32_t CPDF::SetLineWidth(double value) {...}                    // a setting
//   int32_t CPDF::AddFontSearchPath(...) {
//     return Guarded("AddFontSearchPath", [&] { return ...; });      // reports negative codes and exceptions
//   }
//   int32_t CPDF::LineTo(double x, double y) {
//     return OnPage("LineTo", [&](CContentWriter& page) {...});       // the same, with an open page
//   }
//
// Only these operations report errors, each once and under its own name. What they call returns codes or
// throws CDrvException.
#pragma once

#include <cstdint>
#include <exception>
#include <new>

#include "document/document.h"
#include "document/error_reporter.h"
#include "foundation/errors.h"
#include "public/ipdf.h"

namespace Vidudi {

struct ImageInsertion;  // content/image/insert.cpp

class CPDF final : public IPDF {
 public:
  CPDF();
  ~CPDF() override;

#define FLAG(name, ...) int32_t name(__VA_ARGS__) override;
#define VALUE(type, name, ...) type name(__VA_ARGS__) override;
#include "public/operations/all.inc"
#undef FLAG
#undef VALUE

  // `values` fill the further placeholders of the message. Returns the code, or the fatal error that stands.
  int32_t ReportError(int32_t code, const char* operation, ...);

 private:
  // The result of the work, or the code for what it throws.
  template <typename Work>
  static int32_t codeOf(Work work);
  // Runs the work of an operation and reports its failure.
  template <typename Work>
  int32_t Guarded(const char* operation, Work work);
  // The same with the writer of the open page; without one it reports "No open page!".
  template <typename Draw>
  int32_t OnPage(const char* operation, Draw draw);

  // False also once the document has been discarded while an operation still runs.
  bool HasDocument() const { return doc_->outStream && !discarded_; }
  bool HasOpenPage() const { return doc_->currPage && !discarded_; }

  void OnNestedCall() override;
  void OnNestedReturn() override;
  void OnOutermostReturn() override;
  void setAside();
  void startNext();
  int32_t checkForPages() const;
  void restoreState(TGraphicState saved);
  int32_t endPage(const char* operation);
  int32_t writeDocument();
  void updatePageMatrix();
  int32_t beginText(const char* operation, bool isUtf16);
  template <typename Char>
  int32_t writeText(double x, double y, const Char* text, uint32_t length);
  template <typename Char>
  int32_t writeTextMatrix(const TPDFMatrix* matrix, const Char* text, uint32_t length);
  template <typename Char>
  int32_t writeAngleText(const Char* text, double angle, DEDIRO::Point center, DEDIRO::Point start);
  template <typename Char>
  double textWidth(const Char* text, uint32_t length);
  template <typename Char>
  int32_t addContinueText(const Char* text);
  template <typename Char>
  int32_t setFont(const Char* name, uint32_t style, double size, bool embed, int32_t codePage);
  template <typename Char>
  int32_t setFontEx(const Char* name, uint32_t style, double size, bool embed, int32_t codePage);
  int32_t activateFont(DRV_FONT::IFont& font, uint32_t style, bool embed);
  void emulateStyle(uint32_t style);
  int32_t reportMissingGlyphs(const char* operation);
  int32_t insertImage(CContentWriter& page, const ImageInsertion& insertion);
  int32_t openSwapFile();

  std::unique_ptr<Document> doc_;
  bool discarded_ = false;  // doc_ is released when the operations that work on it have returned
  // A callback may go on with another document. Each call from a callback has an entry here: the discarded
  // document that comes back when it returns, or null where the call works on the same document.
  std::vector<std::unique_ptr<Document>> setAside_;
  std::unique_ptr<Document> next_;  // follows the discarded one; null for a new one
  Settings settings_;
  CPDFFontManager fontManager_;
  ErrorState errors_;
  DEDIRO::Point continuePosition_;
  DEDIRO::RandomNames resourceNames_;
};

template <typename Work>
int32_t CPDF::codeOf(Work work) {
  try {
    return work();
  } catch (const DEDIRO::CDrvException& e) {
    return e.code();
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  } catch (const std::exception&) {
    return kUnknownError;
  }
}

template <typename Work>
int32_t CPDF::Guarded(const char* operation, Work work) {
  const int32_t result = codeOf(work);
  return result < 0 ? ReportError(result, operation) : result;
}

template <typename Draw>
int32_t CPDF::OnPage(const char* operation, Draw draw) {
  return Guarded(operation, [&] { return HasOpenPage() ? draw(*doc_->contentWriter) : kNoOpenPage; });
}

}  // namespace Vidudi
