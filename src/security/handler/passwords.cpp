/*
 * Turns passwords into the file key, both when a dictionary is made and when one is opened.
 * MakeFileKey and RecoverFileKey choose by revision: 5 uses SHA-256 and AES, anything else MD5 and
 * RC4. In the older scheme the key is computed from the user password and the dictionary, and /O
 * hides the padded user password under the owner's. In revision 5 the key is random, and /UE and
 * /OE each hold a copy wrapped with one of the passwords. The entries depend on each other, so the
 * order in which they are filled matters: /O before the key and /U in the older scheme, /U before
 * /O in revision 5.
 */
#include "security/handler/passwords.h"

#include <algorithm>

#include "foundation/text/encoding.h"
#include "foundation/text/mac_roman.h"
#include "security/ciphers/aes.h"
#include "security/ciphers/rc4.h"
#include "security/md5.h"
#include "security/random.h"
#include "security/sha.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr size_t kHashSize = 32;  // of /O and /U, and of a padded password
using Padded = SecretArray<kHashSize>;

constexpr std::array<uint8_t, kHashSize> kPadding = {
    0x28, 0xBF, 0x4E, 0x5E, 0x4E, 0x75, 0x8A, 0x41, 0x64, 0x00, 0x4E, 0x56, 0xFF, 0xFA, 0x01, 0x08,
    0x2E, 0x2E, 0x00, 0xB6, 0xD0, 0x68, 0x3E, 0x80, 0x2F, 0x0C, 0xA9, 0xFE, 0x64, 0x53, 0x69, 0x7A};
constexpr std::array<uint8_t, 4> kAllOnes = {0xFF, 0xFF, 0xFF, 0xFF};

// 0 for delete and for the logo, which have no character.
char16_t unicodeOf(uint8_t macRoman, PasswordForm form) {
  constexpr uint8_t kEuro = 0xDB;
  // Code 0xDB is the euro sign in the current form alone. With kOldMacRoman it goes on to
  // macRomanToUnicode.
  if (macRoman == kEuro && form == PasswordForm::kMacRoman) return u'\u20AC';
  return macRoman == 0x7F || macRoman == 0xF0 ? 0 : macRomanToUnicode(macRoman);
}

// 0 for a character that PDFDocEncoding lacks.
uint8_t pdfDocOf(uint8_t macRoman, PasswordForm form) {
  constexpr uint8_t kNoBreakSpace = 0xCA;  // stays as it is, and stored files rely on that
  if (macRoman < 0x7F || macRoman == kNoBreakSpace) return macRoman;
  const char16_t unicode = unicodeOf(macRoman, form);
  for (uint8_t code = 255; code > 0; --code) {
    if (PDFDocToUnicode(code) == unicode) return code;
  }
  return 0;
}

// ---- Revisions 2 to 4 ----

// The key from a first digest, of which `hashed` bytes go into each further round.
FileKey stretch(const TEncryptDict& dict, Secret<Md5Digest> digest, size_t hashed) {
  if (dict.revision >= 3) {
    for (int round = 0; round < 50; ++round) digest = Md5(OctetView(digest).first(hashed));
  }
  return {digest.begin(), digest.begin() + dict.keyLength};
}

// Encrypts and decrypts: the order of the passes does not matter to a stream cipher.
void applyRc4Passes(const TEncryptDict& dict, const FileKey& key, std::span<uint8_t> data) {
  const int passes = dict.revision >= 3 ? 20 : 1;
  for (int pass = 0; pass < passes; ++pass) {
    FileKey varied = key;
    for (uint8_t& byte : varied) byte ^= static_cast<uint8_t>(pass);
    CRc4(varied).Apply(data);
  }
}

// Algorithm 2.
FileKey md5FileKey(const TEncryptDict& dict, OctetView id, const Padded& user) {
  std::array<uint8_t, 4> permissions;
  storeWord<std::endian::little>(permissions.data(), static_cast<uint32_t>(dict.permissions));
  const OctetView mark = dict.version >= 4 && dict.metadataUnencrypted ? kAllOnes : OctetView();
  return stretch(dict, Md5(user, OctetView(dict.o).first(kHashSize), permissions, id, mark), dict.keyLength);
}

// Algorithms 4 and 5: the bytes with which /U begins.
Octets md5UserHash(const TEncryptDict& dict, OctetView id, const FileKey& key) {
  Octets hash = dict.revision >= 3 ? copyOf(Md5(kPadding, id)) : copyOf(kPadding);
  applyRc4Passes(dict, key, hash);
  return hash;
}

