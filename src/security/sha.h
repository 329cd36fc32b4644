// SHA-1 and SHA-256 (FIPS 180-2), and HMAC with SHA-1 (RFC 2104). security/digest_context.h shows the use.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <string>

#include "security/digest_context.h"

namespace DEDIRO {

// What TDigestContext needs to make CSha1: the state, its start, the byte order of the words and
// the step for one block.
struct Sha1Algorithm {
  using State = std::array<uint32_t, 5>;
  static constexpr State kInitial = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
  static constexpr std::endian kByteOrder = std::endian::big;
  // Reads 64 bytes from the block and updates the state in place.
  static void Transform(State& state, const uint8_t* block);
};

struct Sha256Algorithm {
  using State = std::array<uint32_t, 8>;
  static constexpr State kInitial = {0x6A09E667, 0xBB67AE85, 0x3C6EF372, 0xA54FF53A,
                                     0x510E527F, 0x9B05688C, 0x1F83D9AB, 0x5BE0CD19};
  static constexpr std::endian kByteOrder = std::endian::big;
  static void Transform(State& state, const uint8_t* block);
};

using CSha1 = TDigestContext<Sha1Algorithm>;
using CSha256 = TDigestContext<Sha256Algorithm>;
using Sha1Digest = CSha1::Digest;
using Sha256Digest = CSha256::Digest;

// Further parts are hashed behind the data as one message; HmacSha1 relies on this to put its pad
// first.
template <typename... More>
Sha1Digest Sha1(OctetView data, const More&... more) {
  return CSha1::Of(data, more...);
}

template <typename... More>
Sha256Digest Sha256(OctetView data, const More&... more) {
  return CSha256::Of(data, more...);
}

// 64 upper-case digits.
inline std::string Sha256HexDigest(OctetView data) { return upperHexOf(Sha256(data)); }

// The data comes before the key. Both are octet views, so swapped arguments would compile and give
// another digest.
Sha1Digest HmacSha1(OctetView data, OctetView key);

}  // namespace DEDIRO
