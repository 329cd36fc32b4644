// Closing a document: it is numbered and written to its output in one pass.
#pragma once

#include "document/context.h"

namespace Vidudi {

// A document in a file is discarded afterwards; one in memory stays for GetBuffer.
int32_t closeDocument(Context& context);

}  // namespace Vidudi
