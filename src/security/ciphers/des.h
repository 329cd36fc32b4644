// DES and triple DES (FIPS 46-3), for decryption with security/ciphers/cbc64.h.
#pragma once

#include <array>
#include <cstdint>

#include "security/ciphers/cbc64.h"
#include "security/lib_error.h"

namespace Pki {

class TDesKey {
 public:
  // The first 8 bytes; missing ones are zero.
  explicit TDesKey(OctetView key);
  Block64 EncryptBlock(const Block64& block) const { return runRounds(block, 0); }
  Block64 DecryptBlock(const Block64& block) const { return runRounds(block, 15); }

 private:
  // Round i takes the key i ^ `order`.
  Block64 runRounds(const Block64& block, size_t order) const;

  DEDIRO::Secret<std::array<uint64_t, 16>> roundKeys_;
};

class TDes3Key {
 public:
  // 8 to 24 bytes. Up to 16, the third key is the first.
  explicit TDes3Key(OctetView key);
  Block64 DecryptBlock(const Block64& block) const {
    return first_.DecryptBlock(second_.EncryptBlock(third_.DecryptBlock(block)));
  }

 private:
  TDesKey first_;
  TDesKey second_;
  TDesKey third_;
};

}  // namespace Pki
