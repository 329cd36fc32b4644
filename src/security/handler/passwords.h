// From passwords to the file key and back: the algorithms of ISO 32000-1, 7.6.3 (revisions 2 to 4) and of
// extension level 3 (revision 5). Only CSecurityHandler needs them.
#pragma once

#include <optional>
#include <string_view>

#include "security/handler/encrypt_dict.h"
#include "security/octets.h"
#include "security/secret.h"

namespace Vidudi {

enum class PasswordKind { kUser, kOwner };
enum class PasswordForm {
  kMacRoman,     // is converted to what the revision asks for: PDFDocEncoding, or UTF-8
  kOldMacRoman,  // likewise, but its euro sign is the currency sign, which had that code before
  kRaw,          // is taken as it is
};

using FileKey = DEDIRO::SecretOctets;

// The 32 bytes that stand for a password below revision 5.
DEDIRO::SecretArray<32> PadPassword(std::string_view password, PasswordForm form);

// Makes a file key, and in `dict` the strings that lead to it. The other entries have to be there.
FileKey MakeFileKey(TEncryptDict& dict, DEDIRO::OctetView id, std::string_view user, std::string_view owner);

// Nothing when the password is wrong.
std::optional<FileKey> RecoverFileKey(const TEncryptDict& dict, DEDIRO::OctetView id, PasswordKind kind,
                                      std::string_view password, PasswordForm form);

}  // namespace Vidudi
