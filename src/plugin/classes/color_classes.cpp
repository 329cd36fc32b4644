/*
 * Turns engine records on colours and graphics states into objects for the script. A make function
 * builds a struct derived from the record: the base takes the record as it stands, then the
 * default initializers run in order of declaration and copy the tables and texts that its pointers
 * lead to. Members with the name of a record's field hide it, so for those names the tables of
 * properties and methods reach the copy. In the other direction, extGStateOf takes the plain
 * record out of an object that the script has filled.
 */
#include "plugin/classes/color_classes.h"

#include <string>
#include <vector>

#include "plugin/classes/record_class.h"
#include "plugin/method_table.h"

namespace plugin {

using Vidudi::TDeviceNAttributes;
using Vidudi::TPDFColorSpaceObj;
using Vidudi::TPDFExtGState;

namespace {

// The initializers name the record's field with its base class, because the bare name would mean
// the member that is just being set. The counts and Type come from the base, which is complete by
// then.
struct ColorSpace : TPDFColorSpaceObj {
  static constexpr ClassDefinition& kClass = colorSpaceClass;
  StringRef Buffer = BuildHostString(TPDFColorSpaceObj::Buffer, BufferSize, kBytes);
  StringRef Metadata = BuildHostString(TPDFColorSpaceObj::Metadata, MetadataSize, kBytes);
  std::vector<float> BlackPoint = copyOf(TPDFColorSpaceObj::BlackPoint, 3);
  std::vector<float> WhitePoint = copyOf(TPDFColorSpaceObj::WhitePoint, 3);
  std::vector<float> Gamma = copyOf(TPDFColorSpaceObj::Gamma, NumInComponents);
  // A Lab space has bounds for a and b only, so two pairs make 4 numbers, though it has three
  // components. Elsewhere each component has a pair: 3 components give 6 numbers, 4 give 8.
  std::vector<float> Range =
      copyOf(TPDFColorSpaceObj::Range, Type == Vidudi::esLab ? 4 : 2 * NumInComponents);
  std::vector<float> Matrix = copyOf(TPDFColorSpaceObj::Matrix, 9);
  std::vector<std::string> Colorants = copyOf<std::string>(TPDFColorSpaceObj::Colorants, ColorantsCount);
  // The flags look at the copied tables and must stay declared after them; above its table, a flag
  // would read a vector that does not exist yet.
  bool HasBlackPoint = !BlackPoint.empty();
  bool HasWhitePoint = !WhitePoint.empty();
  bool HasGamma = !Gamma.empty();
  bool HasRange = !Range.empty();
  bool HasMatrix = !Matrix.empty();
  const void* AlternateHandle = IAlternate;
  const void* AttributesHandle = IAttributes;
  const void* FunctionHandle = IFunction;
  const void* ColorSpaceHandle = IColorSpaceObj;
};

// The table is a template argument, so each one gets a plain function with just the object and the
// index as parameters. A missing element gives 0, which looks like a stored 0; the Has properties
// tell an absent table from one of zeros.
template <auto table>
double numberAt(HostObject* object, intptr_t index) {
  const float* number = elementAt(dataOf<ColorSpace>(object).*table, index);
  return number ? *number : 0;
}

// Serves the colorants of both classes. The release passes the reference on to the caller;
// otherwise it would be dropped on return.
template <typename Data, auto table>
HostString* nameAt(HostObject* object, intptr_t index) {
  const std::string* name = elementAt(dataOf<Data>(object).*table, index);
  return name ? BuildHostString(name->c_str(), kUTF8).release() : nullptr;
}

PropertyDefinition colorSpaceProperties[] = {
    GET(ColorSpace, Type, Integer),
    GET(ColorSpace, Alternate, Integer),
    GET(ColorSpace, AlternateHandle, Integer),
    GET(ColorSpace, NumInComponents, Integer),
    GET(ColorSpace, NumOutComponents, Integer),
    GET(ColorSpace, NumColors, Integer),
    GET(ColorSpace, ColorantsCount, Integer),
    GET(ColorSpace, MetadataSize, Integer),
    GET(ColorSpace, BufferSize, Integer),
    GET(ColorSpace, HasBlackPoint, Boolean),
    GET(ColorSpace, HasWhitePoint, Boolean),
    GET(ColorSpace, HasGamma, Boolean),
    GET(ColorSpace, HasRange, Boolean),
    GET(ColorSpace, HasMatrix, Boolean),
    GET(ColorSpace, AttributesHandle, Integer),
    GET(ColorSpace, FunctionHandle, Integer),
    GET(ColorSpace, ColorSpaceHandle, Integer),
};
MethodDefinition colorSpaceMethods[] = {
    FUNCTION("MetaData as string", &getMember<ColorSpace, &ColorSpace::Metadata, Kind::string>),
    FUNCTION("Buffer as string", &getMember<ColorSpace, &ColorSpace::Buffer, Kind::string>),
    FUNCTION("Matrix(index as integer) as double", &numberAt<&ColorSpace::Matrix>),
    FUNCTION("Range(index as integer) as double", &numberAt<&ColorSpace::Range>),
    FUNCTION("Gamma(index as integer) as double", &numberAt<&ColorSpace::Gamma>),
    FUNCTION("BlackPoint(index as integer) as double", &numberAt<&ColorSpace::BlackPoint>),
    FUNCTION("WhitePoint(index as integer) as double", &numberAt<&ColorSpace::WhitePoint>),
    FUNCTION("Colorants(index as integer) as string", &nameAt<ColorSpace, &ColorSpace::Colorants>),
};

struct Attributes : TDeviceNAttributes {
  static constexpr ClassDefinition& kClass = deviceNAttributesClass;
  std::vector<std::string> ProcessColorants =
      copyOf<std::string>(TDeviceNAttributes::ProcessColorants, ProcessColorantsCount);
  // Only the addresses are copied, not the spaces they lead to. The script gets them as numbers.
  std::vector<const void*> Separations = copyOf(TDeviceNAttributes::Separations, SeparationsCount);
  const void* ProcessColorSpaceHandle = IProcessColorSpace;
};

intptr_t separationAt(HostObject* object, intptr_t index) {
  const auto* space = elementAt(dataOf<Attributes>(object).Separations, index);
  return space ? toScript<Kind::integer>(*space) : 0;
}

PropertyDefinition attributeProperties[] = {
    GET(Attributes, ProcessColorSpaceHandle, Integer),
    GET(Attributes, ProcessColorantsCount, Integer),
    GET(Attributes, SeparationsCount, Integer),
    GET(Attributes, IMixingHints, Integer),
};
MethodDefinition attributeMethods[] = {
    FUNCTION("ProcessColorants(index as integer) as string",
             &nameAt<Attributes, &Attributes::ProcessColorants>),
    FUNCTION("Separations(index as integer) as integer", &separationAt),
};

// It starts with nothing set.
struct ExtGState : TPDFExtGState {
  static constexpr ClassDefinition& kClass = extGStateClass;
};

PropertyDefinition extGStateProperties[] = {
    GET_SET(ExtGState, AlphaIsShape, Integer),  GET_SET(ExtGState, AutoStrokeAdjust, Integer),
    GET_SET(ExtGState, BlendMode, Integer),     GET_SET(ExtGState, FlatnessTol, Double),
    GET_SET(ExtGState, OverPrintFill, Integer), GET_SET(ExtGState, OverPrintStroke, Integer),
    GET_SET(ExtGState, OverPrintMode, Integer), GET_SET(ExtGState, RenderingIntent, Integer),
    GET_SET(ExtGState, FillAlpha, Double),      GET_SET(ExtGState, SmoothnessTol, Double),
    GET_SET(ExtGState, StrokeAlpha, Double),    GET_SET(ExtGState, TextKnockout, Integer),
};

}  // namespace

ClassDefinition colorSpaceClass =
    recordClass<ColorSpace>("VidudiColorSpaceVeva", colorSpaceProperties, colorSpaceMethods);
ClassDefinition deviceNAttributesClass =
    recordClass<Attributes>("VidudiDeviceNAttributesVeva", attributeProperties, attributeMethods);
ClassDefinition extGStateClass = recordClass<ExtGState>("VidudiExtGStateVeva", extGStateProperties);

ObjectRef makeColorSpaceObject(const TPDFColorSpaceObj& space) { return makeObject(ColorSpace{space}); }
ObjectRef makeDeviceNAttributesObject(const TDeviceNAttributes& attributes) {
  return makeObject(Attributes{attributes});
}

TPDFExtGState extGStateOf(HostObject* object) {
  // Twelve zeros, one for each field in the property table. A field left off here would take the
  // record's own default instead of a written 0.
  constexpr TPDFExtGState kZeros = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  // The result is a copy of the record part, so what the script writes to the object later does
  // not reach it.
  return object ? dataOf<ExtGState>(object) : kZeros;
}

}  // namespace plugin
