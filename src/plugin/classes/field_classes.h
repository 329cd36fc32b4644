// The script classes that describe a form field and an entry of a choice field. They are copies: a script may
// keep them longer than the document.
#pragma once

#include "plugin/host_interface.h"
#include "plugin/script_values.h"
#include "public/records/forms.h"

namespace plugin {

extern ClassDefinition fieldClass;
extern ClassDefinition fieldExClass;
extern ClassDefinition choiceValueClass;

// New objects; nil when the host cannot make them.
ObjectRef makeFieldObject(const Vidudi::TPDFField& field);
ObjectRef makeFieldExObject(const Vidudi::TPDFFieldEx& field);
ObjectRef makeChoiceValueObject(const Vidudi::TPDFChoiceValue& entry);

}  // namespace plugin
