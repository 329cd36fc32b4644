// The RC4 stream cipher, which the older security handlers of PDF prescribe. It is weak.
#pragma once

#include <cstdint>
#include <span>

#include "security/octets.h"
#include "security/secret.h"

namespace DEDIRO {

class CRc4 {
 public:
  // The key has at least one byte.
  explicit CRc4(OctetView key);
  // Encrypts or decrypts in place; a further call goes on where this one ended.
  void Apply(std::span<uint8_t> data);

 private:
  SecretArray<256> state_;
  uint8_t i_ = 0;
  uint8_t j_ = 0;
};

}  // namespace DEDIRO
