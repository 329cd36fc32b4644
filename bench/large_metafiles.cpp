// Metafiles of growing size: drawings of up to a million segments, and clip regions of up to 100,000
// rectangles. The time for one item should stay about the same.
#include <chrono>
#include <cmath>
#include <cstdio>
#include <string>

#include "../tests/metafile/metafile_builder.h"
#include "api/rbpdf.h"

namespace {

using namespace emf_test;

constexpr int64_t kSide = 2000;

std::string lineRecords(int64_t segments) {
  Metafile picture(kSide, kSide);
  picture.Add(kMoveTo, {0, 0});
  for (int64_t i = 0; i < segments; ++i) picture.Add(kLineTo, {i * 37 % kSide, i * 91 % kSide});
  return picture.Bytes();
}

std::string onePolyline(int64_t segments) {
  Words points;
  for (int64_t i = 0; i <= segments; ++i) points.insert(points.end(), {i * 37 % kSide, i * 91 % kSide});
  return Metafile(kSide, kSide).Points(kPolyline, points).Bytes();
}

// A grid of squares becomes the clip, is cut by a rectangle, and is united with a shifted copy of itself.
std::string gridRegion(int64_t rectangles) {
  const auto columns = static_cast<int64_t>(std::sqrt(rectangles));
  const auto grid = [&](int64_t shift) {
    Words words;
    for (int64_t i = 0; i < rectangles; ++i) {
      const int64_t x = i % columns * 6 + shift, y = i / columns * 6 + shift;
      words.insert(words.end(), {x, y, x + 3, y + 3});
    }
    return words;
  };
  Metafile picture(kSide, kSide);
  picture.ClipRegion(5, grid(0)).Add(kIntersectClip, {1, 1, kSide, kSide}).ClipRegion(2, grid(1));
  return picture.Add(kRectangle, {0, 0, kSide, kSide}).Bytes();
}

void measure(const char* name, std::string (*make)(int64_t), int64_t most) {
  for (const int64_t count : {most / 100, most / 10, most}) {
    const std::string bytes = make(count);
    IPDF* pdf = rbpdfCreateInstance();
    rbpdfCreateNewPDFWfile(pdf, nullptr);
    rbpdfAppend(pdf);
    const auto start = std::chrono::steady_clock::now();
    if (!rbpdfInsertMetafileEx(pdf, bytes.data(), bytes.size(), 0, 0, 500, 0))
      std::fprintf(stderr, "%s\n", rbpdfGetErrorMessage(pdf));
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::printf("%-24s %8ld %8.1f ms %8.0f ns each\n", name, count, time.count() * 1e3,
                time.count() * 1e9 / static_cast<double>(count));
    rbpdfDeleteInstance(pdf);
  }
}

}  // namespace

int main() {
  measure("line records", lineRecords, 1'000'000);
  measure("segments of a polyline", onePolyline, 1'000'000);
  measure("rectangles of a region", gridRegion, 100'000);
}
