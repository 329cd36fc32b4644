// Before a document is numbered: what follows from the document as a whole is entered in its objects, and
// what leads nowhere is taken out.
#pragma once

namespace Vidudi {

struct Document;

void settleDocument(Document& doc);

}  // namespace Vidudi
