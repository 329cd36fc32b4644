/*
 * Wraps a PKCS#12 store for signing documents. LoadCertFile opens it and checks for a user
 * certificate, a key and a common name; the getters dereference these without asking again, so
 * they need a load that returned 0. GetContentsSize and Sign choose the form through SignsRaw and
 * use the time kept at loading, so that the size is worked out for the same object that is signed
 * later.
 */
#include "security/signing/signer.h"

#include "foundation/errors.h"
#include "foundation/text/utf8.h"
#include "security/asn1/der_writer.h"
#include "security/pkcs12/pfx.h"
#include "security/signing/pkcs7.h"

namespace Vidudi {
namespace {

using namespace Pki;

constexpr size_t kLargestRawKey = 128;
constexpr size_t kLargestKey = 255;

// Of several, the one nearest to an end of the name.
const TNameAttribute* commonNameOf(const TNameAttributes& subject) {
  for (size_t i = 0; i < subject.size(); ++i) {
    // Goes inwards from both ends, front first: five attributes are tried in the order 0, 4, 1, 3,
    // 2.
    const TNameAttribute& attribute = subject[i % 2 == 0 ? i / 2 : subject.size() - 1 - i / 2];
    if (attribute.id == OidId::kCommonName) return &attribute;
  }
  return nullptr;
}

std::u16string unicodeOf(std::string_view utf8) { return DEDIRO::UTF8ToUnicode(utf8).value_or(u""); }

// Runs of blanks become one and slashes go. An organisation always has a comma of its own before it.
std::u16string displayText(std::u16string_view subject) {
  std::u16string text;
  for (size_t i = 0; i < subject.size();) {
    const char16_t c = subject[i++];
    if (c == '/') continue;
    // The O is in the text already, so the comma goes in before the last character: CN=Ann/O=Org
    // becomes CN=Ann, O=Org.
    if (c == '=' && i >= 2 && subject[i - 2] == 'O') text.insert(text.size() - 1, u", ");
    if (c == ',' || c == ' ') {
      while (i < subject.size() && subject[i] <= ' ') ++i;
    }
    if (c != ',') {
      text += c;
    } else if (i < subject.size()) {
      // Blanks are skipped by now, so a comma with nothing behind it ended the subject and is
      // dropped.
      text += u", ";
    }
  }
  return text;
}

}  // namespace

// Constructor and destructor stand here because unique_ptr needs the complete TPkcs12Store.
CSigner::CSigner() = default;
CSigner::~CSigner() = default;

int32_t CSigner::LoadCertFile(const char* path, std::string_view password) {
  try {
    // When loading throws, a store from an earlier call stays in place.
    store_ = std::make_unique<TPkcs12Store>(Pkcs12LoadFile(path, password));
  } catch (const LibError&) {
    return DEDIRO::kCannotOpenCertificate;
  }
  signingTime_ = std::time(nullptr);
  const TX509Certificate* certificate = Pkcs12GetCertificate(*store_);
  if (!certificate) return DEDIRO::kNoUserCertificate;
  // The chain keeps no key but that of the certificate.
  if (!Pkcs12GetPrivateKey(*store_)) return DEDIRO::kNoPrivateKey;
  if (!commonNameOf(certificate->subject)) return DEDIRO::kNoCertificateOwner;
  // The size is in bytes: a key of 2048 bits has 256 and is refused.
  return GetKeySize() > kLargestKey ? DEDIRO::kKeyTooLong : 0;
}

std::u16string CSigner::GetCommonName() const {
  return unicodeOf(commonNameOf(Pkcs12GetCertificate(*store_)->subject)->text);
}

std::u16string CSigner::GetSignerName() const {
  return displayText(unicodeOf(NameText(Pkcs12GetCertificate(*store_)->subject)));
}

size_t CSigner::GetKeySize() const { return KeySize(*Pkcs12GetPrivateKey(*store_)); }

OctetView CSigner::GetCertificateDer() const { return Pkcs12GetCertificate(*store_)->der; }

bool CSigner::SignsRaw() const {
  // RSA keys on a token have a type of their own, so they take the PKCS#7 form at any size.
  return KeyTypeOf(*Pkcs12GetPrivateKey(*store_)) == KeyType::kRsaPrivate && GetKeySize() <= kLargestRawKey;
}

size_t CSigner::GetContentsSize() const {
  if (SignsRaw()) return DerWriteOctetString(Octets(GetKeySize())).size();
  // The content that gets signed is the document's digest of 20 bytes, not the document.
  return Pkcs7EstimateSize(*store_, sizeof(DEDIRO::Sha1Digest), OidId::kSha1, signingTime_);
}

int32_t CSigner::Sign(const DEDIRO::Sha1Digest& digest, Octets& contents) const {
  try {
    contents = SignsRaw()
                   ? DerWriteOctetString(SignDigest(*Pkcs12GetPrivateKey(*store_), digest, OidId::kSha1))
                   : Pkcs7Sign(*store_, digest, OidId::kSha1, signingTime_);
  } catch (const LibError& error) {
    return error.code();
  }
  return 0;
}

}  // namespace Vidudi
