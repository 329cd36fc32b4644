// Metafiles on the open canvas.
#pragma once

#include "document/context.h"
#include "metafile/emf.h"

namespace Vidudi {

// Throws for a canvas that cannot take a metafile: before the work of loading one.
void checkMetafileCanvas(Context& context);

// Draws a picture that is loaded and scaled. The point is the corner of its box where the caller's
// coordinates are least. A failure leaves nothing of the picture in the content.
int32_t insertMetafile(Context& context, const CEMF& picture, double x, double y);

}  // namespace Vidudi
