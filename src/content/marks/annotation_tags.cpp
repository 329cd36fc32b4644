#include "content/marks/annotation_tags.h"

#include "content/writer/content_writer.h"
#include "document/state/structure.h"

namespace Vidudi {

int32_t tagAnnotation(Context& context, DEDIRO::CBaseObject& object, CPDFPage& page) {
  constexpr int32_t kNoKey = -1;
  CPDFStructTreeRoot* tree = context.doc.structure->tree.get();
  if (!tree) return kNoKey;
  // Text gets its element when it is written, and is held back until then.
  if (context.doc.contentWriter) context.doc.contentWriter->Flush();
  return tree->AddAnnotElem(object, page);
}

}  // namespace Vidudi
