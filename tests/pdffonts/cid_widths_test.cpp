/*
 * Collects widths for CIDs, as single arrays or as ranges, and checks the /W array written from
 * them. Finish has to run before Write, which is why both go through one helper. Input in
 * ascending order keeps its form; other input is sorted and packed anew, and the first width given
 * for a CID wins.
 */
#include "pdffonts/imported/cid_widths.h"

#include <gtest/gtest.h>

#include "support/object_frame.h"

namespace {

using namespace Vidudi;

template <class Metrics>
std::string written(CIDMetrics<Metrics>& metrics) {
  ObjectFrame frame;
  KeyWriter keys(frame);
  metrics.Finish();
  frame.Text();
  metrics.Write(keys, "/W");
  return frame.Text();
}

TEST(CIDWidths, StayAsTheyAreWhenTheyAscend) {
  CIDWidths widths;
  EXPECT_EQ(written(widths), "");
  widths.AddArray(1, {500, 500});
  widths.AddRange(10, 20, 1000);
  widths.AddRange(21, 22, 2.5);
  // 65535 is the last CID, so the second width has no place and is dropped.
  widths.AddArray(65535, {1, 2});
  EXPECT_EQ(written(widths), "/W[1[500 500]10 20 1000 21 22 2.5 65535[1]]");
  EXPECT_EQ(*widths.Find(20), 1000);
  EXPECT_EQ(widths.Find(3), nullptr);
}

TEST(CIDWidths, ArePackedOtherwiseAndTheFirstOneHolds) {
  CIDWidths widths;
  widths.AddArray(5, {1});
  widths.AddArray(0, {500, 500, 500, 600});
  widths.AddRange(8, 12, 300);
  // CIDs 11 and 12 already have 300 from the range 8 to 12. Two values of this array are skipped,
  // and 13 and 14 get 700 and 800.
  widths.AddArray(11, {700, 700, 700, 800});
  EXPECT_EQ(written(widths), "/W[0 2 500 3[600]5[1]8 12 300 13[700 800]]");

  CIDVerticalMetrics vertical;
  vertical.AddRange(5, 6, {-1000, 500, 880});
  // The three values of a CID count as one unit. These two differ in the last value and cannot
  // become a range.
  vertical.AddArray(1, {{-900, 1, 2}, {-900, 1, 3}});
  EXPECT_EQ(written(vertical), "/W[1[-900 1 2 -900 1 3]5 6 -1000 500 880]");
}

}  // namespace
