// 100,000 pages, 50,000 bookmarks and 50,000 named destinations, made and written to a file: ten times the
// work takes at most twelve times the time.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <string>

#include "content/canvas.h"
#include "content/draw/paths.h"
#include "document/life.h"
#include "document/state/navigation.h"
#include "writer/close.h"

namespace {

using namespace Vidudi;

constexpr int32_t kPages = 100'000;
constexpr int32_t kChapter = 100;  // bookmarks
constexpr int kRuns = 5;

bool writeDocument(const std::string& path, int32_t pages) {
  Instance instance;
  Context context(instance, "many_pages");
  if (createDocument(context, path.c_str()) < 0) return false;
  for (int32_t page = 0; page < pages; ++page) {
    appendPage(context);
    rectangle(context, page % 500, 100, 50, 50, fmFill);
    closeCanvas(context);
  }
  NavigationState& navigation = *context.doc.navigation;
  for (int32_t i = 0; i < pages / 2; ++i) {
    const DEDIRO::TDualString name("Section " + std::to_string(i));
    TBookmark& bookmark = navigation.outlines.Add();
    bookmark.title = name;
    if (i % kChapter != 0) bookmark.parent = i - i % kChapter;
    bookmark.namedDest = navigation.namedDests.Find(navigation.namedDests.Add(name, {.page = 2 * i}));
  }
  return closeDocument(context) == 0;
}

// The best of several runs; negative when one fails.
double secondsFor(const std::string& path, int32_t pages) {
  double best = 1e9;
  for (int run = 0; run < kRuns; ++run) {
    std::filesystem::remove(path);
    const auto start = std::chrono::steady_clock::now();
    if (!writeDocument(path, pages)) return -1;
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

}  // namespace

int main(int, char** argv) {
  const std::string path = std::string(argv[0]) + ".pdf";
  const double part = secondsFor(path, kPages / 10);
  const double whole = secondsFor(path, kPages);
  if (part < 0 || whole < 0) {
    std::fprintf(stderr, "the document could not be written\n");
    return 1;
  }
  std::printf("%d pages: %.3f s; %d pages: %.3f s; ratio %.2f (at most 12)\n", kPages / 10, part, kPages,
              whole, whole / part);
  std::printf("the file has %ju KB\n", static_cast<uintmax_t>(std::filesystem::file_size(path) / 1024));
  std::filesystem::remove(path);
  return whole > 12 * part;
}
