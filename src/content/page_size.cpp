// The size of pages. A size holds for the open page and for all that follow.
#include <array>
#include <cmath>

#include "content/canvas.h"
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

enum class Side { Width = 2, Height = 3 };  // their places in a box

int32_t setPageSide(Context& context, Side side, double value) {
  if (!isPageSize(value)) return kInvalidValue;
  const auto resize = [&](Box& box) {
    box[0] = box[1] = 0;
    box[static_cast<size_t>(side)] = value;
  };
  resize(context.doc.pageFormat);
  if (context.doc.currPage) resize(context.doc.currPage->mediaBox);
  UpdatePageMatrix(context);
  return 0;
}

}  // namespace

int32_t CPDF::Append() { return Guarded("Append", appendPage); }
int32_t CPDF::EndPage() { return Guarded("EndPage", closeCanvas); }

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

double CPDF::GetPageWidth() {
  return Answer("GetPageWidth", [](Context& context) {
    const Box& box = context.doc.currPage ? context.doc.currPage->mediaBox : context.doc.pageFormat;
    return box[2] - box[0];
  });
}

double CPDF::GetPageHeight() {
  return Answer("GetPageHeight", [](Context& context) {
    const Box& box = context.doc.currPage ? context.doc.currPage->mediaBox : context.doc.pageFormat;
    return box[3] - box[1];
  });
}

int32_t CPDF::SetPageCoords(int32_t mode) {
  return Guarded("SetPageCoords", [&](Context& context) {
    if (mode != pcBottomUp && mode != pcTopDown) return kUnknownConstant;
    context.doc.gState.pageCoords = mode;
    context.doc.gState.fontOrigin = mode == pcTopDown ? orTopLeft : orDownLeft;
    UpdatePageMatrix(context);
    return 0;
  });
}
int32_t CPDF::GetPageCoords() {
  return Answer("GetPageCoords", [](Context& context) { return context.doc.gState.pageCoords; });
}

}  // namespace Vidudi
