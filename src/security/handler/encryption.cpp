// The writing side of CSecurityHandler.
#include <algorithm>
#include <array>
#include <iterator>

#include "foundation/errors.h"
#include "foundation/syntax/scan.h"
#include "public/constants.h"
#include "security/ciphers/rc4.h"
#include "security/handler/security_handler.h"
#include "security/random.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

struct Level {
  uint32_t version;
  uint32_t revision;
  uint32_t keyLength;
  CryptMethod method;
  uint32_t rights;  // that can be denied
  int32_t minorPDFVersion;
};

constexpr uint32_t kFirstRights = rsPrint | rsModify | rsCopyObj | rsAddObj;
// The level that InitEncryption gets is the index into this table, so the order of the rows has to
// stay that of the kl constants. Key lengths count bytes: the 5 of the first row is written to the
// file as /Length 40.
constexpr Level kLevels[] = {
    {1, 2, 5, CryptMethod::kRc4, kFirstRights, 2},   // kl40bit
    {2, 3, 16, CryptMethod::kRc4, rsDenyAll, 4},     // kl128bit
    {4, 4, 16, CryptMethod::kRc4, rsDenyAll, 5},     // kl128bitEx
    {4, 4, 16, CryptMethod::kAes128, rsDenyAll, 6},  // klAES128
    {5, 5, 32, CryptMethod::kAes256, rsDenyAll, 7},  // klAES256
};

constexpr const char* kMethodNames[] = {"/None", "/V2", "/AESV2", "/AESV3"};

// Has to agree to the byte with what encrypt puts out, because WriteStream announces this size
// before the data exists. For AES, 20 bytes give (1 + 2) * 16 = 48: the vector, one full block,
// and a last block of 4 bytes and 12 of padding. 16 bytes give 48 as well, since a full last block
// is followed by one of nothing but padding.
size_t encryptedSize(CryptMethod method, size_t size) {
  if (method == CryptMethod::kIdentity || method == CryptMethod::kRc4) return size;
  return (size / kAesBlockSize + 2) * kAesBlockSize;  // the vector, and at least one byte of padding
}

}  // namespace

int32_t CSecurityHandler::SetEncryptionLevel(int32_t level, uint32_t restrictions) {
  constexpr uint32_t kReservedRights = 3;
  if (level < 0 || level >= std::ssize(kLevels)) return kInvalidValue;
  const Level& chosen = kLevels[level];
  const bool hasFilters = chosen.version >= 4;
  const bool onlyFiles = restrictions & rsEmbFilesOnly;
  // Versions below 4 have no crypt filters, and so no way to treat embedded files differently from
  // the rest.
  if (onlyFiles && !hasFilters) return kInvalidValue;
  // The other restrictions are dropped here; what stays is the flag that leaves the metadata
  // plain.
  if (onlyFiles) restrictions = rsExlMetadata;

  minorPDFVersion_ = chosen.minorPDFVersion;
  dict.version = chosen.version;
  dict.revision = chosen.revision;
  dict.keyLength = chosen.keyLength;
  // Clears the bit of each denied right that the level knows and leaves the other bits set, except
  // the lowest two, which have to be 0. Without restrictions the result is ~3, that is -4.
  dict.permissions = static_cast<int32_t>(~(restrictions & chosen.rights) & ~kReservedRights);
  dict.metadataUnencrypted = hasFilters && (restrictions & rsExlMetadata);
  dict.fileFilter = {onlyFiles ? AuthEvent::kEFOpen : AuthEvent::kDocOpen, chosen.method, chosen.keyLength};
  // With onlyFiles the stream and string filters are not touched. They are Identity because
  // InitEncryption calls Reset first, and EncryptsOnlyFiles recognises the mode by that.
  if (!onlyFiles) dict.streamFilter = dict.stringFilter = dict.fileFilter;
  return 0;
}

