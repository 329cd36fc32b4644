// AES (FIPS 197) with keys of 16 or 32 bytes, in CBC mode (NIST SP 800-38A). Padding is the caller's matter.
//
// A context is expanded for one direction. It uses the AES instructions of the processor where there are any,
// and word tables elsewhere.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "security/octets.h"
#include "security/secret.h"

namespace DEDIRO {

constexpr size_t kAesBlockSize = 16;
using AesBlock = std::array<uint8_t, kAesBlockSize>;

struct TAesContext {
  Secret<std::array<uint32_t, 60>> roundKeys;  // the first byte of a column is the lowest of its word
  uint32_t rounds = 0;
  bool useProcessor = false;
};

void AesSetEncryptKey(TAesContext& context, OctetView key);
void AesSetDecryptKey(TAesContext& context, OctetView key);

// Both take the whole blocks of `input`. `chain` is the initialisation vector, and afterwards that of the
// text which follows. `output` may be the input, or lie before it.
void AesCbcEncrypt(const TAesContext& context, AesBlock& chain, OctetView input, uint8_t* output);
void AesCbcDecrypt(const TAesContext& context, AesBlock& chain, OctetView input, uint8_t* output);

}  // namespace DEDIRO
