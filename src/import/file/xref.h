// The header, the cross-reference sections and the trailers of an input. Failures are thrown.
#pragma once

#include <cstdint>
#include <vector>

#include "import/file/object_file.h"

namespace Vidudi {

struct CrossReferences {
  int32_t version = 0;
  ObjectPlaces places;         // of the newest revision
  std::vector<Dict> trailers;  // the newest, then those of older streams
};

// Tables and streams may follow each other in one chain, and a table may name a stream as /XRefStm.
CrossReferences readCrossReferences(const ObjectFile& file);

}  // namespace Vidudi
