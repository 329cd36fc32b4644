/*
 * Attaches files to a document, as embedded files, through annotations and in collections, and
 * checks that names and contents survive. The tests build on the open page that FormTest provides:
 * they attach, sometimes delete again, close the document, and then let pdfdetach and qpdf read
 * the result. Handles of embedded files move down when an earlier file is deleted, and several
 * tests depend on that. One test needs no document and works on a CPDFEmbeddedFile directly.
 */
#include <filesystem>
#include <fstream>

#include "foundation/errors.h"
#include "foundation/stream.h"
#include "foundation/text/utf8.h"
#include "interactive/files/attachments.h"
#include "interactive/form_support.h"

using namespace Vidudi;

namespace {

class Files : public FormTest {
 protected:
  int32_t attach(const char* name) { return rbpdfAttachFileEx(pdf, "bytes", 5, name, "", false); }
};

// Copies by length, because the contents may hold null bytes.
std::string bytesOf(const TPDFFileSpec& file) { return {file.Buffer, file.Buffer + file.BufferSize}; }

TEST_F(Files, ComeBackAsTheyWere) {
  const std::string folder = TestFile("folder"), source = folder + "/Отчёт.Pdf";
  std::filesystem::create_directories(folder + "/out");
  std::string bytes;
  // The low byte of i * i repeats every 128 bytes, so the 5000 bytes compress well. The size check
  // near the end of the test relies on that.
  for (int i = 0; i < 5000; ++i) bytes += static_cast<char>(i * i);
  std::ofstream(source, std::ios::binary) << bytes;
  attach("deleted");
  rbpdfAttachFile(pdf, source.c_str(), "a report", true);
  // The report was attached second, as 1, and becomes 0 when the file before it goes.
  rbpdfDeleteEmbeddedFile(pdf, 0);
  const int32_t annot = rbpdfFileAttachAnnot(pdf, 0, 0, 7, "", "", source.c_str(), false);

  TPDFFileSpec file;
  ASSERT_TRUE(rbpdfGetEmbeddedFile(pdf, 0, &file, false));
  EXPECT_TRUE(file.Compressed);
  EXPECT_EQ(file.FileSize, bytes.size());
  EXPECT_STREQ(file.MIMEType, "application/pdf");
  for (const int32_t handle : {0, annot | kFileOfAnnotation}) {
    ASSERT_TRUE(rbpdfGetEmbeddedFile(pdf, handle, &file, true));
    EXPECT_EQ(bytesOf(file), bytes);
  }
  EXPECT_EQ(pdf.TakeErrors(), "");
  EXPECT_FALSE(rbpdfGetEmbeddedFile(pdf, 1, &file, true));
  EXPECT_EQ(rbpdfAttachFileEx(pdf, nullptr, 5, "name", "", false), kShortBuffer);
  rbpdfDeleteAnnotation(pdf, annot);
  close();
  EXPECT_LT(ReadFile(path).size(), bytes.size()) << "compressed again";
  EXPECT_EQ(OutputOf("pdfdetach -saveall -o " + folder + "/out " + path + "; ls " + folder + "/out | wc -l"),
            "1\n");
  EXPECT_EQ(ReadFile(folder + "/out/Отчёт.Pdf"), bytes);
}

TEST_F(Files, OfOneNameHaveKeysOfTheirOwn) {
  // The third file already bears the name that numbering would give to the second. Keys in use
  // must be skipped, so that four files end up with four different keys.
  for (const char* name : {"a", "a", "a (2)", "a"}) attach(name);
  close();
  EXPECT_EQ(OutputOf("qpdf --list-attachments " + path + " | sed 's/ ->.*//'"), "a\na (2)\na (3)\na (4)\n");
}

TEST_F(Files, OfOneNameAreToldApartByACollection) {
  for (int i = 0; i < 3; ++i) rbpdfAttachFileEx(pdf, "x", 1, "a", "", false);
  rbpdfCreateCollection(pdf, civTile);
  rbpdfSetColDefFile(pdf, 2);
  // The default file was 2 and becomes 1 here. The files left have the keys a and a (2), and the
  // collection must name the second of them.
  rbpdfDeleteEmbeddedFile(pdf, 0);
  close();
  EXPECT_EQ(OutputOf("qpdf --json " + path + " | grep -o '\"/D\": \"[^\"]*'"), "\"/D\": \"u:a (2)\n");
}

TEST_F(Files, MayAllHaveLeftTheirCollection) {
  const int32_t file = attach("only");
  rbpdfCreateCollection(pdf, civTile);
  rbpdfDeleteEmbeddedFile(pdf, file);
  close();
  EXPECT_NE(objects().find("/Collection"), std::string::npos);
  EXPECT_TRUE(IsValidPdf(path));
}

TEST_F(Files, AreNamedInUtf16) {
  const std::string source = TestFile("Отчёт.txt");
  std::ofstream(source) << "report";
  const std::u16string wide = *DEDIRO::UTF8ToUnicode(source);
  IPDF& engine = *static_cast<IPDF*>(pdf);
  EXPECT_EQ(engine.AttachFileW(wide.c_str(), u"опись", true), 0);
  EXPECT_EQ(engine.AttachFileExW("bytes", 5, u"α", u"", false), 1);
  EXPECT_EQ(engine.FileAttachAnnotW(0, 0, faiTag, u"β", nullptr, wide.c_str(), false), 0);
  EXPECT_EQ(engine.FileLinkW(0, 0, 9, 9, u"γ.pdf"), 1);
  rbpdfAddActionToObj(pdf, otPage, oeOnOpen, engine.CreateGoToRActionExW("other.pdf", u"δ", true), 1);
  rbpdfAddActionToObj(pdf, otPage, oeOnClose, engine.CreateImpDataActionW(u"ε.fdf"), 1);
  close();
  EXPECT_EQ(pdf.TakeErrors(), "");
  EXPECT_EQ(OutputOf("pdfdetach -list " + path + " | grep -c Отчёт.txt"), "2\n");
  const std::string json = OutputOf("qpdf --json --json-key=qpdf " + path + " | tr -d ' \"'");
  for (const char* entry : {"/Desc:u:опись", "/UF:u:α", "/T:u:β", "/UF:u:γ.pdf", "/D:u:δ", "/UF:u:ε.fdf"})
    EXPECT_NE(json.find(entry), std::string::npos) << entry;
}

TEST(EmbeddedFile, LosesItsPredictorWithItsCompression) {
  const uint8_t rows[] = {2, 'a', 'b', 2, 1, 1};  // each row as its difference from the one above
  CPDFEmbeddedFile file;
  ASSERT_EQ(file.SetContents(DEDIRO::Bytes(std::span<const uint8_t>(rows)), true), 0);
  // The predictor is declared after compressing, as the rows are already differences. Each row is
  // a filter byte and two columns: 2 means up, so the first gives ab, and adding 1 and 1 to it
  // gives bc.
  file.filters.front().parms = DEDIRO::TDecodeParms{.predictor = 12, .columns = 2};
  decompressEmbeddedFile(file);
  EXPECT_EQ(std::string(file.Contents().begin(), file.Contents().end()), "abbc");
}

TEST_F(Files, MakeACollection) {
  EXPECT_FALSE(rbpdfSetColDefFile(pdf, 0));
  // Takes the message of the refused call away, since the test expects no errors later.
  pdf.TakeErrors();
  const int32_t file = attach("first");
  EXPECT_EQ(rbpdfCreateCollectionFieldA(pdf, cisFileName, 0, "Name", "", true, false), 0);
  EXPECT_EQ(rbpdfCreateCollectionFieldW(pdf, cisCustomNumber, 1, u"Цена", "price", true, true), 1);
  EXPECT_EQ(rbpdfCreateCollectionFieldA(pdf, cisSize, 0, "Size", "", true, false), 0);
  rbpdfCreateColItemNumber(pdf, file, "price", 1, "$");
  // The number is replaced, but the empty prefix leaves the earlier one in place, so the file has
  // 2.5 with $.
  rbpdfCreateColItemNumber(pdf, file, "price", 2.5, "");
  // This many seconds after 1970 fall on 9 September 2001, which is far enough from the ends of
  // the month for any time zone.
  rbpdfCreateColItemDate(pdf, file, "day", 1000000000, "");
  rbpdfSetColSortField(pdf, 1, false);
  rbpdfSetColDefFile(pdf, file);
  attach("второй");
  EXPECT_TRUE(rbpdfCheckCollection(pdf));
  close();
  EXPECT_EQ(pdf.TakeErrors(), "");
  EXPECT_TRUE(IsValidPdf(path));
  const std::string all = objects();
  // In UTF-16 the name first starts with feff, the byte order mark, and 0066 for f. The default
  // file of the collection and the list of files must spell it alike.
  for (const char* piece : {"/price<</D2.5/P($)", "/day(D:200109", "/Subtype/Size", "/Afalse/S/price",
                            "/View/T", "/D<feff0066", "[<feff0066", "/PageMode/UseAttachments"}) {
    EXPECT_NE(all.find(piece), std::string::npos) << piece;
  }
}

TEST_F(Files, OfACollectionAreChecked) {
  rbpdfCreateCollectionFieldA(pdf, cisCustomNumber, 0, "Price", "price", true, true);
  rbpdfCreateColItemStringA(pdf, attach("a"), "price", "cheap", "");
  EXPECT_FALSE(rbpdfCheckCollection(pdf));
  EXPECT_EQ(pdf.TakeErrors(),
            "CheckCollection: Data type for key \"price\" does not match definition in collection field!\n");

  start(path);
  attach("a");
  rbpdfCreateCollectionFieldA(pdf, cisSize, 0, "Size", "", true, true);
  rbpdfCreateCollectionFieldA(pdf, cisFileName, 1, "Name", "", true, true);
  rbpdfCreateCollectionFieldA(pdf, cisSize, 1, "Size", "", true, true);
  EXPECT_FALSE(rbpdfCheckCollection(pdf));
  EXPECT_EQ(pdf.TakeErrors(), "CheckCollection: Mulitple columns are set to column index 1!\n");
}

}  // namespace
