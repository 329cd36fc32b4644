// Paths, the graphics state and colours.
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Gives scripts the operations on paths, the graphics state, coordinates and colours. Many rows
// bind a declaration directly to an engine function, while the adapters here deal with what needs
// more care: memory blocks, lists of numbers, matrices and the page content. The rows form two
// tables, because SetFillColorEx and SetStrokeColorEx exist twice, once with a memory block and
// once with a ParamArray.
constexpr auto setLineDashPatternEx = [](IPDF* pdf, MemoryView dash, uint32_t count, int32_t phase) {
  // Both uses of count mean doubles, not bytes: a count of 4 stands for 32 bytes of the block.
  return rbpdfSetLineDashPatternEx(pdf, dash.elements<double>(count), count, phase);
};

// Colours by their components, one byte each: from a memory block or from a list of at most 32 numbers.
template <const auto& SetColor>
struct FromMemory {
  int32_t operator()(IPDF* pdf, MemoryView colors, uint32_t count) const {
    // One byte makes one component here, so a count of 4 asks for 4 bytes of the block.
    const auto* components = colors.elements<uint8_t>(count);
    // Without a pointer to the components the engine is not called, and the script gets 0, which
    // is false.
    return components ? SetColor(pdf, components, count) : 0;
  }
};
// Takes components that are already packed into bytes, one for each number of the ParamArray. The
// Codes8N argument of the row supplies both the pointer and the count, which is why the script
// passes no count of its own.
template <const auto& SetColor>
struct FromList {
  int32_t operator()(IPDF* pdf, const char* colors, size_t count) const {
    // Rejects an empty list and a list of 33 or more before the engine sees it. Lists of 1 and of
    // 32 numbers pass.
    if (count < 1 || count > 32) return 0;
    // Reading the chars as unsigned bytes keeps their bits, so a component of 255, which a signed
    // char holds as -1, arrives as 255 again. The count fits into 32 bits because of the check
    // above.
    return SetColor(pdf, reinterpret_cast<const uint8_t*>(colors), static_cast<uint32_t>(count));
  }
};
// The engine function is a template argument, so these adapters hold no state and differ only in
// the function they call.
constexpr FromMemory<rbpdfSetStrokeColorEx> strokeFromMemory;
constexpr FromMemory<rbpdfSetFillColorEx> fillFromMemory;
constexpr FromList<rbpdfSetStrokeColorEx> strokeFromList;
constexpr FromList<rbpdfSetFillColorEx> fillFromList;

// Turns a missing matrix into six zeros, so the engine gets a valid pointer in either case. Zeros
// are not the identity, which would be 1, 0, 0, 1, 0, 0.
constexpr auto setMatrix = [](IPDF* pdf, const DEDIRO::Matrix* matrix) {
  constexpr DEDIRO::Matrix kZeros = {0, 0, 0, 0, 0, 0};
  return rbpdfSetMatrix(pdf, matrix ? matrix : &kZeros);
};

// An object that the variable holds is filled, not replaced.
constexpr auto getMatrix = [](IPDF* pdf, HostObject** variable) {
  // Left without values, since it is read only after the engine has reported success.
  DEDIRO::Matrix matrix;
  // Nothing has been stored at this point, so on failure the variable keeps the object or the null
  // that it had.
  if (!rbpdfGetMatrix(pdf, &matrix)) return false;
  // Writing into the present object means that other variables of the script which refer to it see
  // the new values too. With an empty variable a new object is made, and release hands its
  // reference over to the variable instead of dropping it at the end of the statement.
  if (*variable) {
    storeMatrix(*variable, matrix);
  } else {
    *variable = makeMatrixObject(matrix).release();
  }
  // False here means that the engine had a matrix but no object could be made for it.
  return *variable != nullptr;
};

// The engine returns the length and gives the address through the parameter. The span only points
// at the engine's bytes and does not own them.
constexpr auto getContent = [](IPDF* pdf) {
  const char* content = nullptr;
  const int32_t size = rbpdfGetContent(pdf, &content);
  // A size of 0 or less becomes an empty span. Without the test, -1 would turn into the largest
  // size_t and the span would reach far past the content.
  return std::span(reinterpret_cast<const uint8_t*>(content), size > 0 ? static_cast<size_t>(size) : 0);
};

// Its trace line has two values for the one argument.
uint32_t setContent(HostObject* object, HostString* content) {
  // Needed here just for the length in the trace line; the call below gets the original string.
  const StringRef bytes = StringRef::share(content);
  // The first value printed is the address of the string object itself, not of its bytes.
  TraceWrite(pdfData(object).trace, "%s with buffer: %zx Length: %zu\n", "rbpdfSetContent",
             reinterpret_cast<size_t>(content), bytes.length());
  // The method type converts the arguments and calls the engine. It is Silent because the line
  // above has already been written, and a trace of its own would add a second one. Its declaration
  // repeats the one in the FUNCTION row, so change both together.
  return METHOD_TYPE("SetContent(buffer as string) as Boolean", rbpdfSetContent, Silent, DirectN)::run(
      object, content);
}

