// Fills the form of the document with the values of an FDF file.
#pragma once

#include "document/context.h"
#include "foundation/buffer.h"

namespace Vidudi {

// Fields are matched by their names; those that the document lacks are passed over, and one that is listed
// without a value is emptied. Failures are thrown; the values before them stay.
void loadFDFData(Context& context, DEDIRO::Bytes contents);

}  // namespace Vidudi
