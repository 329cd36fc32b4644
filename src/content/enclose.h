// Content that leaves something in effect must not change what is drawn behind it.
#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/stream.h"

namespace Vidudi {

// Ends what the content from `start` on leaves open where it was cut off: a string or a text object, say,
// would take in all that follows. An image without the end of its data is dropped. Returns the stream's
// error.
int32_t closeFrom(DEDIRO::CStream& content, size_t start);

// Closes the content in this way and puts it between "q" and "Q", but for what stands at its beginning
// between them already: the levels must not pile up on a page that is imported, drawn on and saved again and
// again. Content from other programs may save more often than it restores, or the reverse; it gets as many of
// both as it takes. The same goes for its marked content. Returns the stream's error.
int32_t encloseFrom(DEDIRO::CStream& content, size_t start);

}  // namespace Vidudi