// A row holds the declaration that scripts see, the function behind it, the way it is traced, and
// then the conversions for arguments that need one, in the order of the arguments.
// SetLineDashPattern, for example, names Latin1OrNull for Dash and nothing for the integer Phase.
// A trace format starts with %s for the name and must then fit the arguments in type and order, %f
// for a double and %d for an integer. TraceAs gives the name to print where an adapter stands in
// the row.
const MethodDefinition rows[] = {
    METHOD("MoveTo(PosX as double, PosY as double) as Boolean", rbpdfMoveTo, Trace("%s with X: %f, Y: %f\n")),
    METHOD("LineTo(PosX as double, PosY as double) as Boolean", rbpdfLineTo, Silent),
    METHOD("Bezier_1_2_3(x1 as double, y1 as double, x2 as double, y2 as double, x3 as double, y3 as double) "
           "as boolean",
           rbpdfBezier_1_2_3, Silent),
    METHOD("Bezier_1_3(x1 as double, y1 as double, x3 as double, y3 as double) as boolean", rbpdfBezier_1_3,
           Silent),
    METHOD("Bezier_2_3(x2 as double, y2 as double, x3 as double, y3 as double) as boolean", rbpdfBezier_2_3,
           Silent),
    METHOD("Rectangle(PosX as double, PosY as double, Width as double, Height as double, FillMode as "
           "integer) as Boolean",
           rbpdfRectangle, Trace("%s with PosX: %f, PosY: %f, Width: %f, Height: %f, FillMode: %d\n")),
    METHOD("RoundRect(PosX as double, PosY as double, Width as double, Height as double, Radius as double, "
           "FillMode as integer) as Boolean",
           rbpdfRoundRect,
           Trace("%s with PosX: %f, PosY: %f, Width: %f, Height: %f, Radius: %f, FillMode: %d\n")),
    METHOD(
        "RoundRectEx(PosX as double, PosY as double, Width as double, Height as double, rWidth as double, "
        "rHeight as double, FillMode as integer) as Boolean",
        rbpdfRoundRectEx,
        Trace("%s with PosX: %f, PosY: %f, Width: %f, Height: %f, rWidth: %f, rHeight: %f, FillMode: %d\n")),
    METHOD("Ellipse(PosX as double, PosY as double, Width as double, Height as double, FillMode as integer) "
           "as Boolean",
           rbpdfEllipse, Silent),
    METHOD("DrawArc(PosX as double, PosY as double, Radius as double, StartAngle as double, EndAngle as "
           "double) as Boolean",
           rbpdfDrawArc, Silent),
    METHOD("DrawArcEx(PosX as double, PosY as double, Width as double, Height as double, StartAngle as "
           "double, EndAngle as double) as Boolean",
           rbpdfDrawArcEx, Silent),
    METHOD("DrawChord(PosX as double, PosY as double, Width as double, Height as double, StartAngle as "
           "double, EndAngle as double, FillMode as integer) as Boolean",
           rbpdfDrawChord, Silent),
    METHOD("DrawCircle(PosX as double, PosY as double, Radius as double, FillMode as integer) as Boolean",
           rbpdfDrawCircle, Silent),
    METHOD("DrawPie(PosX as double, PosY as double, Width as double, Height as double, StartAngle as double, "
           "EndAngle as double, FillMode as integer) as Boolean",
           rbpdfDrawPie, Silent),
    METHOD("Triangle(x1 as double, y1 as double, x2 as double, y2 as double, x3 as double, y3 as double, "
           "FillMode as integer) as Boolean",
           rbpdfTriangle, Silent),
    METHOD("ClosePath(FillMode as integer) as Boolean", rbpdfClosePath, Trace("%s with FillMode: %d\n")),
    METHOD("StrokePath as Boolean", rbpdfStrokePath, TraceName),
    METHOD("ClipPath(ClipMode as integer, FillMode as integer) as Boolean", rbpdfClipPath,
           Trace("%s with ClipMode: %d, FillMode: %d\n")),
    METHOD("SetLineWidth(value as double) as Boolean", rbpdfSetLineWidth, Trace("%s with value: %f\n")),
    METHOD("GetLineWidth as double", rbpdfGetLineWidth, Silent),
    METHOD("SetLineCapStyle(Style as integer) as Boolean", rbpdfSetLineCapStyle,
           Trace("%s with value: %d\n")),
    METHOD("GetLineCapStyle as integer", rbpdfGetLineCapStyle, TraceName),
    METHOD("SetLineJoinStyle(Style as integer) as Boolean", rbpdfSetLineJoinStyle,
           Trace("%s with value: %d\n")),
    METHOD("GetLineJoinStyle as integer", rbpdfGetLineJoinStyle, TraceName),
    METHOD("SetMiterLimit(value as double) as Boolean", rbpdfSetMiterLimit, Trace("%s with value: %f\n")),
    METHOD("GetMiterLimit as double", rbpdfGetMiterLimit, Silent),
    METHOD("SetLineDashPattern(Dash as string, Phase as integer) as Boolean", rbpdfSetLineDashPattern,
           Trace("%s with Value: %s, Phade: %d\n"), Latin1OrNull),
    METHOD("SetLineDashPatternEx(dash as memoryblock, NumValues as integer, Phase as integer) as Boolean",
           setLineDashPatternEx, Silent, Memory),
    METHOD("ResetLineDashPattern as Boolean", rbpdfResetLineDashPattern, TraceName),
    METHOD("SetDrawDirection(Direction as integer) as Boolean", rbpdfSetDrawDirection,
           Trace("%s with value: %d\n")),
    METHOD("GetDrawDirection as integer", rbpdfGetDrawDirection, Silent),
    METHOD("SetFillColor(ColorValue as integer) as Boolean", rbpdfSetFillColor, Trace("%s with value: %d\n")),
    METHOD("GetFillColor as integer", rbpdfGetFillColor, TraceName),
    METHOD("SetFillColorSpace(Colorspace as integer) as Boolean", rbpdfSetFillColorSpace,
           Trace("%s with Colorspace: %d\n")),
    METHOD("SetStrokeColor(ColorValue as integer) as Boolean", rbpdfSetStrokeColor,
           Trace("%s with value: %d\n")),
    METHOD("GetStrokeColor as integer", rbpdfGetStrokeColor, TraceName),
    METHOD("SetStrokeColorSpace(Colorspace as integer) as Boolean", rbpdfSetStrokeColorSpace, Silent),
    METHOD("SetColors(ColorValue as integer) as Boolean", rbpdfSetColors, Trace("%s with value: %d\n")),
    METHOD("SetColorSpace(ColorSpace as integer) as Boolean", rbpdfSetColorSpace,
           Trace("%s with value: %d\n")),
    METHOD("SaveGraphicState as Boolean", rbpdfSaveGraphicState, TraceName),
    METHOD("RestoreGraphicState as Boolean", rbpdfRestoreGraphicState, TraceName),
    METHOD("SetOpacity(value as double) as Boolean", rbpdfSetOpacity, Trace("%s with value: %f\n")),
    METHOD("GetOpacity as double", rbpdfGetOpacity, Silent),
    METHOD("TranslateCoords(OriginX as double, OriginY as double) as Boolean", rbpdfTranslateCoords,
           Trace("%s with OriginX: %f, OriginY: %f\n")),
    METHOD("RotateCoords(alpha as double, OriginX as double, OriginY as double) as Boolean",
           rbpdfRotateCoords, Trace("%s with Alpha: %f, OriginX: %f, OriginY: %f\n")),
    METHOD("ScaleCoords(sx as double, sy as double) as Boolean", rbpdfScaleCoords,
           Trace("%s with X: %f, Y: %f\n")),
    METHOD("SkewCoords(alpha as double, beta as double, OriginX as double, OriginY as double) as Boolean",
           rbpdfSkewCoords, Trace("%s with Alpha: %f, Beta: %f, OriginX: %f, OriginY: %f\n")),
    METHOD("SetMatrix(Matrix as VidudiMatrixVeva) as Boolean", setMatrix, Silent, MatrixArg),
    METHOD("GetMatrix(byref Matrix as VidudiMatrixVeva) as Boolean", getMatrix, Silent,
           Variable<HostObject*>),
    METHOD("SetUseVisibleCoords(value as Boolean) as Boolean", rbpdfSetUseVisibleCoords,
           Trace("%s with value: %d\n")),
    METHOD("GetUseVisibleCoords as Boolean", rbpdfGetUseVisibleCoords, TraceName),
    METHOD("SetOrientationEx(Value as integer) as Boolean", rbpdfSetOrientationEx,
           Trace("%s with value: %d\n")),
    METHOD("GetContent as string", getContent, Silent),
    FUNCTION("SetContent(buffer as string) as Boolean", &setContent),
    METHOD("SetStrokeColorEx(colorvalues as memoryblock, count as integer) as Boolean", strokeFromMemory,
           TraceAs("rbpdfSetStrokeColorEx", "%s\n"), Memory),
    METHOD("SetFillColorEx(colorvalues as memoryblock, count as integer) as Boolean", fillFromMemory,
           TraceAs("rbpdfSetFillColorEx", "%s\n"), Memory),
};

// These have the names of the memory block forms above but take the numbers directly:
// SetFillColorEx(255, 0, 0) reaches the adapter as three bytes with a count of 3. Their trace
// names end in A, which tells the two forms apart in the trace.
const MethodDefinition paramArrayRows[] = {
    METHOD("SetFillColorEx(ParamArray colorvalue as Integer) as Boolean", fillFromList,
           TraceAs("rbpdfSetFillColorExA", "%s\n"), Codes8N),
    METHOD("SetStrokeColorEx(ParamArray colorvalue as Integer) as Boolean", strokeFromList,
           TraceAs("rbpdfSetStrokeColorExA", "%s\n"), Codes8N),
};

}  // namespace

const std::span<const MethodDefinition> kDrawingMethods = rows;
// Published apart from kDrawingMethods, so that whoever reads the tables can treat the ParamArray
// forms separately.
const std::span<const MethodDefinition> kParamArrayMethods = paramArrayRows;

}  // namespace plugin
