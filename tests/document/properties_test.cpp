// What a document says about itself, and the settings of the engine.
#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "support/engine.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;
using testing::IsSubstring;

// Opens a document on out.pdf for each test. The tests either ask the engine for what they have
// set or search the bytes of the closed file for exact entries.
class Properties : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(rbpdfCreateNewPDFWfile(pdf, path.c_str())); }
  // Wanted errors have to be taken out before this call, as it expects an empty list. It returns
  // the whole file, so that entries can be searched for in their written form.
  std::string close() {
    EXPECT_TRUE(rbpdfCloseFile(pdf));
    EXPECT_EQ(pdf.TakeErrors(), "");
    EXPECT_TRUE(IsValidPdf(path));
    return ReadFile(path);
  }
  // The text is copied by its length, and a missing or empty entry gives an empty string without
  // the pointer being read.
  std::u16string info(int32_t kind) {
    const char16_t* text = nullptr;
    const int32_t length = rbpdfGetDocInfo(pdf, kind, &text);
    return length > 0 ? std::u16string(text, static_cast<size_t>(length)) : u"";
  }

  Engine pdf;
  const std::string path = TestFile("out.pdf");
};

TEST_F(Properties, InformationIsSetReplacedAndRemoved) {
  rbpdfSetDocInfoA(pdf, diTitle, "first");
  // These bytes would also be one valid UTF-8 character, but they are read one by one in code page
  // 1252. 0x81 has no character there and becomes a bullet.
  rbpdfSetDocInfoA(pdf, diTitle, "\xE9\x80\x81");
  EXPECT_EQ(info(diTitle), u"é€•");
  EXPECT_EQ(rbpdfGetDocInfoCount(pdf), 2);  // with the producer
  // A null value removes the entry, so that the producer alone remains.
  rbpdfSetDocInfoW(pdf, diTitle, nullptr);
  EXPECT_EQ(rbpdfGetDocInfoCount(pdf), 1);
  EXPECT_EQ(info(diTitle), u"");

  // Names in a PDF are limited to 127 bytes, so the key of 200 letters is cut.
  rbpdfSetDocInfoExW(pdf, diCustom, std::string(200, 'k').c_str(), u"値");
  int32_t kind = 0;
  const char* key = nullptr;
  const void* value = nullptr;
  int32_t isUnicode = 0;
  // Index 0 is the producer, so the custom entry is number 1. The answer is the length of its
  // value, here one character.
  EXPECT_EQ(rbpdfGetDocInfoEx(pdf, 1, &kind, &key, &value, &isUnicode), 1);
  EXPECT_EQ(kind, diCustom);
  EXPECT_EQ(key, std::string(127, 'k'));
  // The byte order mark marks the key as UTF-8. Each alpha takes two bytes, so 127 / 2 = 63 of
  // them fit in 126 bytes; cutting at byte 127 would split the 64th. The mark itself does not
  // count towards the limit.
  std::string greek = "\uFEFF", kept = greek;
  for (int i = 0; i < 100; ++i) greek += "α";
  for (int i = 0; i < 127 / 2; ++i) kept += "α";
  rbpdfSetDocInfoExA(pdf, diCustom, greek.c_str(), "value");
  EXPECT_GT(rbpdfGetDocInfoEx(pdf, 2, &kind, &key, &value, &isUnicode), 0);
  EXPECT_EQ(key, kept) << "as many letters as fit into a name";
  // An empty value removes the entry. The full key must find it, although it was stored in its cut
  // form.
  rbpdfSetDocInfoExA(pdf, diCustom, greek.c_str(), "");
  // Entry 1 is read again after an entry with an 8-bit value, so the call has to set the flag
  // anew.
  rbpdfGetDocInfoEx(pdf, 1, &kind, &key, &value, &isUnicode);
  EXPECT_TRUE(isUnicode);
  EXPECT_EQ(static_cast<const char16_t*>(value), std::u16string(u"値"));

  // Two entries are left, so index 2 is out of range.
  EXPECT_LT(rbpdfGetDocInfoEx(pdf, 2, &kind, &key, &value, &isUnicode), 0);
  // A custom entry needs a key, which this function has no parameter for.
  EXPECT_FALSE(rbpdfSetDocInfoA(pdf, diCustom, "x"));
  EXPECT_FALSE(rbpdfSetDocInfoExA(pdf, diPDFX_Ver, nullptr, "x"));
  EXPECT_EQ(pdf.TakeErrors(),
            "GetDocInfoEx: Invalid handle!\nSetDocInfo: Enum constant is not defined!\n"
            "SetDocInfoEx: Enum constant is not defined!\n");
}

