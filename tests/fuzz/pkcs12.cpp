#include "security/pkcs12/pfx.h"
#include "security/signing/pkcs7.h"

using namespace Pki;

// Hardly a changed file has the right MAC, so the input is also taken as what the MAC covers.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  for (auto parse : {Pkcs12ParsePfx, Pkcs12ParseAuthSafe}) {
    try {
      CPbePassword password("secret", 200);
      TPkcs12Store store = parse({data, size}, password);
      Pkcs12BuildChain(store);
      const size_t room = Pkcs7EstimateSize(store, 0, OidId::kSha1, 0);
      if (Pkcs7Sign(store, {}, OidId::kSha1, 0).size() > room) __builtin_trap();
    } catch (const LibError&) {
    }
  }
  return 0;
}
