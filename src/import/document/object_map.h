// ObjectMap: which object of the document each object of an input has become. Readers use it through MapSlot
// (import/document/import.h).
//
// Entries are kept apart by their role, which is the class of the object unless a reader names another type
// for it: what was read as an image is unknown to the reader of fonts. The objects belong to the document.
//
// An object is known by its place in the file, so that many numbers for one object do not make many copies.
#pragma once

#include <cstdint>
#include <typeindex>
#include <unordered_map>

#include "import/file/value.h"

namespace Vidudi {

class ObjectMap {
 public:
  struct Entry {
    void* object = nullptr;
    bool beingRead = false;
    uint8_t failures = 0;
  };

  // Null for a direct value and for an object that has not been imported in this role.
  template <class T, class Role = T>
  T* Find(const Value& value) const {
    const auto role = roles_.find(typeid(Role));
    if (role == roles_.end()) return nullptr;
    const auto entry = role->second.find(value.Identity());
    return !HasPlace(value) || entry == role->second.end() ? nullptr : static_cast<T*>(entry->second.object);
  }

  // False for a direct value and for an object that the file does not have.
  static bool HasPlace(const Value& value) { return value.ObjectNumber() != 0 && !value.IsMissingObject(); }
  // Stays where it is as long as the map lives.
  template <class Role>
  Entry& EntryOf(const Value& value) {
    return roles_[typeid(Role)][value.Identity()];
  }

 private:
  std::unordered_map<std::type_index, std::unordered_map<const void*, Entry>> roles_;
};

}  // namespace Vidudi