TEST_F(Properties, TheEngineIsTheProducerUnlessAnotherIsNamed) {
  IPDF& engine = *static_cast<IPDF*>(pdf);
  rbpdfSetDocInfoA(pdf, diProducer, "another");
  // Succeeds, but leaves a producer alone that the caller has named.
  EXPECT_EQ(engine.SetDefaultProducer(), 0);
  EXPECT_EQ(info(diProducer), u"another");

  rbpdfSetDocInfoA(pdf, diProducer, nullptr);
  // Fails on purpose, to leave an error message that the next successful calls must clear.
  EXPECT_FALSE(rbpdfSetDocInfoA(pdf, diCustom, "x"));
  EXPECT_NE(rbpdfGetErrorMessage(pdf), nullptr);
  EXPECT_EQ(engine.SetDefaultProducer(), 0);
  EXPECT_EQ(info(diProducer), u"Vidudi 2.5.4.554");
  EXPECT_EQ(rbpdfGetErrorMessage(pdf), nullptr);
  pdf.TakeErrors();
}

TEST_F(Properties, AConvertedTextOutlivesThreeMore) {
  // The length matters: a short text could lie inside the string object and would not test a
  // separate block of memory.
  rbpdfSetDocInfoA(pdf, diTitle, "a title that is too long to be stored inside its string object");
  const char16_t* first = nullptr;
  rbpdfGetDocInfo(pdf, diTitle, &first);
  // Three more conversions follow, of both kinds, before the first pointer is read again.
  info(diProducer);
  EXPECT_EQ(static_cast<IPDF*>(pdf)->UTF32ToUTF16(U"a\U0001F600"), std::u16string(u"a\U0001F600"));
  info(diProducer);
  EXPECT_EQ(std::u16string(first, 7), u"a title");
  // The length goes in as UTF-16 units and comes back as characters. Three units cover the "a" and
  // the surrogate pair, which make two characters; the "b" is left out.
  uint32_t length = 3;
  EXPECT_EQ(static_cast<IPDF*>(pdf)->UTF16ToUTF32Ex(u"a\U0001F600b", &length),
            std::u32string(U"a\U0001F600"));
  EXPECT_EQ(length, 2u);
}

// Also short ones, which lie in their records: these move when others are added.
TEST_F(Properties, TextsStayUntilTheirOwnValueChanges) {
  const char16_t* title = nullptr;
  const char* key = nullptr;
  const void* value = nullptr;
  int32_t kind = 0, isUnicode = 0;
  TPDFPageLabel label;
  rbpdfSetDocInfoExA(pdf, diCustom, "key", "value");
  rbpdfSetDocInfoA(pdf, diTitle, "title");
  rbpdfAddPageLabelA(pdf, 1, plfDecimalArabic, "A-", 1);
  // The pointers are fetched once here and read again only at the end, after the lists behind them
  // have grown.
  rbpdfGetDocInfo(pdf, diTitle, &title);
  rbpdfGetDocInfoEx(pdf, 1, &kind, &key, &value, &isUnicode);
  rbpdfGetPageLabel(pdf, 0, &label);
  for (int32_t other = 2; other < 20; ++other) {
    // The value passed in is the engine's own pointer to the title, so it also has to stay
    // readable while a new entry is being stored.
    rbpdfSetDocInfoExW(pdf, diCustom, std::to_string(other).c_str(), title);
    rbpdfAddPageLabelA(pdf, static_cast<uint32_t>(other), plfDecimalArabic, "B-", 1);
  }
  for (const int32_t other : {diAuthor, diSubject, diKeywords, diCreator, diCompany}) {
    rbpdfSetDocInfoW(pdf, other, title);
    EXPECT_EQ(info(other), u"title");
  }
  EXPECT_EQ(title, std::u16string(u"title"));
  EXPECT_STREQ(key, "key");
  EXPECT_STREQ(static_cast<const char*>(value), "value");
  EXPECT_STREQ(static_cast<const char*>(label.Prefix), "A-");
}

