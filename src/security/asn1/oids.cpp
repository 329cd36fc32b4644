#include "security/asn1/oids.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "foundation/immortal.h"
#include "security/asn1/der_reader.h"
#include "security/asn1/der_writer.h"
#include "security/math/big_number.h"

namespace Pki {
namespace {

// Ids that follow one another, for identifiers whose last arc does the same.
struct Family {
  int32_t firstId;
  int32_t lastId;
  std::string_view first;
};

constexpr Family kFamilies[] = {
    {3000, 3000, "2.5.4.6"},
    {3001, 3001, "2.5.4.8"},
    {3002, 3002, "2.5.4.7"},
    {3003, 3004, "2.5.4.10"},
    {3005, 3005, "2.5.4.3"},
    {3009, 3009, "2.5.29.9"},
    {3014, 3021, "2.5.29.14"},
    {3023, 3024, "2.5.29.23"},
    {3027, 3033, "2.5.29.27"},
    {3035, 3037, "2.5.29.35"},
    {5000, 5000, "1.3.14.3.2.26"},
    {5001, 5002, "1.3.14.3.2.24"},
    {5003, 5003, "1.3.14.3.2.29"},
    {5006, 5007, "1.3.14.3.2.6"},
    {7000, 7000, "1.2.840.10040.4.1"},
    {7001, 7001, "1.2.840.10040.4.3"},
    {7010, 7010, "1.2.840.10045.4.1"},
    {7050, 7051, "1.2.840.10045.1.1"},
    {7055, 7055, "1.2.840.10045.2.1"},
    {8000, 8000, "1.2.840.113549.2.2"},
    {8001, 8001, "1.2.840.113549.2.5"},
    {8022, 8022, "1.2.840.113549.3.2"},
    {8024, 8024, "1.2.840.113549.3.4"},
    {8027, 8028, "1.2.840.113549.3.7"},
    {8030, 8030, "1.2.840.113549.3.10"},
    {8090, 8096, "1.2.840.10045.3.1.1"},
    {8111, 8111, "1.3.6.1.5.5.7.1.1"},
    {8112, 8116, "1.3.6.1.5.5.7.48.1"},
    {8121, 8122, "1.3.6.1.5.5.7.2.1"},
    {8131, 8139, "1.3.6.1.5.5.7.3.1"},
    {8141, 8147, "1.3.6.1.5.5.7.4.1"},
    {8150, 8155, "1.3.6.1.5.5.7.4.10"},
    {9000, 9000, "1.2.840.113549.1.1.1"},
    {9002, 9002, "1.2.840.113549.1.1.2"},
    {9003, 9004, "1.2.840.113549.1.1.4"},
    {9011, 9016, "1.2.840.113549.1.7.1"},
    {9021, 9036, "1.2.840.113549.1.9.1"},
    {9040, 9043, "1.2.840.113549.1.9.20"},
    {9051, 9054, "2.16.840.1.113730.1.1"},
    {9055, 9056, "2.16.840.1.113730.1.7"},
    {9057, 9058, "2.16.840.1.113730.1.12"},
    {9061, 9061, "1.2.840.113549.1.5.1"},
    {9062, 9062, "1.2.840.113549.1.5.4"},
    {9063, 9063, "1.2.840.113549.1.5.3"},
    {9064, 9064, "1.2.840.113549.1.5.6"},
    {9065, 9066, "1.2.840.113549.1.5.10"},
    {9071, 9073, "1.2.392.100300.1.1.1"},
    {9081, 9081, "1.2.392.100300.1.2.105"},
    {9082, 9082, "1.2.392.100300.1.2.104"},
    {9083, 9084, "1.2.392.100300.1.2.21"},
    {9085, 9086, "1.2.392.100300.1.2.1"},
    {9101, 9107, "1.3.6.1.5.5.7.48.1.1"},
    {10000, 10001, "1.2.840.113549.1.9.22.1"},
    {10002, 10002, "1.2.840.113549.1.9.23.1"},
    {10011, 10016, "1.2.840.113549.1.12.1.1"},
    {10101, 10101, "1.3.6.1.4.1.311.10.3.1"},
    {10103, 10104, "1.3.6.1.4.1.311.10.3.3"},
    {10112, 10113, "1.3.6.1.4.1.311.20.2.2"},
    {10200, 10200, "0.9.2342.19200300.100.1.1"},
    {11001, 11006, "1.2.840.113549.1.12.10.1.1"},
};

constexpr uint8_t kMore = 0x80;  // in a byte of an arc: another follows
constexpr uint32_t kArcsPerRoot = 40;

Octets encodeArcs(std::string_view dotted) {
  std::vector<uint32_t> arcs = {0};
  for (char c : dotted) {
    if (c == '.') {
      arcs.push_back(0);
    } else {
      arcs.back() = 10 * arcs.back() + (c - '0');
    }
  }
  arcs[1] += kArcsPerRoot * arcs[0];
  Octets bytes;
  for (size_t i = 1; i < arcs.size(); ++i) {
    for (int shift = 28; shift > 0; shift -= 7) {
      if (arcs[i] >> shift) bytes.push_back(static_cast<uint8_t>(kMore | arcs[i] >> shift));
    }
    bytes.push_back(arcs[i] & 0x7F);
  }
  return bytes;
}

struct KnownOid {
  OidId id;
  Octets contents;
};

const std::vector<KnownOid>& knownOids() {
  static const DEDIRO::Immortal<std::vector<KnownOid>> all([] {
    std::vector<KnownOid> rows;
    for (const Family& family : kFamilies) {
      Octets contents = encodeArcs(family.first);
      for (int32_t id = family.firstId; id <= family.lastId; ++id, ++contents.back())
        rows.push_back({OidId{id}, contents});
    }
    return rows;
  }());
  return *all;
}

// Arcs have no limit: those that hold a UUID have 128 bits.
std::string decimalOf(TBigNum number) {
  std::string digits;
  do {
    const Division step = BnDivMod(number, 10);
    digits.insert(digits.begin(), static_cast<char>('0' + BnToBytes(step.remainder, 1)[0]));
    number = step.quotient;
  } while (!number.IsZero());
  return digits;
}

}  // namespace

OidId OidToId(const DerElement& oid) {
  const OctetView contents = oid.Expect(kObjectIdentifier).contents;
  for (const KnownOid& known : knownOids()) {
    if (std::ranges::equal(known.contents, contents)) return known.id;
  }
  return OidId::kUnknown;
}

Octets IdToOid(OidId id) {
  for (const KnownOid& known : knownOids()) {
    if (known.id == id) return DerWrap(kObjectIdentifier, known.contents);
  }
  fail(Reason::kUnsupportedParameter, Module::kParsing);
}

std::string OidToText(const DerElement& oid) {
  std::string text;
  TBigNum arc;
  for (uint8_t byte : oid.Expect(kObjectIdentifier).contents) {
    arc = (arc << 7) + (byte & ~kMore);
    if (byte & kMore) continue;
    if (text.empty()) {
      const uint32_t root = arc < kArcsPerRoot ? 0 : arc < 2 * kArcsPerRoot ? 1 : 2;
      text = std::to_string(root);
      arc = arc - root * kArcsPerRoot;
    }
    text += '.';
    text += decimalOf(arc);
    arc = 0;
  }
  return text;
}

}  // namespace Pki
