/*
 * Reads a certificate file from the outside in. Pkcs12ParsePfx unwraps the content, verifies its
 * MAC, and only then lets Pkcs12ParseAuthSafe open the safes and sort their bags into a store,
 * which Pkcs12BuildChain cuts down to one user. The same CPbePassword goes through all steps, so
 * the MAC, each encrypted safe and each shrouded key draw on one budget of iterations. Errors
 * leave by fail, and no partly filled store is returned.
 */
#include "security/pkcs12/pfx.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "foundation/stream.h"
#include "security/sha.h"

namespace Pki {
namespace {

constexpr uint32_t kPfxVersion = 3;
constexpr int64_t kLargestFile = 256 << 20;
constexpr size_t kMaxSafes = 8;   // further ones are not read
constexpr size_t kMaxBags = 256;  // of one kind; finding the chain compares each with each

[[noreturn]] void badStructure() { fail(Reason::kBadStructure, Module::kParsing); }

// SEQUENCE {type, [0] value}: a ContentInfo, a bag, or what a bag holds. The rest is left in `fields`.
struct Typed {
  // Reading the value moves `fields` past it, so for a bag the optional attributes come next,
  // where addBag looks for them.
  explicit Typed(const DerElement& element)
      : fields(element.Enter()),
        type(OidToId(fields.Next())),
        value(fields.Next().Expect(constructedTag(0)).Inner()) {}

  SecretOctets OctetsOfType(OidId wanted) const {
    if (type != wanted) badStructure();
    return DerReadOctetString(value);
  }

