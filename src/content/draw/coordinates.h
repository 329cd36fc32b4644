// The caller's coordinate system. It never reaches the content as a matrix: the content writer transforms
// every point itself.
//
// A transformation goes into the matrix of the graphics state and leaves bottom-up coordinates behind. With
// the flag gfRealTopDownCoords it keeps the mode instead, and lasts until the page matrix is next updated.
// Angles are degrees. Each function gives 0 or a negative code; the transformations throw without a canvas.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "foundation/math/matrix.h"

namespace Vidudi {

// From the caller's mode and origin to the page, without his transformation: a shift, and a flip for top-down
// coordinates.
DEDIRO::Matrix originMatrix(const Document& doc);
// What a top-down y is subtracted from to give the bottom-up one.
double topDownHeight(const Document& doc);
// Counter-clockwise about the point, which becomes the origin. Right angles are exact.
DEDIRO::Matrix rotationMatrix(double degrees, DEDIRO::Point origin = {});

// Also sets the origin of text: the baseline, or for top-down coordinates the top.
[[nodiscard]] int32_t setPageCoords(Context& context, int32_t mode);
void setUseVisibleCoords(Context& context, bool use);

[[nodiscard]] int32_t translateCoords(Context& context, double x, double y);
[[nodiscard]] int32_t rotateCoords(Context& context, double angle, double x, double y);
[[nodiscard]] int32_t scaleCoords(Context& context, double sx, double sy);
[[nodiscard]] int32_t skewCoords(Context& context, double alpha, double beta, double x, double y);
// In front of the present transformation.
[[nodiscard]] int32_t setMatrix(Context& context, const DEDIRO::Matrix& matrix);

// Turns the open page, and the coordinates with it, so that what is drawn next is upright for the reader.
[[nodiscard]] int32_t setOrientationEx(Context& context, int32_t degrees);
// Turns page and coordinates back. Its boxes are then those that are written.
void resetOrientation(Context& context);

}  // namespace Vidudi
