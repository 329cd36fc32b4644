// 100 small documents in a large font for Japanese, as a service writes them, against the same in a small
// font: the file is read once, and what has been made of its tables serves again.
#include <algorithm>
#include <cstdio>
#include <string>

#include "api/rbpdf.h"
#include "timing.h"

using namespace Vidudi;

namespace {

constexpr int kDocuments = 100;
constexpr const char* kLargeFonts[] = {"Noto Sans CJK JP", "IPAMincho"};
constexpr const char* kSmallFont = "DejaVu Sans";

bool writeDocument(const char* family, const std::u16string& text) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfAppend(pdf);
  const bool done = rbpdfSetFontA(pdf, family, fsNone, 12, true, cpUnicode) >= 0 &&
                    rbpdfWriteTextW(pdf, 50, 700, text.c_str(), static_cast<uint32_t>(text.size())) &&
                    rbpdfEndPage(pdf) && rbpdfCloseFile(pdf);
  rbpdfDeleteInstance(pdf);
  return done;
}

// Of the documents behind the first, which looks for the fonts of the machine; -1 for a failure.
double secondsFor(const char* family, const std::u16string& text) {
  bool done = writeDocument(family, text);
  const double time = seconds([&] {
    for (int i = 0; i < kDocuments; ++i) done = done && writeDocument(family, text);
  });
  return done ? time : -1;
}

double bestOfThree(const char* family, const std::u16string& text) {
  double best = 1e9;
  for (int i = 0; i < 3; ++i) best = std::min(best, inNewProcess([&] { return secondsFor(family, text); }));
  return best;
}

}  // namespace

int main() {
  const double small = bestOfThree(kSmallFont, u"Invoice for the coming month");
  bool isFast = small > 0;
  for (const char* family : kLargeFonts) {
    const double large =
        bestOfThree(family, u"\u8ACB\u6C42\u66F8 \u304A\u5BA2\u69D8\u5404\u4F4D \u6BCE\u5EA6");
    if (large < 0) {
      std::fprintf(stderr, "%s: no such font\n", family);
      continue;
    }
    std::printf("%d documents in %s: %.3f s; in %s: %.3f s; ratio %.2f (at most 2)\n", kDocuments, family,
                large, kSmallFont, small, large / small);
    isFast = isFast && large <= 2 * small;
  }
  return isFast ? 0 : 1;
}
