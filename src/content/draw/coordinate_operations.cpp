/*
 * Passes the coordinate calls of CPDF on to the free functions that do the work, through Guarded,
 * or through Answer for the two plain getters. Apart from null checks on the matrix pointers, no
 * rule is kept here: ranges and the need for an open page are checked further down.
 */
#include "content/draw/coordinates.h"
#include "document/cpdf.h"

namespace Vidudi {

int32_t CPDF::SetPageCoords(int32_t mode) { return Guarded("SetPageCoords", setPageCoords, mode); }
int32_t CPDF::GetPageCoords() {
  return Answer("GetPageCoords", [](Context& context) { return context.doc.gState.pageCoords; });
}

int32_t CPDF::SetUseVisibleCoords(bool use) {
  return Guarded("SetUseVisibleCoords", setUseVisibleCoords, use);
}
int32_t CPDF::GetUseVisibleCoords() {
  return Answer("GetUseVisibleCoords", [](Context& context) { return context.doc.useVisibleCoords; });
}

int32_t CPDF::TranslateCoords(double x, double y) {
  return Guarded("TranslateCoords", translateCoords, x, y);
}

int32_t CPDF::RotateCoords(double angle, double x, double y) {
  return Guarded("RotateCoords", rotateCoords, angle, x, y);
}

int32_t CPDF::ScaleCoords(double sx, double sy) { return Guarded("ScaleCoords", scaleCoords, sx, sy); }

int32_t CPDF::SkewCoords(double alpha, double beta, double x, double y) {
  return Guarded("SkewCoords", skewCoords, alpha, beta, x, y);
}

int32_t CPDF::SetMatrix(const TPDFMatrix* matrix) {
  return Guarded("SetMatrix",
                 [&](Context& context) { return matrix ? setMatrix(context, *matrix) : kNullPointer; });
}

// Gives the stored transformation alone, without the shift and flip of originMatrix. What was
// transformed under gfRealTopDownCoords is missing from it, since that goes only into the page
// matrix of the writer.
int32_t CPDF::GetMatrix(TPDFMatrix* matrix) {
  return Guarded("GetMatrix", [&](Context& context) {
    if (!matrix) return kNullPointer;
    *matrix = context.doc.gState.matrix;
    return 0;
  });
}

int32_t CPDF::SetOrientationEx(int32_t degrees) {
  return Guarded("SetOrientationEx", setOrientationEx, degrees);
}

}  // namespace Vidudi
