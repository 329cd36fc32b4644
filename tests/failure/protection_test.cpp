#include <fcntl.h>
#include <unistd.h>

#include <span>

#include "failure/failing.h"
#include "support/engine.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfSigning) {
  EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) {
    rbpdfAppend(pdf);
    rbpdfCreateSigField(pdf, "Approved", -1, 50, 500, 240, 80);
    rbpdfEndPage(pdf);
    TPDFSigParms parameters = {.PKCS7ObjLen = 16, .SignerA = "Signer"};
    if (rbpdfCloseAndSignFileExt(pdf, &parameters)) rbpdfFinishSignature(pdf, "signature", 9);
  }));
}

// Without asking for memory.
std::string_view readInto(std::span<char> buffer, const std::string& path) {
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
    EXPECT_EQ(link(model.c_str(), path.c_str()), 0);
    const bool isDone = rbpdfEncryptPDF(pdf, path.c_str(), "open", "owner", klAES128, rsPrint) == 0;
    char buffer[8192];
    EXPECT_EQ(readInto(buffer, path) != original, isDone);
  }));
}

}  // namespace
