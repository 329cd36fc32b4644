// 10,000 form fields are made, found by name, filled, flattened and written in at most twelve times the time
// of 1,000. Ten times as many again take about 13 times as long, most likely for misses of the cache.
#include <iterator>
#include <string>

#include "api/rbpdf.h"
#include "timing.h"

using namespace Vidudi;

namespace {

constexpr const char* kColumns[] = {"name", "street", "town", "country"};
constexpr int kFieldsOfARow = std::size(kColumns);
constexpr int kRowsOfAPage = 25;

// Rows of one group each, whose fields have the same names.
void makeFields(IPDF* pdf, int rows) {
  for (int row = 0; row < rows; ++row) {
    if (row > 0 && row % kRowsOfAPage == 0 && rbpdfEndPage(pdf)) rbpdfAppend(pdf);
    const int32_t group = rbpdfCreateGroupField(pdf, std::to_string(row).c_str(), -1);
    for (int i = 0; i < kFieldsOfARow; ++i) {
      rbpdfCreateTextField(pdf, kColumns[i], group, false, 0, 50 + 125 * i, 50 + 30 * (row % kRowsOfAPage),
                           120, 20);
    }
  }
  rbpdfEndPage(pdf);
}

bool fillFields(IPDF* pdf, int rows) {
  for (int row = 0; row < rows; ++row) {
    for (const char* column : kColumns) {
      const std::string name = std::to_string(row) + "." + column;
      if (!rbpdfSetTextFieldValueExA(pdf, rbpdfFindFieldA(pdf, name.c_str()), name.c_str())) return false;
    }
  }
  return true;
}

double measure(int fields) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Helvetica", 0, 11, false, cp1252);  // reads the font folders, which is not measured
  bool isWritten = false;
  const double time = seconds([&] {
    makeFields(pdf, fields / kFieldsOfARow);
    isWritten = fillFields(pdf, fields / kFieldsOfARow) && rbpdfFlattenForm(pdf) && rbpdfCloseFile(pdf);
  });
  rbpdfDeleteInstance(pdf);
  return isWritten ? time : -1;
}

}  // namespace

int main() { return growsInLine("fields", 1'000, measure) ? 0 : 1; }
