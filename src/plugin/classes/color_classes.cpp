#include "plugin/classes/color_classes.h"

#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "plugin/method_table.h"

namespace plugin {

namespace {

using Vidudi::TPDFExtGState;

struct Tables {
  std::vector<uint8_t> buffer, metadata;
  std::vector<float> blackPoint, whitePoint, gamma, range, matrix;
  std::vector<std::string> colorants;
  std::vector<intptr_t> separations;
};

struct ColorSpaceData {
  intptr_t Type, Alternate, AlternateHandle, NumInComponents, NumOutComponents, NumColors, ColorantsCount;
  intptr_t MetadataSize, BufferSize, AttributesHandle, FunctionHandle, ColorSpaceHandle;
  bool HasBlackPoint, HasWhitePoint, HasGamma, HasRange, HasMatrix;
  Tables* tables;  // null for an object that the script made
};

struct AttributesData {
  intptr_t ProcessColorSpaceHandle, ProcessColorantsCount, SeparationsCount, IMixingHints;
  Tables* tables;
};

struct ExtGStateData {
  intptr_t AutoStrokeAdjust, BlendMode, OverPrintFill, OverPrintStroke, OverPrintMode, RenderingIntent;
  intptr_t AlphaIsShape, TextKnockout;
  double FlatnessTol, SmoothnessTol, FillAlpha, StrokeAlpha;
};

Tables*& spaceTables(HostObject* object) {
  return instanceData<ColorSpaceData>(object, colorSpaceClass).tables;
}
Tables*& attributeTables(HostObject* object) {
  return instanceData<AttributesData>(object, deviceNAttributesClass).tables;
}

template <auto TablesOf>
void releaseTables(HostObject* object) {
  std::unique_ptr<Tables>(std::exchange(TablesOf(object), nullptr)).reset();
}

// Null, with an exception for the script, outside the table.
template <typename Element>
const Element* elementAt(const Tables* tables, std::vector<Element> Tables::*table, intptr_t index) {
  if (tables && index >= 0 && index < std::ssize(tables->*table)) return &(tables->*table)[index];
  RaiseOutOfBoundsException("index out of bounds");
  return nullptr;
}

template <auto Table>
double numberAt(HostObject* object, intptr_t index) {
  const float* number = elementAt(spaceTables(object), Table, index);
  return number ? *number : 0;
}

template <auto TablesOf>
HostString* colorantAt(HostObject* object, intptr_t index) {
  const std::string* name = elementAt(TablesOf(object), &Tables::colorants, index);
  return name ? BuildHostString(name->c_str(), kUTF8).release() : nullptr;
}

intptr_t separationAt(HostObject* object, intptr_t index) {
  const intptr_t* space = elementAt(attributeTables(object), &Tables::separations, index);
  return space ? *space : 0;
}

template <auto Table>
HostString* bytesOf(HostObject* object) {
  const Tables* tables = spaceTables(object);
  return tables ? newText(std::span<const uint8_t>(tables->*Table)) : nullptr;
}

#define SPACE_FIELD(name, type) READ_ONLY_FIELD(#name, type, ColorSpaceData, name)
PropertyDefinition colorSpaceProperties[] = {
    SPACE_FIELD(Type, "Integer"),
    SPACE_FIELD(Alternate, "Integer"),
    SPACE_FIELD(AlternateHandle, "Integer"),
    SPACE_FIELD(NumInComponents, "Integer"),
    SPACE_FIELD(NumOutComponents, "Integer"),
    SPACE_FIELD(NumColors, "Integer"),
    SPACE_FIELD(ColorantsCount, "Integer"),
    SPACE_FIELD(MetadataSize, "Integer"),
    SPACE_FIELD(BufferSize, "Integer"),
    SPACE_FIELD(HasBlackPoint, "Boolean"),
    SPACE_FIELD(HasWhitePoint, "Boolean"),
    SPACE_FIELD(HasGamma, "Boolean"),
    SPACE_FIELD(HasRange, "Boolean"),
    SPACE_FIELD(HasMatrix, "Boolean"),
    SPACE_FIELD(AttributesHandle, "Integer"),
    SPACE_FIELD(FunctionHandle, "Integer"),
    SPACE_FIELD(ColorSpaceHandle, "Integer"),
};
#undef SPACE_FIELD
MethodDefinition colorSpaceMethods[] = {
    FUNCTION("MetaData as string", &bytesOf<&Tables::metadata>),
    FUNCTION("Buffer as string", &bytesOf<&Tables::buffer>),
    FUNCTION("Matrix(index as integer) as double", &numberAt<&Tables::matrix>),
    FUNCTION("Range(index as integer) as double", &numberAt<&Tables::range>),
    FUNCTION("Gamma(index as integer) as double", &numberAt<&Tables::gamma>),
    FUNCTION("BlackPoint(index as integer) as double", &numberAt<&Tables::blackPoint>),
    FUNCTION("WhitePoint(index as integer) as double", &numberAt<&Tables::whitePoint>),
    FUNCTION("Colorants(index as integer) as string", &colorantAt<spaceTables>),
};

PropertyDefinition attributeProperties[] = {
    READ_ONLY_FIELD("ProcessColorSpaceHandle", "Integer", AttributesData, ProcessColorSpaceHandle),
    READ_ONLY_FIELD("ProcessColorantsCount", "Integer", AttributesData, ProcessColorantsCount),
    READ_ONLY_FIELD("SeparationsCount", "Integer", AttributesData, SeparationsCount),
    READ_ONLY_FIELD("IMixingHints", "Integer", AttributesData, IMixingHints),
};
MethodDefinition attributeMethods[] = {
    FUNCTION("ProcessColorants(index as integer) as string", &colorantAt<attributeTables>),
    FUNCTION("Separations(index as integer) as integer", &separationAt),
};

PropertyDefinition extGStateProperties[] = {
    FIELD("AlphaIsShape", "Integer", ExtGStateData, AlphaIsShape),
    FIELD("AutoStrokeAdjust", "Integer", ExtGStateData, AutoStrokeAdjust),
    FIELD("BlendMode", "Integer", ExtGStateData, BlendMode),
    FIELD("FlatnessTol", "Double", ExtGStateData, FlatnessTol),
    FIELD("OverPrintFill", "Integer", ExtGStateData, OverPrintFill),
    FIELD("OverPrintStroke", "Integer", ExtGStateData, OverPrintStroke),
    FIELD("OverPrintMode", "Integer", ExtGStateData, OverPrintMode),
    FIELD("RenderingIntent", "Integer", ExtGStateData, RenderingIntent),
    FIELD("FillAlpha", "Double", ExtGStateData, FillAlpha),
    FIELD("SmoothnessTol", "Double", ExtGStateData, SmoothnessTol),
    FIELD("StrokeAlpha", "Double", ExtGStateData, StrokeAlpha),
    FIELD("TextKnockout", "Integer", ExtGStateData, TextKnockout),
};

void ExtGStateConstructor(HostObject* object) {
  const TPDFExtGState unset;
  instanceData<ExtGStateData>(object, extGStateClass) = {
      .AutoStrokeAdjust = unset.AutoStrokeAdjust,
      .BlendMode = unset.BlendMode,
      .OverPrintFill = unset.OverPrintFill,
      .OverPrintStroke = unset.OverPrintStroke,
      .OverPrintMode = unset.OverPrintMode,
      .RenderingIntent = unset.RenderingIntent,
      .AlphaIsShape = unset.AlphaIsShape,
      .TextKnockout = unset.TextKnockout,
      .FlatnessTol = unset.FlatnessTol,
      .SmoothnessTol = unset.SmoothnessTol,
      .FillAlpha = unset.FillAlpha,
      .StrokeAlpha = unset.StrokeAlpha,
  };
}

intptr_t handleOf(const void* address) { return reinterpret_cast<intptr_t>(address); }

template <typename Element>
std::vector<Element> copyOf(const Element* elements, size_t count) {
  return {elements, elements + (elements ? count : 0)};
}

}  // namespace

ClassDefinition colorSpaceClass = {.name = "VidudiColorSpaceVeva",
                                   .dataSize = sizeof(ColorSpaceData),
                                   .destructor = &releaseTables<spaceTables>,
                                   .properties = colorSpaceProperties,
                                   .methods = colorSpaceMethods};
ClassDefinition deviceNAttributesClass = {.name = "VidudiDeviceNAttributesVeva",
                                          .dataSize = sizeof(AttributesData),
                                          .destructor = &releaseTables<attributeTables>,
                                          .properties = attributeProperties,
                                          .methods = attributeMethods};
ClassDefinition extGStateClass = {.name = "VidudiExtGStateVeva",
                                  .dataSize = sizeof(ExtGStateData),
                                  .constructor = &ExtGStateConstructor,
                                  .properties = extGStateProperties};

ObjectRef makeColorSpaceObject(const Vidudi::TPDFColorSpaceObj& space) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(colorSpaceClass.name));
  if (!object) return object;
  auto tables = std::make_unique<Tables>();
  tables->buffer = copyOf(space.Buffer, space.BufferSize);
  tables->metadata = copyOf(space.Metadata, space.MetadataSize);
  tables->blackPoint = copyOf(space.BlackPoint, 3);
  tables->whitePoint = copyOf(space.WhitePoint, 3);
  tables->gamma = copyOf(space.Gamma, space.NumInComponents);
  tables->range = copyOf(space.Range, space.Type == Vidudi::esLab ? 4 : 2 * space.NumInComponents);
  tables->matrix = copyOf(space.Matrix, 9);
  tables->colorants.assign(space.Colorants, space.Colorants + space.ColorantsCount);
  instanceData<ColorSpaceData>(object.get(), colorSpaceClass) = {
      .Type = space.Type,
      .Alternate = space.Alternate,
      .AlternateHandle = handleOf(space.IAlternate),
      .NumInComponents = space.NumInComponents,
      .NumOutComponents = space.NumOutComponents,
      .NumColors = space.NumColors,
      .ColorantsCount = space.ColorantsCount,
      .MetadataSize = space.MetadataSize,
      .BufferSize = space.BufferSize,
      .AttributesHandle = handleOf(space.IAttributes),
      .FunctionHandle = handleOf(space.IFunction),
      .ColorSpaceHandle = handleOf(space.IColorSpaceObj),
      .HasBlackPoint = space.BlackPoint != nullptr,
      .HasWhitePoint = space.WhitePoint != nullptr,
      .HasGamma = space.Gamma != nullptr,
      .HasRange = space.Range != nullptr,
      .HasMatrix = space.Matrix != nullptr,
      .tables = tables.release(),
  };
  return object;
}

