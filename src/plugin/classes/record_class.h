// Script classes whose objects hold a copy of a record, and so outlast the document that it came from.
//
// The data of such a class derives from the engine's record. Whatever the record only points at is copied
// into a member of the same name:
//
//   struct Bookmark : TPDFBookmark {
//     static constexpr ClassDefinition& kClass = bookmarkClass;
//     StringRef Title = flaggedText(TPDFBookmark::Title, Unicode);
//   };
//   PropertyDefinition properties[] = {GET(Bookmark, Title, String), GET(Bookmark, DestPage, Integer)};
//   ClassDefinition bookmarkClass = recordClass<Bookmark>("VidudiBookmarkVeva", properties);
//   ObjectRef object = makeObject(Bookmark{record});
//
// An object that the script makes itself has an empty record.
#pragma once

#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "plugin/boundary.h"
#include "plugin/classes/value_classes.h"
#include "plugin/native_type.h"
#include "plugin/numbers.h"
#include "plugin/script_errors.h"
#include "plugin/script_values.h"

namespace plugin {

template <typename Data>
Data& dataOf(HostObject* object) {
  return instanceData<Data>(object, Data::kClass);
}

// What the properties read. A class whose objects can be without a record specializes this, to give null.
template <typename Data>
Data* recordOf(HostObject* object) {
  return &dataOf<Data>(object);
}

// Empty data asks for no memory.
template <typename Data>
ClassDefinition recordClass(const char* name, const Table<PropertyDefinition>& properties,
                            const Table<MethodDefinition>& methods = {}) {
  return {.name = name,
          .dataSize = sizeof(Data),
          .constructor = [](HostObject* object) { std::construct_at(&dataOf<Data>(object)); },
          .destructor = [](HostObject* object) { std::destroy_at(&dataOf<Data>(object)); },
          .properties = properties,
          .methods = methods};
}

// Nil when the host cannot make it.
template <typename Data>
ObjectRef makeObject(Data data) {
  ObjectRef object = newObject(Data::kClass);
  if (object) dataOf<Data>(object.get()) = std::move(data);
  return object;
}

// Empty for null.
template <typename Copy = void, typename Element>
auto copyOf(const Element* elements, size_t count) {
  using Copies = std::vector<std::conditional_t<std::is_void_v<Copy>, Element, Copy>>;
  return elements ? Copies(elements, elements + count) : Copies();
}

// Outside the table: null, and an exception for the script.
template <typename Elements>
const auto* elementAt(const Elements& table, intptr_t index, const char* message = "index out of bounds") {
  const bool isInside = index >= 0 && index < std::ssize(table);
  if (!isInside) RaiseOutOfBoundsException(message);
  return isInside ? table.data() + index : nullptr;
}

template <Kind kind>
using NativeOf = typename decltype(nativeType<kind>())::type;

// Rectangles and matrices come as new objects at every reading.
template <Kind kind, typename Member>
NativeOf<kind> toScript(const Member& member) {
  if constexpr (kind == Kind::string)
    return StringRef::share(member.get()).release();
  else if constexpr (std::is_same_v<Member, Vidudi::TPDFRect>)
    return makeRectObject(member).release();
  else if constexpr (std::is_same_v<Member, DEDIRO::Matrix>)
    return makeMatrixObject(member).release();
  else if constexpr (std::is_pointer_v<Member>)
    return reinterpret_cast<intptr_t>(member);
  else if constexpr (kind == Kind::boolean)
    return member != 0;
  else if constexpr (kind == Kind::integer)
    return static_cast<int32_t>(member);  // signed, as the constants are
  else
    return member;
}

template <Kind kind, typename Member>
Member fromScript(NativeOf<kind> value) {
  if constexpr (kind == Kind::string)
    return StringRef::share(value);
  else if constexpr (std::is_pointer_v<Member>)
    return reinterpret_cast<Member>(value);
  else if constexpr (kind == Kind::boolean)
    return isTrue(value);
  else if constexpr (kind == Kind::integer)
    return static_cast<Member>(toInt32(value));
  else
    return static_cast<Member>(value);
}

template <typename Data, auto member, Kind kind>
NativeOf<kind> getMember(HostObject* object) {
  const Data* record = recordOf<Data>(object);
  return record ? raising([&] { return toScript<kind>(record->*member); }) : NativeOf<kind>();
}

template <typename Data, auto member, Kind kind>
void setMember(HostObject* object, intptr_t, NativeOf<kind> value) {
  auto& target = dataOf<Data>(object).*member;
  target = fromScript<kind, std::remove_reference_t<decltype(target)>>(value);
}

// Rows of a property table: the member of that name, as the declared type.
#define GET(Data, name, type) READ_ONLY(#name, #type, (&getMember<Data, &Data::name, kindOf(#type)>))
#define GET_SET(Data, name, type)                                        \
  PROPERTY(#name, #type, (&getMember<Data, &Data::name, kindOf(#type)>), \
           (&setMember<Data, &Data::name, kindOf(#type)>))

}  // namespace plugin
