// CFDFFile: a file of form data. It has no cross-reference table: its objects are visited one after the other
// up to the catalogue, and no reference is followed.
#pragma once

#include "foundation/buffer.h"
#include "import/file/object_file.h"
#include "import/file/value.h"

namespace Vidudi {

class CFDFFile : private ObjectFile {
 public:
  // Throws CDrvException.
  explicit CFDFFile(DEDIRO::Bytes contents);

  // The array of the fields; null when the catalogue has no form data.
  const Value& Fields() const { return fields_; }

 private:
  uint32_t readTrailer() const;
  Value findObject(const uint8_t* p, uint32_t number) const;

  Value fields_;
};

}  // namespace Vidudi