FileKey makeMd5Key(TEncryptDict& dict, OctetView id, const Padded& user, const Padded& owner) {
  std::ranges::copy(user, dict.o.begin());
  // The user password is encrypted in place with a key made from the owner password alone. This
  // has to precede md5FileKey, which hashes the finished /O.
  applyRc4Passes(dict, stretch(dict, Md5(owner), sizeof(Md5Digest)), std::span(dict.o).first(kHashSize));

  FileKey key = md5FileKey(dict, id, user);
  const Octets hash = md5UserHash(dict, id, key);
  // Where the hash is short, any bytes may follow it.
  std::ranges::copy(kPadding, dict.u.begin());
  // Encrypts all 32 bytes and then puts the hash over the start. In revision 2 the hash covers
  // everything; from revision 3 on, bytes 16 to 31 remain from this step.
  CRc4(hash).Apply(std::span(dict.u).first(kHashSize));
  std::ranges::copy(hash, dict.u.begin());
  return key;
}

// Algorithm 6.
std::optional<FileKey> keyOfMd5User(const TEncryptDict& dict, OctetView id, const Padded& user) {
  FileKey key = md5FileKey(dict, id, user);
  const Octets hash = md5UserHash(dict, id, key);
  // Compares the length of the hash, not all of /U, because the bytes after a 16-byte hash are
  // arbitrary.
  if (!std::equal(hash.begin(), hash.end(), dict.u.begin())) return {};
  return key;
}

// Algorithm 7. For keys below 128 bits the standard hashes the whole digest again, most writers only the key.
std::optional<FileKey> keyOfMd5Owner(const TEncryptDict& dict, OctetView id, const Padded& owner) {
  // The two lengths make a difference just from revision 3 on and for keys shorter than 16 bytes,
  // where the second try hashes 5 bytes a round for a 40-bit key, for example.
  for (size_t hashed : {sizeof(Md5Digest), size_t{dict.keyLength}}) {
    Padded user;
    std::copy_n(dict.o.begin(), kHashSize, user.begin());
    // Decrypts /O to what should be the padded user password. A wrong owner password yields noise
    // here, which shows when keyOfMd5User tests it against /U.
    applyRc4Passes(dict, stretch(dict, Md5(owner), hashed), user);
    if (auto key = keyOfMd5User(dict, id, user)) return key;
  }
  return {};
}

// ---- Revision 5 ----

constexpr size_t kSaltSize = 8;
constexpr size_t kPermsMarkAt = 9;
constexpr std::string_view kPermsMark = "adb";

SecretOctets utf8Password(std::string_view password, PasswordForm form) {
  constexpr size_t kLongest = 127;
  SecretOctets bytes;
  for (uint8_t byte : octetsOf(password.substr(0, kLongest))) {
    // A raw byte gets the unit 0, which leads it into the branch that copies it unchanged, even
    // when it is above 0x7F.
    const char16_t unit = form == PasswordForm::kRaw ? 0 : unicodeOf(byte, form);
    if (unit < 0x80) {
      bytes.push_back(form == PasswordForm::kRaw ? byte : static_cast<uint8_t>(unit));
      continue;
    }
    for (char c : UnicodeToUTF8({&unit, 1})) bytes.push_back(static_cast<uint8_t>(c));
  }
  // The limit applies again after conversion, since a character can take several bytes: 127
  // letters of two bytes make 254 and are cut to 127, in the middle of a letter. Making and
  // checking cut alike, so the hashes still agree.
  bytes.resize(std::min(bytes.size(), kLongest));
  return bytes;
}

// /U and /O are a hash and two salts: one to check the password, one for the key that wraps the file key.
enum class Salt : size_t { kValidation = kHashSize, kKey = kHashSize + kSaltSize };

Secret<Sha256Digest> saltedHash(const TEncryptDict& dict, PasswordKind kind, OctetView password, Salt salt) {
  const auto at = static_cast<size_t>(salt);
  if (kind == PasswordKind::kUser) return Sha256(password, OctetView(dict.u).subspan(at, kSaltSize));
  // The owner's hash takes in all 48 bytes of /U, so /U must be complete before /O is made, and
  // changing it afterwards invalidates the owner password.
  return Sha256(password, OctetView(dict.o).subspan(at, kSaltSize), dict.u);
}

// Adds no padding, so the length must be a multiple of 16: it is 32 for the file key and 16 for
// /Perms. CheckPasswordR5 starts from the same zero vector when it decrypts.
void encryptWithoutVector(OctetView key, OctetView plain, uint8_t* cipher) {
  TAesContext aes;
  AesSetEncryptKey(aes, key);
  AesBlock zeros{};
  AesCbcEncrypt(aes, zeros, plain, cipher);
}

