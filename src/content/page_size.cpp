// The size of pages. A size holds for the open page and for all that follow.
#include <array>
#include <cmath>

#include "content/canvas.h"
#include "content/pages.h"
#include "content/writer/operators.h"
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

bool isPageSize(double value) { return value >= kSmallestOperand && value <= kLongestPageSide; }

enum class Side { Width = 2, Height = 3 };  // their places in a box

void resize(Box& box, Side side, double value) {
  const auto end = static_cast<size_t>(side);
  box[end] = box[end - 2] + value;
}

// The page keeps its corner, where its content begins. New pages begin at 0, 0 and are not turned.
int32_t setPageSide(Context& context, Side side, double value) {
  if (!isPageSize(value)) return kInvalidValue;
  Box& format = context.doc.pageFormat;
  format = {0, 0, format[2] - format[0], std::abs(format[3] - format[1])};
  if (CPDFPage* page = context.doc.canvas) {
    resize(page->mediaBox, side, value);
    if (page->GetTurn().a == 0) side = side == Side::Width ? Side::Height : Side::Width;
  }
  resize(format, side, value);
  context.doc.cropBox = {};  // it belonged to the former size
  UpdatePageMatrix(context);
  return 0;
}

// With visible coordinates that of the crop box, where there is one.
double pageSide(Context& context, Side side) {
  const Document& doc = context.doc;
  const auto end = static_cast<size_t>(side);
  const auto lengthOf = [end](const Box& box) { return box[end] - box[end - 2]; };
  const double cropped = lengthOf(doc.canvas ? doc.canvas->cropBox : doc.cropBox);
  if (doc.useVisibleCoords && cropped > 1) return cropped;
  return lengthOf(doc.canvas ? doc.canvas->mediaBox : doc.pageFormat);
}

}  // namespace

int32_t CPDF::Append() { return Guarded("Append", appendPage); }
int32_t CPDF::EndPage() { return Guarded("EndPage", endPage); }

int32_t CPDF::SetPageFormat(uint32_t format) {
  return Guarded("SetPageFormat", [&](Context& context) {
    if (format >= kPageFormats.size()) return kUnknownConstant;
    setPageSide(context, Side::Width, kPageFormats[format].width);
    return setPageSide(context, Side::Height, kPageFormats[format].height);
  });
}
int32_t CPDF::SetPageWidth(double value) { return Guarded("SetPageWidth", setPageSide, Side::Width, value); }
int32_t CPDF::SetPageHeight(double value) {
  return Guarded("SetPageHeight", setPageSide, Side::Height, value);
}

int32_t CPDF::GetPageCount() {
  return Answer("GetPageCount",
                [](Context& context) { return static_cast<int32_t>(context.doc.pages.size()); });
}

double CPDF::GetPageWidth() { return Answer("GetPageWidth", pageSide, Side::Width); }
double CPDF::GetPageHeight() { return Answer("GetPageHeight", pageSide, Side::Height); }

}  // namespace Vidudi
