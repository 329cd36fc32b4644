/*
 * Lets memory and writes fail during drawing, text output, font loading and image insertion. The
 * last test covers something else: an error callback that starts and finishes a new document on
 * the path of the one whose closing has just failed.
 */
#include "failure/failing.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfPathsAndText) {
  EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) {
    rbpdfAppend(pdf);
    rbpdfSaveGraphicState(pdf);
    rbpdfSetLineDashPattern(pdf, "3 2", 0);
    rbpdfDrawCircle(pdf, 200, 200, 150, fmNoFill);
    rbpdfClipPath(pdf, cmWinding, fmStroke);
    rbpdfMoveTo(pdf, 0, 0);
    // Many segments, so that the stored content has to grow while allocations fail.
    for (int i = 0; i < 2000; ++i) rbpdfLineTo(pdf, i % 400, i / 5);
    rbpdfStrokePath(pdf);
    rbpdfRestoreGraphicState(pdf);
    rbpdfSetFontA(pdf, "Helvetica", fsUnderlined, 12, false, cp1252);
    for (int i = 0; i < 20; ++i) rbpdfWriteTextW(pdf, 50, 700 - 14 * i, u"Hello, world", 12);
    rbpdfEndPage(pdf);
    rbpdfAppend(pdf);
    rbpdfEndPage(pdf);
  }));
}

TEST(Failures, OfFontsAndImages) {
  const std::string font = ReadFile(TESTS "/fontdriver/data/sfnt_latin.ttf");
  // A binary gray picture, 4 by 2 pixels with one byte each: the eight letters are the pixels.
  const std::string picture = "P5 4 2 255 abcdefgh";
  EXPECT_TRUE(SurvivesFailures([&](IPDF* pdf) {
    rbpdfAppend(pdf);
    rbpdfLoadFont(pdf, font.data(), static_cast<uint32_t>(font.size()), fsNone, 12, true, cpUnicode);
    rbpdfWriteTextW(pdf, 50, 700, u"A", 1);
    rbpdfInsertImageFromBuffer(pdf, 50, 50, 100, 0, picture.data(), picture.size(), 1);
    rbpdfEndPage(pdf);
  }));
}

// The file of a discarded document is done with before the next one takes its path.
TEST(Failures, LeaveThePathToTheNextDocument) {
  struct Scene {
    IPDF* pdf = rbpdfCreateInstance();
    std::string path = TestFile("again.pdf");
  } scene;
  // The answer 1 makes the closing below fail, which calls the error function.
  rbpdfSetProgressProc(scene.pdf, nullptr, nullptr, [](const void*, int32_t) { return 1; });
  rbpdfSetOnErrorProc(scene.pdf, &scene, [](const void* data, int32_t, const char*, int32_t) {
    const auto& [pdf, path] = *static_cast<const Scene*>(data);
    // Without this the inner document would be stopped in the same way.
    rbpdfSetProgressProc(pdf, nullptr, nullptr, nullptr);
    EXPECT_EQ(pdf->CreateNewPDF(path.c_str()), 0);
    EXPECT_EQ(pdf->CloseFile(), 0);
    return 0;
  });
  ASSERT_EQ(scene.pdf->CreateNewPDF(scene.path.c_str()), 0);
  for (int i = 0; i < 30; ++i) {
    scene.pdf->Append();
    scene.pdf->EndPage();
  }
  // The outer call still reports its failure, although the inner document was closed well. The
  // file on the path must be the inner one and whole.
  EXPECT_LT(scene.pdf->CloseFile(), 0);
  EXPECT_TRUE(IsValidPdf(scene.path));
  EXPECT_EQ(scene.pdf->CreateNewPDF(""), 0) << "the interface can be called without the flat functions";
  rbpdfDeleteInstance(scene.pdf);
}

}  // namespace
