// Key tables: a record that is only filled from a dictionary is read through one row for each key.
//
//   constexpr KeyRow<CPDFHalftone> kHalftoneKeys[] = {
//       {"/Frequency", into<&CPDFHalftone::frequency>},         // any member that Value::Get takes
//       {"/Shape", indexInto<&CPDFHalftone::shape, kShapes>},   // the place of a name in a table
//       {"/Odd", [](const Value& value, CPDFHalftone& halftone) { ... }},
//   };
//   readKeys(dict, halftone, kHalftoneKeys);
//
// The rows run in the order of the table. A key that is absent, or whose value is of another kind, leaves its
// member as it was.
#pragma once

#include <string_view>
#include <type_traits>

#include "import/file/value.h"

namespace Vidudi {

template <class Record>
struct KeyRow {
  std::string_view key;
  void (*read)(const Value& value, Record& record);
};

template <auto member>
constexpr auto into = [](const Value& value, auto& record) { value.Get(record.*member); };

// For texts that callers get to see: see Value::AnsiText.
template <auto member>
constexpr auto ansiInto = [](const Value& value, auto& record) {
  if (value.IsString()) record.*member = value.AnsiText();
};

template <auto member, const auto& names>
constexpr auto indexInto = [](const Value& value, auto& record) {
  const int32_t index = value.NameIndex(names);
  if (index >= 0) record.*member = static_cast<std::remove_reference_t<decltype(record.*member)>>(index);
};

// Sets the bits when the value is true.
template <auto member, uint32_t bits>
constexpr auto flagInto = [](const Value& value, auto& record) {
  if (value.IsTrue()) record.*member |= bits;
};

template <class Record, size_t count>
void readKeys(const Dict& dict, std::type_identity_t<Record>& record, const KeyRow<Record> (&rows)[count]) {
  for (const KeyRow<Record>& row : rows) {
    if (const Value value = dict[row.key]) row.read(value, record);
  }
}

}  // namespace Vidudi
