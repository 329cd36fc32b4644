// What MD5, SHA-1 and SHA-256 have in common: blocks of 64 bytes, and the padding that ends with the length.
//
//   CSha1 sha;
//   sha.Update(first);
//   sha.Update(second);
//   Sha1Digest digest = sha.Final();
//   digest = Sha1(first, second);  // the same
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "security/octets.h"
#include "security/secret.h"

namespace DEDIRO {

// An algorithm gives its `State`, `kInitial`, the `kByteOrder` of its words and `Transform` for one block.
template <typename Algorithm>
class TDigestContext {
 public:
  static constexpr size_t kBlockSize = 64;
  using Digest = std::array<uint8_t, sizeof(typename Algorithm::State)>;

  template <typename... Pieces>
  static Digest Of(const Pieces&... pieces) {
    TDigestContext context;
    (context.Update(pieces), ...);
    return context.Final();
  }

  void Update(OctetView data) {
    const size_t used = length_ % kBlockSize;
    length_ += data.size();
    if (used > 0) {
      const size_t count = std::min(data.size(), kBlockSize - used);
      std::copy_n(data.data(), count, block_.data() + used);
      data = data.subspan(count);
      if (used + count < kBlockSize) return;
      Algorithm::Transform(state_, block_.data());
    }
    for (; data.size() >= kBlockSize; data = data.subspan(kBlockSize))
      Algorithm::Transform(state_, data.data());
    std::copy(data.begin(), data.end(), block_.begin());
  }

  // The digest of all that came before. The object has to be made anew after that.
  Digest Final() {
    std::array<uint8_t, kBlockSize + 8> end = {0x80};  // zeros up to the length, which ends the last block
    const size_t padding = kBlockSize - (length_ + 8) % kBlockSize;
    storeWord<Algorithm::kByteOrder>(&end[padding], length_ * 8);
    Update(std::span(end).first(padding + 8));
    Digest digest;
    for (size_t i = 0; i < state_.size(); ++i) storeWord<Algorithm::kByteOrder>(&digest[4 * i], state_[i]);
    return digest;
  }

 private:
  typename Algorithm::State state_ = Algorithm::kInitial;
  SecretArray<kBlockSize> block_;  // the bytes that do not fill a block yet; they may be a password
  uint64_t length_ = 0;
};

}  // namespace DEDIRO
