// FieldNames: finds form fields by their partial names without walking the list.
//
// Fields that were appended since the last question are taken in as they stand then. Whoever gives an older
// field another name or parent calls Note; entries that no longer hold are dropped when they are met.
#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "document/state/handles.h"
#include "objects/form/field.h"

namespace Vidudi {

class FieldNames {
 public:
  // Where to look: below the field with this handle, or in one of these.
  using Scope = int32_t;
  static constexpr Scope kTopLevel = -1;
  static constexpr Scope kAllFields = -2;
  static constexpr Scope kAllGroups = -3;
  static Scope ScopeOf(const CPDFField& field) { return field.parent ? field.parent->handle : kTopLevel; }

  // Among the fields in use that have the name; null when there is none.
  struct Matches {
    CPDFField* first = nullptr;
    CPDFField* last = nullptr;
  };
  Matches Find(const OwnedList<CPDFField>& fields, Scope scope, std::u16string_view name);
  void Note(const CPDFField& field);

 private:
  std::unordered_map<std::u16string, std::set<int32_t>> handles_;  // by scope and name
  size_t known_ = 0;
};

}  // namespace Vidudi
