// The kinds of keys that the certificate library tells apart.
#pragma once

#include <cstdint>

namespace Pki {

enum class KeyType : int32_t {
  kRsaPublic = 531,
  kRsaPrivate = 532,
  kDsaPublic = 537,
  kDsaPrivate = 538,
  kEcPublic = 550,
  kEcPrivate = 551,
  kTokenRsaPublic = 561,
  kTokenRsaPrivate = 562,
  // These four are recognised, but have no operation.
  kTokenDsaPublic = 563,
  kTokenDsaPrivate = 564,
  kTokenEcPublic = 567,
  kTokenEcPrivate = 568,
};

}  // namespace Pki
