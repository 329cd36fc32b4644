/*
 * Writes the attributes of structure elements, the class map and the role map. Values go through a
 * visitor that has one overload for each type they can hold. Lists and attribute sets are written
 * either in place or as objects of their own, and the visiting methods make the same choice as the
 * writing ones, so that each reference has its object.
 */
#include "objects/structure/struct_attributes.h"

#include <iterator>

namespace Vidudi {
namespace {

// Values store their key as a position in this table, so an entry inserted or dropped would shift
// the meaning of the keys behind it.
static_assert(std::size(kStructAttributes) == 42);

// Writes a value so that it can follow anything.
class ValueWriter {
 public:
  explicit ValueWriter(KeyWriter& keys) : keys_(keys), out_(keys.writer().Out()) {}

  // Arises only for array items; the value of an attribute itself cannot be empty.
  void operator()(std::monostate) const { out_.Write(" null"); }
  void operator()(double number) const { out_.Printf(" %f", number); }
  void operator()(const TPDFName& name) const { name.Write(out_); }
  void operator()(const DEDIRO::TDualString& text) const { keys_.writer().WriteString(text); }
  void operator()(CPDFStructClassColor value) const { keys_.Color("", value.color); }
  void operator()(const CPDFStructClassBBox& box) const { keys_.Reals("", box); }
  void operator()(const CPDFStructClassArray& items) const {
    out_.Write("[");
    // The visitor calls itself for the items. This ends after one level, since an item cannot be
    // an array.
    for (const StructArrayItem& item : items) std::visit(*this, item);
    out_.Write("]");
  }

 private:
  KeyWriter& keys_;
  DEDIRO::CStream& out_;
};

}  // namespace

int32_t CPDFStructElemAttr::WriteObject(ObjectWriter& writer) {
  writer.BeginObj(GetNumber());
  for (const auto& entry : entries) entry->Write(writer);
  // An empty stream is treated like none, and the entries are closed as a plain object.
  return stream && stream->GetMemSize() > 0 ? writer.WriteStreamObj(*stream) : writer.EndObj();
}

// Needs at least one item, because the first one writes the opening bracket. Objects 5 with
// revision 2 and 6 without one give "[5 0 R 2 6 0 R]".
void CPDFStructElemAttrs::writeItems(DEDIRO::CStream& out) const {
  const char* space = "[";
  for (const Item& item : items) {
    out.Printf("%s%u 0 R", space, item.attribute->GetNumber());
    if (item.revision) out.Printf(" %d", *item.revision);
    space = " ";
  }
  out.Write("]");
}

int32_t CPDFStructElemAttrs::WriteObject(ObjectWriter& writer) {
  // Raw, because the object is an array and not a dictionary.
  writer.BeginObjRaw(GetNumber());
  writeItems(writer.Out());
  return writer.EndObjRaw();
}

void CPDFStructElemAttrs::VisitParts(const PartVisitor& visit) {
  for (const Item& item : items) visit(item.attribute);
}

// A shared list of several items is referred to as one object, a single item directly, and another
// list is written in place. An empty list writes no /A.
void CPDFStructElemAttrs::WriteEntry(KeyWriter& keys) const {
  if (standsAlone()) return keys.Ref("/A", this);
  if (items.size() == 1) return keys.Ref("/A", items[0].attribute);
  if (!items.empty()) writeItems(keys.Raw("/A"));
}

// Has to follow WriteEntry: a list that is an object of its own is visited itself, otherwise its
// attributes are.
void CPDFStructElemAttrs::VisitEntry(const PartVisitor& visit) {
  standsAlone() ? visit(this) : VisitParts(visit);
}

int32_t CPDFStructClassMapArray::WriteObject(ObjectWriter& writer) {
  ObjectDict object(writer, GetNumber());
  WriteKeys(object);
  return object.End();
}

void CPDFStructClassMapArray::WriteKeys(KeyWriter& keys) const {
  for (const CPDFStructClassValue& entry : values) {
    // A key outside the table has no name and is left out together with its value.
    if (entry.key >= std::size(kStructAttributes)) continue;
    keys.Raw(kStructAttributes[entry.key]);
    std::visit(ValueWriter(keys), entry.value);
  }
}

int32_t CPDFStructClassMap::WriteObject(ObjectWriter& writer) {
  ObjectDict object(writer, GetNumber());
  for (const CPDFStructClassMapping& mapping : mappings) {
    // A class with one set holds it as a dictionary in place; otherwise the map refers to the sets
    // as objects.
    if (mapping.attributes.size() == 1) {
      SubDict attributes = object.Dict(mapping.className.token());
      mapping.attributes[0]->WriteKeys(attributes);
    } else {
      object.Refs(mapping.className.token(), mapping.attributes);
    }
  }
  return object.End();
}

void CPDFStructClassMap::VisitParts(const PartVisitor& visit) {
  for (const CPDFStructClassMapping& mapping : mappings) {
    // Written inside the map by WriteObject, so it needs no object of its own.
    if (mapping.attributes.size() == 1) continue;
    for (const auto& attributes : mapping.attributes) visit(attributes.get());
  }
}

int32_t CPDFStructRoleMap::WriteObject(ObjectWriter& writer) {
  ObjectDict object(writer, GetNumber());
  for (const CPDFStructRoleMapping& mapping : mappings) {
    mapping.type.Write(object.Raw(mapping.role.token()));
  }
  return object.End();
}

}  // namespace Vidudi
