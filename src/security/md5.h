// MD5 (RFC 1321): the checksum of embedded files, the identifiers and the older ciphers of PDF ask for it. It
// proves nothing against somebody who wants to forge data.
//
//   Md5Digest digest = Md5(data);
//   CMd5 md5;  // or in pieces
//   md5.Update(first), md5.Update(second);
//   digest = md5.Final();
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace DEDIRO {

using Md5Digest = std::array<uint8_t, 16>;

class CMd5 {
 public:
  void Update(std::span<const uint8_t> data);
  // The digest of all that came before. The object has to be made anew after that.
  Md5Digest Final();

 private:
  void transform(const uint8_t* block);

  std::array<uint32_t, 4> state_ = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
  std::array<uint8_t, 64> block_;  // the bytes that do not fill a block yet
  uint64_t length_ = 0;
};

Md5Digest Md5(std::span<const uint8_t> data);

}  // namespace DEDIRO