SecretOctets decryptWithoutVector(OctetView key, OctetView cipher) {
  TAesContext aes;
  AesSetDecryptKey(aes, key);
  AesBlock zeros{};
  SecretOctets plain(cipher.size());
  AesCbcDecrypt(aes, zeros, cipher, plain.data());
  return plain;
}

void wrapFileKey(TEncryptDict& dict, PasswordKind kind, std::string_view password, const FileKey& key) {
  auto& hash = kind == PasswordKind::kUser ? dict.u : dict.o;
  auto& wrapped = kind == PasswordKind::kUser ? dict.ue : dict.oe;
  const SecretOctets bytes = utf8Password(password, PasswordForm::kMacRoman);
  // Draws both salts, bytes 32 to 47, first. The two hashes that follow read them from the
  // dictionary.
  RandBytes(std::span(hash).subspan(kHashSize));
  std::ranges::copy(saltedHash(dict, kind, bytes, Salt::kValidation), hash.begin());
  encryptWithoutVector(saltedHash(dict, kind, bytes, Salt::kKey), key, wrapped.data());
}

FileKey makeSha256Key(TEncryptDict& dict, std::string_view user, std::string_view owner) {
  FileKey key(dict.keyLength);
  RandBytes(key);
  wrapFileKey(dict, PasswordKind::kUser, user, key);
  wrapFileKey(dict, PasswordKind::kOwner, owner, key);

  // Layout before encryption: bytes 0 to 3 the permissions, 4 to 7 all ones, 8 the letter T or F
  // for encrypted metadata, 9 to 11 the mark, 12 to 15 random.
  SecretArray<kAesBlockSize> perms;
  storeWord<std::endian::little>(perms.data(), static_cast<uint32_t>(dict.permissions));
  std::ranges::copy(kAllOnes, &perms[4]);
  perms[8] = dict.metadataUnencrypted ? 'F' : 'T';
  std::ranges::copy(kPermsMark, &perms[kPermsMarkAt]);
  RandBytes(std::span(perms).subspan(kPermsMarkAt + kPermsMark.size()));
  encryptWithoutVector(key, perms, dict.perms.data());
  return key;
}

std::optional<FileKey> CheckPasswordR5(const TEncryptDict& dict, PasswordKind kind, OctetView password) {
  const OctetView hash = kind == PasswordKind::kUser ? dict.u : dict.o;
  const OctetView wrapped = kind == PasswordKind::kUser ? dict.ue : dict.oe;
  if (!std::ranges::equal(saltedHash(dict, kind, password, Salt::kValidation), hash.first(kHashSize)))
    return {};
  FileKey key = decryptWithoutVector(saltedHash(dict, kind, password, Salt::kKey), wrapped);
  const SecretOctets perms = decryptWithoutVector(key, dict.perms);
  // The hash vouches for the password, not for the key. Finding the mark in /Perms shows that the
  // unwrapped key fits this dictionary.
  if (charsOf(perms).substr(kPermsMarkAt, kPermsMark.size()) != kPermsMark) return {};
  return key;
}

}  // namespace

Padded PadPassword(std::string_view password, PasswordForm form) {
  Padded padded;
  const OctetView bytes = octetsOf(password.substr(0, padded.size()));
  std::ranges::transform(bytes, padded.begin(), [&](uint8_t byte) {
    return form == PasswordForm::kRaw ? byte : pdfDocOf(byte, form);
  });
  // Fills up to 32 bytes from the start of kPadding: "abc" is followed by its first 29 bytes, an
  // empty password becomes all of it, and one of 32 bytes or more gets none.
  std::copy_n(kPadding.begin(), padded.size() - bytes.size(), padded.begin() + bytes.size());
  return padded;
}

FileKey MakeFileKey(TEncryptDict& dict, OctetView id, std::string_view user, std::string_view owner) {
  if (dict.revision == 5) return makeSha256Key(dict, user, owner);
  return makeMd5Key(dict, id, PadPassword(user, PasswordForm::kMacRoman),
                    PadPassword(owner, PasswordForm::kMacRoman));
}

std::optional<FileKey> RecoverFileKey(const TEncryptDict& dict, OctetView id, PasswordKind kind,
                                      std::string_view password, PasswordForm form) {
  if (dict.revision == 5) return CheckPasswordR5(dict, kind, utf8Password(password, form));
  if (dict.keyLength == 0 || dict.keyLength > sizeof(Md5Digest)) return {};
  const Padded padded = PadPassword(password, form);
  return kind == PasswordKind::kUser ? keyOfMd5User(dict, id, padded) : keyOfMd5Owner(dict, id, padded);
}

}  // namespace Vidudi
