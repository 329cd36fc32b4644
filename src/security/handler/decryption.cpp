// The reading side of CSecurityHandler.
#include <algorithm>

#include "foundation/errors.h"
#include "public/constants.h"
#include "security/ciphers/rc4.h"
#include "security/handler/security_handler.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// In bytes; 0 for what we do not know. /Length counts for version 2 only.
uint32_t keyLengthOf(const TEncryptDict& dict) {
  // Revision 5 and version 5 are accepted only together, and no later revision is.
  if (dict.revision > 5 || (dict.revision == 5) != (dict.version == 5)) return 0;
  switch (dict.version) {
    case 1:
      return 5;
    case 2:
      if (dict.keyLength == 0) return 5;
      return dict.keyLength >= 5 && dict.keyLength <= 16 ? dict.keyLength : 0;
    case 4:
      return 16;
    case 5:
      return 32;
    default:
      return 0;
  }
}

// The vector and whole blocks; nothing when not one block follows the vector.
std::span<uint8_t> wholeBlocks(std::span<uint8_t> data) {
  // Of 50 bytes 48 remain; of 31, none.
  return data.first(data.size() < 2 * kAesBlockSize ? 0 : data.size() - data.size() % kAesBlockSize);
}

// `data` begins with its vector, and `plain` may be that place.
void decryptBehindVector(const TAesContext& aes, OctetView data, uint8_t* plain) {
  AesBlock chain;
  std::copy_n(data.begin(), kAesBlockSize, chain.begin());
  AesCbcDecrypt(aes, chain, data.subspan(kAesBlockSize), plain);
}

size_t AesDecrypt(const TAesContext& aes, std::span<uint8_t> data) {
  data = wholeBlocks(data);
  if (data.empty()) return 0;
  // The plain text moves to the front, over the vector, and so ends 16 bytes earlier.
  decryptBehindVector(aes, data, data.data());
  const size_t length = data.size() - kAesBlockSize;
  // Only the last byte is looked at: a 5 at the end of 32 plain bytes leaves 27, while a value
  // above 16 is taken for content and nothing is cut.
  const size_t padding = data[length - 1];
  return padding <= kAesBlockSize ? length - padding : length;
}

// How many bytes of well-formed padding the data ends with under this key.
size_t paddingUnder(const TAesContext& aes, std::span<uint8_t> data) {
  data = wholeBlocks(data);
  if (data.empty()) return 0;
  AesBlock last;
  // The last block needs only the one before it as its vector, so a single block is decrypted and
  // the data stays untouched.
  decryptBehindVector(aes, data.last(2 * kAesBlockSize), last.data());
  const uint8_t padding = last.back();
  if (padding > kAesBlockSize) return 0;
  // All of the last `padding` bytes have to hold that number; a final 0 gives 0 as well.
  return std::count(last.end() - padding, last.end(), padding) == padding ? padding : 0;
}

}  // namespace

int32_t CSecurityHandler::SetupCryptFilters() {
  dict.keyLength = keyLengthOf(dict);
  if (dict.keyLength == 0) return kEncryptionUnsupported;
  for (TCryptFilter* filter : {&dict.streamFilter, &dict.stringFilter, &dict.fileFilter}) {
    // Below version 4 RC4 replaces whatever method the filters hold.
    if (dict.version < 4) filter->method = CryptMethod::kRc4;
    if (dict.version < 5 && filter->method == CryptMethod::kAes256) return kEncryptionUnsupported;
  }
  return 0;
}

int32_t CSecurityHandler::Unlock(OctetView id, int32_t type, const char* password, PasswordMatch match) {
  const auto opens = [&](PasswordKind kind, std::string_view text) {
    constexpr PasswordForm kForms[] = {PasswordForm::kMacRoman, PasswordForm::kOldMacRoman,
                                       PasswordForm::kRaw};
    return std::ranges::any_of(kForms,
                               [&](PasswordForm form) { return CheckPassword(id, kind, text, form); });
  };
  if (match == PasswordMatch::kEmptyFirst &&
      (opens(PasswordKind::kUser, "") || opens(PasswordKind::kOwner, "")))
    return 0;
  if (opens(type == ptOwner ? PasswordKind::kOwner : PasswordKind::kUser, password ? password : "")) return 0;
  // Where only files are encrypted, a password that does not fit is no error; decrypt() leaves
  // data as it is while there is no key.
  return EncryptsOnlyFiles() ? 0 : WrongPasswordCode(type, password);
}

int32_t CSecurityHandler::WrongPasswordCode(int32_t type, const char* password) {
  // A null password means none was given; an empty one goes on to count as wrong.
  if (!password) return kPasswordNeeded;
  if (type == ptOpen) return kWrongOpenPassword;
  return type == ptOwner ? kWrongOwnerPassword : kWrongPassword;
}

size_t CSecurityHandler::decrypt(CryptMethod method, std::span<uint8_t> data, uint32_t object,
                                 uint32_t generation) {
  if (!HasKey() || method == CryptMethod::kIdentity || data.empty()) return data.size();
  const ObjectKey& key = objectKey({method, object, generation, Direction::kDecrypt});
  if (method != CryptMethod::kRc4) return AesDecrypt(key.aes, data);
  // A new cipher for each call, so that every string or stream starts the key stream from its
  // beginning.
  CRc4(key.bytes).Apply(data);
  return data.size();
}

void CSecurityHandler::DecryptString(std::string& text, uint32_t object, uint32_t generation) {
  // AES drops the vector and the padding, so the text shrinks to what decrypt() returns.
  text.resize(decrypt(dict.stringFilter.method, writableOctetsOf(text), object, generation));
}

size_t CSecurityHandler::DecryptStream(const TCryptFilter& filter, std::span<uint8_t> data, uint32_t object,
                                       uint32_t generation, const PlainCheck& isSound) {
  // Only a filter with AES-128 beside a stream filter of another method goes on to the choice
  // between two keys: the object's own and the bare file key.
  if (!HasKey() || filter.method != CryptMethod::kAes128 || filter.method == dict.streamFilter.method)
    return decrypt(filter.method, data, object, generation);
  if (wholeBlocks(data).empty()) return 0;

  TAesContext bare;
  AesSetDecryptKey(bare, fileKey_);
  const TAesContext& own = objectKey({filter.method, object, generation, Direction::kDecrypt}).aes;
  // The padding decides first: if just one key ends in well-formed padding, it is taken, and if
  // neither does, the data is given up.
  if (paddingUnder(own, data) == 0) {
    if (paddingUnder(bare, data) == 0) throw CDrvException(kDecompressFailed);
    return AesDecrypt(bare, data);
  }
  // A wrong key yields passable padding about once in 256 times, so both may fit. Then the
  // caller's check decides, and without one the object's key wins.
  if (paddingUnder(bare, data) == 0 || !isSound) return AesDecrypt(own, data);
  // The trial runs on a copy, because AesDecrypt() overwrites the cipher text that the final
  // decryption still needs.
  Octets plain(data.begin(), data.end());
  plain.resize(AesDecrypt(own, plain));
  return AesDecrypt(isSound(plain) ? own : bare, data);
}

void CSecurityHandler::DecryptStreamEx(CStream& memory, const TCryptFilter& filter, uint32_t object,
                                       uint32_t generation) {
  const std::span data(memory.GetBuffer(), memory.Contents().size());
  memory.Truncate(static_cast<int64_t>(DecryptStream(filter, data, object, generation)));
}

}  // namespace Vidudi
