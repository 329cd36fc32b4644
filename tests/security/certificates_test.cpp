/*
 * Checks the decoding of certificates, names, extensions and revocation lists against input made
 * in two ways. The openssl command produces real certificates and lists from the subjects and
 * configs given here, while rare or damaged values are assembled as DER by hand. Hand-made values
 * go through listWith, X509DecodeExtensions and valueOf, which picks one typed value out of the
 * decoded list. The openssl tests pass data through named files, so a config or certificate has to
 * be stored before the command or decoder that reads it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>

#include "security/asn1/der_writer.h"
#include "security/certificates/x509.h"
#include "support/samples.h"

using namespace Pki;
using enum OidId;

namespace {

// Returns a reference into the list passed in, so that list must outlive it. The first extension
// with the id counts; a missing one throws, and so does a Value that is not the type the variant
// holds.
template <typename Value>
const Value& valueOf(const TX509Extensions& extensions, OidId id) {
  const auto found = std::ranges::find(extensions, id, &TX509Extension::id);
  if (found == extensions.end()) throw std::out_of_range("no such extension");
  return std::get<Value>(found->value);
}

// The inner sequence is a single extension, the outer one the list around it. No critical flag is
// written, so it takes its default, false.
Octets listWith(OidId id, const Octets& value) {
  return DerWrapSequence(DerWrapSequence(IdToOid(id), DerWriteOctetString(value)));
}

// Copies the value out, because the decoded list is a temporary that ends with the return
// statement and a reference into it would dangle.
template <typename Value>
Value decoded(OidId id, const Octets& value) {
  return valueOf<Value>(X509DecodeExtensions(DerRead(listWith(id, value))), id);
}

const std::string& textOf(const TGeneralName& name) { return std::get<std::string>(name.value); }

const Octets kJapan = FromHex("300D 310B 3009 0603550406 13024A50");

}  // namespace

TEST(Certificates, AreDecoded) {
  MakeCertificate("a",
                  "-subj '/C=DE/O=Org/title=Dr/CN=Jörg Müller+UID=1/emailAddress=j@x.org' -set_serial "
                  "0x0102030405060708 -days 20000 -sha1",
                  "rsa:2048");
  Octets der = CertificateDer("a");
  const TX509Certificate certificate = X509DecodeCertificate(der);
  EXPECT_EQ(certificate.version, 2u);
  // The serial number has eight bytes, of which number holds the low 32 bits.
  EXPECT_EQ(certificate.serial.number, 0x05060708u);
  EXPECT_EQ(certificate.signatureAlgorithm, kSha1WithRsa);
  EXPECT_EQ(NameText(certificate.subject), "C=DE, O=Org, ?\?=Dr, UID=1, CN=Jörg Müller, /Email=j@x.org");
  // UTCTime reaches only to 2049, and 20000 days are over 54 years, so the end of validity needs
  // the longer form.
  EXPECT_EQ(certificate.notBefore.kind, kUtcTime);
  EXPECT_EQ(certificate.notAfter.kind, kGeneralizedTime);
  EXPECT_EQ(KeySize(certificate.publicKey), 256u);
  // The signature covers the first element inside the certificate, header included. The raw RSA
  // operation yields the padded block, which ends with the digest.
  const Octets digest = DigestByAlgorithm(kSha1WithRsa, DerRead(der).Inner().whole);
  EXPECT_TRUE(charsOf(KeyRawOp(certificate.publicKey, certificate.signature)).ends_with(charsOf(digest)));

  // Overwrites the last byte of the first occurrence of part, which must occur in the certificate.
  const auto changed = [&](const Octets& part, uint8_t last) {
    Octets copy = der;
    std::search(copy.begin(), copy.end(), part.begin(), part.end())[std::ssize(part) - 1] = last;
    return copy;
  };
  // These five bytes are the version field, [0] around INTEGER 2, so the replaced byte is the
  // version number itself.
  EXPECT_FAILS(X509DecodeCertificate(changed(FromHex("A003020102"), 3)), kUnsupportedVersion);
  EXPECT_FAILS(X509DecodeCertificate(changed(FromHex("A003020102"), 0)), kBadVersion);
  // The certificate states its signature algorithm twice. Just the first one, inside the signed
  // part, is changed, so the two no longer agree.
  EXPECT_FAILS(X509DecodeCertificate(changed(IdToOid(kSha1WithRsa), 4)), kAlgorithmsDiffer);
  EXPECT_FAILS(X509DecodeCertificate(changed(IdToOid(kRsaEncryption), 99)), kUnsupportedAlgorithm);
}

TEST(Certificates, NamesAreUTF8) {
  // The tags are BMPString (1E), T61String (14), read here as Latin-1, and UTF8String (0C). An
  // INTEGER yields a placeholder text instead of an error.
  const auto text = [](const char* hex) { return X509DecodeDirectoryString(DerRead(FromHex(hex))); };
  EXPECT_EQ(text("1E04 30423044"), "あい");
  EXPECT_EQ(text("1402 4AF6"), "Jö");
  EXPECT_EQ(text("0C04 F09F9880"), "😀");
  EXPECT_EQ(text("0201 00"), "!not string!");
  EXPECT_FAILS(text("0C02 4AF6"), kBadUTF8);
  EXPECT_EQ(X509EncodeName(X509DecodeName(DerRead(kJapan))), kJapan);
  // Two PrintableStrings compare without regard to case. With a UTF8String on one side case
  // counts, and s (0x73) sorts after S (0x53).
  EXPECT_EQ(
      NameCompare({{kPrintableString, kCommonName, "signer"}}, {{kPrintableString, kCommonName, "SIGNER"}}),
      0);
  EXPECT_GT(NameCompare({{kUTF8String, kCommonName, "signer"}}, {{kPrintableString, kCommonName, "SIGNER"}}),
            0);
}

TEST(Certificates, ExtensionsOfOpenssl) {
  // The extensions reach the certificate in the order of section x, which the indices 2, 3, 14 and
  // 15 below rely on.
  Store("x.cnf", octetsOf(R"([req]
distinguished_name=dn
x509_extensions=x
[dn]
C=JP
[x]
subjectKeyIdentifier=0102
authorityKeyIdentifier=DER:30:07:80:02:01:02:82:01:07
keyUsage=critical,digitalSignature,keyEncipherment
basicConstraints=CA:true,pathlen:0
extendedKeyUsage=clientAuth,emailProtection
subjectAltName=email:a@b.c,IP:1.2.3.4,RID:1.2.3,dirName:dn,otherName:1.2.4;UTF8:x
nameConstraints=excluded;DNS:b.c
crlDistributionPoints=URI:http://b.c/l
authorityInfoAccess=OCSP;URI:a:1,OCSP;URI:a:2,OCSP;URI:a:3,caIssuers;URI:a:4,OCSP;URI:a:5
policyConstraints=inhibitPolicyMapping:3
policyMappings=1.2.5:1.2.6
certificatePolicies=1.2.7,@policy
nsComment=note
nsCertType=email
noCheck=DER:0400
1.2.9=DER:FF
[policy]
policyIdentifier=1.2.8
CPS=http://b.c/cps
userNotice=@notice
[notice]
organization=Org
noticeNumbers=1,2,3,4,5
explicitText=Read
)"));
  MakeCertificate("a", "-config x.cnf -subj /CN=A -set_serial 7");
  const TX509Extensions all = X509DecodeCertificate(CertificateDer("a")).extensions;
  ASSERT_EQ(all.size(), 16u);
  EXPECT_EQ(valueOf<Octets>(all, kSubjectKeyId), (Octets{1, 2}));
  EXPECT_EQ(valueOf<TAuthorityKeyId>(all, kAuthorityKeyId).keyId, (Octets{1, 2}));
  EXPECT_EQ(valueOf<TAuthorityKeyId>(all, kAuthorityKeyId).certSerial, 7u);
  // Bit 0 is the top bit of the octet: digitalSignature (bit 0) gives 0x80 and keyEncipherment
  // (bit 2) gives 0x20.
  EXPECT_EQ(valueOf<uint32_t>(all, kKeyUsage), 0xA0u);
  EXPECT_TRUE(all[2].critical && !all[3].critical);
  EXPECT_TRUE(valueOf<TBasicConstraints>(all, kBasicConstraints).isCA);
  EXPECT_EQ(valueOf<TBasicConstraints>(all, kBasicConstraints).pathLength, 0);
  EXPECT_EQ(valueOf<std::vector<std::string>>(all, kExtKeyUsage).at(1), "1.3.6.1.5.5.7.3.4");

  const auto& names = valueOf<TGeneralNames>(all, kSubjectAltName);
  EXPECT_EQ(textOf(names.at(0)), "a@b.c");
  EXPECT_EQ(std::get<Octets>(names.at(1).value), (Octets{1, 2, 3, 4}));
  EXPECT_EQ(textOf(names.at(2)), "1.2.3");
  EXPECT_EQ(NameText(std::get<TNameAttributes>(names.at(3).value)), "C=JP, ");
  EXPECT_EQ(std::get<TOtherName>(names.at(4).value).valueDer, DerWriteUTF8String("x"));
  EXPECT_EQ(textOf(valueOf<TNameConstraints>(all, kNameConstraints).excluded.at(0).base), "b.c");
  EXPECT_EQ(
      textOf(
          valueOf<std::vector<TDistributionPoint>>(all, kCrlDistributionPoints).at(0).point.fullName.at(0)),
      "http://b.c/l");
  // Five locations are configured, but the last one decoded is the fourth. The five notice numbers
  // below are likewise cut to four.
  EXPECT_EQ(textOf(valueOf<std::vector<TAccessDescription>>(all, kAuthorityInfoAccess).back().location),
            "a:4");
  // -1 marks a field that the extension leaves out, since 0 is a valid count.
  EXPECT_EQ(valueOf<TPolicyConstraints>(all, kPolicyConstraints).requireExplicitPolicy, -1);
  EXPECT_EQ(valueOf<TPolicyConstraints>(all, kPolicyConstraints).inhibitPolicyMapping, 3);
  EXPECT_EQ(valueOf<std::vector<TPolicyMapping>>(all, kPolicyMappings).at(0).subjectDomainPolicy, "1.2.6");

  const TPolicyInfo policy = valueOf<std::vector<TPolicyInfo>>(all, kCertificatePolicies).at(1);
  EXPECT_EQ(std::get<std::string>(policy.qualifiers.at(0).value), "http://b.c/cps");
  const auto& notice = std::get<TUserNotice>(policy.qualifiers.at(1).value);
  EXPECT_EQ(notice.noticeNumbers, (std::vector<uint32_t>{1, 2, 3, 4}));
  EXPECT_EQ(notice.explicitText, "Read");
  EXPECT_EQ(valueOf<std::string>(all, kNsComment), "note");
  EXPECT_EQ(valueOf<uint32_t>(all, kNsCertType), 0x20u);

  // An octet string stands where this extension needs a NULL. The failure is noted in its entry,
  // and the other extensions still decode.
  EXPECT_EQ(all[14].damage, Reason::kBadValue);
  EXPECT_EQ(all[15].id, kUnknown);
  // The value of an unknown extension is kept as raw bytes, even though FF alone is not valid DER.
  EXPECT_EQ(all[15].valueDer, Octets{0xFF});
}

TEST(Certificates, RarerExtensions) {
  const Octets five = DerWriteSmallInt(5);
  const Octets sha1 = EncodeAlgorithm(kSha1);
  const Octets triples = DerWrapSequence(DerWrapSequence(sha1, sha1, EncodeAlgorithm(kMd5)));
  EXPECT_FALSE(decoded<TBasicConstraints>(kBasicConstraints, DerWrapSequence(five)).isCA);
  // Tag 0x81 is the end of the period, whose start may be absent. tm_year counts from 1900, so
  // 2038 gives 138.
  EXPECT_EQ(decoded<TPrivateKeyUsagePeriod>(kPrivateKeyUsagePeriod,
                                            DerWrapSequence(DerWrap(0x81, octetsOf("20380119031407Z"))))
                .notAfter.value()
                .tm_year,
            138);
  // The last field, 83 02 05 60, is a bit string with 5 unused bits; that count is stripped and
  // 0x60 remains.
  EXPECT_EQ(
      decoded<TIssuingDistributionPoint>(kIssuingDistributionPoint, FromHex("300B A002A100 8201FF 83020560"))
          .onlySomeReasons,
      Octets{0x60});
  EXPECT_EQ(
      valueOf<uint32_t>(decoded<TX509Extensions>(kExtensionRequest, listWith(kCrlNumber, five)), kCrlNumber),
      5u);
  // The number of the context tag becomes the index of the text.
  EXPECT_EQ(
      decoded<TTaggedTexts>(kJpTaggedTexts, DerWrapSequence(DerWrapContext(2, DerWriteUTF8String("x"))))[2],
      "x");
  // Of the 40 bytes given, 32 are kept.
  EXPECT_EQ(
      decoded<THashedValue>(kJpHashedValue, DerWrapSequence(sha1, DerWriteOctetString(Pattern(40)))).value,
      Pattern(32));
  EXPECT_EQ(decoded<std::vector<TAlgorithmTriple>>(kJpAlgorithmTriples, triples).at(0)[2], kMd5);
  EXPECT_EQ(decoded<TNumberedTriples>(kJpNumberedTriples, DerWrapSequence(DerWrapSequence(five), triples))
                .triples.size(),
            1u);
  EXPECT_EQ(decoded<TNumberedName>(
                kJpNumberedName,
                DerWrapSequence(DerWrapSequence(five), DerWrapSequence(DerWrapContext(4, kJapan), sha1)))
                .rest,
            sha1);
  const Octets bits = FromHex("03020080");
  const auto value = decoded<TSerialIssuerValue>(
      kJpSerialIssuerValue,
      DerWrapSequence(DerWrapSequence(FromHex("810105"), DerWrapContext(3, kJapan)), bits, five,
                      DerWrapSequence(DerWrapContext(3, IdToOid(kSha1)), bits)));
  EXPECT_EQ(value.serialDer, five);
  EXPECT_EQ(value.algorithmId, kSha1);
  // 0x89 is context tag 9, one beyond the choices of a general name, which end at 8. The damage is
  // recorded in the entry and nothing is thrown.
  EXPECT_EQ(X509DecodeExtensions(DerRead(listWith(kSubjectAltName, FromHex("30028900"))))[0].damage,
            Reason::kBadStructure);
}

TEST(Certificates, RevocationLists) {
  MakeCertificate("a", "-subj /CN=A");
  Store("ca.cnf", octetsOf("[ca]\ndefault_ca=c\n[c]\ndatabase=index\ncrlnumber=number\ndefault_md=sha1\n"));
  const auto listOf = [](std::string_view index) {
    Store("index", octetsOf(index));
    // openssl raises the number in its file after making a list, so it is written anew before each
    // run. 2A is hexadecimal for 42.
    Shell(
        "echo 2A > number; openssl ca -config ca.cnf -gencrl -crldays 1 -cert a.crt -keyfile a.key | openssl "
        "crl -outform DER -out crl");
    return X509DecodeCrl(Load("crl"));
  };
  EXPECT_TRUE(listOf("").revoked.empty());
  // The fields are separated by tabs: status, expiry, revocation date with an optional reason,
  // serial number, file name and subject.
  const TX509Crl crl = listOf(
      "R\t300101000000Z\t200304050607Z,superseded\t05\tunknown\t/CN=B\n"
      "R\t300101000000Z\t210101000000Z\t06\tunknown\t/CN=C\n");
  EXPECT_EQ(NameText(crl.issuer), "CN=A, ");
  EXPECT_EQ(crl.nextUpdate.kind, kUtcTime);
  EXPECT_EQ(valueOf<uint32_t>(crl.extensions, kCrlNumber), 42u);
  ASSERT_EQ(crl.revoked.size(), 2u);
  EXPECT_EQ(crl.revoked[0].revocationDate.time.tm_mday, 4);
  // superseded is reason code 4.
  EXPECT_EQ(valueOf<uint32_t>(crl.revoked[0].extensions, kReasonCode), 4u);
  EXPECT_EQ(crl.revoked[1].serial.number, 6u);
}
