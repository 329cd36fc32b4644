// IPDF: every operation of the engine, by area, as an abstract interface. CPDF implements it.
//
// An operation is declared once, as a row of public/operations/*.inc:
//   FLAG(LineTo, double x, double y)            0 or a negative error code; callers see success or failure
//   VALUE(int32_t, GetPageCount)                the result itself
// The row declares it here and in CPDF, and makes the flat function rbpdfLineTo of api/rbpdf.h.
#pragma once

#include <cstdint>

#include "public/records.h"

namespace Vidudi {

class IPDF {
 public:
  virtual ~IPDF() = default;

#define FLAG(name, ...) virtual int32_t name(__VA_ARGS__) = 0;
#define VALUE(type, name, ...) virtual type name(__VA_ARGS__) = 0;
#include "public/operations/all.inc"
#undef FLAG
#undef VALUE

  // Calls from outside that are running now. A callback can call in again and discard the document while an
  // operation still works on it, so its objects are released when the outermost call returns.
  class Entry {
   public:
    explicit Entry(IPDF* pdf) : pdf_(pdf) {
      if (pdf_->entries_ > 0) pdf_->OnNestedCall();
      ++pdf_->entries_;
    }
    Entry(const Entry&) = delete;
    Entry& operator=(const Entry&) = delete;
    ~Entry() {
      const bool isOutermost = --pdf_->entries_ == 0;
      isOutermost ? pdf_->OnOutermostReturn() : pdf_->OnNestedReturn();
      if (isOutermost && pdf_->deletePending_) delete pdf_;
    }

   private:
    IPDF* pdf_;
  };

  // Deletes the instance, at once or when the running call returns. Until then no callback is called any
  // more: what their user data points to may be gone.
  static void DeleteWhenIdle(IPDF* pdf) {
    Entry entry(pdf);
    pdf->SetOnErrorProc(nullptr, nullptr);
    pdf->SetOnPageBreakProc(nullptr, nullptr);
    pdf->SetProgressProc(nullptr, nullptr, nullptr);
    pdf->FreePDF();
    pdf->deletePending_ = true;
  }

 protected:
  // Around a call from a callback.
  virtual void OnNestedCall() = 0;
  virtual void OnNestedReturn() = 0;
  virtual void OnOutermostReturn() = 0;

 private:
  int32_t entries_ = 0;
  bool deletePending_ = false;
};

}  // namespace Vidudi
