/*
 * Tests the signer as a caller uses it: load a PKCS #12 file, ask for names, sign a SHA-1 digest.
 * Small RSA keys give a bare signature in an octet string, which must equal that of openssl; the
 * other keys give a CMS object, which openssl must verify. Failures come back as codes, and the
 * last test provokes them with files that lack something.
 */
#include <gtest/gtest.h>

#include "foundation/errors.h"
#include "security/signing/signer.h"
#include "support/samples.h"

using namespace DEDIRO;
using testing::IsNotSubstring;
using testing::IsSubstring;
using Vidudi::CSigner;

namespace {

// The serial number has ten bytes, more than a 64-bit integer holds, and its top bit is set, so
// DER puts a zero byte before it.
const std::string kSubject = "-subj '/C=DE/O=Org/CN=Jörg  Müller' -set_serial 0x8102030405060708090A";
const Sha1Digest kDigest = Sha1(octetsOf("document"));

int32_t load(CSigner& signer, const std::string& path) { return signer.LoadCertFile(path.c_str(), "secret"); }

// The parameter follows -newkey in a shell command, so it may bring further options along.
class EachKey : public testing::TestWithParam<std::string> {};
INSTANTIATE_TEST_SUITE_P(Signer, EachKey,
                         testing::Values("rsa:1536", "dsa:parameters", "ec -pkeyopt group:prime192v1",
                                         "ec -pkeyopt group:prime239v1", "ec -pkeyopt group:prime256v1",
                                         "ec -pkeyopt group:secp224r1 -pkeyopt encoding:explicit"));

}  // namespace

TEST(Signer, SmallRsaKeysSignRaw) {
  for (const std::string bits : {"512", "1024"}) {
    MakeCertificate("a", kSubject, "rsa:" + bits);
    CSigner signer;
    ASSERT_EQ(load(signer, MakePkcs12("a")), 0);
    EXPECT_EQ(signer.GetCommonName(), u"Jörg  Müller");
    // The two spaces in the common name become one here, while GetCommonName keeps them.
    EXPECT_EQ(signer.GetSignerName(), u"C=DE, , O=Org, CN=Jörg Müller");
    EXPECT_EQ(copyOf(signer.GetCertificateDer()), CertificateDer("a"));
    EXPECT_TRUE(signer.SignsRaw());

    Octets contents;
    ASSERT_EQ(signer.Sign(kDigest, contents), 0);
    EXPECT_EQ(contents.size(), signer.GetContentsSize());
    Store("digest", kDigest);
    Shell("openssl pkeyutl -sign -inkey a.key -pkeyopt digest:sha1 -in digest -out signature");
    // The prefix is the tag 04 and the length: 0x40 for 64 bytes, but 81 80 for 128, as lengths
    // above 127 need the long form.
    EXPECT_EQ(contents, joined(FromHex(bits == "512" ? "0440" : "048180"), Load("signature")));
  }
}

TEST_P(EachKey, SignsAnObjectThatOpensslAccepts) {
  // The parameter "dsa:parameters" names this file, so it has to exist before the certificate is
  // made.
  if (GetParam().starts_with("dsa")) Shell("openssl dsaparam -out parameters 1024");
  MakeCertificate("a", kSubject, GetParam());
  CSigner signer;
  ASSERT_EQ(load(signer, MakePkcs12("a")), 0);
  EXPECT_FALSE(signer.SignsRaw());
  Octets contents, second;
  ASSERT_EQ(signer.Sign(kDigest, contents), 0);
  ASSERT_EQ(signer.Sign(kDigest, second), 0);
  // DSA and ECDSA draw a new number for each signature, RSA does not.
  EXPECT_EQ(contents == second, GetParam().starts_with("rsa"));
  EXPECT_LE(contents.size(), signer.GetContentsSize());

  // Takes the contents by reference, so that the second call sees the changed byte.
  const auto verify = [&] {
    Store("object", contents);
    return Shell("openssl cms -verify -inform DER -noverify -in object -out content");
  };
  EXPECT_PRED_FORMAT2(IsSubstring, "Verification successful", verify());
  EXPECT_EQ(Load("content"), copyOf(kDigest));
  contents.back() ^= 1;
  EXPECT_PRED_FORMAT2(IsNotSubstring, "Verification successful", verify());
}

TEST(Signer, SaysWhatAFileLacks) {
  CSigner signer;
  EXPECT_EQ(load(signer, "/nowhere"), kCannotOpenCertificate);
  MakeCertificate("a", kSubject);
  // A wrong password gives the same code as a missing file.
  EXPECT_EQ(load(signer, MakePkcs12("a", "", "other")), kCannotOpenCertificate);
  EXPECT_EQ(load(signer, MakePkcs12("a", "-nocerts")), kNoUserCertificate);
  EXPECT_EQ(load(signer, MakePkcs12("a", "-nokeys")), kNoPrivateKey);
  MakeCertificate("b", "-subj /O=Org -CA a.crt -CAkey a.key");
  // The subject of this certificate has an organisation but no common name.
  EXPECT_EQ(load(signer, MakePkcs12("b", "-certfile a.crt")), kNoCertificateOwner);
  MakeCertificate("c", kSubject, "rsa:2048");
  EXPECT_EQ(load(signer, MakePkcs12("c")), kKeyTooLong);
}
