// Encryption and signatures: what callers pass in and receive.
#pragma once

#include <cstdint>

#include "public/constants.h"

namespace Vidudi {

// For CloseAndSignFileExt. Of each pair of texts the 8-bit one counts unless it is null or empty.
struct TPDFSigParms {
  uint32_t StructSize = sizeof(TPDFSigParms);
  uint32_t PKCS7ObjLen = 0;  // the room for the signature, in bytes
  int32_t HashType = htDetached;
  // Filled by the engine, and valid until the next call: the two parts of the file that are to be signed, or
  // with htSHA1 their digest and nothing.
  const uint8_t* Range1 = nullptr;
  uint32_t Range1Length = 0;
  const uint8_t* Range2 = nullptr;
  uint32_t Range2Length = 0;
  const char* ContactInfoA = nullptr;
  const char16_t* ContactInfoW = nullptr;
  const char* LocationA = nullptr;
  const char16_t* LocationW = nullptr;
  const char* ReasonA = nullptr;
  const char16_t* ReasonW = nullptr;
  const char* SignerA = nullptr;
  const char16_t* SignerW = nullptr;
  int32_t Encrypt = 0;  // with the rest as in CloseFileEx
  const char* OpenPwd = nullptr;
  const char* OwnerPwd = nullptr;
  int32_t KeyLen = kl128bit;
  uint32_t Restrict = rsDenyNothing;
};

}  // namespace Vidudi
