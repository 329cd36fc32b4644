#include "import/structure/attributes.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "document/context.h"
#include "document/state/handles.h"
#include "import/document/raw_copy.h"
#include "import/file/streams.h"

namespace Vidudi {
namespace {

using AttributeValue = decltype(CPDFStructClassValue::value);

StructArrayItem itemOf(const Value& value) {
  if (value.IsNumber()) return *value.Real();
  if (value.IsName()) return value.Name();
  if (value.IsString()) return value.Text();
  return {};
}

std::optional<AttributeValue> valueOf(std::string_view key, const Value& value) {
  if (key.ends_with("Color")) {
    const std::optional<DeviceColor> color = value.Color();
    if (!color || color->space != esDeviceRGB) return std::nullopt;
    return CPDFStructClassColor{color->packed};
  }
  if (key == "/BBox") return value.Rect();
  if (value.IsNumber()) return *value.Real();
  if (value.IsName()) return value.Name();
  if (value.IsString()) return value.Text();
  if (!value.IsArray()) return std::nullopt;
  CPDFStructClassArray items;
  for (const Value& item : value.AsArray()) items.push_back(itemOf(item));
  return items;
}

void readClassAttributes(const Dict& dict, CPDFStructClassMapArray& attributes) {
  dict.ChargeCopy();
  for (const auto& [key, given] : dict) {
    const auto* known = std::ranges::find(kStructAttributes, key);
    if (known == std::end(kStructAttributes)) continue;
    if (std::optional<AttributeValue> value = valueOf(key, given))
      attributes.values.push_back({static_cast<size_t>(known - kStructAttributes), std::move(*value)});
  }
}

void fillAttribute(Import& importer, const Dict& dict, CPDFStructElemAttr& attribute) {
  attribute.entries = readDataDict(importer, dict);
  if (!dict.IsStream()) return;
  DEDIRO::Bytes data = decodeStream(dict);
  if (data.empty()) return;
  attribute.stream = std::make_unique<DEDIRO::CStream>();
  attribute.stream->AttachBuffer(std::move(data));
}

// What cannot be read of it is missing.
CPDFStructElemAttr* readAttribute(Import& importer, const Value& value) {
  MapSlot<CPDFStructElemAttr> slot(importer, value);
  if (slot.Known()) return slot.Known();
  auto& attribute = importer.context.doc.Create<CPDFStructElemAttr>();
  attempt([&] { fillAttribute(importer, value.AsDict(), attribute); });
  return slot.Keep(attribute);
}

}  // namespace

CPDFStructElemAttrs* readStructAttrs(Import& importer, const Value& value) {
  MapSlot<CPDFStructElemAttrs> slot(importer, value);
  if (slot.Known()) {
    slot.Known()->isShared = true;
    return slot.Known();
  }
  auto& attributes = importer.context.doc.Create<CPDFStructElemAttrs>();
  forEachItem(value, [&](const Value& item) {
    if (item.IsNumber() && !attributes.items.empty()) attributes.items.back().revision = item.Int();
    if (item.IsDict()) attributes.items.push_back({readAttribute(importer, item)});
  });
  return slot.Keep(attributes);
}

std::vector<TStructClassName> readStructClassNames(const Value& value) {
  std::vector<TStructClassName> classes;
  forEachItem(value, [&](const Value& item) {
    if (item.IsNumber() && !classes.empty()) classes.back().revision = item.Int();
    if (item.IsName()) classes.push_back({item.Name(), std::nullopt});
  });
  return classes;
}

void readClassMap(const Dict& classes, CPDFStructClassMap& map) {
  for (const auto& [name, value] : classes) {
    CPDFStructClassMapping mapping{nameOfToken(name), {}};
    forEachItem(value, [&](const Value& item) {
      if (item.IsDict())
        readClassAttributes(item.AsDict(), createIn<CPDFStructClassMapArray>(mapping.attributes));
    });
    if (!mapping.attributes.empty()) map.mappings.push_back(std::move(mapping));
  }
}

}  // namespace Vidudi
