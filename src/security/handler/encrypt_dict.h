// The entries of an Encrypt dictionary of the standard security handler (ISO 32000-1, 7.6), as plain values.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <string_view>

namespace Vidudi {

// In the order /Identity, /V2, /AESV2, /AESV3.
enum class CryptMethod : uint32_t { kIdentity, kRc4, kAes128, kAes256 };
enum class AuthEvent : uint32_t { kDocOpen, kEFOpen };

struct TCryptFilter {
  AuthEvent event = AuthEvent::kDocOpen;
  CryptMethod method = CryptMethod::kIdentity;
  uint32_t keyLength = 0;  // as the filter states it; the version of the dictionary decides
};

struct TEncryptDict {
  uint32_t version = 0;    // /V
  uint32_t revision = 0;   // /R
  uint32_t keyLength = 0;  // /Length in bytes; 0 when it is missing
  int32_t permissions = -1;
  bool metadataUnencrypted = false;
  TCryptFilter streamFilter;
  TCryptFilter stringFilter;
  TCryptFilter fileFilter;      // /EFF; without that entry a copy of the stream filter
  std::array<uint8_t, 48> o{};  // 32 bytes count below revision 5
  std::array<uint8_t, 48> u{};
  std::array<uint8_t, 32> oe{};
  std::array<uint8_t, 32> ue{};
  std::array<uint8_t, 16> perms{};

  // Fills one of the five strings; what does not fit is dropped.
  static void Store(std::span<uint8_t> entry, std::string_view value) {
    std::ranges::copy(value.substr(0, entry.size()), entry.begin());
  }
};

}  // namespace Vidudi
