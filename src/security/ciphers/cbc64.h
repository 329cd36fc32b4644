// CBC decryption for the ciphers with blocks of 8 bytes, which old certificate files are locked with.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

namespace Pki {

using Block64 = std::array<uint8_t, 8>;

// The whole blocks of `data`, in place. `chain` is the initialisation vector, and afterwards that of the text
// which follows.
template <typename Cipher>
void CbcDecrypt(const Cipher& cipher, Block64& chain, std::span<uint8_t> data) {
  for (; data.size() >= chain.size(); data = data.subspan(chain.size())) {
    Block64 block;
    std::copy_n(data.begin(), block.size(), block.begin());
    const Block64 plain = cipher.DecryptBlock(block);
    for (size_t i = 0; i < block.size(); ++i) data[i] = plain[i] ^ chain[i];
    chain = block;
  }
}

}  // namespace Pki
