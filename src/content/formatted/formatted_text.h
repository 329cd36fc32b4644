// Formatted text: paragraphs that are broken into lines, aligned, and continued on further pages. Commands in
// the text (commands.h) change font, colour and spacing, and make lists and bookmarks.
//
// Text that comes from outside must not be able to do that. Set kNoCommands in the alignment word, or use
// writeTextBlock, which knows no commands and leaves the document alone:
//
//   TGraphicState state{.font = &font};
//   CContentWriter writer(appearance, state);
//   writeTextBlock(context, writer, state, {.left = 2, .top = 18, .width = 96}, value);
//
// `Text` is std::string_view, in the code page of the active font, or std::u16string_view.
#pragma once

#include <cstdint>
#include <limits>
#include <string_view>

#include "content/writer/content_writer.h"
#include "document/context.h"

namespace Vidudi {

constexpr int32_t kAlignmentBits = 7;
constexpr int32_t kNoCommands = 0x10000000;

// Into the text rectangle of the open canvas. May call the page-break callback.
template <typename Text>
int32_t writeFormattedText(Context& context, int32_t align, Text text);
// Into a rectangle as for setTextRect; the text rectangle stays what it is.
template <typename Text>
int32_t writeFormattedText(Context& context, double x, double y, double width, double height, int32_t align,
                           Text text);

// From the top of the rectangle to the lowest baseline: of what fits into the text rectangle, or of the whole
// text at this width. Both throw, and change nothing.
template <typename Text>
double formattedTextHeight(Context& context, int32_t align, Text text);
template <typename Text>
double formattedTextHeight(Context& context, double width, int32_t align, Text text);

// A column without a lower edge, in the coordinates of the writer, which count upwards.
struct TextBlock {
  double left = 0;
  double top = 0;
  double width = 0;
  int32_t align = taLeft;
};
// In the font, spacing, leading and colour of `state`, which is the one that the writer follows.
// Characters that the font lacks come from installed fonts.
void writeTextBlock(Context& context, CContentWriter& writer, TGraphicState& state, const TextBlock& block,
                    std::u16string_view text);
// What is taller than `enough` is not measured to its end.
double textBlockHeight(Context& context, TGraphicState state, double width, std::u16string_view text,
                       double enough = std::numeric_limits<double>::infinity());

}  // namespace Vidudi
