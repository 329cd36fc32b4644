/*
 * Compares MD5, SHA-1 and SHA-256 with the coreutils commands, MD5 fed in pieces with MD5 in one
 * call, and HMAC-SHA1 with published results.
 */
#include <gtest/gtest.h>

#include "security/md5.h"
#include "security/sha.h"
#include "support/samples.h"

using namespace DEDIRO;

TEST(Digests, EqualThoseOfCoreutils) {
  // Padding adds one byte and an 8-byte length, so 55 bytes still fit one 64-byte block and 56
  // need a second; 119 and 120 are the same edge one block later.
  for (size_t length : {0, 1, 55, 56, 63, 64, 65, 119, 120, 128, 100'000}) {
    const Octets data = Pattern(length);
    Store("data", data);
    EXPECT_EQ(copyOf(Md5(data)), FromHex(Shell("md5sum < data").substr(0, 32))) << length;
    EXPECT_EQ(copyOf(Sha1(data)), FromHex(Shell("sha1sum < data").substr(0, 40))) << length;
    EXPECT_EQ(FromHex(Sha256HexDigest(data)), FromHex(Shell("sha256sum < data").substr(0, 64))) << length;
  }
}

TEST(Digests, PiecesMakeTheSameDigest) {
  const Octets data = Pattern(200);
  for (size_t piece : {1, 63, 64, 65}) {
    CMd5 md5;
    for (size_t i = 0; i < data.size(); i += piece)
      md5.Update(OctetView(data).subspan(i).first(std::min(piece, data.size() - i)));
    EXPECT_EQ(md5.Final(), Md5(data)) << piece;
  }
}

TEST(Digests, HmacGivesTheResultsOfRfc2202) {
  EXPECT_EQ(upperHexOf(HmacSha1(octetsOf("what do ya want for nothing?"), octetsOf("Jefe"))),
            "EFFCDF6AE5EB2FA2D27416D5F184DF9C259A7C79");
  // A key of 80 bytes exceeds the 64-byte block, so it is hashed before use.
  EXPECT_EQ(upperHexOf(HmacSha1(octetsOf("Test Using Larger Than Block-Size Key - Hash Key First"),
                                Octets(80, 0xAA))),
            "AA4AE5E15272D00E95705637CE8A3B55ED402112");
}
