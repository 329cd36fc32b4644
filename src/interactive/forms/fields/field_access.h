// How the public operations get at a field: each function throws the error of the check that fails.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>

#include "document/context.h"
#include "document/state/forms.h"
#include "interactive/checks.h"

namespace Vidudi {

// Also a deleted one.
inline CPDFField& fieldAt(Context& context, uint32_t handle) {
  CPDFField* field = context.doc.forms->FindField(handle);
  if (!field) throw DEDIRO::CDrvException(kInvalidHandle);
  return *field;
}

inline void requireEditableForm(Context& context) { require(context.doc.forms->xfa.empty(), kCannotEditXFA); }

inline CPDFField& editableField(Context& context, uint32_t handle) {
  requireEditableForm(context);
  return fieldAt(context, handle);
}

// A shared parent counts as a field of the kind of its widgets.
inline CPDFField& ofKind(CPDFField& field, std::initializer_list<int32_t> kinds,
                         int32_t error = kWrongFieldType) {
  require(std::ranges::count(kinds, field.groupType) > 0, error);
  return field;
}
inline CPDFField& asTextField(CPDFField& field) { return ofKind(field, {ftText}, kNotATextField); }

}  // namespace Vidudi