TEST_F(Properties, InformationAndMetadataAgree) {
  // Holds what is awkward in XML: two characters that need escaping, a control character that XML
  // forbids, half a surrogate pair and a whole pair. The control character must become a blank and
  // the lone half U+FFFD.
  const char16_t title[] = {u'<', u'&', 11, 0xD800, u'x', 0xD83D, 0xDE00, 0};
  rbpdfSetDocInfoW(pdf, diTitle, title);
  rbpdfSetDocInfoA(pdf, diAuthor, "Ren\xE9 \x80");
  rbpdfSetDocInfoA(pdf, diSubject, "\"s\"");
  rbpdfSetDocInfoA(pdf, diKeywords, "k");
  rbpdfSetDocInfoA(pdf, diCreator, "c");
  // Makes the metadata carry a PDF/X conformance entry, which is checked at the end.
  rbpdfSetPDFVersion(pdf, pvPDFX1a_2003);
  close();
  // xmllint is silent when the metadata is well-formed.
  EXPECT_EQ(OutputOf("pdfinfo -meta '" + path + "' | xmllint --noout -"), "");
  // The first five lines are title, subject, keywords, author and creator; sed strips their names.
  const std::string entries = OutputOf("pdfinfo '" + path + "' | head -5 | sed -E 's/^[A-Za-z]+: +//'");
  EXPECT_EQ(entries, "<& \uFFFDx\U0001F600\n\"s\"\nk\nRené €\nc\n");
  // The tags stand in the order of those lines, so both outputs can be compared as a whole. The
  // subject is XMP's Description, the author its Creator and the creator its CreatorTool.
  const std::string tags = "-XMP:Title -XMP:Description -XMP:Keywords -XMP:Creator -XMP:CreatorTool";
  EXPECT_EQ(OutputOf("exiftool -s3 " + tags + " -XMP:GTS_PDFXConformance '" + path + "'"),
            entries + "PDF/X-1a:2003\n");
}

TEST_F(Properties, PageLabels) {
  // The answer is the index of the label. It is 1 and not 0 because page 1 gets a plain label of
  // its own: the number tree has to start with the first page.
  EXPECT_EQ(rbpdfAddPageLabelA(pdf, 5, plfUppercaseRoman, "x", 1), 1);
  EXPECT_EQ(rbpdfAddPageLabelA(pdf, 9, plfUppercaseRoman, nullptr, 1), 2);
  // A label drops those of later pages, here of pages 5 and 9, and so gets index 1. The next call
  // names the same page and replaces it.
  EXPECT_EQ(rbpdfAddPageLabelA(pdf, 3, plfUppercaseLetters, "gone", 0), 1);
  EXPECT_EQ(rbpdfAddPageLabelW(pdf, 3, plfLowercaseRoman, u"", 4), 1);
  EXPECT_EQ(rbpdfAddPageLabelA(pdf, 4, plfNone, "Cover", 0), 2);
  // Pages 1, 3 and 4 have labels now.
  EXPECT_EQ(rbpdfGetPageLabelCount(pdf), 3);
  TPDFPageLabel label{};
  ASSERT_TRUE(rbpdfGetPageLabel(pdf, 0, &label));
  EXPECT_EQ(label.FirstPageNum, 1);
  EXPECT_EQ(label.Prefix, nullptr);
  EXPECT_FALSE(rbpdfGetPageLabel(pdf, 3, &label));
  // Page numbers start at 1, so 0 is refused.
  EXPECT_LT(rbpdfAddPageLabelA(pdf, 0, 0, "", 1), 0);
  EXPECT_EQ(pdf.TakeErrors(), "GetPageLabel: Invalid handle!\nAddPageLabel: Page does not exist!\n");
  // Creates the four pages that the labels speak of.
  rbpdfEditPage(pdf, 4);
  rbpdfEndPage(pdf);
  // The keys in the file count pages from 0, so page 3 appears as 2. An empty prefix is not
  // written.
  EXPECT_PRED_FORMAT2(IsSubstring, "/Nums[0<</S/D>>2<</S/r/St 4>>3<</P(Cover)>>]", close());
}

TEST_F(Properties, PagesKeepTheirLabelsWhenOthersAreDeleted) {
  rbpdfEditPage(pdf, 8);
  rbpdfEndPage(pdf);
  rbpdfAddPageLabelA(pdf, 1, plfLowercaseRoman, nullptr, 1);
  rbpdfAddPageLabelA(pdf, 3, plfNone, "Plate", 1);
  rbpdfAddPageLabelA(pdf, 4, plfDecimalArabic, nullptr, 1);
  // The pages read i, ii, Plate, 1, 2, 3, 4, 5. Going from the back keeps the smaller numbers
  // valid during the loop. What stays is ii, 1, 2, 4, so the last page needs a new range that
  // starts at 4.
  for (const int32_t page : {8, 6, 3, 1}) rbpdfDeletePage(pdf, page);  // 5, 3, Plate, i
  EXPECT_PRED_FORMAT2(IsSubstring, "/Nums[0<</S/r/St 2>>1<</S/D/St 1>>3<</S/D/St 4>>]", close());
}

