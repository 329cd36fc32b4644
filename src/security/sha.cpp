/*
 * Holds the block steps of SHA-1 and SHA-256, and builds HMAC on the finished SHA-1. Each step
 * loads a block as sixteen big-endian words, runs its rounds on a copy of the state and adds the
 * result to the state, so a long message is hashed by calling it for block after block on one
 * state.
 */
#include "security/sha.h"

#include <algorithm>

namespace DEDIRO {
namespace {

using std::rotl;
using std::rotr;

// The fractions of the cube roots of the first primes.
constexpr uint32_t kCubeRoots[64] = {
    0x428A2F98, 0x71374491, 0xB5C0FBCF, 0xE9B5DBA5, 0x3956C25B, 0x59F111F1, 0x923F82A4, 0xAB1C5ED5,
    0xD807AA98, 0x12835B01, 0x243185BE, 0x550C7DC3, 0x72BE5D74, 0x80DEB1FE, 0x9BDC06A7, 0xC19BF174,
    0xE49B69C1, 0xEFBE4786, 0x0FC19DC6, 0x240CA1CC, 0x2DE92C6F, 0x4A7484AA, 0x5CB0A9DC, 0x76F988DA,
    0x983E5152, 0xA831C66D, 0xB00327C8, 0xBF597FC7, 0xC6E00BF3, 0xD5A79147, 0x06CA6351, 0x14292967,
    0x27B70A85, 0x2E1B2138, 0x4D2C6DFC, 0x53380D13, 0x650A7354, 0x766A0ABB, 0x81C2C92E, 0x92722C85,
    0xA2BFE8A1, 0xA81A664B, 0xC24B8B70, 0xC76C51A3, 0xD192E819, 0xD6990624, 0xF40E3585, 0x106AA070,
    0x19A4C116, 0x1E376C08, 0x2748774C, 0x34B0BCB5, 0x391C0CB3, 0x4ED8AA4A, 0x5B9CCA4F, 0x682E6FF3,
    0x748F82EE, 0x78A5636F, 0x84C87814, 0x8CC70208, 0x90BEFFFA, 0xA4506CEB, 0xBEF9A3F7, 0xC67178F2};

// Takes a bit from y where x has a 1, and from z where x has a 0: 1100, 1010 and 0110 give 1010.
constexpr uint32_t choose(uint32_t x, uint32_t y, uint32_t z) { return z ^ (x & (y ^ z)); }
// A bit is set when two of the three have it: 1100, 1010 and 0110 give 1110.
constexpr uint32_t majority(uint32_t x, uint32_t y, uint32_t z) { return (x & y) | (z & (x | y)); }

// The function of a round of SHA-1, with its constant added.
constexpr uint32_t sha1Mix(uint32_t round, uint32_t b, uint32_t c, uint32_t d) {
  if (round < 20) return choose(b, c, d) + 0x5A827999;
  if (round < 40) return (b ^ c ^ d) + 0x6ED9EBA1;
  if (round < 60) return majority(b, c, d) + 0x8F1BBCDC;
  return (b ^ c ^ d) + 0xCA62C1D6;
}

}  // namespace

void Sha1Algorithm::Transform(State& state, const uint8_t* block) {
  uint32_t words[16];  // the last sixteen of the message schedule
  for (size_t i = 0; i < 16; ++i) words[i] = loadWord<kByteOrder>(block + 4 * i);
  auto [a, b, c, d, e] = state;
#pragma GCC unroll 80
  for (uint32_t i = 0; i < 80; ++i) {
    uint32_t& word = words[i % 16];
    // The slot still holds the word of sixteen rounds ago, so it is input and output at once:
    // round 16 mixes slots 13, 8, 2 and 0 and overwrites slot 0.
    if (i >= 16) word = rotl(words[(i - 3) % 16] ^ words[(i - 8) % 16] ^ words[(i - 14) % 16] ^ word, 1);
    const uint32_t sum = rotl(a, 5) + sha1Mix(i, b, c, d) + e + word;
    e = d;
    d = c;
    c = rotl(b, 30);
    b = a;
    a = sum;
  }
  state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d, state[4] + e};
}

void Sha256Algorithm::Transform(State& state, const uint8_t* block) {
  uint32_t words[64];
  for (size_t i = 0; i < 16; ++i) words[i] = loadWord<kByteOrder>(block + 4 * i);
  for (size_t i = 16; i < 64; ++i) {
    const uint32_t far = words[i - 15];
    const uint32_t near = words[i - 2];
    words[i] = words[i - 16] + (rotr(far, 7) ^ rotr(far, 18) ^ far >> 3) + words[i - 7] +
               (rotr(near, 17) ^ rotr(near, 19) ^ near >> 10);
  }
  // These are copies: the state must keep its old values for the addition at the end.
  auto [a, b, c, d, e, f, g, h] = state;
  for (size_t i = 0; i < 64; ++i) {
    const uint32_t first =
        h + (rotr(e, 6) ^ rotr(e, 11) ^ rotr(e, 25)) + choose(e, f, g) + kCubeRoots[i] + words[i];
    const uint32_t second = (rotr(a, 2) ^ rotr(a, 13) ^ rotr(a, 22)) + majority(a, b, c);
    h = g;
    g = f;
    f = e;
    e = d + first;
    d = c;
    c = b;
    b = a;
    a = first + second;
  }
  const State added = {a, b, c, d, e, f, g, h};
  for (size_t i = 0; i < state.size(); ++i) state[i] += added[i];
}

Sha1Digest HmacSha1(OctetView data, OctetView key) {
  constexpr uint8_t kInnerPad = 0x36;
  constexpr uint8_t kOuterPad = 0x5C;
  SecretArray<CSha1::kBlockSize> pad;
  // The pad starts as zeros, which fill up a shorter key. A key of exactly 64 bytes is used as it
  // is; one of 65 is replaced by its digest of 20.
  if (key.size() > pad.size()) {
    std::ranges::copy(Secret(Sha1(key)), pad.begin());
  } else {
    std::ranges::copy(key, pad.begin());
  }
  for (uint8_t& byte : pad) byte ^= kInnerPad;
  const Sha1Digest inner = Sha1(pad, data);
  // One pass takes the inner pad off and puts the outer one on, as 0x36 ^ 0x5C is 0x6A. This needs
  // no second copy of the key.
  for (uint8_t& byte : pad) byte ^= kInnerPad ^ kOuterPad;
  return Sha1(pad, inner);
}

}  // namespace DEDIRO