  // Must stay the first member: members are initialized in the order of their declaration, and the
  // other two are read from this one.
  DerReader fields;
  OidId type;
  DerElement value;
};

// Always HMAC with SHA-1, whatever digest the file names.
void Pkcs12VerifyMac(const DerElement& macData, OctetView content, CPbePassword& password) {
  DerReader fields = macData.Enter();
  DerReader digestInfo = fields.Next().Enter();
  // Steps over the digest algorithm, so that the next element is the expected MAC.
  digestInfo.Next();
  TPbeParams params{DerReadOctetString(fields.Next())};
  // The count may be left out, and then the 1 from TPbeParams holds.
  if (!fields.AtEnd()) params.iterations = DerReadSmallInt(fields.Next());
  const SecretOctets key = password.Pkcs12DeriveKey(params, KeyPurpose::kMacKey, sizeof(DEDIRO::Sha1Digest));
  if (!std::ranges::equal(DEDIRO::HmacSha1(content, key), DerReadOctetString(digestInfo.Next())))
    fail(Reason::kWrongMac, Module::kParsing);
}

SecretOctets Pkcs12DecryptData(const DerElement& encryptedData, CPbePassword& password) {
  DerReader outer = encryptedData.Enter();
  outer.Next().Expect(kInteger);
  DerReader fields = outer.Next().Enter();
  if (OidToId(fields.Next()) != OidId::kData) badStructure();
  const DerElement algorithm = fields.Next();
  // The encrypted content has a context tag in place of that of an OCTET STRING, hence the As.
  return password.PbeDecrypt(algorithm, DerReadOctetString(fields.Next().As(kOctetString)));
}

SecretOctets Pkcs8DecryptKey(const DerElement& encryptedKey, CPbePassword& password) {
  DerReader fields = encryptedKey.Enter();
  const DerElement algorithm = fields.Next();
  return password.PbeDecrypt(algorithm, DerReadOctetString(fields.Next()));
}

template <typename Object>
void addBag(std::vector<TPkcs12Bag<Object>>& bags, Object object, DerReader& rest) {
  // Tested before the bag is added, so 256 bags of a kind pass and the next one fails.
  if (bags.size() == kMaxBags) badStructure();
  auto& bag = bags.emplace_back(TPkcs12Bag<Object>{std::move(object)});
  // Attributes are optional; without them the name and the id stay empty, and Pkcs12BuildChain
  // makes up a name where it keeps the bag.
  if (!rest.NextIs(kSet)) return;
  for (DerReader attributes = rest.Next().Enter(kSet); !attributes.AtEnd();) {
    DerReader fields = attributes.Next().Enter();
    const OidId type = OidToId(fields.Next());
    if (type == OidId::kFriendlyName) {
      bag.friendlyName = DerReadBMPString(fields.Next().Inner());
    } else if (type == OidId::kLocalKeyId) {
      bag.localKeyId = copyOf(DerReadOctetString(fields.Next().Inner()));
    } else if (type != OidId::kUnknown) {
      badStructure();
    }
  }
}

void readBag(TPkcs12Store& store, Typed bag, CPbePassword& password) {
  switch (bag.type) {
    case OidId::kKeyBag:
      return addBag(store.keys, Pkcs8DecodePrivateKey(bag.value), bag.fields);
    case OidId::kShroudedKeyBag:
      return addBag(store.keys, Pkcs8DecodePrivateKey(DerRead(Pkcs8DecryptKey(bag.value, password))),
                    bag.fields);
    case OidId::kCertBag:
      // A certificate is wrapped twice: the bag holds a second pair of type and value, and the
      // attributes belong to the outer one.
      return addBag(store.certificates,
                    X509DecodeCertificate(Typed(bag.value).OctetsOfType(OidId::kX509Certificate)),
                    bag.fields);
    case OidId::kCrlBag:
      return addBag(store.crls, X509DecodeCrl(Typed(bag.value).OctetsOfType(OidId::kX509Crl)), bag.fields);
    default:
      badStructure();
  }
}

}  // namespace

TPkcs12Store Pkcs12ParseAuthSafe(OctetView content, CPbePassword& password) {
  TPkcs12Store store;
  DerReader safes = DerRead(content).Enter();
  for (size_t i = 0; i < kMaxSafes && !safes.AtEnd(); ++i) {
    const Typed safe(safes.Next());
    // An encrypted safe is unlocked here; one of any other type than plain data fails in
    // OctetsOfType.
    const SecretOctets plain = safe.type == OidId::kEncryptedData ? Pkcs12DecryptData(safe.value, password)
                                                                  : safe.OctetsOfType(OidId::kData);
    // `plain` ends with each round of the outer loop, so nothing that goes into the store may
    // point into it.
    for (DerReader bags = DerRead(plain).Enter(); !bags.AtEnd();)
      readBag(store, Typed(bags.Next()), password);
  }
  return store;
}

TPkcs12Store Pkcs12ParsePfx(OctetView file, CPbePassword& password) {
  if (file.empty() || file[0] != kSequence) fail(Reason::kBadTag, Module::kParsing);
  DerReader fields = DerRead(file).Enter();
  if (DerReadSmallInt(fields.Next()) != kPfxVersion) fail(Reason::kBadVersion, Module::kParsing);
  const SecretOctets content = Typed(fields.Next()).OctetsOfType(OidId::kData);
  // Has to come before the parsing: a wrong password is then reported as kWrongMac and not as bad
  // padding or structure from a failed decryption.
  Pkcs12VerifyMac(fields.Next(), content, password);
  TPkcs12Store store = Pkcs12ParseAuthSafe(content, password);
  Pkcs12BuildChain(store);
  return store;
}

TPkcs12Store Pkcs12LoadFile(const char* path, std::string_view password) {
  DEDIRO::CStream file;
  if (!path || !file.Open(path, "rb")) fail(Reason::kCannotOpen, Module::kParsing);
  const int64_t size = file.LoadFileMax(kLargestFile);
  // An empty file counts as one that cannot be opened; a negative size means that reading failed.
  if (size <= 0) fail(size == 0 ? Reason::kCannotOpen : Reason::kCannotRead, Module::kParsing);
  // Made anew for each file, which gives each the full budget of iterations.
  CPbePassword secret(password);
  return Pkcs12ParsePfx(file.Contents(), secret);
}

}  // namespace Pki
