// The password of a certificate file, and what is unlocked with it: the password-based encryption of PKCS#12
// (RFC 7292) and of PKCS#5 version 1.5, with DES, triple DES and RC2.
#pragma once

#include <cstdint>
#include <string_view>

#include "security/asn1/der_reader.h"

namespace Pki {

// Salt and iteration count of one derivation.
struct TPbeParams {
  SecretOctets salt;
  uint32_t iterations = 1;
};

enum class KeyPurpose : uint8_t { kCipherKey = 1, kVector = 2, kMacKey = 3 };

class CPbePassword {
 public:
  // A file names its own iteration counts; this many in all take some seconds.
  static constexpr uint64_t kMaxIterations = 30'000'000;

  explicit CPbePassword(std::string_view latin1, uint64_t maxIterations = kMaxIterations);

  // RFC 7292, appendix B, with SHA-1.
  SecretOctets Pkcs12DeriveKey(const TPbeParams& params, KeyPurpose purpose, size_t size);
  // `algorithm` is an AlgorithmIdentifier. The padding is taken off.
  SecretOctets PbeDecrypt(const DerElement& algorithm, OctetView cipherText);

 private:
  void spend(uint32_t iterations);

  SecretOctets bmp_;  // with its terminator
  SecretOctets utf8_;
  uint64_t iterationsLeft_;
};

}  // namespace Pki
