// CSecurityHandler: the standard security handler of PDF, revisions 2 to 5. A document owns one for what it
// writes, an input file one for what is read from it. Passwords are Mac OS Roman; keys are wiped when they
// go.
//
// Reading: fill `dict` from the Encrypt dictionary, then
//
//   if (int32_t code = handler.SetupCryptFilters(); code < 0) return code;
//   if (int32_t code = handler.Unlock(id, ptOpen, password, PasswordMatch::kExact); code < 0) return code;
//   handler.DecryptString(text, number, generation);
//
// Writing: InitEncryption, then every string and stream through WriteString and WriteStream. A handler
// without a key writes them plain, and leaves what it is given to decrypt as it is.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "foundation/stream.h"
#include "foundation/syntax/plain_writer.h"
#include "security/ciphers/aes.h"
#include "security/handler/encrypt_dict.h"
#include "security/handler/passwords.h"
#include "security/octets.h"

namespace Vidudi {

enum class PasswordMatch {
  kExact,       // only the given password, as the given type
  kEmptyFirst,  // a file that opens without a password opens with any
};

class CSecurityHandler {
 public:
  TEncryptDict dict;

  bool IsEncrypted() const { return dict.keyLength != 0; }
  // False while no password has been accepted.
  bool HasKey() const { return !fileKey_.empty(); }
  // Neither strings nor ordinary streams are encrypted.
  bool EncryptsOnlyFiles() const;
  void Reset() { *this = {}; }

  // 32 upper-case digits, as the identifier of a document has them.
  static std::string Md5HexDigest(DEDIRO::OctetView data);

  // ---- Reading ----

  // Settles the key length and the filters that the version implies. Refuses the versions, revisions and key
  // lengths that this handler does not know.
  int32_t SetupCryptFilters();
  // `id` is the first string of the trailer's /ID. The handler keeps the key of a password that is right.
  bool CheckPassword(DEDIRO::OctetView id, PasswordKind kind, std::string_view password, PasswordForm form);
  // Tries the password in all its forms. `type` is ptOpen or ptOwner, and null means no password. Returns 0
  // or the code that says which password is wrong or missing. Where only embedded files are encrypted the
  // result is always 0, and HasKey tells whether they can be read.
  int32_t Unlock(DEDIRO::OctetView id, int32_t type, const char* password, PasswordMatch match);
  static int32_t WrongPasswordCode(int32_t type, const char* password);

  // All three work in place, with the key of the object in which the data stands. AES data that is too short
  // becomes empty. The filter of a stream is that of `dict`, or the one that its /Crypt filter names.
  void DecryptString(std::string& text, uint32_t object, uint32_t generation);
  // Returns the new length. Some writers encrypt a stream that has a filter of its own with the file key, not
  // with the key of its object. The padding tells which, and where both leave a sound one, `isSound` does.
  // Throws CDrvException when neither key fits.
  using PlainCheck = std::function<bool(DEDIRO::OctetView)>;
  size_t DecryptStream(const TCryptFilter& filter, std::span<uint8_t> data, uint32_t object,
                       uint32_t generation, const PlainCheck& isSound = {});
  void DecryptStreamEx(DEDIRO::CStream& memory, const TCryptFilter& filter, uint32_t object,
                       uint32_t generation);

  // ---- Writing ----

  // `level` is one of the kl constants, `idText` the 32 hexadecimal digits of the document's identifier,
  // `restrictions` the rs flags. An empty owner password is replaced by the user password. After a failure
  // the handler is without a key.
  int32_t InitEncryption(int32_t level, std::string_view idText, std::string_view userPassword,
                         std::string_view ownerPassword, uint32_t restrictions);
  // The PDF version that the encryption needs is 1.x; 0 without encryption.
  int32_t GetMinorPDFVersion() const { return minorPDFVersion_; }

  // What stands in the file for a string of this object, before it is escaped.
  std::string EncryptString(std::string_view bytes, uint32_t object);
  // These three return the error of the output. The first two do what WritePlainString and WritePlainStream
  // do.
  int32_t WriteString(DEDIRO::CStream& out, std::string_view bytes, uint32_t object);
  // Where only embedded files are encrypted, a file that is not to be compressed here has its /Filter from
  // the caller, /Crypt included.
  int32_t WriteStream(DEDIRO::CStream& out, const DEDIRO::CStream& source,
                      const DEDIRO::StreamOptions& options, uint32_t object);
  // The keys, without the brackets around them.
  int32_t WriteEncryptDict(DEDIRO::CStream& out) const;

 private:
  enum class Direction { kEncrypt, kDecrypt };
  struct KeyUse {
    CryptMethod method;
    uint32_t object;
    uint32_t generation;
    Direction direction;
    bool operator==(const KeyUse&) const = default;
  };
  struct ObjectKey {
    std::optional<KeyUse> use;
    DEDIRO::SecretOctets bytes;
    DEDIRO::TAesContext aes;
  };

  int32_t SetEncryptionLevel(int32_t level, uint32_t restrictions);
  const ObjectKey& objectKey(KeyUse use);
  DEDIRO::AesBlock freshVector();
  // Hands the cipher text to `put` in pieces.
  template <typename Put>
  void encrypt(CryptMethod method, DEDIRO::OctetView plain, uint32_t object, Put put);
  size_t decrypt(CryptMethod method, std::span<uint8_t> data, uint32_t object, uint32_t generation);

  FileKey fileKey_;
  ObjectKey lastKey_;       // the strings of an object come one after the other
  DEDIRO::Octets vectors_;  // random bytes, fetched for many initialisation vectors at a time
  int32_t minorPDFVersion_ = 0;
};

}  // namespace Vidudi
