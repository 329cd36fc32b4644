// Embedding the fonts whose text can be seen. A pass over the content has marked them; a second one
// (used_resources.h) then tells them which glyphs their subsets need.
#pragma once

#include "conformance/check.h"

namespace Vidudi {

// A font without a program takes that of a font of the machine, or of the caller's choice. False when
// coNoFontEmbedding has left one without.
bool embedFonts(Check& check);

// Once they know their glyphs: PDF/A wants each of them there, and a CMap that suits its font.
void checkFontsPDFA(const Document& doc);

}  // namespace Vidudi
