// Reading certificate files (PKCS#12, RFC 7292) that are checked and locked with a password: binary files
// with a MAC of SHA-1, and the ciphers of security/pkcs12/pbe.h. A wrong password fails with
// Reason::kWrongMac.
#pragma once

#include <string_view>

#include "security/pkcs12/pbe.h"
#include "security/pkcs12/store.h"

namespace Pki {

// Both return a store whose chain is built. The password is Latin-1.
TPkcs12Store Pkcs12LoadFile(const char* path, std::string_view password);
TPkcs12Store Pkcs12ParsePfx(OctetView file, CPbePassword& password);

// What the MAC covers; the bags come in the order of the file.
TPkcs12Store Pkcs12ParseAuthSafe(OctetView content, CPbePassword& password);

}  // namespace Pki
