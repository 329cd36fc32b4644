// Bytes and certificates for tests, and files that carry them to the programs that judge them.
#pragma once

#include <string>
#include <string_view>

#include "security/lib_error.h"
#include "security/octets.h"

// White space between the digits is allowed.
DEDIRO::Octets FromHex(std::string_view digits);
DEDIRO::Octets Pattern(size_t size);

// The files of the test, by name. Store returns the whole path.
std::string Store(const std::string& name, DEDIRO::OctetView bytes);
DEDIRO::Octets Load(const std::string& name);

// Runs a shell command among the files of the test, and returns what it prints.
std::string Shell(const std::string& command);

// Makes NAME.key and NAME.crt with OpenSSL. `options` go to "openssl req": a subject, an issuer, extensions.
void MakeCertificate(const std::string& name, const std::string& options,
                     const std::string& key = "rsa:1024");
// Puts both into NAME.p12, and returns its path.
std::string MakePkcs12(const std::string& name, const std::string& options = "",
                       const std::string& password = "secret");
DEDIRO::Octets CertificateDer(const std::string& name);

// Why the work fails; kNone when it does not.
template <typename Work>
Pki::Reason FailureOf(Work work) {
  try {
    work();
  } catch (const Pki::LibError& error) {
    return error.reason;
  }
  return Pki::Reason::kNone;
}
#define EXPECT_FAILS(expression, reason) \
  EXPECT_EQ(FailureOf([&] { (void)(expression); }), Pki::Reason::reason)