ObjectRef makeDeviceNAttributesObject(const Vidudi::TDeviceNAttributes& attributes) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(deviceNAttributesClass.name));
  if (!object) return object;
  auto tables = std::make_unique<Tables>();
  tables->colorants.assign(attributes.ProcessColorants,
                           attributes.ProcessColorants + attributes.ProcessColorantsCount);
  for (const void* space : std::span(attributes.Separations, attributes.SeparationsCount)) {
    tables->separations.push_back(handleOf(space));
  }
  instanceData<AttributesData>(object.get(), deviceNAttributesClass) = {
      .ProcessColorSpaceHandle = handleOf(attributes.IProcessColorSpace),
      .ProcessColorantsCount = attributes.ProcessColorantsCount,
      .SeparationsCount = attributes.SeparationsCount,
      .IMixingHints = handleOf(attributes.IMixingHints),
      .tables = tables.release(),
  };
  return object;
}

TPDFExtGState extGStateOf(HostObject* object) {
  const ExtGStateData values = object ? instanceData<ExtGStateData>(object, extGStateClass) : ExtGStateData{};
  return {
      .AutoStrokeAdjust = toInt32(values.AutoStrokeAdjust),
      .BlendMode = toInt32(values.BlendMode),
      .FlatnessTol = static_cast<float>(values.FlatnessTol),
      .OverPrintFill = toInt32(values.OverPrintFill),
      .OverPrintStroke = toInt32(values.OverPrintStroke),
      .OverPrintMode = toInt32(values.OverPrintMode),
      .RenderingIntent = toInt32(values.RenderingIntent),
      .SmoothnessTol = static_cast<float>(values.SmoothnessTol),
      .FillAlpha = static_cast<float>(values.FillAlpha),
      .StrokeAlpha = static_cast<float>(values.StrokeAlpha),
      .AlphaIsShape = toInt32(values.AlphaIsShape),
      .TextKnockout = toInt32(values.TextKnockout),
  };
}

}  // namespace plugin
