// How the certificate library (namespace Pki) fails: it throws a LibError, which says why and where, and
// notes the same in the error state of the thread. signing/signer.h turns that into the engine's codes.
#pragma once

#include <cstdint>

#include "foundation/errors.h"
#include "security/octets.h"
#include "security/secret.h"

namespace Pki {

using DEDIRO::charsOf;
using DEDIRO::copyOf;
using DEDIRO::joined;
using DEDIRO::Octets;
using DEDIRO::octetsOf;
using DEDIRO::OctetView;
using DEDIRO::SecretOctets;

enum class Module : uint8_t {
  kBigNumbers = 1,
  kCurves = 2,
  kRandomPool = 3,
  kDes = 16,
  kRc2 = 17,
  kRsa = 64,
  kDsa = 65,
  kEcKeys = 66,
  kParsing = 80,
  kTimes = 81,
  kEmptyExtensions = 87,
  kPbe = 90,
  kPkcs7 = 91,
  kStore = 92,
  kTokens = 93,
  kKeyOperations = 112,
  kJapanese = 114,
};

enum class Reason : uint16_t {
  kNone = 0,
  kMissing = 2,
  kBadArgument = 3,
  kBadStructure = 4,
  kBadVersion = 5,
  kBadPadding = 6,
  kAlgorithmsDiffer = 7,
  kBadValue = 8,
  kUnsupportedAlgorithm = 16,
  kUnsupportedVersion = 17,
  kUnsupportedParameter = 18,
  kUnsupportedCode = 19,
  kMd2 = 48,
  kCannotOpen = 48,
  kCannotRead = 49,

  kOverflow = 128,
  kDivisionByZero = 129,
  kNoSquareRoot = 130,

  kNoInteger = 257,
  kNoEnumerated = 258,
  kNoBitString = 259,
  kNoOctetString = 260,
  kNoObjectIdentifier = 261,
  kNoPrintableString = 262,
  kNoUTF8String = 263,
  kNoT61String = 264,
  kNoIA5String = 265,
  kNoBMPString = 266,
  kNoVisibleString = 269,
  kBadTag = 290,
  kNoBoolean = 291,
  kBadLength = 292,

  kBadChain = 513,
  kNoCertificate = 515,
  kNoKey = 517,
  kWrongMac = 518,

  kTokenSession = 550,
  kTokenLogin = 552,
  kTokenFindInit = 558,
  kTokenFind = 559,
  kTokenFindFinal = 560,
  kTokenEncryptInit = 567,
  kTokenEncrypt = 568,
  kTokenDecryptInit = 570,
  kTokenDecrypt = 571,

  kNotSeeded = 770,

  kBadJisCode = 0x7010,
  kBadUTF8 = 0x7011,
  kNotJapanese = 0x7012,
};

struct LibError : DEDIRO::CDrvException {
  LibError(Reason why, Module where) : CDrvException(DEDIRO::kCannotSign), reason(why), module(where) {}
  Reason reason;
  Module module;
};

[[noreturn]] void fail(Reason reason, Module module);

// The last failure, also one after which the work went on.
struct TLibErrorState {
  uint32_t state = 0;  // reason in bits 0 to 15, module in 16 to 23, function in 24 to 31
  int32_t value = 0;
};

TLibErrorState LibGetError();
// Returns `value`.
int32_t LibSetError(Reason reason, Module module, uint8_t function = 0, int32_t value = 0);
// Keeps the reason.
void LibSetErrorLocation(Module module, uint8_t function = 0);

}  // namespace Pki
