// RSA keys that stay on a hardware token, reached through a PKCS#11 module. The caller loads and initialises
// the module, and keeps it as long as its keys. Each operation opens a session, logs in, and ends both again.
#pragma once

#include <cstdint>
#include <string>

#include "security/keys/key_type.h"
#include "security/lib_error.h"

namespace Pki {

// The part of the token interface that we call, laid out as PKCS#11 has it.
namespace Token {

using Word = unsigned long;  // also handles, flags and results; a result of 0 is success

constexpr Word CKF_SERIAL_SESSION = 4;  // no session opens without it
constexpr Word CKU_USER = 1;

struct Attribute {
  Word type;
  const void* value;
  Word size;
};

struct Mechanism {
  Word type;
  void* parameter;
  Word size;
};

using BeginOperation = Word (*)(Word session, Mechanism* mechanism, Word key);
using Operation = Word (*)(Word session, uint8_t* input, Word size, uint8_t* output, Word* outputSize);

struct Functions {
  uint8_t version[2];
  void* aboutModuleAndSlots[12];
  Word (*C_OpenSession)(Word slot, Word flags, void* application, void* notify, Word* session);
  Word (*C_CloseSession)(Word session);
  void* aboutSessions[4];
  Word (*C_Login)(Word session, Word userType, const uint8_t* pin, Word size);
  Word (*C_Logout)(Word session);
  void* aboutObjects[6];
  Word (*C_FindObjectsInit)(Word session, Attribute* pattern, Word count);
  Word (*C_FindObjects)(Word session, Word* objects, Word room, Word* count);
  Word (*C_FindObjectsFinal)(Word session);
  BeginOperation C_EncryptInit;
  Operation C_Encrypt;
  void* encryptionInPieces[2];
  BeginOperation C_DecryptInit;
  Operation C_Decrypt;
};

}  // namespace Token

struct TTokenKey {
  KeyType type = KeyType::kTokenRsaPrivate;
  size_t size = 0;  // of the modulus, in bytes
  const Token::Functions* module = nullptr;
  Token::Word slot = 0;
  Token::Word sessionFlags = Token::CKF_SERIAL_SESSION;
  Token::Word userType = Token::CKU_USER;
  SecretOctets pin;
  std::string label;
};

// Raw RSA, as RsaPrivateOp and RsaPublicOp.
Octets TokenPrivateOp(const TTokenKey& key, OctetView input);
Octets TokenPublicOp(const TTokenKey& key, OctetView input);

}  // namespace Pki
