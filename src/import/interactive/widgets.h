// The widget of a form field: how it looks on its page. fields.cpp reads the field behind it.
#pragma once

#include "import/document/import.h"
#include "objects/form/field.h"

namespace Vidudi {

// The field has its type and its parent. An appearance that cannot be read is reported, and drawn anew when
// the document is closed. `value` is that of the field: it tells whether a check box without a state is on.
void readWidgetLook(Import& importer, const Dict& widget, const Value& value, CPDFField& field);

}  // namespace Vidudi
