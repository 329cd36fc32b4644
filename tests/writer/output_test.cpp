// Where a document goes, and that a caller hears of it when it does not get there.
#include <gtest/gtest.h>

#include <cstdio>
#include <functional>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "support/engine.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;
using File = std::unique_ptr<FILE, int (*)(FILE*)>;

// Linux lets /dev/full be opened but fails each write to it for lack of space. The error therefore
// has to show at closing, whether the data left the buffer earlier or only then.
TEST(Output, AFullDiskIsAlwaysAnError) {
  for (const int pages : {1, 3000}) {  // less and more than is buffered
    Engine pdf;
    ASSERT_TRUE(rbpdfCreateNewPDFWfile(pdf, "/dev/full"));
    rbpdfEditPage(pdf, pages);
    rbpdfEndPage(pdf);
    EXPECT_FALSE(rbpdfCloseFile(pdf));
    EXPECT_EQ(pdf.TakeErrors(), "CloseFile: Cannot write data to output file!\n");
    // The document is over although closing failed.
    EXPECT_FALSE(rbpdfHaveOpenDoc(pdf));
  }
}

TEST(Output, MayBeAFileOfTheCaller) {
  Engine engine;
  IPDF* pdf = engine;
  const std::string path = TestFile("out.pdf");
  // The file remains the caller's: it is closed by this pointer at the end of the test. The check
  // below runs before that, so CloseFile must already have handed all data to the system.
  const File file(std::fopen(path.c_str(), "wb"), std::fclose);
  ASSERT_EQ(pdf->BeginDoc(file.get()), 0);
  EXPECT_EQ(pdf->CloseFile(), 0);
  EXPECT_TRUE(IsValidPdf(path));

  // In append mode each write goes to the end of the file, wherever one has moved to. What was
  // left open near the beginning cannot be filled in, and closing has to say so.
  const File appending(std::fopen(TestFile("appended.pdf").c_str(), "ab"), std::fclose);
  ASSERT_EQ(pdf->BeginDoc(appending.get()), 0);
  EXPECT_LT(pdf->CloseFile(), 0);
  EXPECT_LT(pdf->BeginDoc(nullptr), 0);
  EXPECT_EQ(engine.TakeErrors(),
            "CloseFile: Cannot write data to output file!\nBeginDoc: The output stream cannot be NULL!\n");
}

TEST(Output, MayBeChosenLate) {
  Engine pdf;
  const std::string path = TestFile("out.pdf");
  // Without a path the document starts in memory and gets its file before it is closed.
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfAppend(pdf);
  EXPECT_TRUE(rbpdfOpenOutputFile(pdf, path.c_str()));
  rbpdfEndPage(pdf);
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_TRUE(IsValidPdf(path));

  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  // The failed attempt is reported but leaves the document open, so it can still be closed with
  // success.
  EXPECT_FALSE(rbpdfOpenOutputFile(pdf, "/nowhere/out.pdf"));
  EXPECT_EQ(pdf.TakeErrors(), "OpenOutputFile: Cannot open file!\n");
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_FALSE(rbpdfOpenOutputFile(pdf, path.c_str()));  // it would throw the finished file away
  uint32_t size = 0;
  // The finished file is still held in memory, and the refused call above has not touched it.
  const char* bytes = rbpdfGetBuffer(pdf, &size);
  EXPECT_TRUE(std::string_view(bytes, size).ends_with("%%EOF\r"));
}

