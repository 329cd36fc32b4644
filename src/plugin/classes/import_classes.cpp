/*
 * Copies a named destination into a script object, so that its properties read the copy and not
 * the record. makeNamedDestObject fills the object once: the name becomes a host string that the
 * object owns, the rest is held by value. No property can be written, and the destructor gives the
 * name back.
 */
#include "plugin/classes/import_classes.h"

#include <string_view>
#include <utility>

#include "plugin/method_table.h"

namespace plugin {

namespace {

struct NamedDestData {
  HostString* Name;
  intptr_t DestPage, DestType;
  Vidudi::TPDFRect position;
};

NamedDestData& destData(HostObject* object) { return instanceData<NamedDestData>(object, namedDestClass); }

void NamedDestDestructor(HostObject* object) {
  // The exchange takes the reference out of the field, and the adopted temporary releases it at
  // the end of the statement.
  StringRef::adopt(std::exchange(destData(object).Name, nullptr));
}

HostObject* destPos(HostObject* object) { return makeRectObject(destData(object).position).release(); }

// The one-byte name wins when both are there. NameLen counts bytes for that form and UTF-16 units
// for the other.
StringRef nameOf(const Vidudi::TPDFNamedDest& dest) {
  if (dest.Name) return BuildHostString(dest.Name, dest.NameLen, kASCII);
  return BuildHostStringUTF16(std::u16string_view(dest.NameW, dest.NameLen));
}

PropertyDefinition namedDestProperties[] = {
    READ_ONLY_FIELD("Name", "String", NamedDestData, Name),
    READ_ONLY_FIELD("DestPage", "Integer", NamedDestData, DestPage),
    READ_ONLY("DestPos", "VidudiPDFRectVeva", &destPos),
    READ_ONLY_FIELD("DestType", "Integer", NamedDestData, DestType),
};

}  // namespace

ClassDefinition namedDestClass = {.name = "VidudiPDFNamedDestVeva",
                                  .dataSize = sizeof(NamedDestData),
                                  .destructor = &NamedDestDestructor,
                                  .properties = namedDestProperties};

ObjectRef makeNamedDestObject(const Vidudi::TPDFNamedDest& dest) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(namedDestClass.name));
  // release() hands the name's reference to the plain pointer in the object; NamedDestDestructor
  // is its counterpart.
  if (object) destData(object.get()) = {nameOf(dest).release(), dest.DestPage, dest.DestType, dest.DestPos};
  return object;
}

}  // namespace plugin
