// A field as callers see it. The texts of the records point into the field.
#pragma once

#include <cstdint>

#include "objects/form/field.h"
#include "public/records/forms.h"

namespace Vidudi {

// One word for the flags of the field and those of its widget.
constexpr int kWidgetFlagsShift = 3;
int32_t callerFlags(const CPDFField& field);

TPDFField FillFieldRecord(const CPDFField& field);
TPDFFieldEx FillFieldExRecord(const CPDFField& field);
TPDFChoiceValue describeChoice(const TChoiceValue& entry);

// "Off", or the export value.
const char* stateName(const CPDFField& box);

}  // namespace Vidudi
