// The records and callbacks that all areas share.
#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/math/matrix.h"
#include "public/constants.h"

namespace Vidudi {

using TPDFMatrix = DEDIRO::Matrix;  // six doubles, as PDF writes them

struct TPDFRect {
  double Left, Bottom, Right, Top;
};

// The callbacks get the user data that was set with them. `number` is the place of the message in the
// engine's message table, `type` its ErrorType flags; a result other than 0 stops the engine.
using TErrorProc = int32_t (*)(const void* data, int32_t number, const char* message, int32_t type);
// Formatted text has reached the end of its rectangle. 0 goes on, one of the NEW_ALIGN_ values changes the alignment,
// a negative value cancels. The callback ends the page and appends the next one, or calls SetTextRect for the next
// column.
using TOnPageBreakProc = int32_t (*)(const void* data, double lastX, double lastY, int32_t pageBreak);
// kind: 0 importing pages, 1 writing pages. A page callback counts from 1 and cancels with a result other
// than 0.
using TInitProgressProc = void (*)(const void* data, int32_t kind, int32_t maximum);
using TProgressProc = int32_t (*)(const void* data, int32_t page);

}  // namespace Vidudi