TEST_F(Properties, LabelsThatSayNothingAreNotWritten) {
  // Decimal numbers without a prefix are what a viewer shows anyway.
  rbpdfAddPageLabelA(pdf, 1, plfDecimalArabic, nullptr, -1);
  EXPECT_EQ(close().find("/PageLabels"), std::string::npos);
}

TEST_F(Properties, TheCatalogueTellsTheViewer) {
  const int32_t ranges[] = {1, 1};
  rbpdfSetPrintSettings(pdf, dpmSimplex, 1, 2, psNone, ranges, 1);
  rbpdfSetViewerPreferences(pdf, vpHideMenuBar, 0);
  // A value of 0 clears the earlier preferences, while the two calls after it add up.
  rbpdfSetViewerPreferences(pdf, 0, 0);
  rbpdfSetViewerPreferences(pdf, vpFitWindow, 0);
  rbpdfSetViewerPreferences(pdf, vpCenterWindow, 0);
  rbpdfSetLanguage(pdf, "de-AT");
  rbpdfSetPageLayout(pdf, plTwoPageLeft);
  rbpdfSetPageMode(pdf, pmUseOutlines);  // there are none
  rbpdfSetTrapped(pdf, false);
  const std::string file = close();
  // The first entry is searched for in one piece, which also shows that no page mode is written
  // between the layout and the metadata: outlines were asked for, but the document has none.
  for (const char* entry : {"/Lang(de-AT)/PageLayout/TwoPageLeft/Metadata", "/FitWindow true",
                            "/CenterWindow true", "/Duplex/Simplex", "/NumCopies 2", "/Trapped/False"}) {
    EXPECT_PRED_FORMAT2(IsSubstring, entry, file);
  }
  EXPECT_EQ(file.find("/HideMenubar"), std::string::npos);
}

TEST_F(Properties, CommentsCannotChangeTheFile) {
  rbpdfAddFileCommentW(pdf, u"plain 値");
  // Holds the three kinds of line end. Each line must get its own percent sign, or a reader could
  // take "trailer" or "startxref" for a part of the file's structure.
  rbpdfAddFileCommentA(pdf, "a\r\ntrailer\n<</Root 1 0 R>>\rstartxref\r0");
  EXPECT_FALSE(rbpdfAddFileCommentA(pdf, ""));
  EXPECT_EQ(pdf.TakeErrors(), "AddFileComment: String value cannot be NULL!\n");
  // The comments stand behind a first end mark, and the startxref that counts follows them.
  EXPECT_PRED_FORMAT2(
      IsSubstring,
      "%%EOF\r%plain 値\r\n%a\r\n%trailer\r\n%<</Root 1 0 R>>\r\n%startxref\r\n%0\r\nstartxref\r", close());
}

TEST_F(Properties, LongCommentsDoNotHideTheEnd) {
  // Many readers search only about the last kilobyte for the end of a file, so 2000 bytes of
  // comment must not come after it.
  rbpdfAddFileCommentA(pdf, std::string(2000, 'c').c_str());
  EXPECT_TRUE(close().ends_with("%%EOF\r"));
}

TEST_F(Properties, NoStructureBeginsOnceAPartIsMissing) {
  EXPECT_TRUE(rbpdfCreateStructureTree(pdf));
  // Asking again while there is a tree is no error.
  EXPECT_TRUE(rbpdfCreateStructureTree(pdf));
  // Creates pages 1 and 2 and leaves the second open.
  rbpdfEditPage(pdf, 2);
  rbpdfDeletePage(pdf, 1);
  // After the deletion a tree can no longer be started, and the file must not contain one either.
  EXPECT_FALSE(rbpdfCreateStructureTree(pdf));
  EXPECT_PRED_FORMAT2(IsSubstring, "Cannot create structure tree.", pdf.TakeErrors());
  rbpdfEndPage(pdf);
  EXPECT_EQ(close().find("/Struct"), std::string::npos);
  // The refusal belongs to the document and ends with it.
  EXPECT_TRUE(rbpdfCreateStructureTree(pdf));
}

