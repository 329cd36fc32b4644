// Writing and measuring text.
#include "plugin/method_table.h"

namespace plugin {

namespace {

// The marker after the trace setting says in which form the text goes to the engine, and it has to
// suit the function beside it: here Utf16 and Codes16N stand with functions ending in W, while
// Ansi, AnsiN, DirectN and Codes8N stand with those ending in A. For glyph arrays the trace shows
// the position alone, which is why those formats end after PosY, whereas the string rows add %s
// for the text. Markers are given for text parameters only; PosX and PosY come first in the
// declaration but have none.
const MethodDefinition rows[] = {
    METHOD("WriteText(PosX as double, PosY as double, glyphs() as integer) as Boolean", rbpdfWriteTextW,
           TraceAs("rbpdfWriteTextArrayW", "%s with PosX: %f, PosY: %f\n"), Codes16N),
    METHOD("WriteText(PosX as double, PosY as double, aText as string) as Boolean", rbpdfWriteTextW,
           Trace("%s with PosX: %f, PosY: %f, Text: %s\n"), Utf16N),
    METHOD("WriteTextDirect(PosX as double, PosY as double, aText as string) as Boolean", rbpdfWriteTextA,
           TraceAs("rbpdfWriteTextADirect", "%s with PosX: %f, PosY: %f, Text: %s\n"), DirectN),
    METHOD("WriteTextDirect(PosX as double, PosY as double, glyphs() as integer) as Boolean", rbpdfWriteTextA,
           TraceAs("rbpdfWriteTextArrayA", "%s with PosX: %f, PosY: %f\n"), Codes8N),
    METHOD("WriteTextAnsi(PosX as double, PosY as double, aText as string) as Boolean", rbpdfWriteTextA,
           Trace("%s with PosX: %f, PosY: %f, Text: %s\n"), AnsiN),
    METHOD("AddContinueText(text as string) as boolean", rbpdfAddContinueTextW, Silent, Utf16),
    METHOD("AddContinueTextAnsi(text as string) as boolean", rbpdfAddContinueTextA, Silent, Ansi),
    METHOD("BeginContinueText(PosX as double, PosY as double) as boolean", rbpdfBeginContinueText, Silent),
    METHOD("EndContinueText as Boolean", rbpdfEndContinueText, TraceName),
    METHOD("GetTextWidth(aText as string) as double", rbpdfGetTextWidthW, Trace("%s with Text: %s\n"),
           Utf16N),
    METHOD("GetTextWidthAnsi(aText as string) as double", rbpdfGetTextWidthA, Silent, AnsiN),
    METHOD("SetTextDrawMode(Mode as integer) as Boolean", rbpdfSetTextDrawMode, Trace("%s with value: %d\n")),
    METHOD("SetBidiMode(BidiMode as integer) as Boolean", rbpdfSetBidiMode, Trace("%s with value: %d\n")),
    METHOD("GetBidiMode as integer", rbpdfGetBidiMode, Silent),
    METHOD("GetTextDrawMode as integer", rbpdfGetTextDrawMode, TraceName),
    METHOD("SetDrawDirection(Direction as integer) as Boolean", rbpdfSetDrawDirection,
           Trace("%s with value: %d\n")),
    METHOD("GetDrawDirection as integer", rbpdfGetDrawDirection, Silent),
};

}  // namespace

// Refers to the static array above without copying it, and takes its length from there, so rows
// can be added or removed without touching this line.
const std::span<const MethodDefinition> kTextMethods = rows;

}  // namespace plugin
