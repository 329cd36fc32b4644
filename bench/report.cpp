// A report of 5,000 pages with 60 lines of text and 20 ruled lines each, written to a file through the flat
// functions, against compressing the same page contents alone.
#include <libdeflate.h>
#include <sys/resource.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "report.h"

namespace {

// What the pages of the report hold, as the engine writes it.
std::vector<std::string> contentsOf(const std::vector<std::string>& texts) {
  std::vector<std::string> contents;
  for (int page = 0; page < kPages; ++page) {
    // The state of the text is set once for a page, ahead of its lines.
    std::string content = "BT\n0 Tc\n0 Tw\n100 Tz\n0 Tr\n/FTabcdefgh 9 Tf\n";
    char buffer[64];
    for (int line = 0; line < kLines; ++line) {
      // The positions are those of writeReport and have to change with them: the lines stand at
      // 800, 787.5 and so on down to 800 - 59 * 12.5 = 62.5.
      std::snprintf(buffer, sizeof buffer, "1 0 0 1 50 %g Tm\n[(", 800 - line * 12.5);
      // The text goes between the parentheses without escapes. That holds as long as lineOfText
      // makes only letters, digits, slashes and spaces. The index picks the same line as in
      // writeReport.
      content += buffer + texts[static_cast<size_t>((page * kLines + line) % std::ssize(texts))] + ")]TJ\n";
    }
    content += "ET\n";
    for (int rule = 0; rule < kRules; ++rule) {
      // A rule is level, so both ends have the same height: 797 for the first, 797 - 19 * 37.5 =
      // 84.5 for the last.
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
  const std::vector<std::string> texts = reportTexts();

  double engine = 1e9, compression = 1e9;
  for (int round = 0; round < 3; ++round) {
    engine = std::min(engine, seconds([&] { writeReport(path.c_str(), kPages, texts); }));
  }
  rusage usage;
  // The peak of memory never falls during a process. It is read before contentsOf builds all the
  // pages in memory, which would otherwise count as the engine's.
  getrusage(RUSAGE_SELF, &usage);

  const std::vector<std::string> contents = contentsOf(texts);
  libdeflate_compressor* compressor = libdeflate_alloc_compressor(6);
  // Room for the worst case of 1 MiB of input. A page of the report has only some kilobytes, so
  // one buffer serves them all.
  std::vector<char> packed(libdeflate_zlib_compress_bound(compressor, 1 << 20));
  for (int round = 0; round < 3; ++round) {
    compression = std::min(compression, seconds([&] {
                             // One thread compresses page after page, each as a stream of its own.
                             for (const std::string& content : contents) {
                               libdeflate_zlib_compress(compressor, content.data(), content.size(),
                                                        packed.data(), packed.size());
                             }
                           }));
  }
  libdeflate_free_compressor(compressor);
  std::remove(path.c_str());

  std::printf("%d pages: %.3f s; compressing their contents alone: %.3f s; ratio %.2f (at most 1.4)\n",
              kPages, engine, compression, engine / compression);
  std::printf("most memory in use: %ld MB (at most 100)\n", usage.ru_maxrss / 1024);
  // Linux gives ru_maxrss in KB, so 100 * 1024 are 100 MB.
  return engine / compression > 1.4 || usage.ru_maxrss > 100 * 1024;
}
