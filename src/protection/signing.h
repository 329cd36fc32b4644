// Signing is a way of closing a document. The file is written to memory with room for the signature, which
// covers all bytes before and behind that room. Then the signature is filled in and the file goes to its
// output.
//
// The document's first signature field is signed; without one it gets a hidden field on its first page.
#pragma once

#include <span>

#include "document/context.h"
#include "protection/encryption.h"
#include "public/records/protection.h"

namespace Vidudi {

struct Signing {
  const char* certificateFile;  // PKCS#12
  const char* password;         // Latin-1
  const char* reason;
  const char* location;
};

// `encryption` may be null.
int32_t closeAndSign(Context& context, const Signing& signing, const Encryption* encryption);

// For a signer outside: the first gives it what is to be signed, the second takes its PKCS#7 object.
int32_t getSignatureDigest(Context& context, TPDFSigParms* parameters);
int32_t finishSignature(Context& context, std::span<const uint8_t> pkcs7);

}  // namespace Vidudi
