// Text in the active font at a point or through a matrix. 8-bit text is in the font's code page. Characters
// that the font lacks are replaced, with a warning.
#pragma once

#include <string_view>

#include "document/context.h"

namespace Vidudi {

// `Text` is std::string_view or std::u16string_view.
template <typename Text>
[[nodiscard]] int32_t writeText(Context& context, double x, double y, Text text);
template <typename Text>
[[nodiscard]] int32_t writeTextMatrix(Context& context, const DEDIRO::Matrix& matrix, Text text);
// Throws without a font that can take the text.
template <typename Text>
double textWidth(Context& context, Text text);

// For work that goes to the content writer itself. Before: the checks, and an open path is dropped with a
// warning. After: the warning for missing characters.
template <typename Text>
[[nodiscard]] int32_t beginText(Context& context);
void warnOfMissingGlyphs(Context& context);

constexpr double kTextRectSlack = 1.1920928955078125e-7;  // a line that just fits must not fail by rounding
constexpr double kNoLowerEdge = -1e8;
// The area of formatted text, in the caller's coordinates. Without a height it has no lower edge.
[[nodiscard]] int32_t setTextRect(Context& context, double x, double y, double width, double height);

}  // namespace Vidudi