TEST(Output, IsSoundWhateverTheOrderOfCalls) {
  // Without a seed the generator starts from its fixed default, so each run of one build makes the
  // same calls.
  std::mt19937 random;
  // Gives -1 to most, both included: upTo(3) is a remainder of 0 to 4, less one. So the values
  // just outside the valid range, such as -1 as a handle, are drawn too.
  const auto upTo = [&](int32_t most) { return static_cast<int32_t>(random() % (most + 2u)) - 1; };
  // An operation listed more than once is drawn more often; this is how pages and templates get
  // ended often enough. The lambdas refer to the generator and to upTo, so the list must not
  // outlive them.
  const std::vector<std::function<void(IPDF*)>> calls = {
      rbpdfAppend,
      rbpdfEndPage,
      rbpdfEndPage,
      rbpdfEndPage,
      rbpdfSaveGraphicState,
      rbpdfRestoreGraphicState,
      rbpdfCreateStructureTree,
      rbpdfDeletePageLabels,
      [&](IPDF* pdf) { rbpdfEditPage(pdf, upTo(14)); },
      [&](IPDF* pdf) { rbpdfDeletePage(pdf, upTo(6)); },
      [&](IPDF* pdf) { rbpdfMovePage(pdf, upTo(6), upTo(14)); },
      [&](IPDF* pdf) { rbpdfExchangePages(pdf, upTo(6), upTo(6)); },
      [&](IPDF* pdf) { rbpdfSetBBox(pdf, upTo(5), upTo(2) * 90, upTo(2) * 90, upTo(4) * 90, upTo(4) * 90); },
      [&](IPDF* pdf) { rbpdfSetOrientation(pdf, upTo(5) * 90); },
      [&](IPDF* pdf) { rbpdfSetPageFormat(pdf, upTo(20)); },
      [&](IPDF* pdf) { rbpdfSetPageMode(pdf, upTo(6)); },
      [&](IPDF* pdf) { rbpdfSetPDFVersion(pdf, upTo(15)); },
      [&](IPDF* pdf) { rbpdfSetUseSwapFile(pdf, true, upTo(1)); },
      [&](IPDF* pdf) { rbpdfAddPageLabelA(pdf, upTo(20), upTo(6), "(", upTo(3)); },
      [&](IPDF* pdf) { rbpdfSetViewerPreferences(pdf, random(), random()); },
      [&](IPDF* pdf) { rbpdfSetDocInfoExA(pdf, upTo(9), upTo(1) ? "a b#" : "", ")\\"); },
      [](IPDF* pdf) { rbpdfBeginTemplate(pdf, 100, 100); },
      rbpdfEndTemplate,
      rbpdfEndTemplate,
      [&](IPDF* pdf) { rbpdfEditTemplate(pdf, upTo(3)); },
      [&](IPDF* pdf) { rbpdfDeleteTemplate(pdf, upTo(3)); },
      [&](IPDF* pdf) { rbpdfPlaceTemplate(pdf, upTo(3), 0, 0, 50, 50); },
      [&](IPDF* pdf) { rbpdfAutoTemplate(pdf, upTo(3), 0, 0, 50, 50); },
      [](IPDF* pdf) { rbpdfCreateOCGA(pdf, "layer", true, true, 0); },
      [&](IPDF* pdf) { rbpdfBeginLayer(pdf, upTo(3)); },
      rbpdfEndLayer,
      [&](IPDF* pdf) { rbpdfSetOrientationEx(pdf, upTo(3) * 90); },
      [](IPDF* pdf) { rbpdfSetFontA(pdf, "Times", 0, 12, false, cp1252); },
      [](IPDF* pdf) { rbpdfWriteTextA(pdf, 20, 20, "text", 4); },
      [](IPDF* pdf) { rbpdfMoveTo(pdf, 5, 5); },
      [](IPDF* pdf) { rbpdfLineTo(pdf, 50, 50); },
      [](IPDF* pdf) { rbpdfRectangle(pdf, 5, 5, 50, 50, fmFill); },
  };
  const std::string path = TestFile("out.pdf");
  for (int round = 0; round < 12; ++round) {
    Engine pdf;
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    // The results are ignored on purpose, as many of these calls are bound to be refused. What
    // counts is that the file is sound in the end.
    for (int i = 0; i < 600; ++i) calls[random() % calls.size()](pdf);
    while (rbpdfEndTemplate(pdf)) continue;
    // Comes after the loop that ends all open templates, so that nothing is left open inside the
    // page.
    rbpdfEndPage(pdf);
    ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
    ASSERT_TRUE(IsValidPdf(path)) << "round " << round;
  }
}

}  // namespace
