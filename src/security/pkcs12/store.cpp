/*
 * Picks one user from all that a certificate file holds. For each certificate userOf follows the
 * issuers by name and looks for a matching key, and Pkcs12BuildChain keeps the best result. The
 * kept store has the user's certificate first and its issuers after it, which the two getters rely
 * on when they return the first element.
 */
#include "security/pkcs12/store.h"

#include <algorithm>
#include <utility>

#include "foundation/text/utf8.h"

namespace Pki {
namespace {

using CertificateBag = TPkcs12Bag<TX509Certificate>;

constexpr size_t kLongestChain = 32;

struct User {
  std::vector<const CertificateBag*> chain;
  const TPkcs12Bag<TKey>* key = nullptr;

  // Pairs compare the key first: a lone certificate with a key outranks a chain of five without
  // one.
  std::pair<bool, size_t> Rank() const { return {key != nullptr, chain.size()}; }
};

// Null at the top.
const CertificateBag* nextIssuer(const TPkcs12Store& store, const std::vector<const CertificateBag*>& chain) {
  const TX509Certificate& last = chain.back()->object;
  if (NameCompare(last.subject, last.issuer) == 0) return nullptr;
  for (const CertificateBag& bag : store.certificates) {
    // Skipping what is already in the chain ends a circle, as when two certificates name each
    // other as issuer.
    if (NameCompare(bag.object.subject, last.issuer) == 0 && std::ranges::count(chain, &bag) == 0)
      return &bag;
  }
  return nullptr;
}

User userOf(const TPkcs12Store& store, const CertificateBag& certificate) {
  User user{{&certificate}};
  while (const CertificateBag* issuer = nextIssuer(store, user.chain)) {
    // A chain of 32 passes; it fails when yet another issuer is found.
    if (user.chain.size() == kLongestChain) fail(Reason::kBadChain, Module::kStore);
    user.chain.push_back(issuer);
  }
  for (const auto& key : store.keys) {
    // The key has to fit the first certificate, not an issuer. If several fit, the last is taken.
    if (KeyPairMatches(key.object, certificate.object.publicKey)) user.key = &key;
  }
  return user;
}

}  // namespace

void Pkcs12BuildChain(TPkcs12Store& store) {
  if (store.certificates.empty()) return;
  User best;
  for (const CertificateBag& certificate : store.certificates) {
    User user = userOf(store, certificate);
    if (user.Rank() >= best.Rank()) best = std::move(user);  // among equals the last in the file
  }

  TPkcs12Store kept;
  for (const CertificateBag* link : best.chain) {
    CertificateBag& bag = kept.certificates.emplace_back(*link);
    if (bag.friendlyName.empty()) bag.friendlyName = MakeFriendlyNameFromDN(bag.object.subject);
    const auto issuedHere = [&](const auto& crl) {
      return NameCompare(crl.object.issuer, bag.object.subject) == 0;
    };
    // Searched from the end, so of several lists by one issuer the last in the file is kept.
    const auto crl = std::find_if(store.crls.rbegin(), store.crls.rend(), issuedHere);
    if (crl != store.crls.rend()) kept.crls.push_back(*crl);
  }
  if (best.key) {
    auto& bag = kept.keys.emplace_back(*best.key);
    // Needs the loop above to have named the first certificate already.
    if (bag.friendlyName.empty()) bag.friendlyName = kept.certificates[0].friendlyName;
  }
  // Replaced only now, as the chain and the key point into the old store.
  store = std::move(kept);
}

const TX509Certificate* Pkcs12GetCertificate(const TPkcs12Store& store) {
  return store.certificates.empty() ? nullptr : &store.certificates[0].object;
}

const TKey* Pkcs12GetPrivateKey(const TPkcs12Store& store) {
  return store.keys.empty() ? nullptr : &store.keys[0].object;
}

std::u16string MakeFriendlyNameFromDN(const TNameAttributes& subject) {
  constexpr size_t kLongest = 31;
  for (OidId id :
       {OidId::kCommonName, OidId::kEmailAddress, OidId::kOrganizationalUnit, OidId::kOrganization}) {
    // The first attribute present decides, and the later kinds are not tried.
    if (const TNameAttribute* attribute = NameFindAttribute(subject, id))
      return DEDIRO::UTF8ToUnicode(attribute->text).value_or(u"").substr(0, kLongest);
  }
  return u"Certificate";
}

}  // namespace Pki
