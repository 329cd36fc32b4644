/*
 * Keeps a permutation of the 256 byte values, shuffled by the key, and draws from it the bytes
 * that are XORed onto the data.
 */
#include "security/ciphers/rc4.h"

#include <numeric>
#include <utility>

namespace DEDIRO {

CRc4::CRc4(OctetView key) {
  std::iota(state_.begin(), state_.end(), 0);
  uint8_t j = 0;
  size_t inKey = 0;
  for (uint8_t& entry : state_) {
    // The sum is cut to a byte, so j always stays inside the state.
    j += entry + key[inKey];
    std::swap(entry, state_[j]);
    if (++inKey == key.size()) inKey = 0;
  }
}

void CRc4::Apply(std::span<uint8_t> data) {
  uint8_t* const state = state_.data();
  uint8_t i = i_;
  uint8_t j = j_;
  for (uint8_t& byte : data) {
    const uint8_t first = state[++i];
    j += first;
    const uint8_t second = state[j];
    state[i] = second;
    state[j] = first;
    byte ^= state[static_cast<uint8_t>(first + second)];
  }
  i_ = i;
  j_ = j;
}

}  // namespace DEDIRO