TEST(Settings, GoWithTheDocumentOrStay) {
  // One row of the table: how to change a setting, how to read it, the value before and after, and
  // whether it outlives the document.
  struct Setting {
    const char* name;
    std::function<void(IPDF*)> change;
    std::function<int64_t(IPDF*)> get;
    int64_t initial, changed;
    bool stays;
  };
  // The block size is given in units of 1024 bytes, so 3 reads back as 3072. Too small a value is
  // raised to one unit, and too large a one is lowered to 1048576 bytes.
  const Setting kSettings[] = {
      {"AllocBy", [](IPDF* p) { rbpdfSetAllocBy(p, 3); }, rbpdfGetAllocBy, 16192, 3072, true},
      {"small AllocBy", [](IPDF* p) { EXPECT_EQ(rbpdfSetAllocBy(p, 0), 1); }, rbpdfGetAllocBy, 16192, 1024,
       true},
      {"large AllocBy", [](IPDF* p) { EXPECT_EQ(rbpdfSetAllocBy(p, 2097152), 1000); }, rbpdfGetAllocBy, 16192,
       1048576, true},
      {"CompressionLevel", [](IPDF* p) { rbpdfSetCompressionLevel(p, 3); }, rbpdfGetCompressionLevel, 1, 3,
       true},
      {"UseVisibleCoords", [](IPDF* p) { rbpdfSetUseVisibleCoords(p, true); }, rbpdfGetUseVisibleCoords, 0, 1,
       true},
      {"Resolution", [](IPDF* p) { rbpdfSetResolution(p, 300); }, rbpdfGetResolution, 150, 300, true},
      {"PDFVersion", [](IPDF* p) { rbpdfSetPDFVersion(p, 14); }, rbpdfGetPDFVersion, 4, 14, false},
      {"PageLayout", [](IPDF* p) { rbpdfSetPageLayout(p, 2); }, rbpdfGetPageLayout, 6, 2, false},
      {"PageMode", [](IPDF* p) { rbpdfSetPageMode(p, 3); }, rbpdfGetPageMode, 0, 3, false},
      {"Trapped", [](IPDF* p) { rbpdfSetTrapped(p, true); }, rbpdfGetTrapped, 0, 1, false},
      {"UseTransparency", [](IPDF* p) { rbpdfSetUseTransparency(p, false); }, rbpdfGetUseTransparency, 1, 0,
       false},
      {"PageFormat", [](IPDF* p) { rbpdfSetPageFormat(p, 19); }, rbpdfGetPageWidth, 595, 612, false},
      {"Language", [](IPDF* p) { rbpdfSetLanguage(p, "en"); },
       [](IPDF* p) { return rbpdfGetLanguage(p) != nullptr; }, 0, 1, false},
  };
  // Each setting has an engine of its own, so that no row affects the next. The change is made
  // before the document is created and has to reach it; freeing the document then either keeps the
  // value or brings back the initial one.
  for (const Setting& setting : kSettings) {
    SCOPED_TRACE(setting.name);
    Engine pdf;
    EXPECT_EQ(setting.get(pdf), setting.initial);
    setting.change(pdf);
    rbpdfCreateNewPDFWfile(pdf, nullptr);
    EXPECT_EQ(setting.get(pdf), setting.changed);
    rbpdfFreePDF(pdf);
    EXPECT_EQ(setting.get(pdf), setting.stays ? setting.changed : setting.initial);
  }
}

TEST(Settings, StandardFontsComeBackAfterAConversion) {
  // Both values are tried, since what comes back must be the caller's choice and not a fixed
  // default.
  for (const bool use : {true, false}) {
    Engine pdf;
    rbpdfSetUseStdFonts(pdf, use);
    rbpdfCreateNewPDFWfile(pdf, nullptr);
    rbpdfAppend(pdf);
    rbpdfEndPage(pdf);
    // PDF/A wants fonts embedded, so the check switches the use of standard fonts off for this
    // document.
    EXPECT_GE(rbpdfCheckConformance(pdf, ctPDFA_1b_2005, coDefault, nullptr, nullptr, nullptr), 0);
    EXPECT_FALSE(rbpdfGetUseStdFonts(pdf));
    rbpdfFreePDF(pdf);
    EXPECT_EQ(rbpdfGetUseStdFonts(pdf), use);
  }
}

}  // namespace
