// Elliptic curves y^2 = x^3 + a x + b over prime fields (ANSI X9.62), and their points.
#pragma once

#include <cstdint>

#include "security/asn1/oids.h"
#include "security/math/big_number.h"

namespace Pki {

// In Jacobian coordinates: it stands for (x / z^2, y / z^3). A new one is the point at infinity.
struct TEcPoint {
  TBigNum x = 1;
  TBigNum y = 1;
  TBigNum z = 0;

  bool IsInfinity() const { return z.IsZero(); }
  // Compares the coordinates: it makes sense for affine points.
  bool operator==(const TEcPoint&) const = default;
};

struct TEcCurve {
  OidId name = OidId::kUnknown;  // unknown for explicit parameters
  TBigNum p;
  TBigNum a;
  TBigNum b;
  TEcPoint generator;
  TBigNum order;
  TBigNum cofactor;  // 0 when it is not stated
};

// prime192v1, prime239v1 or prime256v1.
TEcCurve EcNewNamedCurve(OidId name);

enum class PointForm : uint8_t { kCompressed = 2, kUncompressed = 4, kHybrid = 6 };

TEcPoint EcDecodePoint(const TEcCurve& curve, OctetView bytes);
Octets EcEncodePoint(const TEcCurve& curve, const TEcPoint& point, PointForm form);

TEcPoint EcDouble(const TEcCurve& curve, const TEcPoint& point);
TEcPoint EcAdd(const TEcCurve& curve, const TEcPoint& first, const TEcPoint& second);
TEcPoint EcSubtract(const TEcCurve& curve, const TEcPoint& first, const TEcPoint& second);
TEcPoint EcMultiply(const TEcCurve& curve, const TEcPoint& point, const TBigNum& factor);
// The same point with z = 1.
TEcPoint EcToAffine(const TEcCurve& curve, const TEcPoint& point);

}  // namespace Pki
