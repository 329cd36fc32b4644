// TPkcs12Store: the certificates, revocation lists and private keys of a certificate file. It is a value; the
// pointers that the functions return lead into it.
#pragma once

#include <string>
#include <vector>

#include "security/certificates/x509.h"

namespace Pki {

template <typename Object>
struct TPkcs12Bag {
  Object object;
  std::u16string friendlyName;
  Octets localKeyId;
};

struct TPkcs12Store {
  std::vector<TPkcs12Bag<TX509Certificate>> certificates;
  std::vector<TPkcs12Bag<TX509Crl>> crls;
  std::vector<TPkcs12Bag<TKey>> keys;
};

// Keeps what belongs to one user: the certificates from theirs up to the top, the lists that these issued,
// and their key. The user is the one with a key and the longest chain. Certificates and key get friendly
// names.
void Pkcs12BuildChain(TPkcs12Store& store);

// Of a store whose chain is built; null when there is none.
const TX509Certificate* Pkcs12GetCertificate(const TPkcs12Store& store);
const TKey* Pkcs12GetPrivateKey(const TPkcs12Store& store);

// At most 31 characters.
std::u16string MakeFriendlyNameFromDN(const TNameAttributes& subject);

}  // namespace Pki
