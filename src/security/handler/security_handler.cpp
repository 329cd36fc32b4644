// What reading and writing share: the file key, and the keys of the objects.
#include "security/handler/security_handler.h"

#include <algorithm>
#include <array>
#include <utility>

#include "security/md5.h"

namespace Vidudi {

using namespace DEDIRO;

bool CSecurityHandler::EncryptsOnlyFiles() const {
  // IsEncrypted has to be asked too, because the filters of an empty dictionary are Identity as
  // well.
  return IsEncrypted() && dict.streamFilter.method == CryptMethod::kIdentity &&
         dict.stringFilter.method == CryptMethod::kIdentity;
}

std::string CSecurityHandler::Md5HexDigest(OctetView data) { return upperHexOf(Md5(data)); }

bool CSecurityHandler::CheckPassword(OctetView id, PasswordKind kind, std::string_view password,
                                     PasswordForm form) {
  std::optional<FileKey> key = RecoverFileKey(dict, id, kind, password, form);
  if (!key) return false;
  fileKey_ = std::move(*key);
  // The cached object key was derived from the previous file key, and KeyUse does not record which
  // one that was. Without this line the next objectKey call could return a stale key.
  lastKey_ = {};
  return true;
}

// Algorithm 1 of ISO 32000-1; AES-256 takes the file key for all objects.
const CSecurityHandler::ObjectKey& CSecurityHandler::objectKey(KeyUse use) {
  // Makes the uses for all objects equal, so that the cache holds one AES-256 key for the whole
  // document.
  if (use.method == CryptMethod::kAes256) use.object = use.generation = 0;
  if (lastKey_.use == use) return lastKey_;

  if (use.method == CryptMethod::kAes256) {
    lastKey_.bytes = fileKey_;
  } else {
    std::array<uint8_t, 5> place;
    // Writes four bytes, and the generation then overwrites the fourth, so the order of these two
    // lines matters. Object 258 of generation 0 gives 02 01 00 00 00.
    storeWord<std::endian::little>(&place[0], use.object);  // three bytes of it stay
    storeWord<std::endian::little>(&place[3], static_cast<uint16_t>(use.generation));
    const bool aes = use.method == CryptMethod::kAes128;
    const Secret<Md5Digest> digest = Md5(fileKey_, place, octetsOf(aes ? "sAlT" : ""));
    // RC4 keys are five bytes longer than the file key, up to 16: 5 bytes give 10, 16 stay 16.
    const size_t length = aes ? digest.size() : std::min(fileKey_.size() + place.size(), digest.size());
    lastKey_.bytes.assign(digest.begin(), digest.begin() + length);
  }
  if (use.method != CryptMethod::kRc4)
    (use.direction == Direction::kEncrypt ? AesSetEncryptKey : AesSetDecryptKey)(lastKey_.aes,
                                                                                 lastKey_.bytes);
  lastKey_.use = use;
  return lastKey_;
}

}  // namespace Vidudi
