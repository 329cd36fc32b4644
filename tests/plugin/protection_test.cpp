// A script encrypts and signs its documents.
#include <gtest/gtest.h>

#include "host/script.h"
#include "public/constants.h"
#include "support/pdf_check.h"
#include "support/samples.h"

namespace {

using namespace Vidudi;
using script::Value;

bool has(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

// Each test starts with a new document open on path and a trace log running. Error events are
// gathered in errors, and TearDown expects that to be empty, so a test that provokes a failure has
// to take the messages out with std::exchange before it ends.
class ScriptProtection : public testing::Test {
 protected:
  void SetUp() override {
    pdf.call("SetUseSystemFonts", false);
    pdf.set("TraceFile", script::file(trace));
    pdf.call("CreateNewPDF", script::file(path));
  }
  void TearDown() override { EXPECT_EQ(errors, ""); }

  // The password stands between single quotes in the command, so it must not contain one itself.
  bool opensWith(const std::string& password) {
    return has(OutputOf("qpdf --password='" + password + "' --check " + path), "No syntax");
  }

  const std::string path = TestFile("protected.pdf");
  const std::string trace = TestFile("trace.txt");
  // Declared before pdf, whose handler appends to it: members are destroyed in reverse order, so
  // the string outlives the object that may still report.
  std::string errors;
  script::Host host{PLUGIN_LIBRARY, 2011.0};
  Value pdf = host.create("VaveraZuri", {{"Error", [this](auto& arguments) {
                                            errors += arguments[1].text() + "\n";
                                            return 0;
                                          }}});
};

// The passwords here all contain "hush", so one search of the trace at the end covers them all.
// The steps work on one file in turn, and each needs the password that the step before has set.
TEST_F(ScriptProtection, AccentedPasswordsOpenEverywhereAndAreNotTraced) {
  ASSERT_TRUE(pdf.call("CloseFileEx", "é€hush", "Größehush", klAES128, 0).boolean());
  EXPECT_TRUE(opensWith("é€hush"));
  EXPECT_TRUE(opensWith("Größehush"));
  EXPECT_EQ(pdf.call("OpenImportFile", script::file(path), ptOpen, "é€hush").integer(), 0);
  const Value file = script::file(path);
  EXPECT_EQ(pdf.call("ReEncryptPDF", file, ptOwner, "Größehush", "€ñhush", "", klAES256, 0).integer(), 0);
  EXPECT_TRUE(opensWith("€ñhush"));
  EXPECT_EQ(pdf.call("DecryptPDF", file, ptOpen, "€ñhush").integer(), 0);
  EXPECT_EQ(pdf.call("EncryptPDF", file, "åhush", "", kl40bit, 0).integer(), 0);
  EXPECT_TRUE(opensWith("åhush"));
  // Proves that calls were logged at all; otherwise an empty trace would satisfy the next check.
  EXPECT_TRUE(has(ReadFile(trace), "rbpdfOpenImportFile"));
  EXPECT_FALSE(has(ReadFile(trace), "hush"));
}

TEST_F(ScriptProtection, APasswordThatWouldLoseLettersIsRefused) {
  EXPECT_FALSE(pdf.call("CloseFileEx", "пароль", "", klAES256, 0).boolean());
  // A real question mark beside a letter that would be lost: the one must not hide the other.
  EXPECT_FALSE(pdf.call("CloseFileEx", "", "ok?ж", klAES256, 0).boolean());
  const Value parameters = host.create("VidudiPDFSigParmsVeva");
  parameters.set("PKCS7ObjLen", 100);
  parameters.set("Encrypt", true);
  parameters.set("OpenPwd", "пароль");
  EXPECT_FALSE(pdf.call("CloseAndSignFileExt", parameters).boolean());
  // Taking the messages also empties errors, so the later calls are checked on their own.
  EXPECT_EQ(
      std::exchange(errors, ""),
      "CloseFileEx: Invalid value!\nCloseFileEx: Invalid value!\nCloseAndSignFileExt: Invalid value!\n");
  // A question mark that the caller typed is an ordinary letter and has to be accepted. The three
  // refusals above must have left the document open for this call.
  ASSERT_TRUE(pdf.call("CloseFileEx", "why?", Value(), klAES256, 0).boolean())
      << "the document is still there";
  EXPECT_TRUE(opensWith("why?"));
  EXPECT_LT(pdf.call("ReEncryptPDF", script::file(path), ptOpen, "why?", "пароль", "", 3, 0).integer(), 0);
  EXPECT_EQ(std::exchange(errors, ""), "ReEncryptPDF: Invalid value!\n");
}

TEST_F(ScriptProtection, ACertificateFileHasAnAccentedPassword) {
  MakeCertificate("signer", "-subj /CN=Signer", "rsa:1536");
  const Value store = script::file(MakePkcs12("signer", "", "Größehush"));
  ASSERT_TRUE(
      pdf.call("CloseAndSignFileEx", "open", "", klAES128, 0, store, "Größehush", "Grüße", "").boolean());
  EXPECT_TRUE(opensWith("open"));
  // The certificate was made for this test, so pdfsig is told not to validate it; the verdict is
  // about the signature and what it covers.
  const std::string verdict = OutputOf("pdfsig -nocert -upw open " + path);
  EXPECT_TRUE(has(verdict, "Total document signed")) << verdict;
  EXPECT_FALSE(has(ReadFile(trace), "hush"));
}

TEST_F(ScriptProtection, SignsThroughAnOutsideSigner) {
  MakeCertificate("signer", "-subj /CN=Signer", "rsa:2048");
  // Nil instead of the parameters gives false without an error event, and the document stays open
  // for the real call below.
  EXPECT_FALSE(pdf.call("CloseAndSignFileExt", Value()).boolean());
  const Value parameters = host.create("VidudiPDFSigParmsVeva");
  parameters.set("PKCS7ObjLen", 4096);
  parameters.set("HashType", htDetached);
  parameters.set("Signer", "Jörg");
  parameters.set("ContactInfo", "Иван");
  parameters.set("Reason", "Agreed");
  ASSERT_TRUE(pdf.call("CloseAndSignFileExt", parameters).boolean());
  // The bytes to sign are the two ranges joined in this order.
  const std::string covered = parameters.get("Range1").bytes() + parameters.get("Range2").bytes();
  EXPECT_EQ(parameters.get("Range1Length").integer() + parameters.get("Range2Length").integer(),
            std::ssize(covered));

  // The file may still be told where to go.
  const std::string elsewhere = TestFile("elsewhere.pdf");
  EXPECT_TRUE(pdf.call("OpenOutputFile", script::file(elsewhere)).boolean());
  Store("covered", DEDIRO::octetsOf(covered));
  // With -binary, openssl signs the bytes as they are, without converting line ends, which would
  // change the digest.
  const std::string pkcs7 =
      Shell("openssl cms -sign -binary -in covered -signer signer.crt -inkey signer.key -outform DER");
  ASSERT_TRUE(pdf.call("FinishSignature", script::string(pkcs7, plugin::kBytes)).boolean());
  EXPECT_TRUE(has(OutputOf("pdfsig -nocert " + elsewhere), "Signature is Valid"));
  EXPECT_TRUE(has(OutputOf("qpdf --json " + elsewhere), "Иван"));
  EXPECT_FALSE(pdf.call("HaveOpenDoc").boolean());
}

}  // namespace
