// Importing the report of 5,000 pages and reading its text, against "pdftotext -raw".
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "foundation/text/encoding.h"
#include "report.h"

using namespace Vidudi;

namespace {

// Reads the text of all pages with the engine and writes it as UTF-8, then has pdftotext do the
// same with the same input. readText imports the whole file into a document in memory and parses
// page after page; a callback collects the strings of the page in text, which goes to the output
// before the next page begins. The best of three runs is set against one run of the other program.
void readText(const std::string& input, const std::string& output) {
  std::u16string text;
  TPDFParseInterface on;
  on.ShowTextArrayW = [](const void* data, const TTextRecordA*, const TPDFMatrix*,
                         const TTextRecordW* strings, uint32_t count, double, bool) {
    // The pointer given to rbpdfParseContent comes back here as data. It points to text, which is
    // not const itself, so the cast may be undone.
    auto& page = *static_cast<std::u16string*>(const_cast<void*>(data));
    for (uint32_t i = 0; i < count; ++i) page.append(strings[i].Text, strings[i].Length);
    // Each call ends a line, however many strings it brought.
    page += u'\n';
    return 0;
  };

  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  rbpdfOpenImportFileWfile(pdf, input.c_str(), ptOpen, "");
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  std::ofstream out(output);
  for (int page = 1; page <= kPages; ++page) {
    // Without this, every page would write the text of the earlier ones again.
    text.clear();
    if (!rbpdfEditPage(pdf, page) || !rbpdfParseContent(pdf, &text, &on, pfNone) || !rbpdfEndPage(pdf)) {
      std::fprintf(stderr, "%s\n", rbpdfGetErrorMessage(pdf));
      // A reading that broke off would give too good a time, so the program ends instead.
      std::exit(EXIT_FAILURE);
    }
    out << DEDIRO::UnicodeToUTF8(text);
  }
  rbpdfDeleteInstance(pdf);
}

}  // namespace

int main(int, char** argv) {
  const std::string input = std::string(argv[0]) + ".pdf", output = std::string(argv[0]) + ".txt";
  writeReport(input.c_str(), kPages, reportTexts());

  double engine = 1e9;
  for (int round = 0; round < 3; ++round)
    engine = std::min(engine, seconds([&] { readText(input, output); }));
  int status = 0;
  const std::string command = "pdftotext -raw '" + input + "' '" + output + "'";
  // This includes the start of a shell and of the program.
  const double poppler = seconds([&] { status = std::system(command.c_str()); });
  std::remove(input.c_str());
  std::remove(output.c_str());

  std::printf("%d pages: %.3f s; pdftotext: %.3f s; ratio %.2f (at most 0.2)\n", kPages, engine, poppler,
              engine / poppler);
  // If pdftotext fails, its time says nothing, and the benchmark fails whatever the ratio.
  return status != 0 || engine / poppler > 0.2;
}
