// CPDFSigDict: the digital signature of a document, the value of a signature field.
//
// It is written before the signature can be made: the signature covers the whole file except itself. So the
// dictionary holds places of fixed size, and remembers where in the file they are:
//
//   ... /Contents<0000 ... 0000>/ByteRange[0                                    >>
//                ^             ^             ^
//                contentsStart contentsEnd   byteRange
//
// Whoever signs writes "contentsStart contentsEnd (file size - contentsEnd)] " at byteRange, digests the file
// without the contents, and writes the signature in hexadecimal digits behind the "<". Before that the file
// is not valid.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/object.h"

namespace Vidudi {

class CPDFSigDict : public DEDIRO::CBaseObject {
 public:
  enum class Format {
    RSA,            // the bare RSA signature, with the certificate beside it
    PKCS7,          // a container that holds the SHA-1 digest of the file
    PKCS7Detached,  // a container that signs the file itself
  };

  int32_t WriteObject(ObjectWriter& writer) override;

  Format format = Format::RSA;
  int64_t signatureSize = 0;         // bytes: of the RSA key, or of the room for the container
  std::vector<uint8_t> certificate;  // for RSA
  DEDIRO::TDualString contactInfo;
  DEDIRO::TDualString name;  // of the signer
  DEDIRO::TDualString reason;
  DEDIRO::TDualString location;
  std::u16string subject;  // of the certificate, for the appearance

  // Positions in the file, known once it is written.
  int64_t contentsStart = 0;
  int64_t contentsEnd = 0;
  int64_t byteRange = 0;
  static constexpr int64_t kByteRangeSize = 35;  // characters
};

}  // namespace Vidudi
