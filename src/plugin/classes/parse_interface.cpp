/*
 * Translates the engine's callbacks for page content into events of a script object.
 * BuildParseInterface fills a callback table with entries for the events that the object handles,
 * and the engine passes the object back as user data. Each callback converts its arguments with
 * toScript and its relatives, then goes through raise, which calls the handler and returns its
 * answer as an int32_t. Events whose arguments match the engine's share the template forward; the
 * others have a callback of their own that reorders or repacks them.
 */
#include "plugin/classes/parse_interface.h"

#include <algorithm>
#include <array>
#include <type_traits>

#include "plugin/classes/content_classes.h"
#include "plugin/classes/value_classes.h"
#include "plugin/events.h"
#include "plugin/numbers.h"

namespace plugin {

using Vidudi::TPDFMatrix;
using Vidudi::TPDFParseInterface;
using Vidudi::TTextRecordA;
using Vidudi::TTextRecordW;

namespace {

// The name before the bracket is what handler and raise look up. Values are passed by position, so
// a change to a parameter list here needs the same change in the callback that raises the event.
// Declarations without a result are raised as void.
constexpr const char* kParseEvents[] = {
    "ApplyPattern(ObjectPtr as integer, Type as integer, PatternPtr as integer) as integer",
    "BeginPattern(ObjectPtr as integer, Fill as Boolean, PatternType as integer, BBox as VidudiPDFRectVeva,"
    " Matrix as VidudiMatrixVeva, XStep as double, YStep as double) as integer",
    "BeginTemplate(ObjectPtr as integer, Handle as integer, BBox as VidudiPDFRectVeva, Matrix as "
    "VidudiMatrixVeva) as integer",
    "BezierTo1(ObjectPtr as integer, x1 as double, y1 as double, x3 as double, y3 as double) as integer",
    "BezierTo2(ObjectPtr as integer, x2 as double, y2 as double, x3 as double, y3 as double) as integer",
    "BezierTo3(ObjectPtr as integer, x1 as double, y1 as double, x2 as double, y2 as double, x3 as double, "
    "y3 as double) as integer",
    "ClipPath(ObjectPtr as integer, EvenOdd as boolean, Mode as integer) as integer",
    "ClosePath(ObjectPtr as integer, Mode as integer) as integer",
    "DrawShading(ObjectPtr as integer, Type as integer, Shading as integer) as integer",
    "EndPattern",
    "EndTemplate",
    "InsertImage(image as VidudiImageVeva)",
    "LineTo(ObjectPtr as integer, x as double, y as double) as integer",
    "MoveTo(ObjectPtr as integer, x as double, y as double) as integer",
    "MulMatrix(ObjectPtr as integer, matrix as VidudiMatrixVeva)",
    "Rectangle(ObjectPtr as integer, x as double, y as double, w as double, h as double) as integer",
    "RestoreGraphicState as integer",
    "SaveGraphicState as integer",
    "SetCharSpacing(ObjectPtr as integer, Value as double)",
    "SetExtGState(ObjectPtr as integer, GS as VidudiExtGState2Veva)",
    "SetFillColor(ObjectPtr as integer, NumComps as integer, Color1 as double, Color2 as double, Color3 as "
    "double, Color4 as double, Colorspace as integer, ColorSpaceHandle as integer)",
    "SetFont(ObjectPtr as integer, fontType as integer, Embedded as boolean, FontName as string, Style as "
    "integer, FontSize as double, FontHandle as integer)",
    "SetLeading(ObjectPtr as integer, Value as double)",
    "SetLineCapStyle(ObjectPtr as integer, Style as integer)",
    "SetLineDashPattern(ObjectPtr as integer, dash as memoryblock, NumValues as integer, Phase as integer)",
    "SetLineJoinStyle(ObjectPtr as integer, Mode as integer)",
    "SetLineWidth(ObjectPtr as integer, Value as double)",
    "SetMiterLimit(ObjectPtr as integer, Value as double)",
    "SetStrokeColor(ObjectPtr as integer, NumComps as integer, Color1 as double, Color2 as double, Color3 "
    "as double, Color4 as double, Colorspace as integer, ColorSpaceHandle as integer)",
    "SetTextDrawMode(ObjectPtr as integer, Mode as integer)",
    "SetTextScale(ObjectPtr as integer, Value as double)",
    "SetWordSpacing(ObjectPtr as integer, Value as double)",
    "ShowTextArrayA(ObjectPtr as integer, Matrix as VidudiMatrixVeva, Kerning() as VidudiTextRecordAVeva, "
    "Count as integer, Width as double) as integer",
    "ShowTextArrayW(Source() as VidudiTextRecordAVeva, Matrix as VidudiMatrixVeva, Kerning() as "
    "VidudiTextRecordWVeva, Count as integer, Width as double, Decoded as boolean) as integer",
};
using ParseEvents = EventTable<kParseEvents>;

// What the engine passes, as the script gets it.
template <typename Number>
requires std::is_arithmetic_v<Number> Number toScript(Number number) { return number; }
// Pointers without an overload of their own end up here, and the script gets the address as a
// number. The overloads below win for texts, matrices and graphics states because they match
// exactly.
intptr_t toScript(const void* address) { return reinterpret_cast<intptr_t>(address); }
StringRef toScript(const char* text) { return engineText(text); }
// A missing matrix reaches the script as nil and not as an identity matrix.
ObjectRef toScript(const TPDFMatrix* matrix) { return matrix ? makeMatrixObject(*matrix) : ObjectRef(); }
ObjectRef toScript(const Vidudi::TPDFExtGState2* state) { return makeExtGState2Object(*state); }
// The box is four consecutive doubles, handed on in the order in which the engine stores them.
ObjectRef boxToScript(const double* box) { return makeRectObject({box[0], box[1], box[2], box[3]}); }

// Makes one object for each record, so a long text run costs count new host objects at every
// event. The record type picks the overload of makeTextRecordObject, and with it the class of the
// elements.
template <typename Record>
ObjectRef arrayOf(const Record* records, uint32_t count) {
  return newArray(kObjects, count, [&](size_t i) { return makeTextRecordObject(records[i]); });
}

// The handler's answer; 0 for an event without one.
template <FixedString Name, typename... Values>
int32_t raise(const void* data, const Values&... values) {
  // The call inside decltype is never executed; it only asks for the result type of the event. An
  // event without a result must take this branch, since there would be no value to convert.
  if constexpr (std::is_void_v<decltype(ParseEvents::raise<Name>(nullptr, values...))>) {
    ParseEvents::raise<Name>(scriptObject(data), values...);
    return 0;
  } else {
    // A host integer may be wider than the int32_t that the engine expects, so the answer is
    // converted and not just returned.
    return toInt32(ParseEvents::raise<Name>(scriptObject(data), values...));
  }
}

// The callback of an event that has the engine's arguments in the engine's order.
template <FixedString Name, typename Result, typename... Values>
Result forward(const void* data, Values... values) {
  // Result and Values are deduced from the table member to which the function's address is
  // assigned, so one template fits callbacks of different signatures. For a void callback the cast
  // discards the 0 or the answer.
  return static_cast<Result>(raise<Name>(data, toScript(values)...));
}

int32_t onBeginPattern(const void* data, bool fill, int32_t handle, int32_t type, const double* box,
                       const TPDFMatrix* matrix, const double* xStep, const double* yStep) {
  // The engine passes fill before the handle, the event declares them the other way round. The
  // steps come as pointers, and a missing one is reported as 0.
  return raise<"BeginPattern">(data, handle, fill, type, boxToScript(box), toScript(matrix),
                               xStep ? *xStep : 0.0, yStep ? *yStep : 0.0);
}

// With a handler every form is parsed, whatever it answers.
int32_t onBeginTemplate(const void* data, const void* object, int32_t handle, const double* box,
                        const TPDFMatrix* matrix) {
  raise<"BeginTemplate">(data, toScript(object), handle, boxToScript(box), toScript(matrix));
  return 0;
}

template <FixedString Name>
void onColor(const void* data, const void* object, const double* components, uint32_t count, int32_t kind,
             const void* space) {
  // The event has room for four components. With three, say 0.2, 0.4 and 0.6, the script gets
  // these and a 0, and NumComps is 3. With six it gets the first four, while NumComps still says
  // 6, so a handler can tell that some were left out.
  std::array<double, 4> c = {};
  std::copy_n(components, std::min<size_t>(count, c.size()), c.begin());
  raise<Name>(data, toScript(object), count, c[0], c[1], c[2], c[3], kind, toScript(space));
}

void onDashPattern(const void* data, const void* object, const double* lengths, uint32_t count,
                   int32_t phase) {
  // The block holds the raw doubles of this machine, 8 bytes each: two lengths make 16 bytes, the
  // second starting at offset 8. NumValues counts the doubles, not the bytes.
  const ObjectRef block =
      BytesToMemoryBlock({reinterpret_cast<const uint8_t*>(lengths), count * sizeof(double)});
  raise<"SetLineDashPattern">(data, toScript(object), block, count, phase);
}

int32_t onImage(const void* data, const Vidudi::TPDFImage* record) {
  // The wrapper is a local, so it stays alive until the handler has returned and ends right after
  // that.
  const LentImage image(*record);
  return raise<"InsertImage">(data, image.object());
}

int32_t onCodes(const void* data, const void* object, const TPDFMatrix* matrix, const TTextRecordA* records,
                uint32_t count, double width) {
  // Count repeats the length of the array, as the event declares both.
  return raise<"ShowTextArrayA">(data, toScript(object), toScript(matrix), arrayOf(records, count), count,
                                 width);
}

int32_t onText(const void* data, const TTextRecordA* source, const TPDFMatrix* matrix,
               const TTextRecordW* records, uint32_t count, double width, bool decoded) {
  // One count serves both arrays, so the source codes and the decoded records reach the script
  // with equal lengths. The source comes first here, before the matrix, unlike in ShowTextArrayA.
  return raise<"ShowTextArrayW">(data, arrayOf(source, count), toScript(matrix), arrayOf(records, count),
                                 count, width, decoded);
}

}  // namespace

// The class declares no instance data: its objects serve only to carry the script's handlers.
ClassDefinition parseInterfaceClass = {.name = "VidudiParseInterfaceVeva", .events = ParseEvents::records};

// Handlers are looked up once, while the table is built. An event without a handler keeps the
// entry that the table starts with, which spares the engine a callback and the conversions for it.
// The table holds no reference to the object visible here, so the caller has to keep the object
// alive while the engine uses the callbacks.
TPDFParseInterface BuildParseInterface(HostObject* object) {
  TPDFParseInterface table;
  if (!object) return table;
// The one spelling serves as the event's name and as the table's member, so the two must be the
// same. FORWARD also picks the instance of forward for that name, and the assignment settles its
// signature.
#define CONNECT(event, callback) \
  if (ParseEvents::handler<#event>(object)) table.event = callback
#define FORWARD(event) CONNECT(event, &forward<#event>)
  FORWARD(ApplyPattern);
  FORWARD(BezierTo1);
  FORWARD(BezierTo2);
  FORWARD(BezierTo3);
  FORWARD(ClipPath);
  FORWARD(ClosePath);
  FORWARD(DrawShading);
  FORWARD(EndPattern);
  FORWARD(EndTemplate);
  FORWARD(LineTo);
  FORWARD(MoveTo);
  FORWARD(MulMatrix);
  FORWARD(Rectangle);
  FORWARD(RestoreGraphicState);
  FORWARD(SaveGraphicState);
  FORWARD(SetCharSpacing);
  FORWARD(SetExtGState);
  FORWARD(SetFont);
  FORWARD(SetLeading);
  FORWARD(SetLineCapStyle);
  FORWARD(SetLineJoinStyle);
  FORWARD(SetLineWidth);
  FORWARD(SetMiterLimit);
  FORWARD(SetTextDrawMode);
  FORWARD(SetTextScale);
  FORWARD(SetWordSpacing);
  // From here on the events need their own callback, because arguments change place, are repacked
  // into arrays or blocks, or the answer is not used.
  CONNECT(BeginPattern, &onBeginPattern);
  CONNECT(BeginTemplate, &onBeginTemplate);
  CONNECT(InsertImage, &onImage);
  // Both colour events share one function; the name given as template argument is all that
  // differs.
  CONNECT(SetFillColor, &onColor<"SetFillColor">);
  CONNECT(SetLineDashPattern, &onDashPattern);
  CONNECT(SetStrokeColor, &onColor<"SetStrokeColor">);
  CONNECT(ShowTextArrayA, &onCodes);
  CONNECT(ShowTextArrayW, &onText);
#undef FORWARD
#undef CONNECT
  return table;
}

}  // namespace plugin
