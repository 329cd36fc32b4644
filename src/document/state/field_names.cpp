#include "document/state/field_names.h"

#include <iterator>

namespace Vidudi {
namespace {

std::u16string keyOf(FieldNames::Scope scope, std::u16string_view name) {
  return std::u16string{static_cast<char16_t>(scope >> 16), static_cast<char16_t>(scope)}.append(name);
}

}  // namespace

void FieldNames::Note(const CPDFField& field) {
  if (field.data.name.empty()) return;
  const std::u16string name = field.data.name.toUnicode();
  handles_[keyOf(ScopeOf(field), name)].insert(field.handle);
  handles_[keyOf(kAllFields, name)].insert(field.handle);
  if (field.fieldType == ftGroup) handles_[keyOf(kAllGroups, name)].insert(field.handle);
}

FieldNames::Matches FieldNames::Find(const OwnedList<CPDFField>& fields, Scope scope,
                                     std::u16string_view name) {
  for (; known_ < fields.size(); ++known_) Note(*fields[known_]);
  const auto found = handles_.find(keyOf(scope, name));
  if (found == handles_.end()) return {};

  const auto holds = [&](int32_t handle) {
    const CPDFField* field = byHandle(fields, handle);
    return field && field->IsInUse() && (scope < kTopLevel || ScopeOf(*field) == scope) &&
           field->data.name.toUnicode() == name;
  };
  std::set<int32_t>& handles = found->second;
  while (!handles.empty() && !holds(*handles.begin())) handles.erase(handles.begin());
  while (!handles.empty() && !holds(*handles.rbegin())) handles.erase(std::prev(handles.end()));
  if (handles.empty()) return {};
  return {byHandle(fields, *handles.begin()), byHandle(fields, *handles.rbegin())};
}

}  // namespace Vidudi
