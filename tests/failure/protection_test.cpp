/*
 * Runs signing, certificate loading and the encryption of an existing file under SurvivesFailures.
 * The certificate and the model PDF are made before the operation starts, so they are not part of
 * what is exercised. The encryption test also compares the file on disk with its old bytes after
 * the call.
 */
#include <fcntl.h>
#include <unistd.h>

#include <new>
#include <span>

#include "failure/failing.h"
#include "foundation/errors.h"
#include "security/signing/signer.h"
#include "support/engine.h"
#include "support/pdf_check.h"
#include "support/samples.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfSigning) {
  EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) {
    rbpdfAppend(pdf);
    rbpdfCreateSigField(pdf, "Approved", -1, 50, 500, 240, 80);
    rbpdfEndPage(pdf);
    TPDFSigParms parameters = {.PKCS7ObjLen = 16, .SignerA = "Signer"};
    // A signature is only added when closing succeeded; its 9 bytes stay below the 16 given in
    // PKCS7ObjLen.
    if (rbpdfCloseAndSignFileExt(pdf, &parameters)) rbpdfFinishSignature(pdf, "signature", 9);
  }));
}

// Keys, names, policies and extensions are variants, which libstdc++ 12 cannot always copy without memory.
TEST(Failures, OfLoadingACertificate) {
  Store("extensions",
        DEDIRO::octetsOf("[req]\ndistinguished_name=dn\n[dn]\nCN=A long enough name\n[all]\n"
                         "subjectAltName=DNS:a.long.name.example.com,dirName:dn,IP:10.0.0.1\n"
                         "certificatePolicies=@policy\nextendedKeyUsage=emailProtection\n"
                         "[policy]\npolicyIdentifier=1.2.3\nCPS=http://example.com/practice\n"));
  MakeCertificate("a", "-subj /CN=A -config extensions -extensions all", "rsa:512");
  const std::string path = MakePkcs12("a", "-iter 1");
  EXPECT_TRUE(SurvivesFailures([&](IPDF*) {
    try {
      const int32_t code = CSigner().LoadCertFile(path.c_str(), "secret");
      EXPECT_TRUE(code == 0 || code == DEDIRO::kCannotOpenCertificate);
    } catch (const std::bad_alloc&) {
      // The guard of the operation reports it.
    }
  }));
}

// Without asking for memory.
std::string_view readInto(std::span<char> buffer, const std::string& path) {
  // The view that is returned points into the caller's buffer, which must outlive it.
  const int file = open(path.c_str(), O_RDONLY);
  const ssize_t length = read(file, buffer.data(), buffer.size());
  close(file);
  return {buffer.data(), static_cast<size_t>(length)};
}

TEST(Failures, LeaveAFileThatWasToBeEncrypted) {
  const std::string model = TestFile("model.pdf"), path = TestFile("original.pdf");
  Engine maker;
  rbpdfCreateNewPDFWfile(maker, model.c_str());
  rbpdfCloseFile(maker);
  const std::string original = ReadFile(model);
  EXPECT_TRUE(SurvivesFailures([&](IPDF* pdf) {
    rbpdfCloseFile(pdf);
    unlink(path.c_str());
    // A hard link shares the model's data without a copy, so a write in place would change
    // model.pdf too.
    EXPECT_EQ(link(model.c_str(), path.c_str()), 0);
    const bool isDone = rbpdfEncryptPDF(pdf, path.c_str(), "open", "owner", klAES128, rsPrint) == 0;
    char buffer[8192];
    // The bytes must differ exactly when encryption returned 0; after a failure the old file has
    // to be there unchanged.
    EXPECT_EQ(readInto(buffer, path) != original, isDone);
  }));
}

}  // namespace
