// The widget of a form field: how it looks on its page. fields.cpp reads the field behind it.
#pragma once

#include "import/document/import.h"
#include "objects/form/field.h"

namespace Vidudi {

// The field has its type and its parent. An appearance that cannot be read is reported, and drawn anew when
// the document is closed. `state` names the picture that a check box or radio button shows.
void readWidgetLook(Import& importer, const Dict& widget, const Value& state, CPDFField& field);

}  // namespace Vidudi
