#include "security/keys/token.h"

#include <algorithm>
#include <iterator>

namespace Pki {
namespace {

using Token::Functions;
using Token::Word;

constexpr Word CKA_CLASS = 0;
constexpr Word CKA_TOKEN = 1;
constexpr Word CKA_LABEL = 3;
constexpr Word CKA_KEY_TYPE = 0x100;
constexpr Word CKO_PUBLIC_KEY = 2;
constexpr Word CKO_PRIVATE_KEY = 3;
constexpr Word CKK_RSA = 0;
constexpr Word CKM_RSA_X_509 = 3;

constexpr size_t kLargestKey = 256;

void check(Word result, Reason reason) {
  if (result != 0) fail(reason, Module::kTokens);
}

class Connection {
 public:
  explicit Connection(const TTokenKey& key) : key_(key), module_(*key.module) {
    check(module_.C_OpenSession(key.slot, key.sessionFlags, nullptr, nullptr, &session_),
          Reason::kTokenSession);
  }
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;
  ~Connection() {
    if (loggedIn_) module_.C_Logout(session_);
    module_.C_CloseSession(session_);
  }

  Word Session() const { return session_; }

  void Login() {
    check(module_.C_Login(session_, key_.userType, key_.pin.data(), key_.pin.size()), Reason::kTokenLogin);
    loggedIn_ = true;
  }

  Word FindKey(Word objectClass) const {
    const uint8_t onToken = 1;
    Token::Attribute pattern[] = {{CKA_CLASS, &objectClass, sizeof objectClass},
                                  {CKA_KEY_TYPE, &CKK_RSA, sizeof CKK_RSA},
                                  {CKA_TOKEN, &onToken, sizeof onToken},
                                  {CKA_LABEL, key_.label.data(), key_.label.size()}};
    check(module_.C_FindObjectsInit(session_, pattern, std::size(pattern)), Reason::kTokenFindInit);
    Word object = 0;
    Word count = 0;
    check(module_.C_FindObjects(session_, &object, 1, &count), Reason::kTokenFind);
    if (count == 0) fail(Reason::kTokenFind, Module::kTokens);
    check(module_.C_FindObjectsFinal(session_), Reason::kTokenFindFinal);
    return object;
  }

 private:
  const TTokenKey& key_;
  const Functions& module_;
  Word session_ = 0;
  bool loggedIn_ = false;
};

struct RawOperation {
  Word objectClass;
  Token::BeginOperation Functions::*begin;
  Reason cannotBegin;
  Token::Operation Functions::*run;
  Reason cannotRun;
};

Octets run(const RawOperation& operation, const TTokenKey& key, OctetView input) {
  if (!key.module) fail(Reason::kMissing, Module::kTokens);
  if (input.size() > key.size || key.size > kLargestKey) fail(Reason::kBadArgument, Module::kTokens);
  Octets block = joined(Octets(key.size - input.size()), input);

  Connection connection(key);
  connection.Login();
  const Word object = connection.FindKey(operation.objectClass);
  Token::Mechanism mechanism = {CKM_RSA_X_509, nullptr, 0};
  check((key.module->*operation.begin)(connection.Session(), &mechanism, object), operation.cannotBegin);
  Octets result(key.size);
  Word size = result.size();
  check((key.module->*operation.run)(connection.Session(), block.data(), block.size(), result.data(), &size),
        operation.cannotRun);
  // Some tokens leave out leading zeros.
  std::rotate(result.begin(), result.begin() + std::min<size_t>(size, result.size()), result.end());
  return result;
}

}  // namespace

Octets TokenPrivateOp(const TTokenKey& key, OctetView input) {
  return run({CKO_PRIVATE_KEY, &Functions::C_DecryptInit, Reason::kTokenDecryptInit, &Functions::C_Decrypt,
              Reason::kTokenDecrypt},
             key, input);
}

Octets TokenPublicOp(const TTokenKey& key, OctetView input) {
  return run({CKO_PUBLIC_KEY, &Functions::C_EncryptInit, Reason::kTokenEncryptInit, &Functions::C_Encrypt,
              Reason::kTokenEncrypt},
             key, input);
}

}  // namespace Pki
