/*
 * Derives keys from a password and decrypts with them. PbeDecrypt looks the algorithm up in
 * kSchemes, and the entry decides between Pkcs12DeriveKey, run once for the key and once for the
 * vector, and a single PKCS#5 digest that is cut into both. Each derivation first takes its
 * iterations from a budget that belongs to the password object, so one object should serve a whole
 * file. The padding comes off last, after the choice between two encodings of the password where
 * PKCS#5 is used.
 */
#include "security/pkcs12/pbe.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "security/asn1/oids.h"
#include "security/ciphers/des.h"
#include "security/ciphers/rc2.h"
#include "security/md5.h"
#include "security/sha.h"

namespace Pki {
namespace {

using DEDIRO::CMd5;
using DEDIRO::CSha1;
using DEDIRO::Secret;

constexpr size_t kBlockSize = sizeof(Block64);

template <typename Hash, typename... Pieces>
SecretOctets iterate(uint32_t iterations, const Pieces&... pieces) {
  Secret<typename Hash::Digest> digest = Hash::Of(pieces...);
  // The first digest counts as one iteration: a count of 3 hashes the pieces once and the digest
  // twice, and a count of 0 works like 1.
  for (uint32_t i = 1; i < iterations; ++i) digest = Hash::Of(digest);
  return {digest.begin(), digest.end()};
}

template <typename Hash>
SecretOctets Pbkdf1(OctetView password, const TPbeParams& params) {
  return iterate<Hash>(params.iterations, password, params.salt);
}

template <typename Cipher>
SecretOctets decryptWith(OctetView key, OctetView vector, OctetView cipherText) {
  Block64 chain;
  // Takes just one block from the vector, which may be longer but not shorter. The padding is
  // still on the returned text.
  std::copy_n(vector.begin(), chain.size(), chain.begin());
  SecretOctets text(cipherText.begin(), cipherText.end());
  CbcDecrypt(Cipher(key), chain, text);
  return text;
}

struct Scheme {
  OidId id;
  // The result must hold the key and one block more: MD5 gives 16 bytes and SHA-1 20, for a key of
  // 8 and a vector of 8.
  SecretOctets (*pkcs5)(OctetView password, const TPbeParams&);  // null for the derivation of PKCS#12
  SecretOctets (*decrypt)(OctetView key, OctetView vector, OctetView cipherText);
  size_t keySize;
};

constexpr Scheme kSchemes[] = {
    {OidId::kPbeMd5Des, Pbkdf1<CMd5>, decryptWith<TDesKey>, 8},
    {OidId::kPbeMd5Rc2, Pbkdf1<CMd5>, decryptWith<TRc2Key>, 8},
    {OidId::kPbeSha1Des, Pbkdf1<CSha1>, decryptWith<TDesKey>, 8},
    {OidId::kPbeSha1Rc2, Pbkdf1<CSha1>, decryptWith<TRc2Key>, 8},
    {OidId::kPbeShaDes3, nullptr, decryptWith<TDes3Key>, 24},
    {OidId::kPbeShaDes2, nullptr, decryptWith<TDes3Key>, 16},
    {OidId::kPbeShaRc2With128Bits, nullptr, decryptWith<TRc2Key>, 16},
    {OidId::kPbeShaRc2With40Bits, nullptr, decryptWith<TRc2Key>, 5},
};

const Scheme& schemeOf(OidId id) {
  if (id == OidId::kPbeMd2Des || id == OidId::kPbeMd2Rc2) fail(Reason::kMd2, Module::kPbe);
  const auto* scheme = std::ranges::find(kSchemes, id, &Scheme::id);
  if (scheme == std::end(kSchemes)) fail(Reason::kUnsupportedAlgorithm, Module::kPbe);
  return *scheme;
}

// A last byte of 0 means that there is no padding.
SecretOctets withoutPadding(SecretOctets text) {
  // The text must not be empty. PbeDecrypt sees to that by taking only whole blocks, which also
  // keeps the count below from starting before the text.
  const uint8_t padding = text.back();
  if (padding > kBlockSize || std::count(text.end() - padding, text.end(), padding) != padding)
    fail(Reason::kBadPadding, Module::kPbe);
  text.resize(text.size() - padding);
  return text;
}

// Noise has no real chance to pass this.
bool isOneSequence(const SecretOctets& padded) {
  try {
    const SecretOctets text = withoutPadding(padded);
    // The sequence may fall short of the text by one block at most: in a text of 100 bytes it has
    // to take up 92 or more.
    return DerRead(text).Expect(kSequence).whole.size() + kBlockSize >= text.size();
  } catch (const LibError&) {
    return false;
  }
}

void appendInWholeBlocks(SecretOctets& to, OctetView repeated) {
  // Rounded up to blocks of 64 bytes: a salt of 20 bytes is written three times and then its first
  // 4 bytes. Empty input gives no blocks, so the remainder by its size is never taken.
  const size_t blocks = (repeated.size() + CSha1::kBlockSize - 1) / CSha1::kBlockSize;
  for (size_t i = 0; i < blocks * CSha1::kBlockSize; ++i) to.push_back(repeated[i % repeated.size()]);
}

// Each block, as a big-endian number, grows by the repeated digest and 1.
void addToEachBlock(SecretOctets& blocks, OctetView digest) {
  for (size_t begin = 0; begin < blocks.size(); begin += CSha1::kBlockSize) {
    // The 1 to be added enters as the first carry. 0xFF + 0x01 + 1 is 0x101: 0x01 stays and 1 is
    // carried. A carry out of the first byte is dropped.
    unsigned carry = 1;
    for (size_t i = CSha1::kBlockSize; i-- > 0;) {
      const unsigned sum = blocks[begin + i] + digest[i % digest.size()] + carry;
      blocks[begin + i] = static_cast<uint8_t>(sum);
      carry = sum >> 8;
    }
  }
}

}  // namespace

CPbePassword::CPbePassword(std::string_view latin1, uint64_t maxIterations) : iterationsLeft_(maxIterations) {
  for (uint8_t byte : octetsOf(latin1)) {
    bmp_.push_back(0);
    bmp_.push_back(byte);
    // Latin-1 needs two bytes of UTF-8 at most: 0xE9 becomes 0xC3 0xA9, and 00 E9 in the
    // BMPString.
    if (byte >= 0x80) utf8_.push_back(0xC0 | byte >> 6);
    utf8_.push_back(byte & (byte >= 0x80 ? 0xBF : 0xFF));
  }
  bmp_.resize(bmp_.size() + 2);
}

void CPbePassword::spend(uint32_t iterations) {
  // Compared before the subtraction, which would wrap around, and called before the hashing, so
  // that a huge count fails at once.
  if (iterations > iterationsLeft_) fail(Reason::kBadArgument, Module::kPbe);
  iterationsLeft_ -= iterations;
}

SecretOctets CPbePassword::Pkcs12DeriveKey(const TPbeParams& params, KeyPurpose purpose, size_t size) {
  std::array<uint8_t, CSha1::kBlockSize> diversifier;
  diversifier.fill(static_cast<uint8_t>(purpose));
  SecretOctets input;
  appendInWholeBlocks(input, params.salt);
  appendInWholeBlocks(input, bmp_);
  SecretOctets key;
  // One round gives 20 bytes. A key of 24 takes two and spends the iterations twice; the changed
  // input makes the second digest differ.
  while (key.size() < size) {
    spend(params.iterations);
    const SecretOctets digest = iterate<CSha1>(params.iterations, diversifier, input);
    key.insert(key.end(), digest.begin(), digest.end());
    addToEachBlock(input, digest);
  }
  key.resize(size);
  return key;
}

SecretOctets CPbePassword::PbeDecrypt(const DerElement& algorithm, OctetView cipherText) {
  DerReader identifier = algorithm.Enter();
  const Scheme& scheme = schemeOf(OidToId(identifier.Next()));
  DerReader fields = identifier.Next().Enter();
  // Braces evaluate from left to right, so the salt is read before the count, as they stand in the
  // file.
  const TPbeParams params{DerReadOctetString(fields.Next()), DerReadSmallInt(fields.Next())};
  if (cipherText.empty() || cipherText.size() % kBlockSize != 0) fail(Reason::kBadPadding, Module::kPbe);
  if (!scheme.pkcs5) {
    return withoutPadding(scheme.decrypt(Pkcs12DeriveKey(params, KeyPurpose::kCipherKey, scheme.keySize),
                                         Pkcs12DeriveKey(params, KeyPurpose::kVector, kBlockSize),
                                         cipherText));
  }

  const auto decryptUnder = [&](OctetView password) {
    spend(params.iterations);
    const SecretOctets derived = scheme.pkcs5(password, params);
    return scheme.decrypt(OctetView(derived).first(scheme.keySize),
                          OctetView(derived).subspan(scheme.keySize), cipherText);
  };
  // For the schemes of PKCS#5 some programs take the password as a BMPString, others as UTF-8.
  const SecretOctets text = decryptUnder(bmp_);
  return withoutPadding(isOneSequence(text) ? text : decryptUnder(utf8_));
}

}  // namespace Pki
