/*
 * Locks, rewrites and signs PDF files through the library, then lets qpdf, mutool, Poppler and
 * OpenSSL judge the results. Most tests start from begin, which leaves its document open so that
 * the test can choose how to close it; others write a few raw objects with SmallPdf where the
 * exact bytes matter. Encryption and decryption of a finished file happen in place, so a refused
 * call is checked by comparing the file with its earlier bytes. The replaced fchmod and its switch
 * are shared by the whole program, so a test that turns the switch off has to turn it on again.
 */
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <span>
#include <tuple>
#include <vector>

#include "support/engine.h"
#include "support/pdf_check.h"
#include "support/samples.h"
#include "support/small_pdf.h"

using namespace Vidudi;
namespace fs = std::filesystem;

// A drive where all files have the same rights, as a memory stick and many a network share, sets none.
static bool setsRights = true;
// Calls that resolve to this definition no longer reach the one in the C library. It therefore
// goes to the kernel by syscall, since calling fchmod by name would end up here again.
int fchmod(int file, mode_t mode) noexcept {
  if (setsRights) return static_cast<int>(syscall(SYS_fchmod, file, mode));
  errno = EPERM;
  return -1;
}

namespace {

bool has(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

// Two pages and a title, still open.
std::string begin(IPDF* pdf, const std::string& name, bool withSignatureField = false) {
  const std::string path = TestFile(name);
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfSetDocInfoA(pdf, diTitle, "Hidden title");
  for (const char* text : {"first secret", "other secret"}) {
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Helvetica", fsNone, 12, false, cp1252);
    rbpdfWriteTextA(pdf, 50, 700, text, 12);
    // The letter 'f' matches "first secret" and not "other secret", so the field is on the first
    // page only.
    if (withSignatureField && text[0] == 'f') rbpdfCreateSigField(pdf, "Approved", -1, 50, 500, 240, 80);
    rbpdfEndPage(pdf);
  }
  return path;
}

// Two independent readers have to accept the password, and "other secret" is on the second page,
// so the text must be readable to the end. On failure the message holds the output of both. The
// password stands in single quotes for the shell and so must not contain one.
testing::AssertionResult opensWith(const std::string& path, const std::string& password) {
  const std::string check = OutputOf("qpdf --password='" + password + "' --check " + path);
  const std::string text = OutputOf("mutool draw -q -F text -p '" + password + "' " + path);
  if (has(check, "No syntax") && !has(check, "WARNING") && has(text, "other secret"))
    return testing::AssertionSuccess();
  return testing::AssertionFailure() << check << text;
}

class KeyLength : public testing::TestWithParam<int32_t> {};
TEST_P(KeyLength, OpensWithItsPasswordsOnly) {
  // With an empty owner password the file has no second password: opensWith(path, "owner") is
  // expected to succeed in the first round and to fail in the second.
  for (const char* owner : {"owner", ""}) {
    Engine pdf;
    const std::string path = begin(pdf, "locked.pdf");
    // The byte 8E is é in Mac Roman, while the command line tools get the same password in UTF-8.
    ASSERT_TRUE(rbpdfCloseFileEx(pdf, "caf\x8E", owner, GetParam(), rsPrint)) << pdf.TakeErrors();
    EXPECT_TRUE(opensWith(path, "café"));
    EXPECT_EQ(static_cast<bool>(opensWith(path, "owner")), *owner != 0);
    EXPECT_FALSE(opensWith(path, ""));
    EXPECT_FALSE(has(ReadFile(path), "Hidden title"));
    // Poppler needs the bytes that the encryption itself uses: UTF-8 for klAES256, and one byte
    // for each character with the older key lengths, where é is E9.
    const std::string poppler =
        GetParam() == klAES256 ? "café" : "caf\xE9";  // it takes the bytes as they are
    const std::string info = OutputOf("pdfinfo -upw '" + poppler + "' " + path);
    // rsPrint takes the right to print away, hence "print:no".
    EXPECT_TRUE(has(info, "Hidden title") && has(info, "print:no")) << info;
    EXPECT_TRUE(has(OutputOf("pdfinfo " + path), "Incorrect password"));
  }
}
INSTANTIATE_TEST_SUITE_P(All, KeyLength, testing::Range<int32_t>(kl40bit, klAES256 + 1));

TEST(Encryption, OfAnUnknownKeyLengthWritesNothing) {
  Engine pdf;
  const std::string path = begin(pdf, "refused.pdf");
  EXPECT_FALSE(rbpdfCloseFileEx(pdf, "a", "b", 5, 0));
  EXPECT_EQ(pdf.TakeErrors(), "CloseFileEx: Invalid value!\n");
  // The refusal comes before any output, and the document stays open, so the same document can be
  // closed with a valid key length afterwards.
  EXPECT_EQ(fs::file_size(path), 0u);
  EXPECT_TRUE(rbpdfCloseFileEx(pdf, "a", "b", klAES128, 0));
}

TEST(WholeFile, IsEncryptedReEncryptedAndDecrypted) {
  Engine pdf;
  const std::string path = begin(pdf, "whole.pdf"), link = TestFile("link.pdf");
  rbpdfCloseFile(pdf);
  // The first call goes through the link. Were the link itself replaced by the new file, path
  // would keep its old content and the link would be gone, which the checks further down would
  // show.
  fs::create_symlink(path, link);
  // The rewritten file has to end up with these rights too, and not with those that a new file
  // gets by default.
  fs::permissions(path, fs::perms(0640));
  ASSERT_EQ(rbpdfEncryptPDF(pdf, link.c_str(), "one", "boss", kl40bit, 0), 0) << pdf.TakeErrors();
  EXPECT_TRUE(opensWith(path, "one"));
  ASSERT_EQ(rbpdfReEncryptPDF(pdf, path.c_str(), ptOwner, "boss", "two", "", klAES128, 0), 0);
  EXPECT_TRUE(opensWith(path, "two"));
  EXPECT_FALSE(opensWith(path, "one"));
  // AES with 128 bits came with PDF 1.6, so the header has to name at least that version.
  EXPECT_TRUE(ReadFile(path).starts_with("%PDF-1.6"));
  ASSERT_EQ(rbpdfDecryptPDFA(pdf, path.c_str(), ptOpen, "two"), 0);
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_TRUE(has(ReadFile(path), "Hidden title"));
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_EQ(fs::status(path).permissions(), fs::perms(0640));
  EXPECT_EQ(static_cast<uint32_t>(rbpdfGetImportFlags(pdf)), ifImportAll);
  EXPECT_FALSE(rbpdfHaveOpenDoc(pdf));
}

TEST(WholeFile, IsEncryptedOnDrivesWithoutRights) {
  Engine pdf;
  const std::string path = begin(pdf, "stick.pdf");
  rbpdfCloseFile(pdf);
  setsRights = false;
  // EXPECT goes on after a failure, so the switch is set back in either case. With ASSERT the test
  // would return here and leave fchmod failing for the tests that follow.
  EXPECT_EQ(rbpdfEncryptPDF(pdf, path.c_str(), "one", "boss", klAES256, 0), 0) << pdf.TakeErrors();
  setsRights = true;
  EXPECT_TRUE(opensWith(path, "one"));
}

TEST(WholeFile, StaysAsItWasAfterAFailure) {
  Engine pdf;
  const std::string path = begin(pdf, "kept.pdf");
  rbpdfCloseFileEx(pdf, "one", "boss", klAES256, 0);
  const std::string before = ReadFile(path);
  // The file is already locked with "one", and this call cannot be told that password.
  EXPECT_LT(rbpdfEncryptPDF(pdf, path.c_str(), "a", "b", kl40bit, 0), 0);
  EXPECT_LT(rbpdfDecryptPDFA(pdf, path.c_str(), ptOpen, "wrong"), 0);
  // The password is right here, but 9 is no known key length.
  EXPECT_LT(rbpdfReEncryptPDF(pdf, path.c_str(), ptOpen, "one", "a", "b", 9, 0), 0);
  // A document that is still open in the instance blocks the call, even with the right password.
  // It must survive the refusal, so closing it has to succeed.
  begin(pdf, "open.pdf");
  EXPECT_LT(rbpdfDecryptPDFA(pdf, path.c_str(), ptOpen, "one"), 0);
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  // An import that is cancelled ends without an error, but its pages are not the file.
  int calls = 0;
  // The count lives in calls, to which the callback gets a const pointer, hence the cast. It
  // returns 1 at its first call and 0 at each later one.
  rbpdfSetProgressProc(pdf, &calls, nullptr, [](const void* data, int32_t) -> int32_t {
    return ++*static_cast<int*>(const_cast<void*>(data)) == 1;
  });
  EXPECT_LT(rbpdfDecryptPDFA(pdf, path.c_str(), ptOpen, "one"), 0);
  // One comparison covers all five refused calls, since they all work on this file.
  EXPECT_EQ(ReadFile(path), before);
}

TEST(WholeFile, KeepsAllThatItHasAndLeavesTheInstanceAlone) {
  Engine pdf;
  const std::string head = begin(pdf, "head.pdf"), path = TestFile("all.pdf");
  rbpdfCloseFile(pdf);
  // Objects are numbered from 1 in the order of this list, so 5 is the film and 7 the document
  // information. There is no object 9; the page names it among its annotations, and that must not
  // stop the rewriting. The temporary stream is closed at the end of the statement, so the file is
  // complete before the library opens it.
  std::ofstream(path) << SmallPdf(
      {"<</Type/Catalog/Pages 2 0 R/Lang(x-own)/URI<</Base(http://own.example/)>>/Metadata 6 0 R"
       "/Extensions<</OWNR<</BaseVersion/1.7/ExtensionLevel 1>>>>/AcroForm<</Fields[<</FT/Tx/T(own)/V(case "
       "7)>>]>>>>",
       "<</Type/Pages/Kids[3 0 R]/Count 1>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/VP[<</Measure<</GPTS[47.5]>>>>]/Annots[4 0 R 9 0 "
       "R]>>",
       "<</Type/Annot/Subtype/RichMedia/Rect[0 0 9 9]/Film<</EF<</F 5 0 R>>>>/Escaped#20Key/a#20b>>",
       StreamOf("own film"), StreamOf("<rights>own rights</rights>", "/Type/Metadata/Subtype/XML"),
       "<</Title(own title)/CreationDate(D:2001)>>"},
      "/Info 7 0 R");

  // All this is meant for other documents.
  rbpdfSetUseGlobalImpFiles(pdf, true);
  // This file stays open for import during all the rewriting below. It has two pages and all.pdf
  // has one, which is how the page count near the end tells them apart.
  ASSERT_GE(rbpdfOpenImportFileWfile(pdf, head.c_str(), ptOpen, nullptr), 0);
  rbpdfSetImportFlags(pdf, ifNoContent);
  rbpdfSetDocInfoA(pdf, diTitle, "next title");
  rbpdfSetLanguage(pdf, "fr");
  const std::string expected[] = {
      "x-own",    "http://own.example/", "/OWNR",     "(case 7)", "/GPTS",         "/RichMedia",
      "own film", "own rights",          "own title", "(D:2001)", "/Escaped#20Key"};
  // The first round opens the plain file with an empty password and encrypts all of it. The second
  // opens that result and locks nothing but embedded files.
  const std::tuple<const char*, int32_t, uint32_t> rounds[] = {{"", klAES256, 0},
                                                               {"open", klAES128, rsEmbFilesOnly}};
  for (const auto& [password, level, rights] : rounds) {
    ASSERT_EQ(rbpdfReEncryptPDF(pdf, path.c_str(), ptOpen, password, "open", "", level, rights), 0);
    // The film hangs on an annotation by /EF and not on the list of attachments, yet it has to be
    // locked in the second round as well.
    EXPECT_FALSE(has(ReadFile(path), "own film"));
    const std::string plain =
        OutputOf("qpdf --password=open --decrypt --qdf --object-streams=disable " + path + " -");
    for (const std::string& part : expected) EXPECT_TRUE(has(plain, part)) << part;
    // Title and language were set for the next document and must not slip into the file that is
    // being rewritten.
    EXPECT_FALSE(has(plain, "WARNING") || has(plain, "next title") || has(plain, "(fr)")) << plain;
  }
  ASSERT_EQ(rbpdfDecryptPDFA(pdf, path.c_str(), ptOpen, "open"), 0);
  for (const std::string& part : expected) EXPECT_TRUE(has(ReadFile(path), part)) << part;

  EXPECT_EQ(rbpdfGetInPageCount(pdf), 2);
  // Only now is the pending title due: the new document takes the place of all.pdf and has to
  // carry it.
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfCloseFile(pdf);
  EXPECT_TRUE(has(OutputOf("pdfinfo " + path), "next title"));
  EXPECT_EQ(pdf.TakeErrors(), "");
}

// The catalogue refers to an object that is not there, and an attached file has one of that number.
TEST(WholeFile, IsNotJudgedByTheFilesThatAreAttachedToIt) {
  const std::string path = TestFile("attached.pdf");
  std::ofstream(path) << SmallPdf(
      {"<</Type/Catalog/Pages 2 0 R/Metadata 77 0 R/Names<</EmbeddedFiles<<"
       "/Names[(a)<</Type/Filespec/F(a)/EF<</F 4 0 R>>>>]>>>>>>",
       "<</Type/Pages/Kids[3 0 R]/Count 1>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>>",
       StreamOf("%PDF-1.4\n77 0 obj\n(x)\nendobj\n")});
  Engine pdf;
  // The attached bytes contain "77 0 obj". A plain search of the file for that text would take the
  // missing object for one that exists and would get lost, and refuse a file that has nothing to
  // lose.
  EXPECT_EQ(rbpdfEncryptPDF(pdf, path.c_str(), "a", "b", klAES128, 0), 0);
  EXPECT_EQ(pdf.TakeErrors(), "");
}

TEST(WholeFile, IsRefusedWhereACopyWouldLoseSomething) {
  Engine pdf;
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R>>";
  const std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>",
                                            "<</Type/Pages/Kids[3 0 R]/Count 1>>", page, StreamOf("0 0 m")};
  std::string damaged = SmallPdf(objects);
  // Each replacement is as long as the text it replaces, seven characters, so the offsets in the
  // cross-reference table stay right and object 4, the page content, is the only thing wrong.
  damaged.replace(damaged.find("4 0 obj"), 7, "4 0 bad");
  std::string misplaced = SmallPdf(objects);
  misplaced.replace(misplaced.find("4 0 obj"), 7, "7 0 obj");
  std::string unlisted = SmallPdf(objects);
  // The last entry of the table belongs to object 4. Marked as free, it says that the object does
  // not exist, although its bytes are still in the file.
  unlisted.replace(unlisted.rfind("00000 n"), 7, "00000 f");
  std::vector<std::string> withSignature = objects;
  withSignature[0] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[<</FT/Sig/T(a)/V 5 0 R>>]>>>>";
  // Appended as the fifth object, which is the one that /V in the catalogue refers to.
  withSignature.push_back("<</Type/Sig/ByteRange[0 9 12 99]/Contents<00>>>");
  const std::pair<std::string, std::string> cases[] = {
      {damaged, "Invalid object reference!"},
      {misplaced, "Invalid object reference!"},
      {unlisted, "Invalid object reference!"},
      {SmallPdf(withSignature), "Cannot convert the PDF file without invalidating the digital signature!"}};
  for (const auto& [file, message] : cases) {
    const std::string path = TestFile("refused.pdf");
    std::ofstream(path) << file;
    EXPECT_LT(rbpdfEncryptPDF(pdf, path.c_str(), "a", "b", klAES128, 0), 0);
    EXPECT_EQ(pdf.TakeErrors(), "EncryptPDF: " + message + "\n");
    EXPECT_EQ(ReadFile(path), file);
  }
}

TEST(WholeFile, LosesSignedRightsWithAWarningThatCanStopIt) {
  Engine pdf;
  const std::string path = TestFile("rights.pdf");
  const std::string file = SmallPdf(
      {"<</Type/Catalog/Pages 2 0 R/Perms<</UR3 4 0 R>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>>", "<</ByteRange[0 9 12 99]/Contents<00>>>"});
  std::ofstream(path) << file;
  rbpdfSetErrorMode(pdf, emWarning);
  // In this mode the warning ends the call and the file keeps its signed rights. With emIgnoreAll
  // the same warning is only recorded, so the text is expected twice in the end.
  EXPECT_LT(rbpdfEncryptPDF(pdf, path.c_str(), "", "b", klAES128, 0), 0);
  EXPECT_EQ(ReadFile(path), file);
  rbpdfSetErrorMode(pdf, emIgnoreAll);
  EXPECT_EQ(rbpdfEncryptPDF(pdf, path.c_str(), "", "b", klAES128, 0), 0);
  const std::string warning = "EncryptPDF: One or more digital signatures were deleted!\n";
  EXPECT_EQ(pdf.TakeErrors(), warning + warning);
  // The open password is empty, so qpdf needs none for either command.
  EXPECT_FALSE(has(OutputOf("qpdf --show-object=trailer " + path + "; qpdf --check " + path), "WARNING"));
}

// Takes the signature and what it covers out of the file, and asks OpenSSL.
bool verifies(const std::string& file) {
  size_t start = 0, end = 0, rest = 0;
  // With /ByteRange[0 100 300 50] the signature covers bytes 0 to 99 and 300 to 349, so the file
  // must have 350 bytes. The gap from 100 holds the signature in hexadecimal between angle
  // brackets, hence 198 digits from position 101.
  std::sscanf(&file[file.find("/ByteRange[0 ")], "/ByteRange[0 %zu %zu %zu", &start, &end, &rest);
  EXPECT_EQ(end + rest, file.size());
  Store("covered", DEDIRO::octetsOf(file.substr(0, start) + file.substr(end)));
  Store("contents", FromHex(file.substr(start + 1, end - start - 2)));
  // This format holds the bare RSA signature in an octet string. Its last 128 bytes are the
  // signature of a key with 1024 bits, so this branch fits no other length.
  if (has(file, "adbe.x509.rsa_sha1")) {
    return has(
        Shell("tail -c 128 contents > bare; openssl dgst -sha1 -prverify signer.key -signature bare covered"),
        "Verified OK");
  }
  // Here the signed content is the SHA-1 digest of the covered bytes, so it is compared with a
  // digest made afresh. The certificate is self-made, hence -noverify. "same digest" is printed
  // only if every command before it succeeded.
  return has(Shell("openssl cms -verify -noverify -binary -inform DER -in contents -out signed && "
                   "openssl dgst -sha1 -binary covered | cmp - signed && echo same digest"),
             "same digest");
}

class KeyKind : public testing::TestWithParam<const char*> {};
TEST_P(KeyKind, SignsPlainAndEncryptedFiles) {
  // The key "dsa:dsa.pem" reads its parameters from this file, so it has to exist before the
  // certificate is made.
  if (has(GetParam(), "dsa")) Shell("openssl dsaparam -out dsa.pem 1024");
  MakeCertificate("signer", "-utf8 -subj '/C=DE/O=Werk/CN=Jörg Müller'", GetParam());
  const std::string store = MakePkcs12("signer");
  for (const bool isEncrypted : {false, true}) {
    Engine pdf;
    // Only the plain round gets a signature field. The encrypted one has nothing to draw the
    // signature in, so its text must not appear on the page.
    const std::string path = begin(pdf, "signed.pdf", !isEncrypted);
    ASSERT_TRUE(isEncrypted ? rbpdfCloseAndSignFileEx(pdf, "pw", "", klAES128, 0, store.c_str(), "secret",
                                                      "Agreed", "")
                            : rbpdfCloseAndSignFile(pdf, store.c_str(), "secret", "Agreed", "K\xF6ln"))
        << pdf.TakeErrors();
    EXPECT_TRUE(opensWith(path, isEncrypted ? "pw" : ""));
    const std::string text = OutputOf("pdftotext -upw pw " + path + " -");
    EXPECT_EQ(has(text, "Digitally signed by Jörg Müller") && has(text, "Location: Köln"), !isEncrypted)
        << text;
    std::string file = ReadFile(path);
    EXPECT_TRUE(verifies(file));
    // Byte 7 is the last digit of the version in "%PDF-1.x". The signature covers it, so a single
    // changed bit has to be noticed.
    file[7] ^= 1;
    EXPECT_FALSE(verifies(file));
  }
}
INSTANTIATE_TEST_SUITE_P(All, KeyKind,
                         testing::Values("rsa:1024", "rsa:1536", "dsa:dsa.pem",
                                         "ec -pkeyopt ec_paramgen_curve:prime256v1"));

// The subject takes one to four lines at first, and the border leaves ever less room.
TEST(Signature, ShowsItsLastLineInsideTheFrame) {
  constexpr double kTop = 500 + 80, kBottom = 500;
  std::string subject = "/CN=A";
  for (int units = 0; units < 8; ++units, subject += "/OU=Department") {
    MakeCertificate("signer", "-subj " + subject, "rsa:512");
    const std::string store = MakePkcs12("signer", "-iter 1");
    Engine pdf;
    const std::string path = begin(pdf, "fitted.pdf", true);
    // Field 0 is the signature field, the only one in the document. The width runs from 1 to 4 and
    // starts again: with five units it is 2.
    rbpdfSetFieldBorderWidth(pdf, 0, 1 + units % 4);
    ASSERT_TRUE(rbpdfCloseAndSignFile(pdf, store.c_str(), "secret", "Agreed", "Prague"));

    const std::string words = OutputOf("pdftotext -bbox -l 1 " + path + " -");
    // Finds the word between its tags and goes back to the nearest yMax, which belongs to the same
    // word; the 6 skips yMax=" itself. Poppler counts downwards from the top of the page, so the
    // result has to be subtracted from the page height.
    const auto lowerEdgeOf = [&](const std::string& word) {
      return std::stod(words.substr(words.rfind("yMax=\"", words.find(">" + word + "<")) + 6));
    };
    const double pageTop = std::stod(words.substr(words.find("height=\"") + 8));
    // The limit is the inner edge of the border less 0.2. With six units the border is 3 wide and
    // the line has to end above 502.8.
    EXPECT_GT(pageTop - lowerEdgeOf("Prague"), kBottom + 0.8 + units % 4) << subject;
    EXPECT_LT(pageTop - lowerEdgeOf("Digitally"), kTop - 8) << subject;  // not smaller than it has to be
  }
}

TEST(Signature, IsReadableAfterSymbolsAndIsTheValueOfItsField) {
  MakeCertificate("signer", "-subj /CN=A");
  Engine pdf;
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfAppend(pdf);
  // The symbol font is still the active one when the field is created. Signature text drawn with
  // it would come out as symbols.
  rbpdfSetFontA(pdf, "ZapfDingbats", fsNone, 12, false, cp1252);
  const int32_t handle = rbpdfCreateSigField(pdf, "Approved", -1, 50, 500, 240, 80);
  rbpdfEndPage(pdf);
  ASSERT_TRUE(rbpdfCloseAndSignFile(pdf, MakePkcs12("signer").c_str(), "secret", "", ""));
  uint32_t size = 0;
  const char* bytes = rbpdfGetBuffer(pdf, &size);
  // The size is passed along because the file may contain zero bytes, at which a plain C string
  // would end.
  const std::string file(bytes, size);
  EXPECT_TRUE(has(TextOf(Store("signed.pdf", DEDIRO::octetsOf(file))), "Digitally signed by A"));

  TPDFFieldEx field{.StructSize = sizeof field};
  ASSERT_TRUE(rbpdfGetFieldEx(pdf, handle, &field) && field.ValueA);
  // 04 81 80 heads a DER octet string of 128 bytes. The value of the field is the signature
  // without this head.
  EXPECT_TRUE(has(file, std::string("/Contents<048180") + field.ValueA + ">"));
}

TEST(Signature, OfAnArchiveFileHasItsFontEmbeddedAndKeepsToGray) {
  Engine pdf;
  const std::string path = TestFile("archive.pdf");
  rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/liberation", false);
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfSetCompressionLevel(pdf, clNone);
  rbpdfAppend(pdf);
  rbpdfSetColorSpace(pdf, csDeviceGray);
  rbpdfCreateSigField(pdf, "Approved", -1, 50, 500, 240, 80);
  rbpdfEndPage(pdf);
  ASSERT_GE(rbpdfCheckConformance(pdf, ctPDFA_1b_2005, coDefault, nullptr, nullptr, nullptr), 0);
  // One byte is enough to finish the file, since this test looks at the appearance and not at the
  // signature.
  TPDFSigParms parameters = {.PKCS7ObjLen = 16, .SignerA = "A"};
  ASSERT_TRUE(rbpdfCloseAndSignFileExt(pdf, &parameters) && rbpdfFinishSignature(pdf, "x", 1));
  EXPECT_TRUE(has(TextOf(path), "Digitally signed by A"));
  // The type of a font may contain spaces, so the column for embedding is counted from the end of
  // the line. A single "yes" also shows that there is just one font.
  EXPECT_EQ(OutputOf("pdffonts " + path + " | awk 'NR > 2 {print $(NF-4)}'"), "yes\n");
  EXPECT_FALSE(has(ReadFile(path), " rg\n"));
}

TEST(OutsideSigner, TakesAnyKey) {
  MakeCertificate("large", "-subj /CN=Large", "rsa:2048");
  Engine pdf;
  const std::string path = begin(pdf, "outside.pdf", true);
  // The built-in signing refuses this key but leaves the document open, so it can still be closed
  // for an outside signer. Until then there is no signature to finish.
  EXPECT_FALSE(rbpdfCloseAndSignFile(pdf, MakePkcs12("large").c_str(), "secret", "", ""));
  EXPECT_FALSE(rbpdfFinishSignature(pdf, "x", 1));
  TPDFSigParms parameters = {.PKCS7ObjLen = 4096, .SignerW = u"Large"};
  ASSERT_TRUE(rbpdfCloseAndSignFileExt(pdf, &parameters));
  // The signer has to get both ranges joined in the order of the file, without the gap that is
  // kept for the signature.
  Store("covered", DEDIRO::joined(std::span(parameters.Range1, parameters.Range1Length),
                                  std::span(parameters.Range2, parameters.Range2Length)));
  Shell("openssl cms -sign -binary -in covered -signer large.crt -inkey large.key -outform DER -out pkcs7");
  const DEDIRO::Octets pkcs7 = Load("pkcs7");
  // One byte more than was reserved is refused, and the signature stays pending so that the right
  // one can follow. Once it is in place, a further call is refused.
  EXPECT_FALSE(rbpdfFinishSignature(pdf, Pattern(4097).data(), 4097));
  ASSERT_TRUE(rbpdfFinishSignature(pdf, pkcs7.data(), static_cast<uint32_t>(pkcs7.size())));
  EXPECT_FALSE(rbpdfFinishSignature(pdf, "x", 1));
  EXPECT_TRUE(IsValidPdf(path));
  const std::string verdict = OutputOf("pdfsig -nocert " + path);
  EXPECT_TRUE(has(verdict, "Signature is Valid") && has(verdict, "Total document signed")) << verdict;
}

TEST(SelfTest, Passes) {
  Engine pdf;
  EXPECT_TRUE(rbpdfSelfTest(pdf));
}

}  // namespace
