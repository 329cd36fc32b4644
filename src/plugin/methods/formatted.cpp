// Formatted text.
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Binds the methods for formatted text to the engine without code of its own. The forms of an
// operation differ in how the text arrives: Utf16 strings and Codes16 lists go to the W function,
// Direct strings and Codes8 lists to the A function, and the Ansi methods give eitherForm both.
// Where forms that share a function are traced, TraceAs prints a separate name, such as
// rbpdfWriteFTextArrayW, to tell them apart. A trace format must follow the order of the
// arguments, with %f for a double and %d for Align. The parentheses keep the macro from splitting
// eitherForm at its comma.
const MethodDefinition rows[] = {
    METHOD("WriteFText(Align as integer, glyphs() as integer) as Boolean", rbpdfWriteFTextW,
           TraceAs("rbpdfWriteFTextArrayW", "%s with Align: %d, Text: %s\n"), Codes16),
    METHOD("WriteFText(Align as integer, aText as string) as Boolean", rbpdfWriteFTextW,
           Trace("%s with Align: %d, Text: %s\n"), Utf16),
    METHOD("WriteFTextDirect(Align as integer, aText as string) as Boolean", rbpdfWriteFTextA,
           TraceAs("rbpdfWriteFTextADirect", "%s with Align: %d, Text: %s\n"), Direct),
    METHOD("WriteFTextDirect(Align as integer, glyphs() as integer) as Boolean", rbpdfWriteFTextA,
           TraceAs("rbpdfWriteFTextArrayA", "%s with Align: %d, Text: %s\n"), Codes8),
    METHOD("WriteFTextAnsi(Align as integer, aText as string) as Boolean",
           (eitherForm<rbpdfWriteFTextA, rbpdfWriteFTextW>),
           TraceAs("rbpdfWriteFTextA", "%s with Align: %d, Text: %s\n"), Either),
    METHOD("WriteFTextEx(PosX as double, PosY as double, Width as double, Height as double, Align as "
           "integer, glyphs() as integer) as Boolean",
           rbpdfWriteFTextExW,
           TraceAs("rbpdfWriteFTextExArrayW",
                   "%s with PosX: %f, PosY: %f, Width: %f, Height: %f, Align: %d, Text: %s\n"),
           Codes16),
    METHOD("WriteFTextEx(PosX as double, PosY as double, Width as double, Height as double, Align as "
           "integer, aText as string) as Boolean",
           rbpdfWriteFTextExW,
           Trace("%s with PosX: %f, PosY: %f, Width: %f, Height: %f, Align: %d, Text: %s\n"), Utf16),
    METHOD("WriteFTextExDirect(PosX as double, PosY as double, Width as double, Height as double, Align as "
           "integer, aText as string) as Boolean",
           rbpdfWriteFTextExA, Silent, Direct),
    METHOD("WriteFTextExDirect(PosX as double, PosY as double, Width as double, Height as double, Align as "
           "integer, glyphs() as integer) as Boolean",
           rbpdfWriteFTextExA, Silent, Codes8),
    METHOD("WriteFTextExAnsi(PosX as double, PosY as double, Width as double, Height as double, Align as "
           "integer, aText as string) as Boolean",
           (eitherForm<rbpdfWriteFTextExA, rbpdfWriteFTextExW>), Silent, Either),
    METHOD("GetFTextHeight(Align as integer, aText as string) as double", rbpdfGetFTextHeightW,
           Trace("%s with Align: %d, Text: %s\n"), Utf16),
    METHOD("GetFTextHeightAnsi(Align as integer, aText as string) as double",
           (eitherForm<rbpdfGetFTextHeightA, rbpdfGetFTextHeightW>), Silent, Either),
    METHOD("GetFTextHeightEx(Width as double, Align as integer, aText as string) as double",
           rbpdfGetFTextHeightExW, Silent, Utf16),
    METHOD("GetFTextHeightExAnsi(Width as double, Align as integer, aText as string) as double",
           (eitherForm<rbpdfGetFTextHeightExA, rbpdfGetFTextHeightExW>), Silent, Either),
    METHOD("SetListFont(Handle as integer) as Boolean", rbpdfSetListFont, Silent),
};

}  // namespace

// A form added to the array is published by its row alone, as the span takes its length from
// there. Overloads such as the two of WriteFText stay separate rows, told apart by their
// declarations.
const std::span<const MethodDefinition> kFormattedTextMethods = rows;

}  // namespace plugin
