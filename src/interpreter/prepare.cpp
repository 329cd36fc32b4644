/*
 * Brings the open page up to date before it is read, and reports the edition by which callers
 * notice later changes.
 */
#include "interpreter/prepare.h"

#include "content/canvas.h"
#include "content/color/spaces.h"

namespace Vidudi {

CPDFPage& prepareForParsing(Context& context) {
  openWriter(context).Flush();
  validateColorSpaces(context);
  return currentCanvas(context);
}

uint64_t editionOfOpenPage(const Context& context) {
  // A stopped context counts as one without an open page.
  const CContentWriter* writer = context.Stopped() ? nullptr : context.doc.contentWriter;
  return writer ? writer->GetEdition() : 0;
}

}  // namespace Vidudi
