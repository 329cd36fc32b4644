// ObjectMap: which object of the document each object of an input has become. Readers use it through MapSlot
// (import/document/import.h).
//
// Entries are kept apart by their role, which is the class of the object unless a reader names another type
// for it: what was read as an image is unknown to the reader of fonts. The objects belong to the document.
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
    const auto entry = role->second.find(value.ObjectNumber());
    return entry == role->second.end() ? nullptr : static_cast<T*>(entry->second.object);
  }
  // Null forgets the object. Does nothing for a direct value.
  template <class T, class Role = T>
  void Set(const Value& value, std::type_identity_t<T>* object) {
    if (value.ObjectNumber() != 0) EntryOf<Role>(value.ObjectNumber()).object = object;
  }
  // Forgets all objects of the role.
  template <class Role>
  void Clear() {
    for (auto& [number, entry] : roles_[typeid(Role)]) entry.object = nullptr;
  }

  // Stays where it is as long as the map lives.
  template <class Role>
  Entry& EntryOf(uint32_t number) {
    return roles_[typeid(Role)][number];
  }

 private:
  std::unordered_map<std::type_index, std::unordered_map<uint32_t, Entry>> roles_;
};

}  // namespace Vidudi