int32_t CSecurityHandler::InitEncryption(int32_t level, std::string_view idText,
                                         std::string_view userPassword, std::string_view ownerPassword,
                                         uint32_t restrictions) {
  Reset();
  if (const int32_t code = SetEncryptionLevel(level, restrictions); code < 0) return code;
  // Every reader tries the empty owner password: the file would open for anybody.
  if (ownerPassword.empty()) ownerPassword = userPassword;
  std::string id;
  HexToBin(idText, id);

  // Needs the version, revision, key length and permissions that SetEncryptionLevel has just
  // stored. Below revision 5 the permissions and the metadata flag go into the key, so a later
  // change to them would make the passwords fail.
  const FileKey key = MakeFileKey(dict, octetsOf(id), userPassword, ownerPassword);
  // Opens the new dictionary as a reader would. CheckPassword also stores the key it finds in
  // fileKey_, so a successful check is what leaves the handler ready to write.
  const auto leadsToKey = [&](PasswordKind kind, std::string_view password) {
    return CheckPassword(octetsOf(id), kind, password, PasswordForm::kMacRoman) && fileKey_ == key;
  };
  if (leadsToKey(PasswordKind::kUser, userPassword) && leadsToKey(PasswordKind::kOwner, ownerPassword))
    return 0;
  // Takes back the half-made dictionary together with any key that the first check stored.
  Reset();
  return kPasswordNotReversible;
}

// Hands out each 16-byte piece of the pool once, from the end, so that shrinking the vector moves
// no bytes. A pool of 256 * 16 = 4096 bytes lasts for 256 strings or streams before RandBytes is
// called again.
AesBlock CSecurityHandler::freshVector() {
  constexpr size_t kVectorsAtATime = 256;
  if (vectors_.empty()) {
    Octets fresh(kVectorsAtATime * kAesBlockSize);
    RandBytes(fresh);
    vectors_.swap(fresh);
  }
  AesBlock vector;
  std::copy(vectors_.end() - kAesBlockSize, vectors_.end(), vector.begin());
  vectors_.resize(vectors_.size() - kAesBlockSize);
  return vector;
}

template <typename Put>
void CSecurityHandler::encrypt(CryptMethod method, OctetView plain, uint32_t object, Put put) {
  if (method == CryptMethod::kIdentity) return put(plain);
  // The reference points into lastKey_, so `put` must not cause another call of objectKey. The
  // generation is always 0 here, and the reference to the object in the file has to say the same.
  const ObjectKey& key = objectKey({method, object, 0, Direction::kEncrypt});
  std::array<uint8_t, 1024 * kAesBlockSize> buffer;

  if (method == CryptMethod::kRc4) {
    // One cipher object serves all pieces: its key stream runs on from piece to piece, and a new
    // one for each would repeat it.
    CRc4 rc4(key.bytes);
    while (!plain.empty()) {
      const std::span piece(buffer.data(), std::min(plain.size(), buffer.size()));
      std::copy_n(plain.begin(), piece.size(), piece.begin());
      rc4.Apply(piece);
      put(piece);
      plain = plain.subspan(piece.size());
    }
    return;
  }

  AesBlock chain = freshVector();
  // The vector goes out before the first encryption, because `chain` then changes to carry the
  // state from one call to the next.
  put(chain);
  while (plain.size() >= kAesBlockSize) {
    // Takes whole blocks, at most a buffer full (16384 bytes). `put` sees a view of the buffer
    // that the next round overwrites, so it has to use the bytes at once.
    const size_t size = std::min(plain.size() - plain.size() % kAesBlockSize, buffer.size());
    AesCbcEncrypt(key.aes, chain, plain.first(size), buffer.data());
    put(OctetView(buffer.data(), size));
    plain = plain.subspan(size);
  }
  AesBlock last;
  // Each padding byte holds the number of padding bytes. With 4 bytes left the block is filled
  // with 12 and the 4 are copied over its start; with none left it is sixteen times 16.
  last.fill(static_cast<uint8_t>(kAesBlockSize - plain.size()));
  std::ranges::copy(plain, last.begin());
  AesCbcEncrypt(key.aes, chain, last, last.data());
  put(last);
}

