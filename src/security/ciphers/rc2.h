// RC2 (RFC 2268), for decryption with security/ciphers/cbc64.h.
#pragma once

#include <array>
#include <cstdint>

#include "security/ciphers/cbc64.h"
#include "security/lib_error.h"

namespace Pki {

class TRc2Key {
 public:
  // At least one byte, of which up to 128 count. All their bits are effective.
  explicit TRc2Key(OctetView key);
  Block64 DecryptBlock(const Block64& block) const;

 private:
  DEDIRO::Secret<std::array<uint16_t, 64>> words_;
};

}  // namespace Pki
