/*
 * Walks the input as nested DER elements and gives each one to the whole row of readers, whatever
 * its tag, so that they also meet types they do not expect. A LibError from one reader does not
 * stop the next, but one from the element structure ends the walk.
 */
#include "security/asn1/oids.h"
#include "security/asn1/times.h"
#include "security/certificates/extensions.h"

using namespace Pki;

namespace {

template <auto... kReaders>
void readAsEach(const DerElement& element) {
  const auto attempt = [&](auto read) {
    try {
      read(element);
    } catch (const LibError&) {
    }
  };
  (attempt(kReaders), ...);
}

void walk(OctetView bytes, int depth) {
  for (DerReader elements(bytes); !elements.AtEnd();) {
    const DerElement element = elements.Next();
    readAsEach<DerReadSmallInt, DerReadEnumerated, DerReadBigInt, DerReadBool, DerReadBitString,
               DerReadOctetString, X509DecodeDirectoryString, OidToId, OidToText, Asn1TimeToTm,
               X509DecodeExtensions>(element);
    // Primitive elements have no children to enter, and the depth limit bounds the recursion.
    if ((element.tag & kConstructed) && depth < kMaxDerDepth) walk(element.contents, depth + 1);
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  try {
    walk({data, size}, 0);
  } catch (const LibError&) {
  }
  return 0;
}
