// Questions about the open page, and the one conversion that works the same way. They look into its forms,
// patterns and glyphs too. All may return a negative code.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "public/records/interpreter.h"

namespace Vidudi {

// Tells the callbacks what the page draws, in its order. `flags` say how far images are decoded (pfNone ...).
// The callbacks may call the engine; the parse is canceled when they take its page or its document away.
int32_t parseContent(Context& context, const void* data, const TPDFParseInterface& callbacks, uint32_t flags);

// 1 with the painted area inside the crop box, 0 and zeros when there is none. Line widths add nothing. After
// an error the box has what was measured up to there. `flags`: cbfNone ...
int32_t computeBBox(Context& context, TPDFRect& box, uint32_t flags);

// 1 or 0. Both go by colours alone, not by where something is painted or what the pixels of an image are.
int32_t isColorPage(Context& context, bool grayIsColor);
int32_t isEmptyPage(Context& context);
// The contrary, of a content that need not be open. Here white counts, which hides what is below it.
int32_t paintsAnything(Context& context, CPDFPage& content);

// Rewrites "rg" and "RG" as gray: all of them, or only black and white (ccfBW_To_Gray). Forms and patterns
// are copied for the page.
int32_t convertColors(Context& context, uint32_t flags);

}  // namespace Vidudi
