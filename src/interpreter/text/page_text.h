// The text of the open page, one operator at a time, and its replacement.
//
//   initStack(context, stack);
//   while (getPageText(context, stack) == kAnswerKnown) {
//     if (isSecret(stack)) replacePageText(context, "xxx", stack);
//   }
//   flushPageContent(context, stack);
//
// The page stays as it is until the flush: the changed content grows beside it. Text inside forms is not
// visited. All return 0 or a negative code.
#pragma once

#include <cstdint>
#include <string_view>

#include "document/context.h"
#include "public/records/interpreter.h"

namespace Vidudi {

int32_t initStack(Context& context, TPDFStack& stack);
// kAnswerKnown for each text, 0 at the end of the page. After an error it goes on behind the bad operator.
int32_t getPageText(Context& context, TPDFStack& stack);

// The codes are those of the font that the text has. What follows on its line keeps its place.
int32_t replacePageText(Context& context, std::string_view codes, TPDFStack& stack);
// Draws the new text in the place of the old one, in the active font: under the same clip, on the same layer.
int32_t replacePageTextEx(Context& context, std::string_view text, TPDFStack& stack);
int32_t replacePageTextEx(Context& context, std::u16string_view text, TPDFStack& stack);
// Makes the changed content that of the page, and starts over.
int32_t flushPageContent(Context& context, TPDFStack& stack);

}  // namespace Vidudi
