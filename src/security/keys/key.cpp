#include "security/keys/key.h"

#include "security/asn1/der_writer.h"
#include "security/md5.h"
#include "security/sha.h"

namespace Pki {
namespace {

size_t sizeOf(const TRsaPublicKey& key) { return BnByteLength(key.n); }
size_t sizeOf(const TDsaPublicKey& key) { return BnByteLength(key.params.p); }
size_t sizeOf(const TEcPublicKey& key) { return BnBitLength(key.curve.p) / 8; }
size_t sizeOf(const TTokenKey& key) { return key.size; }
template <typename PrivateKey>
size_t sizeOf(const PrivateKey& key) {
  return sizeOf(key.publicKey);
}

template <typename PrivateKey>
bool matchesAs(const TKey& privateKey, const TKey& publicKey) {
  const auto* secret = std::get_if<PrivateKey>(&privateKey);
  const auto* open = std::get_if<decltype(secret->publicKey)>(&publicKey);
  return secret && open && secret->publicKey == *open;
}

size_t sizeOfTwoBelow(const TBigNum& order) {
  return DerWrapSequence(DerWriteBigInt(order), DerWriteBigInt(order)).size();
}

}  // namespace

TKey X509DecodePublicKeyInfo(const DerElement& element) {
  DerReader fields = element.Enter();
  DerReader algorithm = fields.Next().Enter();
  const Octets bits = DerReadBitString(fields.Next());
  switch (OidToId(algorithm.Next())) {
    case OidId::kRsaEncryption:
      return DecodeRsaPublicKey(DerRead(bits));
    case OidId::kDsa:
      return TDsaPublicKey{X509DecodeDsaParams(algorithm.Next()), DerReadBigInt(DerRead(bits))};
    case OidId::kEcPublicKey: {
      const TEcCurve curve = X509DecodeEcParams(algorithm.Next());
      return TEcPublicKey{curve, EcDecodePoint(curve, bits)};
    }
    default:
      fail(Reason::kUnsupportedAlgorithm, Module::kParsing);
  }
}

TKey Pkcs8DecodePrivateKey(const DerElement& element) {
  DerReader fields = element.Enter();
  if (DerReadSmallInt(fields.Next()) != 0) fail(Reason::kBadVersion, Module::kPbe);
  DerReader algorithm = fields.Next().Enter();
  const SecretOctets octets = DerReadOctetString(fields.Next());
  switch (OidToId(algorithm.Next())) {
    case OidId::kRsaEncryption:
      return DecodeRsaPrivateKey(DerRead(octets));
    case OidId::kDsa:
      return DsaNewPrivateKey(X509DecodeDsaParams(algorithm.Next()), DerReadBigInt(DerRead(octets)));
    case OidId::kEcPublicKey:
      return DecodeEcPrivateKey(X509DecodeEcParams(algorithm.Next()), DerRead(octets));
    default:
      fail(Reason::kUnsupportedAlgorithm, Module::kPbe);
  }
}

KeyType KeyTypeOf(const TKey& key) {
  using enum KeyType;
  constexpr KeyType kInOrderOfTKey[] = {kRsaPublic,  kRsaPrivate, kDsaPublic,
                                        kDsaPrivate, kEcPublic,   kEcPrivate};
  const auto* token = std::get_if<TTokenKey>(&key);
  return token ? token->type : kInOrderOfTKey[key.index()];
}

size_t KeySize(const TKey& key) {
  return std::visit([](const auto& held) { return sizeOf(held); }, key);
}

size_t MaxSignatureSize(const TKey& key) {
  if (const auto* dsa = std::get_if<TDsaPrivateKey>(&key)) return sizeOfTwoBelow(dsa->publicKey.params.q);
  if (const auto* ec = std::get_if<TEcPrivateKey>(&key)) return sizeOfTwoBelow(ec->publicKey.curve.order);
  return KeySize(key);
}

bool KeyPairMatches(const TKey& privateKey, const TKey& publicKey) {
  return matchesAs<TRsaPrivateKey>(privateKey, publicKey) ||
         matchesAs<TDsaPrivateKey>(privateKey, publicKey) || matchesAs<TEcPrivateKey>(privateKey, publicKey);
}

Octets KeyRawOp(const TKey& key, OctetView input) {
  switch (KeyTypeOf(key)) {
    case KeyType::kRsaPublic:
      return RsaPublicOp(std::get<TRsaPublicKey>(key), input);
    case KeyType::kRsaPrivate:
      return RsaPrivateOp(std::get<TRsaPrivateKey>(key), input);
    case KeyType::kDsaPrivate:
      return DsaSign(std::get<TDsaPrivateKey>(key), input);
    case KeyType::kEcPrivate:
      return EcdsaSign(std::get<TEcPrivateKey>(key), input);
    case KeyType::kTokenRsaPublic:
      return TokenPublicOp(std::get<TTokenKey>(key), input);
    case KeyType::kTokenRsaPrivate:
      return TokenPrivateOp(std::get<TTokenKey>(key), input);
    case KeyType::kDsaPublic:
    case KeyType::kEcPublic:
    case KeyType::kTokenDsaPublic:
    case KeyType::kTokenEcPublic:
      fail(Reason::kBadArgument, Module::kKeyOperations);
    default:
      fail(Reason::kUnsupportedAlgorithm, Module::kKeyOperations);
  }
}

Octets SignDigest(const TKey& key, OctetView digest, OidId digestAlgorithm) {
  constexpr size_t kLeastPadding = 11;
  const Octets info = DerWrapSequence(EncodeAlgorithm(digestAlgorithm), DerWriteOctetString(digest));
  const size_t size = KeySize(key);
  if (digest.size() > sizeof(DEDIRO::Sha1Digest) || size < info.size() + kLeastPadding)
    fail(Reason::kBadArgument, Module::kKeyOperations);
  return KeyRawOp(key, joined(Octets{0, 1}, Octets(size - info.size() - 3, 0xFF), Octets{0}, info));
}

Octets DigestByAlgorithm(OidId algorithm, OctetView data) {
  switch (algorithm) {
    case OidId::kSha1:
    case OidId::kOiwSha1WithRsa:
    case OidId::kDsaWithSha1:
    case OidId::kEcdsaWithSha1:
    case OidId::kSha1WithRsa:
      return copyOf(DEDIRO::Sha1(data));
    case OidId::kMd5:
    case OidId::kOiwMd5WithRsa:
    case OidId::kMd5WithRsa:
      return copyOf(DEDIRO::Md5(data));
    case OidId::kMd2:
    case OidId::kOiwMd2WithRsa:
    case OidId::kMd2WithRsa:
      fail(Reason::kMd2, Module::kKeyOperations);
    default:
      fail(Reason::kUnsupportedAlgorithm, Module::kKeyOperations);
  }
}

Octets EncodeAlgorithm(OidId algorithm) { return DerWrapSequence(IdToOid(algorithm), DerWriteNull()); }

}  // namespace Pki
