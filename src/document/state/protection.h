// ProtectionState: a signed file that is complete but for its signature. It waits in the memory of the
// output, whatever that is.
#pragma once

#include "objects/form/sig_dict.h"
#include "security/sha.h"

namespace Vidudi {

struct ProtectionState {
  const CPDFSigDict* waiting = nullptr;
  bool outputWasMemory = false;  // otherwise the signed file goes to the output's file
  DEDIRO::Sha1Digest digest{};   // for the caller
};

}  // namespace Vidudi
