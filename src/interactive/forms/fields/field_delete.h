// Taking fields out of the document. They stay in memory, no longer in use, so that nothing points nowhere.
#pragma once

#include "document/document.h"
#include "objects/form/field.h"

namespace Vidudi {

// With everything below it, and with the parents that are left empty. The document is no longer tagged.
void deleteField(Document& doc, CPDFField& field);
// Handles start at 0 again, and the fonts of the form become fonts of the document.
void deleteAcroForm(Document& doc);
// The signature fields stay, with the groups above them and the fonts of the form.
void deleteAllButSignatures(Document& doc);
// What remains is a plain form.
void deleteXFAForm(Document& doc);

}  // namespace Vidudi
