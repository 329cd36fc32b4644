// Text and the settings that go with it.
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Several names appear twice, once with glyphs() as an integer array and once with a string; the
// script's argument picks the row. Both rows call the same engine function, so TraceAs gives one
// of them a name of its own in the trace. The text marker goes with the engine function:
// rbpdfWriteTextW takes Codes16N or Utf16N, rbpdfWriteAngleTextW takes Codes16 or Utf16. The
// parentheses around eitherForm<...> are needed because the preprocessor would otherwise split the
// macro's arguments at the comma between the two functions. GetTextRect has one Ref for each of
// its four byref parameters.
const MethodDefinition rows[] = {
    METHOD("WriteText(PosX as double, PosY as double, glyphs() as integer) as Boolean", rbpdfWriteTextW,
           TraceAs("rbpdfWriteTextArrayW", "%s with PosX: %f, PosY: %f\n"), Codes16N),
    METHOD("WriteText(PosX as double, PosY as double, aText as string) as Boolean", rbpdfWriteTextW,
           Trace("%s with PosX: %f, PosY: %f, Text: %s\n"), Utf16N),
    METHOD("WriteTextDirect(PosX as double, PosY as double, aText as string) as Boolean", rbpdfWriteTextA,
           TraceAs("rbpdfWriteTextADirect", "%s with PosX: %f, PosY: %f, Text: %s\n"), DirectN),
    METHOD("WriteTextDirect(PosX as double, PosY as double, glyphs() as integer) as Boolean", rbpdfWriteTextA,
           TraceAs("rbpdfWriteTextArrayA", "%s with PosX: %f, PosY: %f\n"), Codes8N),
    METHOD("WriteTextAnsi(PosX as double, PosY as double, aText as string) as Boolean",
           (eitherForm<rbpdfWriteTextA, rbpdfWriteTextW>),
           TraceAs("rbpdfWriteTextA", "%s with PosX: %f, PosY: %f, Text: %s\n"), EitherN),
    METHOD("WriteTextMatrix(Matrix as VidudiMatrixVeva, glyphs() as integer) as Boolean",
           rbpdfWriteTextMatrixW, Silent, MatrixArg, Codes16N),
    METHOD("WriteTextMatrix(Matrix as VidudiMatrixVeva, Text as string) as Boolean", rbpdfWriteTextMatrixW,
           Silent, MatrixArg, Utf16N),
    METHOD("WriteTextMatrixDirect(Matrix as VidudiMatrixVeva, Text as string) as Boolean",
           rbpdfWriteTextMatrixA, Silent, MatrixArg, DirectN),
    METHOD("WriteTextMatrixDirect(Matrix as VidudiMatrixVeva, glyphs() as integer) as Boolean",
           rbpdfWriteTextMatrixA, Silent, MatrixArg, Codes8N),
    METHOD("WriteTextMatrixAnsi(Matrix as VidudiMatrixVeva, Text as string) as Boolean",
           (eitherForm<rbpdfWriteTextMatrixA, rbpdfWriteTextMatrixW>), Silent, MatrixArg, EitherN),
    METHOD("WriteAngleText(glyphs() as integer, Angle as double, PosX as double, PosY as double, Radius as "
           "double, YOrigin as double) as Boolean",
           rbpdfWriteAngleTextW,
           TraceAs("rbpdfWriteAngleTextArrayW",
                   "%s with glyphs: %s, Angle: %f, PosX: %f, PosY: %f, Radius: %f, YOrigin: %f\n"),
           Codes16),
    METHOD("WriteAngleText(aText as string, Angle as double, PosX as double, PosY as double, Radius as "
           "double, YOrigin as double) as Boolean",
           rbpdfWriteAngleTextW,
           Trace("%s with aText: %s, Angle: %f, PosX: %f, PosY: %f, Radius: %f, YOrigin: %f\n"), Utf16),
    METHOD("WriteAngleTextDirect(aText as string, Angle as double, PosX as double, PosY as double, Radius as "
           "double, YOrigin as double) as Boolean",
           rbpdfWriteAngleTextA, Silent, Direct),
    METHOD("WriteAngleTextDirect(glyphs() as integer, Angle as double, PosX as double, PosY as double, "
           "Radius as double, YOrigin as double) as Boolean",
           rbpdfWriteAngleTextA, Silent, Codes8),
    METHOD("WriteAngleTextAnsi(aText as string, Angle as double, PosX as double, PosY as double, Radius as "
           "double, YOrigin as double) as Boolean",
           (eitherForm<rbpdfWriteAngleTextA, rbpdfWriteAngleTextW>), Silent, Either),
    METHOD("AddContinueText(text as string) as boolean", rbpdfAddContinueTextW, Silent, Utf16),
    METHOD("AddContinueTextAnsi(text as string) as boolean",
           (eitherForm<rbpdfAddContinueTextA, rbpdfAddContinueTextW>), Silent, Either),
    METHOD("BeginContinueText(PosX as double, PosY as double) as boolean", rbpdfBeginContinueText, Silent),
    METHOD("EndContinueText as Boolean", rbpdfEndContinueText, TraceName),
    METHOD("SetTextRect(PosX as double, PosY as double, Width as double, Height as double) as Boolean",
           rbpdfSetTextRect, Trace("%s with PosX: %f, PosY: %f, Width: %f, Height: %f\n")),
    METHOD("GetTextRect(byref PosX as double, byref PosY as double, byref Width as double, byref Height as "
           "double) as Boolean",
           rbpdfGetTextRect, TraceName, Ref, Ref, Ref, Ref),
    METHOD("GetTextWidth(aText as string) as double", rbpdfGetTextWidthW, Trace("%s with Text: %s\n"),
           Utf16N),
    METHOD("GetTextWidthAnsi(aText as string) as double",
           (eitherForm<rbpdfGetTextWidthA, rbpdfGetTextWidthW>), Silent, EitherN),
    METHOD("IsBidiText(Text as string) as integer", rbpdfIsBidiText, Silent, Utf16),
    METHOD("GetLastTextPosX as double", rbpdfGetLastTextPosX, Silent),
    METHOD("GetLastTextPosY as double", rbpdfGetLastTextPosY, Silent),
    METHOD("SetCharacterSpacing(value as double) as Boolean", rbpdfSetCharacterSpacing,
           Trace("%s with value: %f\n")),
    METHOD("GetCharacterSpacing as double", rbpdfGetCharacterSpacing, Silent),
    METHOD("SetWordSpacing(value as double) as Boolean", rbpdfSetWordSpacing, Trace("%s with value: %f\n")),
    METHOD("GetWordSpacing as double", rbpdfGetWordSpacing, Silent),
    METHOD("SetLeading(value as double) as Boolean", rbpdfSetLeading, Trace("%s with value: %f\n")),
    METHOD("GetLeading as double", rbpdfGetLeading, Silent),
    METHOD("SetTextRise(value as double) as Boolean", rbpdfSetTextRise, Trace("%s with value: %f\n")),
    METHOD("GetTextRise as double", rbpdfGetTextRise, Silent),
    METHOD("SetTextScaling(value as double) as Boolean", rbpdfSetTextScaling, Trace("%s with value: %f\n")),
    METHOD("GetTextScaling as double", rbpdfGetTextScaling, Silent),
    METHOD("SetTextDrawMode(Mode as integer) as Boolean", rbpdfSetTextDrawMode, Trace("%s with value: %d\n")),
    METHOD("SetBidiMode(BidiMode as integer) as Boolean", rbpdfSetBidiMode, Trace("%s with value: %d\n")),
    METHOD("GetBidiMode as integer", rbpdfGetBidiMode, Silent),
    METHOD("GetTextDrawMode as integer", rbpdfGetTextDrawMode, TraceName),
    METHOD("SetTabLen(TabLen as integer) as Boolean", rbpdfSetTabLen, Trace("%s with value: %d\n")),
    METHOD("GetTabLen as integer", rbpdfGetTabLen, TraceName),
};

}  // namespace

// The table leaves this file only through this span, since rows sits in the unnamed namespace and
// other files can use the same name for theirs. The span refers to the static array and owns
// nothing. Its type must remain the same as that of the other areas, because completeMainClass
// puts them all in one braced list, which needs a single element type.
const std::span<const MethodDefinition> kTextMethods = rows;

}  // namespace plugin
