// The report that is written and merged: pages with 60 lines of text and 20 ruled lines each.
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "api/rbpdf.h"
#include "timing.h"

// Makes the same report for several benchmarks. reportTexts builds a table of lines, which callers
// do once and outside the measured time; writeReport takes its lines from that table and adds the
// rules. The text follows from the numbers of page and line alone, so each run writes the same
// words.
constexpr int kPages = 5000;
constexpr int kLines = 60;
constexpr int kRules = 20;

inline std::string lineOfText(int page, int line) {
  static const char* const words[] = {"invoice", "delivered", "amount", "of",      "the",   "quarter",
                                      "north",   "warehouse", "open",   "paid",    "total", "in",
                                      "by",      "customer",  "and",    "returned"};
  std::string text = std::to_string(page) + "/" + std::to_string(line);
  // Factor 61 is more than the 60 lines of a page, so no two lines of the table start with the
  // same seed. Words are added until the text has at least 70 characters; the last one may reach
  // beyond.
  for (unsigned i = 0, seed = static_cast<unsigned>(page * 61 + line); text.size() < 70; ++i) {
    seed = seed * 1103515245 + 12345;
    text += " ";
    // Four bits of the seed choose the word, so the table has to keep its 16 entries.
    text += words[seed >> 16 & 15];
    // A number from 0 to 4095 follows every fourth word.
    if (i % 4 == 3) text += " " + std::to_string(seed >> 20 & 4095);
  }
  return text;
}

inline std::vector<std::string> reportTexts() {
  std::vector<std::string> texts;
  // That is enough for 60,000 / 60 = 1,000 pages.
  for (int i = 0; i < 60'000; ++i) texts.push_back(lineOfText(i / kLines, i % kLines));
  return texts;
}

// With a password it is encrypted with AES-256.
inline void writeReport(const char* path, int pages, const std::vector<std::string>& texts,
                        const char* password = nullptr) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, path);
  for (int page = 0; page < pages; ++page) {
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Helvetica", 0, 9, false, 2);
    for (int line = 0; line < kLines; ++line) {
      // Behind the end of the table the lines start over: page 1,000 has the text of page 0, and
      // 5,000 pages show each line five times.
      const std::string& text = texts[static_cast<size_t>((page * kLines + line) % std::ssize(texts))];
      rbpdfWriteTextA(pdf, 50, 800 - line * 12.5, text.c_str(), static_cast<uint32_t>(text.size()));
    }
    rbpdfSetLineWidth(pdf, 0.25);
    for (int rule = 0; rule < kRules; ++rule) {
      rbpdfMoveTo(pdf, 50, 797 - rule * 37.5);
      rbpdfLineTo(pdf, 545, 797 - rule * 37.5);
      rbpdfStrokePath(pdf);
    }
    rbpdfEndPage(pdf);
  }
  const bool isSaved =
      password ? rbpdfCloseFileEx(pdf, password, "", Vidudi::klAES256, 0) : rbpdfCloseFile(pdf);
  if (!isSaved) std::fprintf(stderr, "%s\n", rbpdfGetErrorMessage(pdf));
  rbpdfDeleteInstance(pdf);
}
