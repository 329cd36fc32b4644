// The form fields of an input.
//
// Fields come with the pages on which their widgets lie: each widget brings the fields above it, so a field
// without a widget on an imported page stays behind. What a field inherits in the input becomes its own. A
// signature that has been made is left out, because it would not hold for the new file.
#pragma once

#include "document/state/imported_fields.h"
#include "import/document/import.h"

namespace Vidudi {

// A widget of which only the picture is kept: it belongs to a signature that has been made, or to no field.
bool isOnlyPicture(Import& importer, const Dict& widget);

// For actions, which may list fields before they come: what the input calls one, and what has come with a
// set.
FieldKey keyOfField(Import& importer, const Dict& field);
ImportedFields& fieldsOfSet(Import& importer, ImportedSet& set);

// For the target page of the import. Throws CDrvException.
void readWidgetAnnot(Import& importer, const Dict& widget);

// What the catalogue says of the imported fields: the order of their calculations, whether a viewer is to
// draw them anew, and which of them signs.
void importFormSettings(Import& importer);

// The XFA form, unless the document has one. Throws CDrvException.
void importXFA(Import& importer);

}  // namespace Vidudi
