// Taking things out of the document. They stay in memory, no longer in use, so that nothing points nowhere;
// their handles stay valid. Whatever names them forgets them, and goes when it has nothing else to do.
#pragma once

#include <vector>

namespace Vidudi {

class CPDFAction;
class CPDFBaseAnnot;
class CPDFField;
struct Document;

// With everything below them, and with the parents that are left empty.
void removeFields(Document& doc, const std::vector<CPDFField*>& fields);
// To be called when other fields are no longer in use.
void forgetDeletedFields(Document& doc);

// With its pop-up window.
void removeAnnotation(CPDFBaseAnnot& annotation);

// Takes the actions out of every chain; their successors move up. A bookmark or page link that is left with
// nothing to do is deleted.
void DeleteActionObj(Document& doc, const std::vector<CPDFAction*>& actions);

}  // namespace Vidudi