std::string CSecurityHandler::EncryptString(std::string_view bytes, uint32_t object) {
  const CryptMethod method = HasKey() ? dict.stringFilter.method : CryptMethod::kIdentity;
  std::string result;
  result.reserve(encryptedSize(method, bytes.size()));
  encrypt(method, octetsOf(bytes), object, [&](OctetView piece) { result += charsOf(piece); });
  return result;
}

int32_t CSecurityHandler::WriteString(CStream& out, std::string_view bytes, uint32_t object) {
  return HasKey() ? WritePlainString(out, EncryptString(bytes, object)) : WritePlainString(out, bytes);
}

int32_t CSecurityHandler::WriteStream(CStream& out, const CStream& source, const StreamOptions& options,
                                      uint32_t object) {
  if (!HasKey()) return WritePlainStream(out, source, options);
  const StreamData data(source, options);
  CryptMethod method = (options.embeddedFile ? dict.fileFilter : dict.streamFilter).method;

  if (options.metadata) out.Write(kMetadataKeys);
  // Metadata that stays plain needs a /Crypt filter of its own to step out of the default stream
  // filter. Without /DecodeParms that filter means Identity.
  if (options.metadata && dict.metadataUnencrypted) {
    method = CryptMethod::kIdentity;
    out.Write(data.IsCompressed() ? "/Filter[/Crypt/FlateDecode]" : "/Filter[/Crypt]");
  } else if (options.embeddedFile && options.compress != 0 && EncryptsOnlyFiles()) {
    out.Write(data.IsCompressed() ? "/Filter[/Crypt/FlateDecode]/DecodeParms[<</Name/StdCF>>null]"
                                  : "/Filter[/Crypt]/DecodeParms[<</Name/StdCF>>]");
  } else if (data.IsCompressed()) {
    out.Write("/Filter/FlateDecode");
  }
  BeginStreamData(out, encryptedSize(method, data.Get().size()));
  encrypt(method, data.Get(), object, [&](OctetView piece) { out.Write(charsOf(piece)); });
  return EndStreamData(out);
}

int32_t CSecurityHandler::WriteEncryptDict(CStream& out) const {
  const auto putString = [&](std::string_view key, OctetView value) {
    out.Write(key);
    WritePlainString(out, charsOf(value));
  };
  out.Printf("/Filter/Standard/V %u/R %u", dict.version, dict.revision);
  if (dict.revision == 5) {
    putString("/O", dict.o);
    putString("/OE", dict.oe);
    putString("/U", dict.u);
    putString("/UE", dict.ue);
    putString("/Perms", dict.perms);
  } else {
    putString("/O", OctetView(dict.o).first(32));
    putString("/U", OctetView(dict.u).first(32));
  }
  // This /Length counts bits, while the one in the crypt filter below counts bytes: a key of 16
  // bytes gives 128 here and 16 there.
  out.Printf("/P %d/Length %u", dict.permissions, 8 * dict.keyLength);
  if (dict.version < 4) return out.GetError();

  // The method comes from fileFilter because SetEncryptionLevel fills that one in both modes,
  // whereas streamFilter is Identity when only files are encrypted.
  out.Printf("/CF<</StdCF<</Length %u/CFM%s", dict.keyLength,
             kMethodNames[static_cast<size_t>(dict.fileFilter.method)]);
  out.Write(EncryptsOnlyFiles() ? "/AuthEvent/EFOpen>>>>/EFF/StdCF/StmF/Identity/StrF/Identity"
                                : "/AuthEvent/DocOpen>>>>/StmF/StdCF/StrF/StdCF");
  if (dict.metadataUnencrypted) out.Write("/EncryptMetadata false");
  return out.GetError();
}

}  // namespace Vidudi
