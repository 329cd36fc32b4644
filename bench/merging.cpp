// Merging a report of 5,000 pages, against inflating and deflating its contents alone; and merging many small
// files, against ten times fewer.
#include <libdeflate.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "api/rbpdf.h"
#include "import/document/pdf_file.h"
#include "import/engine/input.h"
#include "import/file/streams.h"
#include "report.h"

using namespace Vidudi;

namespace {

// Sets the time of merging against two measures. One merge of the long report is compared with
// secondsToRepack, which inflates and deflates the contents of the same pages without the engine.
// Then the input is replaced by a file of one page, and 10,000 merges of it are compared with
// 1,000. Each time is the best of three runs.
double bestOfThree(auto work) { return std::min({seconds(work), seconds(work), seconds(work)}); }

void merge(const std::string& input, int times, const std::string& output) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, output.c_str());
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  for (int i = 0; i < times; ++i) {
    // The input is opened anew in each pass, as if each were another file.
    rbpdfOpenImportFileWfile(pdf, input.c_str(), ptOpen, "");
    // Pages are counted from 1, so this puts the import behind the last page: at 1 in the empty
    // document, at 2 after a file of one page.
    rbpdfImportPDFFile(pdf, rbpdfGetPageCount(pdf) + 1, 1, 1);
  }
  if (!rbpdfCloseFile(pdf)) std::fprintf(stderr, "%s\n", rbpdfGetErrorMessage(pdf));
  rbpdfDeleteInstance(pdf);
}

double secondsToRepack(const std::string& path) {
  const CPDFFile file(readWholeFile(path.c_str()), {});
  // These are views of bytes that they don't own, so file has to live as long as they are used.
  std::vector<std::span<const uint8_t>> streams;
  for (uint32_t page = 0; page < file.GetPageCount(); ++page) {
    streams.push_back(streamBytes(file.GetPage(page).object["/Contents"].AsDict()));
  }
  libdeflate_decompressor* decompressor = libdeflate_alloc_decompressor();
  libdeflate_compressor* compressor = libdeflate_alloc_compressor(6);
  // Both buffers are made before the clock starts and serve all pages. The contents of one page
  // have to fit into 1 MiB.
  std::vector<char> plain(1 << 20), packed(1 << 20);
  const double time = bestOfThree([&] {
    for (const auto& stream : streams) {
      size_t size = 0;
      libdeflate_zlib_decompress(decompressor, stream.data(), stream.size(), plain.data(), plain.size(),
                                 &size);
      libdeflate_zlib_compress(compressor, plain.data(), size, packed.data(), packed.size());
    }
  });
  libdeflate_free_compressor(compressor);
  libdeflate_free_decompressor(decompressor);
  return time;
}

}  // namespace

int main(int, char** argv) {
  const std::string input = std::string(argv[0]) + "-in.pdf";
  const std::string output = std::string(argv[0]) + "-out.pdf";
  const std::vector<std::string> texts = reportTexts();

  writeReport(input.c_str(), kPages, texts);
  const double engine = bestOfThree([&] { merge(input, 1, output); });
  const double floor = secondsToRepack(input);
  std::printf("%d pages: %.3f s; inflating and deflating alone: %.3f s; ratio %.2f (at most 0.7)\n", kPages,
              engine, floor, engine / floor);

  // This overwrites the long report, so it must come after both measurements that read it.
  writeReport(input.c_str(), 1, texts);
  const double few = bestOfThree([&] { merge(input, 1000, output); });
  const double many = bestOfThree([&] { merge(input, 10'000, output); });
  std::printf("1,000 small files: %.3f s; 10,000: %.3f s; ratio %.1f (at most 15)\n", few, many, many / few);

  std::remove(input.c_str());
  std::remove(output.c_str());
  // With a limit below 1, a merge that repacked all contents one after the other at this speed
  // would fail.
  return engine / floor > 0.7 || many / few > 15;
}
