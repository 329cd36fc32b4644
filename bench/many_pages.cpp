// 100,000 pages, 50,000 bookmarks and 50,000 named destinations, made and written to a file: ten times the
// work takes at most twelve times the time.
#include <filesystem>
#include <string>

#include "api/rbpdf.h"
#include "timing.h"

using namespace Vidudi;

namespace {

// Makes the pages first, then one named destination and one bookmark for every two of them, and
// closes the file. growsInLine gets a function from a number of pages to seconds, where -1 stands
// for a document that failed.
constexpr int kChapter = 100;  // bookmarks

bool writeDocument(IPDF* pdf, const std::string& path, int pages) {
  if (!rbpdfCreateNewPDFWfile(pdf, path.c_str())) return false;
  for (int page = 0; page < pages; ++page) {
    rbpdfAppend(pdf);
    rbpdfRectangle(pdf, page % 500, 100, 50, 50, fmFill);
    if (!rbpdfEndPage(pdf)) return false;
  }
  for (int i = 0; i < pages / 2; ++i) {
    const std::string name = "Section " + std::to_string(i);
    const int32_t dest = rbpdfCreateNamedDestA(pdf, name.c_str(), 2 * i + 1, dtFit, 0, 0, 0, 0);
    // The first bookmark of a chapter is a root and the other 99 hang below it: 250 gets the
    // parent 250 - 50 = 200. This takes the handles to count from 0 in the order of creation.
    const int32_t parent = i % kChapter == 0 ? -1 : i - i % kChapter;
    if (rbpdfAddBookmarkExA(pdf, name.c_str(), parent, dest, false) < 0) return false;
  }
  return rbpdfCloseFile(pdf);
}

}  // namespace

int main(int, char** argv) {
  const std::string path = std::string(argv[0]) + ".pdf";
  const bool isInLine = growsInLine("pages", 10'000, [&](int pages) {
    IPDF* pdf = rbpdfCreateInstance();
    bool isWritten = false;
    const double time = seconds([&] { isWritten = writeDocument(pdf, path, pages); });
    rbpdfDeleteInstance(pdf);
    std::filesystem::remove(path);
    return isWritten ? time : -1;
  });
  return isInLine ? 0 : 1;
}
