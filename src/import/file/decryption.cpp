/*
 * Turns the encryption dictionary of an input into an unlocked security handler and picks the
 * crypt filter for each stream. readEncryptDict decides whether there is anything to decrypt; the
 * constructor then copies the entries into the handler's dictionary, resolves the named filters
 * and has the handler try the password, in that order. Later calls leave the cipher to the
 * handler.
 */
#include "import/file/decryption.h"

#include <string_view>

#include "foundation/errors.h"
#include "public/constants.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// The place of a name is cast to CryptMethod, so the order here has to match that enumeration.
constexpr std::string_view kMethods[] = {"/Identity", "/V2", "/AESV2", "/AESV3"};

// An absent entry leaves the number as it was; one of another kind throws.
template <class Number>
void readNumber(const Value& value, Number& number) {
  if (value && !value.Get(number)) throw CDrvException(kInvalidStreamValues);
}

void readBytes(const Value& value, std::span<uint8_t> entry) {
  if (value && !value.IsString()) throw CDrvException(kWrongStringLength);
  TEncryptDict::Store(entry, value.String());
}

TCryptFilter readCryptFilter(const Value& value) {
  const Dict dict = value.AsDict();
  if (!dict) throw CDrvException(value.IsMissingObject() ? kObjectNumberTooLarge : kBadDictionary);
  TCryptFilter filter;
  if (dict["/AuthEvent"].IsName("/EFOpen")) filter.event = AuthEvent::kEFOpen;
  if (const Value method = dict["/CFM"]) {
    const int32_t index = method.NameIndex(kMethods);
    if (index < 0) throw CDrvException(kEncryptionUnsupported);
    filter.method = static_cast<CryptMethod>(index);
  }
  // Unlike the entries read by readNumber, a /Length of another kind is no error here: the filter
  // keeps its default.
  dict["/Length"].Get(filter.keyLength);
  return filter;
}

}  // namespace

Decryption::Decryption(const Dict& encrypt, const std::string& fileID, const Password& password) {
  if (const Value filter = encrypt["/Filter"]; filter && !filter.IsName("/Standard")) {
    throw CDrvException(kEncryptionUnsupported);
  }
  TEncryptDict& dict = handler_.dict;
  uint32_t keyBits = 0;
  readNumber(encrypt["/V"], dict.version);
  readNumber(encrypt["/R"], dict.revision);
  readNumber(encrypt["/P"], dict.permissions);
  readNumber(encrypt["/Length"], keyBits);
  // /Length counts bits and the handler takes bytes: 128 gives 16, and an absent entry gives 0.
  dict.keyLength = keyBits / 8;
  dict.metadataUnencrypted = encrypt["/EncryptMetadata"].IsFalse();
  readBytes(encrypt["/O"], dict.o);
  readBytes(encrypt["/U"], dict.u);
  readBytes(encrypt["/OE"], dict.oe);
  readBytes(encrypt["/UE"], dict.ue);
  readBytes(encrypt["/Perms"], dict.perms);
  // Needs the version read above, and has to come before SetupCryptFilters, which works on the
  // filters chosen here.
  readCryptFilters(encrypt);

  throwIfFailed(handler_.SetupCryptFilters());
  const PasswordMatch match = password.exact ? PasswordMatch::kExact : PasswordMatch::kEmptyFirst;
  throwIfFailed(handler_.Unlock(octetsOf(fileID), password.type, password.text, match));
}

void Decryption::readCryptFilters(const Dict& encrypt) {
  const Value filters = encrypt["/CF"];
  if (filters && !filters.IsDict()) throw CDrvException(kBadDictionary);
  // All filters are read, whether a stream uses them or not, so a single unknown /CFM rejects the
  // file.
  for (const auto& [key, value] : filters.AsDict()) {
    cryptFilters_.emplace(nameOfToken(key).text(), readCryptFilter(value));
  }
  TEncryptDict& dict = handler_.dict;
  if (dict.version < 4) return;  // some writers name filters there too, without need and without a /CF
  // An entry that is absent yields the fallback. Without a /CF there is nothing to look a name up
  // in, so only /Identity is accepted.
  const auto chosen = [&](const Value& name, const TCryptFilter& otherwise) {
    if (!name) return otherwise;
    if (!filters && !name.IsName("/Identity")) throw CDrvException(kEncryptionUnsupported);
    return filterNamed(name.Name());
  };
  dict.streamFilter = chosen(encrypt["/StmF"], {});
  dict.stringFilter = chosen(encrypt["/StrF"], {});
  // Falls back to the stream filter, which must therefore be set first.
  dict.fileFilter = chosen(encrypt["/EFF"], dict.streamFilter);
}

// /Identity is reserved: a /CF entry of that name is passed over. A name that is not in the table
// gets the same default filter.
TCryptFilter Decryption::filterNamed(const TPDFName& name) const {
  const auto found = cryptFilters_.find(name.text());
  return found == cryptFilters_.end() || name.text() == "/Identity" ? TCryptFilter() : found->second;
}

uint32_t Decryption::GetEncryptionFlags() const {
  constexpr uint32_t kRightsBits = 0x1F3C;
  // A set bit in /P grants a right, so the complement holds what is withheld: a /P of -64 gives
  // 0x3F, of which the mask leaves 0x3C.
  const uint32_t withheld = ~static_cast<uint32_t>(handler_.dict.permissions) & kRightsBits;
  return handler_.dict.metadataUnencrypted ? withheld | rsExlMetadata : withheld;
}

void Decryption::DecryptString(TObjRef object, std::string& bytes) const {
  handler_.DecryptString(bytes, object.number, object.generation);
}

Bytes Decryption::DecryptStream(TObjRef object, std::span<const uint8_t> data, StreamKind kind,
                                const std::optional<TPDFName>& cryptFilter,
                                const CSecurityHandler::PlainCheck& isSound) const {
  Bytes plain(data);
  const TEncryptDict& dict = handler_.dict;
  // Cross-reference streams are never encrypted, as they are needed to find the objects in the
  // first place. Returning here also ignores any filter that such a stream names.
  if (kind == StreamKind::CrossReference || (kind == StreamKind::Metadata && dict.metadataUnencrypted)) {
    return plain;
  }
  const TCryptFilter& usual = kind == StreamKind::EmbeddedFile ? dict.fileFilter : dict.streamFilter;
  const TCryptFilter filter = cryptFilter ? filterNamed(*cryptFilter) : usual;
  // Without a key, streams under the identity filter can still be read.
  if (!HasKey() && filter.method != CryptMethod::kIdentity) throw CDrvException(kPasswordNeeded);
  // The handler works in place and returns the length of the result, to which the buffer is cut.
  plain.resize(handler_.DecryptStream(filter, {plain.data(), plain.size()}, object.number, object.generation,
                                      isSound));
  return plain;
}

std::unique_ptr<Decryption> readEncryptDict(const ObjectFile& file, const Password& password) {
  const Value encrypt = file.TrailerEntry("/Encrypt");
  // Only an absent /Encrypt means a plain file. A reference to a missing object goes on and
  // throws, so that encrypted data is not taken for plain.
  if (!encrypt && !encrypt.IsMissingObject()) return nullptr;
  const Value id = file.TrailerEntry("/ID").AsArray()[0];
  if (!id.IsString() || !encrypt) throw CDrvException(kNoFileID);
  if (!encrypt.IsDict()) throw CDrvException(kObjectNumberTooLarge);
  return std::make_unique<Decryption>(encrypt.AsDict(), id.String(), password);
}

}  // namespace Vidudi
