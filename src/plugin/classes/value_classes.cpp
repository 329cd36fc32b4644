/*
 * Keeps three plain structs as the instance data of script objects and converts them to and from
 * the engine's matrix and rectangle records. The property tables give the host the fields'
 * offsets, so it reads and writes them without calling the plug-in. The functions below copy whole
 * values, so a later change to the script's object does not reach a copy already taken. Those that
 * read or store expect an object, not nil.
 */
#include "plugin/classes/value_classes.h"

#include "plugin/method_table.h"

namespace plugin {

namespace {

// [a b c d x y], as PDF writes it.
struct MatrixData {
  double a, b, c, d, x, y;
};
// rectOf and makeRectObject fill their results by position, so a new order of members must be
// carried through to both. The property table goes by offsetof and follows by itself. Bottom comes
// before top here, unlike in IntRectData.
struct RectData {
  double left, bottom, right, top;
};
// In pixels, top-down.
struct IntRectData {
  // As wide as the script's Integer, because the host accesses these fields directly.
  intptr_t left, top, right, bottom;
};

MatrixData& matrix(HostObject* object) { return instanceData<MatrixData>(object, matrixClass); }

PropertyDefinition matrixProperties[] = {
    FIELD("a", "Double", MatrixData, a), FIELD("b", "Double", MatrixData, b),
    FIELD("c", "Double", MatrixData, c), FIELD("d", "Double", MatrixData, d),
    FIELD("x", "Double", MatrixData, x), FIELD("y", "Double", MatrixData, y),
};

// Without arguments, or with nil as the other matrix, the result is all zeros, not the identity.
MethodDefinition matrixMethods[] = {
    FUNCTION("Constructor", [](HostObject* object) { matrix(object) = {}; }),
    FUNCTION(
        "Constructor(other as VidudiMatrixVeva)",
        [](HostObject* object, HostObject* other) { matrix(object) = other ? matrix(other) : MatrixData(); }),
    FUNCTION("Constructor(a as double, b as double, c as double, d as double, x as double, y as double)",
             [](HostObject* object, double a, double b, double c, double d, double x, double y) {
               matrix(object) = {a, b, c, d, x, y};
             }),
};

PropertyDefinition rectProperties[] = {
    FIELD("Left", "Double", RectData, left),
    FIELD("Top", "Double", RectData, top),
    FIELD("Right", "Double", RectData, right),
    FIELD("Bottom", "Double", RectData, bottom),
};

PropertyDefinition intRectProperties[] = {
    FIELD("Left", "Integer", IntRectData, left),
    FIELD("Top", "Integer", IntRectData, top),
    FIELD("Right", "Integer", IntRectData, right),
    FIELD("Bottom", "Integer", IntRectData, bottom),
};

}  // namespace

DEDIRO::Matrix matrixOf(HostObject* object) {
  const MatrixData& m = matrix(object);
  return {m.a, m.b, m.c, m.d, m.x, m.y};
}

void storeMatrix(HostObject* object, const DEDIRO::Matrix& value) {
  // The engine's e and f are x and y here: e = 20 and f = 30 give the script x = 20 and y = 30.
  matrix(object) = {value.a, value.b, value.c, value.d, value.e, value.f};
}

ObjectRef makeMatrixObject(const DEDIRO::Matrix& value) {
  ObjectRef object = newObject(matrixClass);
  if (object) storeMatrix(object.get(), value);
  return object;
}

Vidudi::TPDFRect rectOf(HostObject* object) {
  const RectData& rect = instanceData<RectData>(object, rectClass);
  return {rect.left, rect.bottom, rect.right, rect.top};
}

ObjectRef makeRectObject(const Vidudi::TPDFRect& rect) {
  ObjectRef object = newObject(rectClass);
  if (object)
    instanceData<RectData>(object.get(), rectClass) = {rect.Left, rect.Bottom, rect.Right, rect.Top};
  return object;
}

Vidudi::TIntRect intRectOf(HostObject* object) {
  const IntRectData& rect = instanceData<IntRectData>(object, intRectClass);
  return {toInt32(rect.left), toInt32(rect.top), toInt32(rect.right), toInt32(rect.bottom)};
}

ObjectRef makeIntRectObject(const Vidudi::TIntRect& rect) {
  ObjectRef object = newObject(intRectClass);
  if (object)
    instanceData<IntRectData>(object.get(), intRectClass) = {rect.Left, rect.Top, rect.Right, rect.Bottom};
  return object;
}

// The tables point to the arrays above and copy nothing, and the host keeps this record, so both
// must last as long as the plug-in.
ClassDefinition matrixClass = {.name = "VidudiMatrixVeva",
                               .dataSize = sizeof(MatrixData),
                               .properties = matrixProperties,
                               .methods = matrixMethods};
ClassDefinition rectClass = {
    .name = "VidudiPDFRectVeva", .dataSize = sizeof(RectData), .properties = rectProperties};
ClassDefinition intRectClass = {
    .name = "VidudiRectVeva", .dataSize = sizeof(IntRectData), .properties = intRectProperties};

}  // namespace plugin
