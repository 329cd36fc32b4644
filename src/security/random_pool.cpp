/*
 * Keeps a ring of secret bytes that takes in entropy from the caller and gives out random bytes.
 * Input is hashed in steps of 20 bytes and the digests are XORed into the ring at a position that
 * input and output share; output is read from there after the ring was stirred. A new pool is
 * filled by the kernel but gets no credit for it, so entropy must be added up to the threshold
 * before the pool gives anything.
 */
#include "security/random_pool.h"

#include <algorithm>
#include <ctime>

#include "security/random.h"
#include "security/sha.h"

namespace Pki {
namespace {

using DEDIRO::Secret;
using DEDIRO::Sha1;
using DEDIRO::Sha1Digest;

constexpr size_t kStep = sizeof(Sha1Digest);
constexpr size_t kWordSize = 4;

void requireSeed(const TRandPool& pool) {
  if (!pool.seeded) fail(Reason::kNotSeeded, Module::kRandomPool);
}

void mixPiece(TRandPool& pool, OctetView piece) {
  const size_t size = pool.bytes.size();
  DEDIRO::SecretArray<kStep + DEDIRO::CSha1::kBlockSize> around;
  // The digest covers the 20 bytes before the position and the 64 from it on. Adding the size
  // first keeps the index from going below zero: at position 0 of 2060 bytes it starts at 2040.
  for (size_t i = 0; i < around.size(); ++i)
    around[i] = pool.bytes[(pool.position + size - kStep + i) % size];
  const Secret<Sha1Digest> digest = Sha1(around, piece);
  for (uint8_t byte : digest) pool.bytes[pool.position++] ^= byte;
  if (pool.position < size) return;
  pool.position = 0;
  for (uint8_t& byte : pool.bytes) byte ^= 0xFF;
}

// Each word takes in an earlier one, and a word of the digest of the pool's start.
void stir(SecretOctets& bytes) {
  constexpr size_t kFirstFromEnd[5] = {1, 4, 2, 3, 5};
  constexpr size_t kFirstDigestWords[5] = {4, 0, 2, 1, 3};
  constexpr size_t kDigestWords[5] = {3, 2, 1, 0, 4};
  const Secret<Sha1Digest> digest = Sha1(OctetView(bytes).first(std::min<size_t>(bytes.size(), 256)));
  const size_t words = bytes.size() / kWordSize;
  for (size_t word = 0; word < words; ++word) {
    // The first five words take in the last five, each once: of 515 words, word 0 takes word 514
    // and word 1 takes word 511.
    const size_t earlier = word < 5 ? words - kFirstFromEnd[word] : word - 5;
    const size_t ofDigest = word < 5 ? kFirstDigestWords[word] : kDigestWords[word % 5];
    for (size_t i = 0; i < kWordSize; ++i)
      bytes[kWordSize * word + i] ^= bytes[kWordSize * earlier + i] ^ digest[kWordSize * ofDigest + i];
  }
}

}  // namespace

TRandPool RandInit(size_t size, double threshold) {
  TRandPool pool{.bytes = SecretOctets((std::max(size, 5 * kStep) + kStep - 1) / kStep * kStep),
                 .threshold = threshold};
  DEDIRO::RandBytes(pool.bytes);
  return pool;
}

void RandAddEntropy(TRandPool& pool, OctetView data, double credit) {
  for (size_t at = 0; at < data.size(); at += kStep)
    mixPiece(pool, data.subspan(at, std::min(kStep, data.size() - at)));
  // Because of this cap, a threshold above the pool's size is never reached.
  pool.estimate = std::min(static_cast<double>(pool.bytes.size()), pool.estimate + credit);
  if (pool.estimate >= pool.threshold) pool.seeded = true;
}

void RandSeed(TRandPool& pool) {
  SecretOctets fresh(pool.bytes.size());
  DEDIRO::RandBytes(fresh);
  RandAddEntropy(pool, fresh, static_cast<double>(fresh.size()));
}

int32_t RandEntropyBits(const TRandPool& pool) {
  requireSeed(pool);
  return static_cast<int32_t>(pool.estimate * 8);
}

void RandGenerate(TRandPool& pool, std::span<uint8_t> output) {
  requireSeed(pool);
  stir(pool.bytes);
  const Secret<Sha1Digest> mask = Sha1(OctetView(pool.bytes).last(std::min<size_t>(pool.bytes.size(), 128)));
  for (size_t at = 0; at < output.size(); at += kStep) {
    for (size_t i = 0; i < std::min(kStep, output.size() - at); ++i) {
      output[at + i] = pool.bytes[pool.position + i];
      pool.bytes[pool.position + i] ^= mask[i];
    }
    // A short last piece also moves on by a full step. The position so stays a multiple of 20, and
    // the inner loop cannot run past the end of the ring.
    pool.position = (pool.position + kStep) % pool.bytes.size();
  }
  const auto clock = static_cast<uint32_t>(std::clock());
  for (size_t i = 0; i < pool.bytes.size(); ++i)
    pool.bytes[i] ^= static_cast<uint8_t>(clock >> 8 * (i % kWordSize));
  pool.estimate = std::max(0.0, pool.estimate - static_cast<double>(output.size()));
}

}  // namespace Pki
