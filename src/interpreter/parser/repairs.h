// Changes to a content stream that is being read. None of them moves a byte, but the memory of the stream may
// move. They throw CDrvException when the stream cannot be written.
#pragma once

#include <string_view>

#include "foundation/stream.h"
#include "interpreter/parser/tokenizer.h"

namespace Vidudi {

// The text, and the filler for the rest of the range.
void overwrite(DEDIRO::CStream& content, ByteRange range, std::string_view text, char filler = ' ');
// Makes a comment of the range, or blanks it where it spans lines.
void commentOut(DEDIRO::CStream& content, ByteRange range);

}  // namespace Vidudi
