// A report of 5,000 pages with 60 lines of text and 20 ruled lines each, written to a file through the flat
// functions, against compressing the same page contents alone.
#include <libdeflate.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>
#include <vector>

#include "api/rbpdf.h"

namespace {

constexpr int kPages = 5000;
constexpr int kLines = 60;
constexpr int kRules = 20;

double seconds(auto work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

std::string lineOfText(int page, int line) {
  static const char* const words[] = {"invoice", "delivered", "amount", "of",      "the",   "quarter",
                                      "north",   "warehouse", "open",   "paid",    "total", "in",
                                      "by",      "customer",  "and",    "returned"};
  std::string text = std::to_string(page) + "/" + std::to_string(line);
  for (unsigned i = 0, seed = static_cast<unsigned>(page * 61 + line); text.size() < 70; ++i) {
    seed = seed * 1103515245 + 12345;
    text += " ";
    text += words[seed >> 16 & 15];
    if (i % 4 == 3) text += " " + std::to_string(seed >> 20 & 4095);
  }
  return text;
}

void writeReport(const char* path, int pages, const std::vector<std::string>& texts) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, path);
  for (int page = 0; page < pages; ++page) {
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Helvetica", 0, 9, false, 2);
    for (int line = 0; line < kLines; ++line) {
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
  if (!rbpdfCloseFile(pdf)) std::fprintf(stderr, "%s\n", rbpdfGetErrorMessage(pdf));
  rbpdfDeleteInstance(pdf);
}

// What the pages of the report hold, as the engine writes it.
std::vector<std::string> contentsOf(const std::vector<std::string>& texts) {
  std::vector<std::string> contents;
  for (int page = 0; page < kPages; ++page) {
    std::string content = "BT\n0 Tc\n0 Tw\n100 Tz\n0 Tr\n/FTabcdefgh 9 Tf\n";
    char buffer[64];
    for (int line = 0; line < kLines; ++line) {
      std::snprintf(buffer, sizeof buffer, "1 0 0 1 50 %g Tm\n[(", 800 - line * 12.5);
      content += buffer + texts[static_cast<size_t>((page * kLines + line) % std::ssize(texts))] + ")]TJ\n";
    }
    content += "ET\n";
    for (int rule = 0; rule < kRules; ++rule) {
      std::snprintf(buffer, sizeof buffer, "50 %g m\n545 %g l\nS\n", 797 - rule * 37.5, 797 - rule * 37.5);
      content += buffer;
    }
    contents.push_back(content);
  }
  return contents;
}

}  // namespace

int main(int, char** argv) {
  const std::string path = std::string(argv[0]) + ".pdf";
  std::vector<std::string> texts;
  for (int i = 0; i < 60'000; ++i) texts.push_back(lineOfText(i / kLines, i % kLines));

  double engine = 1e9, compression = 1e9;
  for (int round = 0; round < 3; ++round) {
    engine = std::min(engine, seconds([&] { writeReport(path.c_str(), kPages, texts); }));
  }
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);

  const std::vector<std::string> contents = contentsOf(texts);
  libdeflate_compressor* compressor = libdeflate_alloc_compressor(6);
  std::vector<char> packed(libdeflate_zlib_compress_bound(compressor, 1 << 20));
  for (int round = 0; round < 3; ++round) {
    compression = std::min(compression, seconds([&] {
                             for (const std::string& content : contents) {
                               libdeflate_zlib_compress(compressor, content.data(), content.size(),
                                                        packed.data(), packed.size());
                             }
                           }));
  }
  libdeflate_free_compressor(compressor);
  std::remove(path.c_str());

  std::printf("%d pages: %.3f s; compressing their contents alone: %.3f s; ratio %.2f (at most 2.5)\n",
              kPages, engine, compression, engine / compression);
  std::printf("most memory in use: %ld MB (at most 100)\n", usage.ru_maxrss / 1024);
  return engine / compression > 2.5 || usage.ru_maxrss > 100 * 1024;
}
