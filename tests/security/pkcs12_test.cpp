/*
 * Loads PKCS #12 files made by openssl and checks the keys, certificates and names that come out,
 * or the reason of a refusal. Each test makes its certificates first and exports them with the
 * options of its case. To imitate other writers, a helper turns DER into looser BER before
 * parsing. The chain test goes on to sign with the loaded store and lets openssl verify the
 * object.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "security/asn1/der_writer.h"
#include "security/pkcs12/pfx.h"
#include "security/signing/pkcs7.h"
#include "support/samples.h"

using namespace Pki;

namespace {

TPkcs12Store load(const std::string& path, std::string_view password = "secret") {
  return Pkcs12LoadFile(path.c_str(), password);
}

// Reads just the first entry of each subject, so the tests use subjects with a common name alone.
// The names keep the order of the store, which shows the order of the chain.
std::string namesOf(const TPkcs12Store& store) {
  std::string names;
  for (const auto& bag : store.certificates) names += bag.object.subject.at(0).text + " ";
  return names;
}

// As browsers write it: no lengths of what is constructed, and strings in pieces.
Octets asBer(const DerElement& element) {
  Octets inside;
  if (element.tag & kConstructed) {
    for (const Octets& child : element.Enter(element.tag).Each(asBer)) inside = joined(inside, child);
  } else if (element.tag == kOctetString || element.tag == primitiveTag(0)) {
    // The contents become two octet strings, of the first 3 bytes and of the rest, so they must
    // have at least 3 bytes.
    inside = joined(DerWriteOctetString(element.contents.first(3)),
                    DerWriteOctetString(element.contents.subspan(3)));
  } else {
    return copyOf(element.whole);
  }
  // A length byte of 0x80 means "indefinite", and two zero bytes end the element. The constructed
  // bit is also set for split strings, whose pieces are now elements of their own.
  return joined(Octets{static_cast<uint8_t>(element.tag | kConstructed), 0x80}, inside, Octets{0, 0});
}

}  // namespace

TEST(Pkcs12, EveryCipherOfOpensslLoads) {
  MakeCertificate("a", "-subj /CN=A");
  const Octets der = CertificateDer("a");
  for (const std::string cipher :
       {"PBE-SHA1-3DES", "PBE-SHA1-2DES", "PBE-SHA1-RC2-128", "PBE-SHA1-RC2-40", "PBE-SHA1-DES",
        "PBE-SHA1-RC2-64", "PBE-MD5-DES", "PBE-MD5-RC2-64", "NONE"}) {
    SCOPED_TRACE(cipher);
    // openssl gets the password in UTF-8, the loader with one byte a character (FC for ü, DF for
    // ß). Both must lead to the same key.
    const TPkcs12Store store =
        load(MakePkcs12("a", "-iter 20 -keypbe " + cipher + " -certpbe " + cipher, "grüß"), "gr\xFC\xDF");
    EXPECT_EQ(Pkcs12GetCertificate(store)->der, der);
    // No -name was passed, so the expected name is the common name of the certificate.
    EXPECT_EQ(store.keys.at(0).friendlyName, u"A");
  }
  EXPECT_EQ(load(MakePkcs12("a", "-nomaciter -name Mine -CSP x", ""), "").keys.at(0).friendlyName, u"Mine");
}

TEST(Pkcs12, IndefiniteLengthsLoad) {
  MakeCertificate("a", "-subj /CN=A");
  MakePkcs12("a");
  const Octets file = Load("a.p12");
  CPbePassword password("secret");
  EXPECT_EQ(Pkcs12ParsePfx(asBer(DerRead(file)), password).keys.size(), 1u);

  // The rewriting above takes the octet string of the safe for plain bytes and leaves the DER
  // inside it alone. So the safe is taken out here, past the version and the content type, and
  // rewritten by itself.
  DerReader fields = DerRead(file).Enter();
  fields.Next();
  DerReader contentInfo = fields.Next().Enter();
  contentInfo.Next();
  EXPECT_EQ(namesOf(Pkcs12ParseAuthSafe(asBer(DerRead(contentInfo.Next().Inner().contents)), password)),
            "A ");
}

TEST(Pkcs12, Refusals) {
  MakeCertificate("a", "-subj /CN=A");
  EXPECT_FAILS(load(MakePkcs12("a"), "wrong"), kWrongMac);
  CPbePassword impatient("secret", 5000);
  EXPECT_FAILS(Pkcs12ParsePfx(Load("a.p12"), impatient), kBadArgument);
  EXPECT_FAILS(load(MakePkcs12("a", "-nomac")), kBadStructure);
  EXPECT_FAILS(load(MakePkcs12("a", "-keypbe PBE-SHA1-RC4-128")), kUnsupportedAlgorithm);
  // The certificate is PEM text, whose first byte is a dash (0x2D) and not the tag of a sequence
  // (0x30).
  EXPECT_FAILS(load(Store("text", Load("a.crt"))), kBadTag);
  EXPECT_FAILS(load(Store("empty", {})), kCannotOpen);

  CPbePassword password("secret");
  const Octets algorithm = DerWrapSequence(IdToOid(OidId::kPbeShaDes3),
                                           DerWrapSequence(DerWriteOctetString({}), DerWriteSmallInt(1)));
  // DES blocks have 8 bytes and padding adds at least one, so neither 0 nor 13 bytes can be a
  // ciphertext. 8 bytes are a whole block, but it does not decrypt to valid padding.
  for (size_t size : {0, 8, 13})
    EXPECT_FAILS(password.PbeDecrypt(DerRead(algorithm), Pattern(size)), kBadPadding);
}

TEST(Pkcs12, TheChainIsFoundInAnyOrder) {
  MakeCertificate("root", "-subj /CN=Root");
  MakeCertificate("middle", "-subj /CN=Middle -CA root.crt -CAkey root.key");
  MakeCertificate("user", "-subj /CN=User -CA middle.crt -CAkey middle.key");
  MakeCertificate("other", "-subj /CN=Other -CA middle.crt -CAkey middle.key");
  MakeCertificate("alone", "-subj /CN=Alone");
  TPkcs12Store store;
  for (const std::string order :
       {"root.crt middle.crt other.crt alone.crt", "alone.crt other.crt middle.crt root.crt"}) {
    Shell("cat " + order + " > more");
    store = load(MakePkcs12("user", "-certfile more"));
    // Other shares the issuer of User, and Alone signed itself. Neither lies between User and the
    // root, so both are dropped in either order.
    EXPECT_EQ(namesOf(store), "User Middle Root ");
    EXPECT_EQ(store.keys.size(), 1u);
  }

  Store("ca.cnf", octetsOf("[ca]\ndefault_ca=c\n[c]\ndatabase=index\ndefault_md=sha1\n"));
  for (const std::string name : {"middle", "alone"}) {
    Shell("touch index; openssl ca -config ca.cnf -gencrl -crldays 1 -cert " + name + ".crt -keyfile " +
          name + ".key | openssl crl -outform DER -out crl");
    store.crls.push_back({X509DecodeCrl(Load("crl"))});
  }
  // Middle belongs to the chain and keeps its list, while that of Alone goes.
  Pkcs12BuildChain(store);
  EXPECT_EQ(store.crls.size(), 1u);

  // The object brings the chain and the list along.
  Store("object", Pkcs7Sign(store, octetsOf("content"), OidId::kSha1, std::time(nullptr)));
  // Only the root is passed, so Middle and its list must come from the object. Errors are
  // discarded because Shell returns both streams, and level 0 admits SHA-1 and short keys.
  EXPECT_EQ(
      Shell(
          "openssl cms -verify -inform DER -in object -CAfile root.crt -crl_check -auth_level 0 2>/dev/null"),
      "content");
}
