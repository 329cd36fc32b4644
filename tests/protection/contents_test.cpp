// Everything that a document holds comes through encryption, in both directions.
#include <filesystem>

#include "support/engine.h"
#include "support/pdf_check.h"
#include "support/samples.h"

using namespace Vidudi;

namespace {

bool has(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

// Each kind of object has a text of its own with the word "private". The document is still open.
std::string beginRichDocument(IPDF* pdf, const std::string& name) {
  const std::string path = TestFile(name);
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  // Uncompressed streams keep their text as plain bytes. Otherwise compression rather than
  // encryption could hide a text from the search, and "private content" could not be found in the
  // file that locks only its attachments.
  rbpdfSetCompressionLevel(pdf, clNone);
  rbpdfSetDocInfoA(pdf, diTitle, "private title");
  rbpdfSetDocInfoExW(pdf, diCustom, "Own", u"private \u03A9");
  rbpdfSetLanguage(pdf, "x-private");
  rbpdfAddPageLabelA(pdf, 1, plfDecimalArabic, "private label", 1);
  rbpdfCreateStructureTree(pdf);
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Helvetica", fsNone, 12, false, cp1252);
  rbpdfBeginLayer(pdf, rbpdfCreateOCGA(pdf, "private layer", true, true, oiAll));
  rbpdfOpenTagA(pdf, btP, "en", "private alternate", "");
  rbpdfWriteTextA(pdf, 50, 700, "private content", 15);
  rbpdfCloseTag(pdf);
  rbpdfEndLayer(pdf);
  const int32_t field = rbpdfCreateTextField(pdf, "private name", -1, false, 0, 50, 600, 200, 20);
  rbpdfSetTextFieldValueA(pdf, field, "private value", "", taLeft);
  const int32_t choice = rbpdfCreateComboBox(pdf, "choice", false, -1, 50, 560, 200, 20);
  rbpdfAddValToChoiceField(pdf, choice, "private export", "private option", true);
  rbpdfCreateButtonA(pdf, "button", "private caption", -1, 50, 520, 200, 20);
  rbpdfTextAnnotA(pdf, 300, 700, 100, 50, "private author", "private note", aiNote, false);
  rbpdfFreeTextAnnotA(pdf, 300, 600, 150, 50, "", "private free text", taLeft);
  rbpdfWebLinkA(pdf, 300, 500, 50, 50, "http://private.example/");
  rbpdfCreateArticleThreadA(pdf, "private article");
  rbpdfAddArticle(pdf, 10, 10, 100, 100);
  rbpdfEndPage(pdf);
  // So many that their tree has several nodes.
  int32_t dest = 0;
  // The names end at "private place 69", the one that lostIn looks for, and dest keeps the handle
  // of that last destination for the bookmark.
  for (int i = 0; i < 70; ++i)
    dest = rbpdfCreateNamedDestA(pdf, ("private place " + std::to_string(i)).c_str(), 1, dtFit, 0, 0, 0, 0);
  rbpdfAddBookmarkExA(pdf, "private bookmark", -1, dest, false);
  rbpdfAddJavaScriptA(pdf, "private script", ("// private code" + std::string(200, '.')).c_str());
  // Both attachments have 13 bytes, counted without the terminating null.
  rbpdfAttachFileEx(pdf, "private bytes", 13, "plain.txt", "private description", false);
  rbpdfAttachFileEx(pdf, "private words", 13, "packed.txt", "", true);
  return path;
}

// The texts that qpdf does not find in the file.
std::string lostIn(const std::string& path, const std::string& password) {
  // With these options qpdf writes the document decrypted and unpacked to its standard output,
  // where it can be searched as text.
  const std::string plain =
      OutputOf("qpdf --password=" + password + " --decrypt --qdf --object-streams=disable " + path + " -");
  // The first warning goes into the result too, cut at 200 characters, so an empty result also
  // stands for a file that qpdf read without complaint.
  std::string lost = has(plain, "WARNING") ? plain.substr(plain.find("WARNING"), 200) : "";
  // The title is stored twice: "title)" matches the string in the document information, "title<"
  // the XML metadata.
  for (const std::string text :
       {"title)", "title<", "label", "layer", "alternate", "content", "name", "value", "export", "option",
        "caption", "author", "note", "free text", "article", "place 69", "bookmark", "code", "description"}) {
    if (!has(plain, "private " + text)) lost += text + ", ";
  }
  for (const std::string text : {"x-private", "http://private.example/"}) {
    if (!has(plain, text)) lost += text + ", ";
  }
  const std::string show = "qpdf --password=" + password + " " + path + " --show-attachment=";
  if (OutputOf(show + "plain.txt") != "private bytes") lost += "plain attachment, ";
  if (OutputOf(show + "packed.txt") != "private words") lost += "packed attachment, ";
  return lost;
}

class RichDocument : public testing::TestWithParam<int32_t> {};
TEST_P(RichDocument, ShowsNothingAndLosesNothing) {
  Engine pdf;
  const std::string path = beginRichDocument(pdf, "rich.pdf");
  ASSERT_TRUE(rbpdfCloseFileEx(pdf, "open", "owner", GetParam(), rsDenyAll));
  // Searched without a space after it, the word also covers the language "x-private" and the
  // address of the link.
  EXPECT_FALSE(has(ReadFile(path), "private"));
  EXPECT_EQ(lostIn(path, "open"), "");
  EXPECT_TRUE(has(OutputOf("pdftotext -upw open " + path + " -"), "private value"));
  // The file is decrypted in place, so the checks after this use the same path, now with an empty
  // password.
  ASSERT_EQ(rbpdfDecryptPDFA(pdf, path.c_str(), ptOwner, "owner"), 0);
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(lostIn(path, ""), "");
  EXPECT_EQ(pdf.TakeErrors(), "");
}
// Range leaves out its end, so the + 1 is what brings klAES256 into the test.
INSTANTIATE_TEST_SUITE_P(All, RichDocument, testing::Range<int32_t>(kl40bit, klAES256 + 1));

class CryptFilters : public testing::TestWithParam<int32_t> {};
TEST_P(CryptFilters, LeaveTheMetadataReadable) {
  Engine pdf;
  const std::string path = beginRichDocument(pdf, "metadata.pdf");
  ASSERT_TRUE(rbpdfCloseFileEx(pdf, "open", "owner", GetParam(), rsExlMetadata));
  // The copy of the title in the XML metadata has to stay legible, while the one in the document
  // information, which ends with a parenthesis, has to be encrypted.
  EXPECT_TRUE(has(ReadFile(path), "private title<"));
  EXPECT_FALSE(has(ReadFile(path), "private title)"));
  EXPECT_EQ(lostIn(path, "open"), "");
  // A reader that decrypted this plain stream all the same would show garbled bytes here.
  EXPECT_TRUE(has(OutputOf("mutool show -p open " + path + " Root/Metadata"), "private title<"));
}

TEST_P(CryptFilters, LockOnlyTheAttachments) {
  Engine pdf;
  const std::string path = beginRichDocument(pdf, "files.pdf");
  ASSERT_TRUE(rbpdfCloseFileEx(pdf, "open", "owner", GetParam(), rsEmbFilesOnly));
  const std::string locked = ReadFile(path);
  EXPECT_TRUE(has(locked, "private content"));
  EXPECT_FALSE(has(locked, "private bytes"));
  EXPECT_EQ(lostIn(path, "open"), "");

  // The file opens without its password, but is not rewritten without its attachments.
  EXPECT_LT(rbpdfDecryptPDFA(pdf, path.c_str(), ptOpen, "wrong"), 0);
  // This call has no parameter for the present password, so it cannot read the locked attachments.
  // It adds the second of the two errors below.
  EXPECT_LT(rbpdfEncryptPDF(pdf, path.c_str(), "a", "b", kl128bit, 0), 0);
  EXPECT_EQ(pdf.TakeErrors(),
            "OpenImportFile: Incorrect open password!\n"
            "OpenImportBuffer: Need a password to decrypt the file!\n");
  EXPECT_EQ(ReadFile(path), locked);
  ASSERT_EQ(rbpdfReEncryptPDF(pdf, path.c_str(), ptOpen, "open", "next", "", GetParam(), rsEmbFilesOnly), 0);
  EXPECT_EQ(lostIn(path, "next"), "");
  ASSERT_EQ(rbpdfDecryptPDFA(pdf, path.c_str(), ptOpen, "next"), 0);
  EXPECT_EQ(lostIn(path, ""), "");
  EXPECT_FALSE(has(ReadFile(path), "/Crypt"));
}
INSTANTIATE_TEST_SUITE_P(All, CryptFilters, testing::Range<int32_t>(kl128bitEx, klAES256 + 1));

std::string encryptedByQpdf(IPDF* pdf, const std::string& options) {
  const std::string plain = beginRichDocument(pdf, "plain.pdf"), path = TestFile("other.pdf");
  // qpdf reads the file from the disk, so the document has to be closed first.
  rbpdfCloseFile(pdf);
  // The options begin with the key length, because qpdf expects it right after the two passwords.
  // Empty output means that qpdf had nothing to complain about.
  EXPECT_EQ(OutputOf("qpdf --allow-weak-crypto --object-streams=generate --encrypt 'é€' owner " + options +
                     " -- " + plain + " " + path),
            "");
  return path;
}

class OfAnotherProgram : public testing::TestWithParam<const char*> {};
TEST_P(OfAnotherProgram, IsDecryptedAndReEncrypted) {
  Engine pdf;
  const std::string path = encryptedByQpdf(pdf, GetParam()), copy = TestFile("copy.pdf");
  // Decryption rewrites the file that it is given, so the second half of the test needs a copy
  // made before it.
  std::filesystem::copy_file(path, copy);
  // In Mac Roman é is 8E and € is DB, so this is the same password that qpdf got in UTF-8.
  EXPECT_EQ(rbpdfDecryptPDFA(pdf, path.c_str(), ptOpen, "\x8E\xDB"), 0);
  EXPECT_EQ(lostIn(path, ""), "");
  EXPECT_EQ(rbpdfReEncryptPDF(pdf, copy.c_str(), ptOwner, "owner", "next", "", klAES128, 0), 0);
  EXPECT_EQ(lostIn(copy, "next"), "");
  EXPECT_EQ(pdf.TakeErrors(), "");
}
INSTANTIATE_TEST_SUITE_P(All, OfAnotherProgram,
                         testing::Values("40", "128 --use-aes=n", "128 --force-V4",
                                         "128 --use-aes=y --cleartext-metadata", "256 --force-R5"));

// For 256 bits qpdf writes revision 6 unless --force-R5 is given, so this is the neighbour of the
// last case above.
TEST(RevisionSix, IsRefusedAsUnknown) {
  Engine pdf;
  EXPECT_LT(rbpdfDecryptPDFA(pdf, encryptedByQpdf(pdf, "256").c_str(), ptOwner, "owner"), 0);
  EXPECT_EQ(pdf.TakeErrors(), "OpenImportFile: Unsupported encryption filter!\n");
}

}  // namespace
