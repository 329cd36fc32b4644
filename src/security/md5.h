// MD5 (RFC 1321): the checksum of embedded files, the identifiers and the older ciphers of PDF ask for it. It
// proves nothing against somebody who wants to forge data. security/digest_context.h shows the use.
#pragma once

#include <array>
#include <bit>
#include <cstdint>

#include "security/digest_context.h"

namespace DEDIRO {

struct Md5Algorithm {
  using State = std::array<uint32_t, 4>;
  static constexpr State kInitial = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
  static constexpr std::endian kByteOrder = std::endian::little;
  static void Transform(State& state, const uint8_t* block);
};

using CMd5 = TDigestContext<Md5Algorithm>;
using Md5Digest = CMd5::Digest;

template <typename... More>
Md5Digest Md5(OctetView data, const More&... more) {
  return CMd5::Of(data, more...);
}

}  // namespace DEDIRO
