// The appearance of free-text annotations. It is drawn as late as possible, before the document is written or
// flattened, so that it shows all changes. The text is never read as commands. Each function throws when
// drawing fails.
#pragma once

#include "document/context.h"
#include "objects/annotation/annotation_markup.h"

namespace Vidudi {

// For one that needs it: a new template, and the "/DA" with which a viewer goes on writing.
void CreateFreeTextAP(Context& context, CPDFFreeTextAnnot& annotation);
// For all that are in use.
void createFreeTextAppearances(Context& context);

// The caller draws the appearance; the annotation gets its "/DA" alone.
void leaveAppearanceToCaller(Context& context, CPDFFreeTextAnnot& annotation);

}  // namespace Vidudi
