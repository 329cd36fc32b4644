// The frame with which the picture of every widget begins: background, border, bevels, and the dividers of a
// comb field.
//
// These functions write operators for an upright box at 0, 0, between "q" and "Q", so that a content writer
// on the same stream need not know of them. They return the box to which the content of the widget is
// clipped.
#pragma once

#include "foundation/stream.h"
#include "interactive/widget_geometry.h"
#include "objects/form/field.h"

namespace Vidudi {

enum class Press { Up, Down };

// Whether the frame paints anything while the widget is not pressed.
bool hasFrame(const CPDFField& field);

Box DrawFieldFrame(DEDIRO::CStream& out, const CPDFField& field, BoxSize size, Press press);
// For radio buttons whose mark is the circle.
Box DrawRoundFieldFrame(DEDIRO::CStream& out, const CPDFField& field, BoxSize size, Press press);
// For push buttons, whose bevels take their shades from the background.
Box DrawButtonFrame(DEDIRO::CStream& out, const CPDFField& field, BoxSize size, Press press);

// The cross of a check box that is no glyph, in the text colour.
void drawCross(DEDIRO::CStream& out, const CPDFField& field, BoxSize size);

}  // namespace Vidudi
