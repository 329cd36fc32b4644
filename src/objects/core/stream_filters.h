// Streams that came encoded from a file keep their bytes; this writes the filters that belong to them.
#pragma once

#include <cstdint>

#include "foundation/filters/filters.h"
#include "objects/core/key_writer.h"

namespace Vidudi {

using DEDIRO::TFilterEntry;
using DEDIRO::TFilterList;

// "/Filter" and "/DecodeParms" of a stream's dictionary; nothing for an empty list. Returns 0, or
// kUnknownError when a JBIG2 filter has parameters without the global segments that they are there for.
int32_t WriteFilterAndDecodeParms(KeyWriter& keys, const TFilterList& filters);

}  // namespace Vidudi
