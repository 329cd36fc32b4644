// The size of pages. A size holds for the open page and for all that follow.
#include <array>
#include <cmath>

#include "document/cpdf.h"

namespace Vidudi {
namespace {

struct PageFormat {
  int32_t width, height;
};
// By the script's pf constants.
constexpr std::array<PageFormat, 20> kPageFormats = {{
    {842, 1191}, {595, 842}, {419, 595}, {709, 1001}, {499, 709},  {354, 499}, {918, 1298},
    {649, 918},  {459, 649}, {323, 459}, {323, 649},  {312, 624},  {624, 879}, {439, 624},
    {312, 439},  {312, 624}, {439, 632}, {317, 632},  {612, 1008}, {612, 792},
}};

// Smaller ones would be written as 0.
bool isPageSize(double value) { return value >= 0.00001 && !std::isinf(value); }

}  // namespace

int32_t CPDF::GetPageCount() { return static_cast<int32_t>(doc_->pages.size()); }

int32_t CPDF::SetPageFormat(uint32_t format) {
  if (format >= kPageFormats.size()) return ReportError(kUnknownConstant, "SetPageFormat");
  SetPageWidth(kPageFormats[format].width);
  return SetPageHeight(kPageFormats[format].height);
}

int32_t CPDF::SetPageWidth(double value) {
  if (!isPageSize(value)) return ReportError(kInvalidValue, "SetPageWidth");
  const auto resize = [value](Box& box) { box[0] = box[1] = 0, box[2] = value; };
  resize(doc_->pageFormat);
  if (HasOpenPage()) resize(doc_->currPage->mediaBox);
  updatePageMatrix();
  return 0;
}

int32_t CPDF::SetPageHeight(double value) {
  if (!isPageSize(value)) return ReportError(kInvalidValue, "SetPageHeight");
  const auto resize = [value](Box& box) { box[0] = box[1] = 0, box[3] = value; };
  resize(doc_->pageFormat);
  if (HasOpenPage()) resize(doc_->currPage->mediaBox);
  updatePageMatrix();
  return 0;
}

double CPDF::GetPageWidth() {
  const Box& box = HasOpenPage() ? doc_->currPage->mediaBox : doc_->pageFormat;
  return box[2] - box[0];
}

double CPDF::GetPageHeight() {
  const Box& box = HasOpenPage() ? doc_->currPage->mediaBox : doc_->pageFormat;
  return box[3] - box[1];
}

int32_t CPDF::SetPageCoords(int32_t mode) {
  if (mode != pcBottomUp && mode != pcTopDown) return ReportError(kUnknownConstant, "SetPageCoords");
  doc_->gState.pageCoords = mode;
  doc_->gState.fontOrigin = mode == pcTopDown ? orTopLeft : orDownLeft;
  updatePageMatrix();
  return 0;
}
int32_t CPDF::GetPageCoords() { return doc_->gState.pageCoords; }

}  // namespace Vidudi
