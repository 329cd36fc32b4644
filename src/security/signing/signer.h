// CSigner: all that signing a document needs of the certificate library, with the engine's error codes.
//
//   CSigner signer;
//   if (int32_t code = signer.LoadCertFile(path, password); code < 0) return code;
//   ... write the document with room for signer.GetContentsSize() bytes in /Contents, and hash the rest ...
//   Octets contents;
//   if (int32_t code = signer.Sign(digest, contents); code < 0) return code;
//
// The signer is named, not checked: nobody looks at the dates, the key usage or the signatures of the chain.
#pragma once

#include <cstdint>
#include <ctime>
#include <memory>
#include <string>
#include <string_view>

#include "security/octets.h"
#include "security/sha.h"

namespace Pki {
struct TPkcs12Store;
}

namespace Vidudi {

class CSigner {
 public:
  CSigner();
  ~CSigner();

  // A PKCS#12 file; the password is Latin-1. Refuses a certificate without common name, and keys of 2048 bits
  // and more. Everything else here needs a file that was loaded.
  int32_t LoadCertFile(const char* path, std::string_view password);

  std::u16string GetCommonName() const;
  // The whole subject, as the appearance of a signature shows it.
  std::u16string GetSignerName() const;
  size_t GetKeySize() const;
  DEDIRO::OctetView GetCertificateDer() const;

  // RSA keys of up to 1024 bits sign in the form adbe.x509.rsa_sha1, which has the certificate in /Cert; all
  // others in the form adbe.pkcs7.sha1.
  bool SignsRaw() const;
  // Exact for RSA; the others may take a few bytes less.
  size_t GetContentsSize() const;
  // `contents` becomes the value of /Contents: an OCTET STRING with the raw signature, or a SignedData
  // object.
  int32_t Sign(const DEDIRO::Sha1Digest& digest, DEDIRO::Octets& contents) const;

 private:
  std::unique_ptr<Pki::TPkcs12Store> store_;
  std::time_t signingTime_ = 0;  // when the file was loaded
};

}  // namespace Vidudi
