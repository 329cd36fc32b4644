// Formatted text and form fields: pages of justified text a second, and times that grow in line with the
// length of a text without spaces and with the number of fields.
#include <chrono>
#include <cstdio>
#include <string>

#include "api/rbpdf.h"

using namespace Vidudi;

namespace {

// A document in memory with an open page, for the time of one measurement.
double seconds(auto work) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Helvetica", 0, 11, false, cp1252);
  const auto start = std::chrono::steady_clock::now();
  work(pdf);
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  rbpdfDeleteInstance(pdf);
  return time.count();
}

void measureParagraphs() {
  std::string text;
  for (int i = 1; i <= 60000; ++i) {
    text += "It was the best of times, it was the worst of times, it was the age of wisdom.";
    text += i % 8 == 0 ? '\n' : ' ';
  }
  int pages = 0;
  const double time = seconds([&](IPDF* pdf) {
    rbpdfWriteFTextA(pdf, taJustify, text.c_str());
    pages = rbpdfGetPageCount(pdf);
  });
  std::printf("justified text: %d pages, %.0f a second\n", pages, pages / time);
}

void measureChinese(size_t characters) {
  std::u16string text;
  for (size_t i = 0; i < characters; ++i) text += static_cast<char16_t>(0x4E00 + i * 7 % 2000);
  const double time = seconds([&](IPDF* pdf) {
    if (rbpdfSetFontA(pdf, "Droid Sans Fallback", 0, 11, true, cpUnicode) < 0)
      std::printf("no Chinese font: ");
    rbpdfWriteFTextW(pdf, taLeft, text.c_str());
  });
  std::printf("%zu characters without a space: %.3f s\n", characters, time);
}

// Rows of one group each, whose fields have the same names.
void measureFields(int rows) {
  constexpr const char* kColumns[] = {"name", "street", "town", "country"};
  constexpr int kRowsOfAPage = 25;
  const double time = seconds([&](IPDF* pdf) {
    for (int row = 0; row < rows; ++row) {
      if (row > 0 && row % kRowsOfAPage == 0 && rbpdfEndPage(pdf)) rbpdfAppend(pdf);
      const int32_t group = rbpdfCreateGroupField(pdf, std::to_string(row).c_str(), -1);
      for (int i = 0; i < 4; ++i) {
        rbpdfCreateTextField(pdf, kColumns[i], group, false, 0, 50 + 125 * i, 50 + 30 * (row % kRowsOfAPage),
                             120, 20);
      }
    }
    rbpdfEndPage(pdf);
    for (int row = 0; row < rows; ++row) {
      for (const char* column : kColumns) {
        const std::string name = std::to_string(row) + "." + column;
        rbpdfSetTextFieldValueExA(pdf, rbpdfFindFieldA(pdf, name.c_str()), name.c_str());
      }
    }
    if (!rbpdfFlattenForm(pdf) || !rbpdfCloseFile(pdf)) std::printf("failed: ");
  });
  std::printf("%d fields made, found, filled, flattened and written: %.3f s\n", 4 * rows, time);
}

}  // namespace

int main() {
  measureParagraphs();
  for (const size_t characters : {250000, 1000000}) measureChinese(characters);
  for (const int rows : {2500, 10000}) measureFields(rows);
}
