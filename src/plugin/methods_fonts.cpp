// Fonts and the text state.
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Only the font name needs a text marker, Utf16 for the W function and Ansi for the A function;
// numbers and the Boolean have none. The trace formats follow the declared type of the value:
// SetFontOrigin takes an integer and prints %d, the spacing, leading and scaling setters take
// doubles and print %f.
const MethodDefinition rows[] = {
    METHOD("SetFont(Name as string, Style as integer, Size as double, Embed as boolean, CP as integer) as "
           "integer",
           rbpdfSetFontW, Silent, Utf16),
    METHOD("SetFontAnsi(Name as string, Style as integer, Size as double, Embed as boolean, CP as integer) "
           "as integer",
           rbpdfSetFontA, Silent, Ansi),
    METHOD("ChangeFontSize(size as double) as Boolean", rbpdfChangeFontSize, Silent),
    METHOD("SetFontOrigin(Origin as integer) as Boolean", rbpdfSetFontOrigin, Trace("%s with value: %d\n")),
    METHOD("GetFontOrigin as integer", rbpdfGetFontOrigin, TraceName),
    METHOD("SetCharacterSpacing(value as double) as Boolean", rbpdfSetCharacterSpacing,
           Trace("%s with value: %f\n")),
    METHOD("GetCharacterSpacing as double", rbpdfGetCharacterSpacing, Silent),
    METHOD("SetWordSpacing(value as double) as Boolean", rbpdfSetWordSpacing, Trace("%s with value: %f\n")),
    METHOD("GetWordSpacing as double", rbpdfGetWordSpacing, Silent),
    METHOD("SetLeading(value as double) as Boolean", rbpdfSetLeading, Trace("%s with value: %f\n")),
    METHOD("GetLeading as double", rbpdfGetLeading, Silent),
    METHOD("SetTextScaling(value as double) as Boolean", rbpdfSetTextScaling, Trace("%s with value: %f\n")),
    METHOD("GetTextScaling as double", rbpdfGetTextScaling, Silent),
};

}  // namespace

// A const object at namespace scope is private to its file unless it was declared extern before,
// so this name reaches registration.cpp only through such a declaration.
const std::span<const MethodDefinition> kFontMethods = rows;

}  // namespace plugin
