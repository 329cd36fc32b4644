// Formatted text: pages of justified text a second, and a time that grows in line with the length of a text
// without spaces.
#include <cstdio>
#include <string>

#include "api/rbpdf.h"
#include "timing.h"

using namespace Vidudi;

namespace {

// A document in memory with an open page, for the time of one measurement.
double secondsOnAPage(auto work) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Helvetica", 0, 11, false, cp1252);
  const double time = seconds([&] { work(pdf); });
  rbpdfDeleteInstance(pdf);
  return time;
}

void measureParagraphs() {
  std::string text;
  for (int i = 1; i <= 60000; ++i) {
    text += "It was the best of times, it was the worst of times, it was the age of wisdom.";
    text += i % 8 == 0 ? '\n' : ' ';
  }
  int pages = 0;
  const double time = secondsOnAPage([&](IPDF* pdf) {
    rbpdfWriteFTextA(pdf, taJustify, text.c_str());
    pages = rbpdfGetPageCount(pdf);
  });
  std::printf("justified text: %d pages, %.0f a second\n", pages, pages / time);
}

void measureChinese(size_t characters) {
  std::u16string text;
  for (size_t i = 0; i < characters; ++i) text += static_cast<char16_t>(0x4E00 + i * 7 % 2000);
  const double time = secondsOnAPage([&](IPDF* pdf) {
    if (rbpdfSetFontA(pdf, "Droid Sans Fallback", 0, 11, true, cpUnicode) < 0)
      std::printf("no Chinese font: ");
    rbpdfWriteFTextW(pdf, taLeft, text.c_str());
  });
  std::printf("%zu characters without a space: %.3f s\n", characters, time);
}

}  // namespace

int main() {
  measureParagraphs();
  for (const size_t characters : {250000, 1000000}) measureChinese(characters);
}
