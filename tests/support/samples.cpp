/*
 * Supplies sample bytes, and keys and certificates that the openssl program makes in a folder of
 * the running test. Shell works inside that folder, so commands, Store and Load share bare file
 * names. When openssl fails, the test is marked as failed with its output but goes on.
 */
#include "support/samples.h"

#include <filesystem>
#include <fstream>

#include "foundation/syntax/scan.h"
#include "support/pdf_check.h"

using namespace DEDIRO;

namespace {

std::string folder() {
  const std::string path = TestFile("files");
  std::filesystem::create_directories(path);
  return path + "/";
}

}  // namespace

Octets FromHex(std::string_view digits) {
  std::string bytes;
  if (!digits.empty()) HexToBin(digits, bytes);
  return copyOf(octetsOf(bytes));
}

Octets Pattern(size_t size) {
  Octets bytes(size);
  // The second term keeps blocks of 256 from repeating: byte 0 is 0, but byte 256 is 1792 + 1,
  // which leaves 1.
  for (size_t i = 0; i < size; ++i) bytes[i] = static_cast<uint8_t>(i * 7 + i / 256);
  return bytes;
}

std::string Store(const std::string& name, OctetView bytes) {
  std::ofstream(folder() + name, std::ios::binary) << charsOf(bytes);
  return folder() + name;
}

Octets Load(const std::string& name) { return copyOf(octetsOf(ReadFile(folder() + name))); }

std::string Shell(const std::string& command) {
  // The parentheses extend the redirection in OutputOf to all the commands, not just the last.
  return OutputOf("(cd '" + folder() + "' && " + command + ")");
}

void MakeCertificate(const std::string& name, const std::string& options, const std::string& key) {
  const std::string said = Shell("openssl req -x509 -utf8 -nodes -newkey " + key + " -keyout " + name +
                                 ".key -out " + name + ".crt " + options);
  // The exit status is not seen here, but a missing file loads as empty.
  EXPECT_FALSE(Load(name + ".crt").empty()) << said;
}

std::string MakePkcs12(const std::string& name, const std::string& options, const std::string& password) {
  // The option -legacy makes old ciphers such as RC2 available.
  const std::string said = Shell("openssl pkcs12 -export -legacy -in " + name + ".crt -inkey " + name +
                                 ".key -out " + name + ".p12 -passout 'pass:" + password + "' " + options);
  EXPECT_FALSE(Load(name + ".p12").empty()) << said;
  return folder() + name + ".p12";
}

Octets CertificateDer(const std::string& name) {
  Shell("openssl x509 -in " + name + ".crt -outform DER -out " + name + ".der");
  return Load(name + ".der");
}
