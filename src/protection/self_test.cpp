// SelfTest: the digests and the basic types are what the engine counts on. The findings go to standard error.
#include <bit>
#include <cstdio>
#include <string>

#include "document/cpdf.h"
#include "security/handler/security_handler.h"
#include "security/sha.h"

namespace Vidudi {
namespace {

constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUWXYZabcdefghijklmnopqrstuvwxyz";
constexpr size_t kTextLength = 150;
constexpr std::string_view kMd5 = "7CF50C2EA4CCFA412A9E142E79EE8E50";
constexpr std::string_view kSha256 = "0C47DF254E4DACAABAF61A8461B5DD07472CE16EF9373CD4C7D259C05AEC3F26";

struct TypeSize {
  const char* name;
  int size, expected;
};
constexpr TypeSize kTypeSizes[] = {
    {"char", sizeof(char), 1},     {"BYTE", sizeof(uint8_t), 1},  {"SI16", sizeof(int16_t), 2},
    {"UI16", sizeof(uint16_t), 2}, {"SI32", sizeof(int32_t), 4},  {"UI32", sizeof(uint32_t), 4},
    {"SI64", sizeof(int64_t), 8},  {"UI64", sizeof(uint64_t), 8}, {"double", sizeof(double), 8},
};

int32_t selfTest(Context&) {
  bool isSound = true;
  const auto verdict = [&](bool holds) {
    isSound = isSound && holds;
    return holds ? "ok" : "wrong!";
  };
  DEDIRO::Octets text(kTextLength);
  for (size_t i = 0; i < text.size(); ++i) text[i] = static_cast<uint8_t>(kLetters[i % kLetters.size()]);
  const std::string md5 = CSecurityHandler::Md5HexDigest(text), sha256 = DEDIRO::Sha256HexDigest(text);
  std::fprintf(stderr, "   MD5: %s %s\n", md5.c_str(), verdict(md5 == kMd5));
  std::fprintf(stderr, "SHA256: %s %s\n", sha256.c_str(), verdict(sha256 == kSha256));
  for (const auto& [name, size, expected] : kTypeSizes) {
    std::fprintf(stderr, "sizeof %s: %d %s\n", name, size, verdict(size == expected));
  }
  const int highByte = std::bit_cast<std::array<uint8_t, 2>>(uint16_t{1})[1];
  std::fprintf(stderr, "Big Endian: %d %s\n", highByte, verdict(highByte == 0));
  const auto bytes = std::bit_cast<std::array<uint8_t, 4>>(uint32_t{0x01020304});
  std::fprintf(stderr, "long check: Byte 1: %d Byte 2: %d Byte 3: %d Byte 4: %d\n", bytes[3], bytes[2],
               bytes[1], bytes[0]);
  return isSound ? 0 : kUnknownError;
}

}  // namespace

int32_t CPDF::SelfTest() { return Guarded("SelfTest", selfTest); }

}  // namespace Vidudi
