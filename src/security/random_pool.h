// An entropy pool, for a caller that has sources of its own to mix. Keys and signatures of the engine do not
// depend on it: they take security/random.h.
#pragma once

#include <cstdint>
#include <span>

#include "security/lib_error.h"

namespace Pki {

// Entropy is counted in bytes.
struct TRandPool {
  SecretOctets bytes;
  size_t position = 0;
  double estimate = 0;
  double threshold = 0;
  bool seeded = false;  // the estimate has reached the threshold once
};

// The size is raised to a multiple of 20, and to at least 100.
TRandPool RandInit(size_t size = 2048, double threshold = 256);
void RandAddEntropy(TRandPool& pool, OctetView data, double credit);
// Adds a pool's worth of the kernel's entropy.
void RandSeed(TRandPool& pool);

// Both fail until the pool is seeded.
int32_t RandEntropyBits(const TRandPool& pool);
void RandGenerate(TRandPool& pool, std::span<uint8_t> output);

}  // namespace Pki
