// A whole file is merged twice, as pages and as scaled templates, and the document is written.
//
// Input that does not begin with "%" is a list of objects, each ended by "endobj", and gets a sound table:
// otherwise most changes would end at the cross-reference data.
#include <string>
#include <string_view>
#include <vector>

#include "../support/small_pdf.h"
#include "api/rbpdf.h"

using namespace Vidudi;

namespace {

std::string fileOf(std::string_view text) {
  constexpr std::string_view kEnd = "endobj";
  if (text.starts_with('%')) return std::string(text);
  std::vector<std::string> objects;
  for (size_t end; (end = text.find(kEnd)) != std::string_view::npos; text.remove_prefix(end + kEnd.size())) {
    objects.emplace_back(text.substr(0, end));
  }
  return SmallPdf(objects, std::string(text));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string file = fileOf({reinterpret_cast<const char*>(data), size});
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfSetUseSystemFonts(pdf, false);
  rbpdfSetCompressionLevel(pdf, clNone);
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  for (const uint32_t flags : {uint32_t{ifImportAsPage}, uint32_t{ifPrepareForPDFA}}) {
    if (rbpdfOpenImportBuffer(pdf, file.data(), static_cast<uint32_t>(file.size()), ptOpen, "") < 0) break;
    TPDFNamedDest dest;
    rbpdfGetInNamedDest(pdf, 0, &dest);
    rbpdfSetImportFlags(pdf, ifImportAll | flags);
    rbpdfImportPDFFile(pdf, rbpdfGetPageCount(pdf) + 1, 0.5, 2);
  }
  rbpdfCloseFile(pdf);
  rbpdfDeleteInstance(pdf);
  return 0;
}
