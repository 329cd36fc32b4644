// A book in Japanese, with 3,000 different characters, set in a font of the machine: its time grows in line
// with its length, and a second document finds the fonts ready.
#include <cstdio>
#include <filesystem>
#include <string>

#include "api/rbpdf.h"
#include "timing.h"

namespace {

// Times the setting of Japanese text page by page, and the search for a font that can show it.
// findFamily tries the names in kFamilies and runs twice, each time with a document of its own, so
// the second run shows what is left of the cost once the fonts are known. writeBook then fills a
// fifth of the pages and afterwards all of them, with lines made from a running number. The exit
// status is 1 if the longer book takes out of proportion long or the second search is slow.
constexpr int kPages = 500;
constexpr int kLines = 40;
constexpr uint32_t kCharacters = 36;  // of a line
constexpr uint32_t kGlyphs = 3000;
constexpr int32_t kUnicode = 39;
constexpr const char* kFamilies[] = {"Noto Serif CJK JP", "IPAMincho", "Droid Sans Fallback"};

// Common characters come often, as in real text.
std::u16string lineOfText(uint32_t line) {
  std::u16string text;
  // The seed depends on the line number alone, so the short book has the same text as the first
  // pages of the long one.
  uint32_t seed = line * 2654435761u + 1;
  for (uint32_t i = 0; i < kCharacters; ++i) {
    seed = seed * 1103515245 + 12345;
    const uint32_t rank = (seed >> 16) % kGlyphs;
    // A quarter of the characters, 9 of 36, draw on all 3,000, the others on the first 300: rank
    // 1234 gives 0x4E00 + 1234 at i = 4, but 0x4E00 + 34 at i = 5.
    text += static_cast<char16_t>(0x4E00 + (i % 4 == 0 ? rank : rank % 300));
  }
  return text;
}

bool writeBook(const char* path, const char* family, int pages) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, path);
  bool done = true;
  uint32_t line = 0;
  for (int page = 0; page < pages && done; ++page) {
    rbpdfAppend(pdf);
    done = rbpdfSetFontA(pdf, family, 0, 12, true, kUnicode) >= 0;
    for (int i = 0; i < kLines && done; ++i) {
      // The baselines go from 780 down to 780 - 39 * 18 = 78. The line number runs on over the
      // pages, so that they differ.
      done = rbpdfWriteTextW(pdf, 60, 780 - i * 18, lineOfText(line++).c_str(), kCharacters);
    }
    rbpdfEndPage(pdf);
  }
  done = done && rbpdfCloseFile(pdf);
  if (!done) std::fprintf(stderr, "%s\n", rbpdfGetErrorMessage(pdf));
  rbpdfDeleteInstance(pdf);
  return done;
}

const char* findFamily(const char* path) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, path);
  rbpdfAppend(pdf);
  const char* found = nullptr;
  for (const char* family : kFamilies) {
    if (!found && rbpdfSetFontA(pdf, family, 0, 12, true, kUnicode) >= 0) found = family;
  }
  rbpdfDeleteInstance(pdf);
  return found;
}

}  // namespace

int main(int argc, char** argv) {
  const std::string path = std::string(argv[0]) + ".pdf";
  const char* family = nullptr;
  const double first = seconds([&] { family = findFamily(path.c_str()); });
  const double second = seconds([&] { findFamily(path.c_str()); });
  // A name from the command line replaces the found one only here, after both searches have been
  // timed.
  if (argc > 1) family = argv[1];
  if (!family) return std::fprintf(stderr, "no font for Japanese text\n"), 1;

  const double part = seconds([&] { writeBook(path.c_str(), family, kPages / 5); });
  const double whole = seconds([&] { writeBook(path.c_str(), family, kPages); });
  std::printf("%s, %d pages: %.3f s; %d pages: %.3f s; ratio %.2f (at most 5.5)\n", family, kPages / 5, part,
              kPages, whole, whole / part);
  std::printf("the file has %ju KB\n", static_cast<uintmax_t>(std::filesystem::file_size(path) / 1024));
  std::printf("finding the font: %.4f s, in the second document %.4f s (at most 0.01)\n", first, second);
  std::filesystem::remove(path);
  return whole > 5.5 * part || second > 0.01;
}
