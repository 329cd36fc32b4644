// Decryption: the encryption dictionary of an input, and the key that a password has opened. Readers never
// meet it: strings and streams arrive decrypted.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "foundation/buffer.h"
#include "import/file/object_file.h"
#include "import/file/streams.h"
#include "security/handler/security_handler.h"

namespace Vidudi {

class Decryption {
 public:
  // Throws unless the standard handler knows the dictionary and the password opens it.
  Decryption(const Dict& encrypt, const std::string& fileID, const Password& password);

  // False for a file that is read without its password because only its attachments are encrypted.
  bool HasKey() const { return handler_.HasKey(); }
  // The rights that the file withholds, as rs flags. They are told, not enforced.
  uint32_t GetEncryptionFlags() const;

  void DecryptString(TObjRef object, std::string& bytes) const;
  // `cryptFilter` is the one that the stream names; `isSound` as in CSecurityHandler::DecryptStream.
  DEDIRO::Bytes DecryptStream(TObjRef object, std::span<const uint8_t> data, StreamKind kind,
                              const std::optional<TPDFName>& cryptFilter,
                              const CSecurityHandler::PlainCheck& isSound) const;

 private:
  void readCryptFilters(const Dict& encrypt);
  TCryptFilter filterNamed(const TPDFName& name) const;

  mutable CSecurityHandler handler_;  // remembers the key of the last object
  std::map<std::string, TCryptFilter> cryptFilters_;
};

// Null for a file that is not encrypted.
std::unique_ptr<Decryption> readEncryptDict(const ObjectFile& file, const Password& password);

}  // namespace Vidudi
