// Attributes of structure elements, and the maps that give them and structure types a name. They come from
// imported documents and are written as they came.
//
// An element has attribute objects of its own (CPDFStructElemAttr), whatever they hold, and classes: names
// under which the class map keeps sets of the standard attributes.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "foundation/stream.h"
#include "foundation/text/text.h"
#include "objects/core/data_objects.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

class CPDFStructElemAttr : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;

  DataList entries;  // each key, a CPDFDataName, is followed by its value
  std::optional<int32_t> revision;
  std::unique_ptr<DEDIRO::CStream> stream;  // decoded; for attribute objects that are streams
};

// The attributes that classes can have. Their place is the key of a value.
inline constexpr std::string_view kStructAttributes[] = {
    "/BackgroundColor",
    "/BaselineShift",
    "/BBox",
    "/BlockAlign",
    "/BorderColor",
    "/BorderStyle",
    "/BorderThickness",
    "/checked",
    "/Color",
    "/ColSpan",
    "/ColumnCount",
    "/ColumnGap",
    "/ColumnWidths",
    "/Desc",
    "/EndIndent",
    "/GlyphOrientationVertical",
    "/Headers",
    "/Height",
    "/InlineAlign",
    "/LineHeight",
    "/ListNumbering",
    "/O",
    "/Padding",
    "/Placement",
    "/Role",
    "/RowSpan",
    "/RubyAlign",
    "/RubyPosition",
    "/Scope",
    "/SpaceAfter",
    "/SpaceBefore",
    "/StartIndent",
    "/Summary",
    "/TBorderStyle",
    "/TextAlign",
    "/TextDecorationColor",
    "/TextDecorationThickness",
    "/TextDecorationType",
    "/TextIndent",
    "/TPadding",
    "/Width",
    "/WritingMode",
};

struct CPDFStructClassColor {
  uint32_t color;  // packed RGB
};
using CPDFStructClassBBox = std::array<double, 4>;
// An item without a value is null.
using StructArrayItem = std::variant<std::monostate, double, TPDFName, DEDIRO::TDualString>;
using CPDFStructClassArray = std::vector<StructArrayItem>;

struct CPDFStructClassValue {
  size_t key;  // in kStructAttributes
  std::variant<double, TPDFName, DEDIRO::TDualString, CPDFStructClassColor, CPDFStructClassBBox,
               CPDFStructClassArray>
      value;
};

// A set of attributes. It stands inside the class map when its class has no other.
class CPDFStructClassMapArray : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;
  void WriteKeys(KeyWriter& keys) const;

  std::vector<CPDFStructClassValue> values;
};

struct CPDFStructClassMapping {
  TPDFName className;
  std::vector<std::unique_ptr<CPDFStructClassMapArray>> attributes;
};

class CPDFStructClassMap : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  std::vector<CPDFStructClassMapping> mappings;
};

struct CPDFStructRoleMapping {
  TPDFName role;
  TPDFName type;  // the standard type that it stands for
};

class CPDFStructRoleMap : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;

  std::vector<CPDFStructRoleMapping> mappings;
};

}  // namespace Vidudi
