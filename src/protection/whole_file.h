// Encrypting and decrypting a file in place: a copy is finished in memory and then takes the file's place in
// one step. Whatever fails, the file stays as it was. The document and the settings of the instance, and the
// input that it has open, have no part in this.
#pragma once

#include "document/context.h"
#include "protection/encryption.h"

namespace Vidudi {

struct ProtectedFile {
  const char* path;  // UTF-8
  int32_t passwordType = ptOwner;
  const char* password = nullptr;
};

// Without `encryption` the file is written in the clear. No document may be open.
int32_t rewriteFile(Context& context, const ProtectedFile& file, const Encryption* encryption);

}  // namespace Vidudi
