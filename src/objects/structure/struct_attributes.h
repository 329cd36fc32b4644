// Attributes of structure elements, and the maps that give them and structure types a name. They come from
// imported documents and are written as they came.
//
// An element has attribute objects (CPDFStructElemAttr), whatever they hold, and classes: names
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

  DataList entries;                         // each key, a CPDFDataName, is followed by its value
  std::unique_ptr<DEDIRO::CStream> stream;  // decoded; for attribute objects that are streams
};

// The attributes of an element. A list that several of them have is an object of its own in the file.
class CPDFStructElemAttrs : public DEDIRO::CBaseObject {
 public:
  struct Item {
    CPDFStructElemAttr* attribute;
    std::optional<int32_t> revision = {};
  };

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;
  // "/A" of an element, and what the element refers to by it.
  void WriteEntry(KeyWriter& keys) const;
  void VisitEntry(const PartVisitor& visit);

  std::vector<Item> items;
  bool isShared = false;

 private:
  void writeItems(DEDIRO::CStream& out) const;
  bool standsAlone() const { return isShared && items.size() > 1; }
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
