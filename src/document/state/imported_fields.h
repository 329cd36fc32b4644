// What imported actions list, until the document is written: the fields that they name may come later, from
// another input, or never. writer/field_lists.h finds them then.
#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <memory>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace Vidudi {

class CPDFField;

// A hash of a full name, however that is divided into partial names: thousands of fields may lie below a
// group with a long one.
using FieldName = uint64_t;
constexpr FieldName kNoFieldName = 0xCBF29CE484222325;

constexpr FieldName nameBelow(FieldName group, std::u16string_view partialName) {
  constexpr FieldName kPrime = 0x100000001B3;
  if (partialName.empty()) return group;
  FieldName name = group == kNoFieldName ? group : (group ^ u'.') * kPrime;
  for (const char16_t letter : partialName) name = (name ^ letter) * kPrime;
  return name;
}

struct FieldKey {
  FieldName name = kNoFieldName;
  uint32_t object = 0;  // its number in the input; 0 for all fields of the name

  auto operator<=>(const FieldKey&) const = default;
};

struct ListedField {
  FieldKey key;
  // Of a group, all fields that its input has there, in ascending order.
  std::shared_ptr<const std::vector<FieldName>> below;

  auto operator<=>(const ListedField&) const = default;
};

struct ImportedFields;

struct ImportedList {
  const ImportedFields* origin = nullptr;
  const std::vector<ListedField>* fields = nullptr;
};

// The fields that came with one set of pages (import/document/knowledge.h), by what the input calls them, and
// what the actions of the set list.
struct ImportedFields {
  std::map<FieldKey, CPDFField*> fields;
  std::unordered_map<FieldName, uint32_t> groups;  // the object number of the first with the name
  std::map<std::vector<ListedField>, ImportedList> lists;
  const ImportedFields* outer = nullptr;  // of the set in which these pages come again
};

}  // namespace Vidudi
