/*
 * Checks how paths are collected, measured and flattened, how polygons are combined and how a clip
 * region becomes clipping operators. Helpers write a path or region into a stream and hand it back
 * as text, and measure areas, so that results compare without regard to the order of vertices. The
 * clipper is tried on shapes made by hand and then on random pairs, whose results a Python script
 * compares with those of Shapely.
 */
#include <cmath>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>

#include "foundation/errors.h"
#include "gtest/gtest.h"
#include "metafile/geometry/clip_region.h"
#include "support/pdf_check.h"

namespace Vidudi {
namespace {

std::string textOf(const DEDIRO::CStream& out) { return {out.Contents().begin(), out.Contents().end()}; }

std::string written(const CPathBuffer& path) {
  DEDIRO::CStream out(64);
  WritePath(path, out);
  return textOf(out);
}

std::string written(const CClipRegion& region) {
  DEDIRO::CStream out(64);
  region.WriteClipPath(out);
  return textOf(out);
}

// Goes up first and then to the right, the direction that areaOf counts as positive: square(0, 2)
// gives 4.
TContour square(double from, double to) { return {{from, from}, {from, to}, {to, to}, {to, from}}; }

// Outlines count, holes are taken off.
double areaOf(const TPolygon& polygon) {
  double area = 0;
  for (const TContour& contour : polygon.contours) {
    // Starting from the last vertex includes the closing edge. A contour must have at least one
    // vertex.
    TVertex from = contour.back();
    for (const TVertex& to : contour) {
      area += (to.x * from.y - from.x * to.y) / 2;
      from = to;
    }
  }
  return area;
}

// The matrix turns y into 100 - y. A close with no open subpath writes nothing, and a point that
// is not a number is dropped. The rectangle is given by two corners: x from 30 to 20 and y from 90
// to 60 become "30 60 -10 30 re".
TEST(PathBuffer, WritesTransformedPointsAndClosesOnlyOpenSubpaths) {
  const DEDIRO::Matrix flip{1, 0, 0, -1, 0, 100};
  CPathBuffer path;
  PathClose(path);
  PathMoveTo(path, flip, 1.234, 0);
  PathLineTo(path, flip, NAN, 0);
  PathCurveToV(path, flip, 1.2346, 2, 3, 4);
  PathClose(path);
  PathClose(path);
  PathRectangle(path, flip, 30, 10, 20, 40);
  EXPECT_EQ(written(path), "1.23 100 m\n1.235 98 3 96 v\nh\n30 60 -10 30 re\n");
  EXPECT_EQ(path.Segments(), 5u);
}

TEST(PathBuffer, MeasuresCurvesAndNotTheirControlPoints) {
  CPathBuffer path;
  TBounds box;
  // A move that nothing is drawn from must not widen the box, else xMin would be -500.
  PathMoveTo(path, {}, -500, -500);
  PathMoveTo(path, {}, 0, 0);
  EXPECT_FALSE(PathBoundingBox(path, nullptr, box));
  PathCurveTo(path, {}, 0, 100, 100, 100, 100, 0);
  ASSERT_TRUE(PathBoundingBox(path, nullptr, box));
  EXPECT_EQ(box.xMin, 0);
  // The curve reaches its height in the middle: 2 * 3 / 8 * 100 = 75, well below its control
  // points at 100.
  EXPECT_NEAR(box.yMax, 75, 0.1);
  const TBounds clip{10, 10, 20, 20};
  PathBoundingBox(path, &clip, box);
  EXPECT_EQ(box, clip);
}

TEST(PathBuffer, FlattensByLengthUpToACap) {
  // The numbers follow a piece for each full four units: 11 gives 2 and 40 gives 10, up to the cap
  // of 4096. The rectangle adds three lines, as its fourth side comes from closing.
  for (const auto& [length, pieces] : {std::pair{11.0, 2u}, {40.0, 10u}, {1e9, 4096u}}) {
    CPathBuffer path;
    PathMoveTo(path, {}, 0, 0);
    PathCurveToY(path, {}, length / 2, 0, length, 0);
    PathRectangle(path, {}, 0, 0, 1, 1);
    FlattenPath(path);
    EXPECT_EQ(path.lineCount, pieces + 3);
    EXPECT_EQ(path.curveCount + path.rectangleCount, 0u);
  }
}

// 100000 curves of length 40 ask for ten pieces each and just fill the allowance. 10000 long ones
// would get 4096 each, about 41 million, and have to make do with fewer.
TEST(PathBuffer, ManyCurvesShareAnAllowanceOfPieces) {
  const auto piecesOf = [](int count, double length) {
    CPathBuffer path;
    PathMoveTo(path, {}, 0, 0);
    for (int i = 1; i <= count; ++i) {
      // Runs back and forth between 0 and length, so that each curve begins where the last one
      // ended.
      const double from = (i - 1) % 2 * length, to = i % 2 * length;
      PathCurveTo(path, {}, from, 0, to, 0, to, 0);
    }
    FlattenPath(path);
    return path.lineCount;
  };
  EXPECT_EQ(piecesOf(100'000, 40), 1'000'000u);
  EXPECT_LT(piecesOf(10'000, 1e6), 1'000'000u);
}

TEST(PolygonClipper, GivesCleanContours) {
  const TPolygon diamond{{{{1, 0}, {2, 1}, {1, 2}, {0, 1}}}};
  // The result starts at another vertex and runs the other way round than the input, so it is the
  // direction of the outline that is fixed here.
  EXPECT_EQ(ClipPolygons(poUnion, diamond, {}).contours,
            (std::vector<TContour>{{{2, 1}, {1, 0}, {0, 1}, {1, 2}}}));
  EXPECT_TRUE(ClipPolygons(poIntersection, diamond, {}).contours.empty());
  EXPECT_TRUE(ClipPolygons(poXor, diamond, diamond).contours.empty());

  // Crosses itself at (1, 1) and has to come back as two triangles.
  const TPolygon bowTie{{{{0, 0}, {2, 2}, {2, 0}, {0, 2}}}};
  EXPECT_EQ(ClipPolygons(poIntersection, bowTie, {{square(0, 2)}}).contours.size(), 2u);

  // The common edge goes, and so do its ends, which lie on straight sides afterwards: four
  // vertices are left of eight.
  const TPolygon tiles = ClipPolygons(poUnion, {{square(0, 1)}}, {{{{1, 0}, {1, 1}, {2, 1}, {2, 0}}}});
  ASSERT_EQ(tiles.contours.size(), 1u);
  EXPECT_EQ(tiles.contours[0].size(), 4u);

  // Both squares run the same way. By the even-odd rule the inner one is a hole, 100 - 36 = 64; by
  // the other rule it is filled as well.
  TPolygon nested{{square(0, 10), square(2, 8)}};
  EXPECT_EQ(areaOf(ClipPolygons(poIntersection, nested, {{square(-5, 15)}})), 64);
  nested.rule = InsideRule::NonZero;
  EXPECT_EQ(areaOf(ClipPolygons(poIntersection, nested, {{square(-5, 15)}})), 100);
}

// On the coarse grid vertices and edges coincide all the time.
TPolygon randomPolygon(std::mt19937& random, uint32_t grid) {
  // One to three contours of three to seven vertices, from 0 up to but not including 8. The braces
  // fix that x is drawn before y, so a seed gives the same polygons everywhere.
  TPolygon polygon;
  polygon.contours.resize(1 + random() % 3);
  for (TContour& contour : polygon.contours) {
    contour.resize(3 + random() % 5);
    for (TVertex& vertex : contour) vertex = {random() % grid * 8.0 / grid, random() % grid * 8.0 / grid};
  }
  return polygon;
}

// Writes nested JSON arrays. The first element is told by its address, so that a comma stands
// before the others only.
std::ostream& operator<<(std::ostream& out, const TPolygon& polygon) {
  out << "[";
  for (const TContour& contour : polygon.contours) {
    out << (&contour == polygon.contours.data() ? "[" : ",[");
    for (const TVertex& v : contour) out << (&v == contour.data() ? "[" : ",[") << v.x << "," << v.y << "]";
    out << "]";
  }
  return out << "]";
}

TEST(PolygonClipper, TakesItsStepsFromThoseThatAreLeft) {
  // The caller's counter is lowered by the work done, so several calls can share one allowance.
  // When it runs out the clipper throws.
  int64_t stepsLeft = 1000;
  EXPECT_EQ(areaOf(ClipPolygons(poIntersection, {{square(0, 2)}}, {{square(1, 3)}}, &stepsLeft)), 1);
  EXPECT_LT(stepsLeft, 1000);
  stepsLeft = 1;
  EXPECT_THROW(ClipPolygons(poIntersection, {{square(0, 2)}}, {{square(1, 3)}}, &stepsLeft),
               DEDIRO::CDrvException);
}

TEST(PolygonClipper, AgreesWithShapely) {
  constexpr int kPairs = 24;
  const std::string cases = TestFile("cases.json");
  std::ofstream out(cases);
  // 17 digits bring a double back exactly, so the script works on the same numbers.
  out.precision(17);
  std::mt19937 random(1);
  for (int i = 0; i < kPairs; ++i) {
    // Odd pairs have whole coordinates from 0 to 7, even pairs lie on a fine grid where vertices
    // rarely meet.
    const uint32_t grid = i % 2 ? 8 : 1 << 20;
    const TPolygon subject = randomPolygon(random, grid);
    const TPolygon clip = randomPolygon(random, grid);
    for (const TPolygonOp operation : {poDifference, poIntersection, poXor, poUnion})
      out << "[" << operation << "," << subject << "," << clip << ","
          << ClipPolygons(operation, subject, clip) << "]\n";
  }
  // The script reads the file by its name, so everything must have been written out by now.
  out.close();
  const std::string script = std::filesystem::path(TEST_DATA).replace_filename("clipper_agrees.py");
  EXPECT_EQ(OutputOf("/usr/bin/python3 " + script + " " + cases), std::to_string(4 * kPairs) + " agree\n");
}

// A region that was never set writes no clip. The rectangle without width adds nothing. Then 10 20
// to 110 70 is cut at 50 to a size of 40 by 30 and moved by 5 and -5 to 15 15. A turned rectangle
// can't be written with re and becomes four corners.
TEST(ClipRegion, WritesRectanglesAsLongAsTheyAreUpright) {
  CClipRegion region;
  EXPECT_EQ(written(region), "");
  const TBounds rectangles[] = {{10, 20, 110, 70}, {5, 5, 5, 9}};
  region.CombineRects(rectangles, poDifference, {});
  EXPECT_EQ(written(region), "10 20 100 50 re\nW n\n");
  region.IntersectRect({0, 0, 50, 50});
  region.Offset(5, -5);
  EXPECT_EQ(written(region), "15 15 40 30 re\nW n\n");
  region.SetTransformedRect({0, 0, 1, 1}, {1, 1, -1, 1, 0, 0});
  EXPECT_EQ(written(region), "0 0 m\n-1 1 l\n0 2 l\n1 1 l\nW n\n");
}

// A rectangle without size still clips, whereas writing nothing would show everything. The copy
// taken before keeps its polygon.
TEST(ClipRegion, AnEmptyResultHidesEverything) {
  CClipRegion region;
  region.AddPolygon(square(0, 10));
  const CClipRegion before = region;
  region.IntersectRect({20, 20, 30, 30});
  EXPECT_EQ(written(region), "0 0 0 0 re\nW n\n");
  EXPECT_EQ(areaOf(before.GetPolygon()), 100);
}

// Nothing has to be intersected yet, so the path is written as it came with its two figures, and
// the even-odd rule shows as W*.
TEST(ClipRegion, APathKeepsItsFiguresAndItsRule) {
  CPathBuffer path;
  for (const double at : {0.0, 5.0}) {
    PathMoveTo(path, {}, at, 0);
    PathLineTo(path, {}, at + 1, 0);
    PathLineTo(path, {}, at, 1);
  }
  CClipRegion region;
  region.CombinePath(path, InsideRule::EvenOdd, poIntersection);
  EXPECT_EQ(written(region), "0 0 m\n1 0 l\n0 1 l\nh\n5 0 m\n6 0 l\n5 1 l\nW* n\n");
}

}  // namespace
}  // namespace Vidudi
