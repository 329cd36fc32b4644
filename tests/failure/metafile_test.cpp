/*
 * Converts a metafile with clipping, brushes, shapes and text into page content under
 * SurvivesFailures; its bytes are built beforehand, outside the operation.
 */
#include "failure/failing.h"
#include "metafile/metafile_builder.h"

namespace {

using namespace emf_test;

TEST(Failures, OfMetafiles) {
  const Words bitmap = {40, 1, 1, 0x200001, 0, 0, 0, 0, 0, 0, 0xFF};
  Metafile picture;
  picture.Add(kIntersectClip, {0, 0, 90, 90}).ClipRegion(4, {10, 10, 20, 20});
  // The brush record places the 40-byte bitmap header at 32 and the 4-byte pixel at 32 + 40 = 72.
  picture.Use(kPatternBrush, Words{0, 32, 40, 72, 4} + bitmap).Add(kEllipse, {0, 0, 50, 50});
  picture.Use(kBrush, {2, 0, 0}).Add(kRectangle, {0, 0, 9, 9}).Text(5, 5, u"text");
  const std::string bytes = picture.Bytes();
  EXPECT_TRUE(SurvivesFailures([&](IPDF* pdf) {
    rbpdfAppend(pdf);
    rbpdfInsertMetafileEx(pdf, bytes.data(), bytes.size(), 0, 0, 100, 100);
    rbpdfEndPage(pdf);
  }));
}

}  // namespace
