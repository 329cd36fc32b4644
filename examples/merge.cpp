// Joins PDF files: every page of every input, with its links, fields, bookmarks and attachments.
//
//   merge OUT IN...
#include <cstdio>

#include "api/rbpdf.h"
#include "write_beside.h"

using namespace Vidudi;

namespace {

// After a warning nothing is missing. Any other error ends the work.
int32_t onError(const void*, int32_t, const char* message, int32_t type) {
  std::fprintf(stderr, "%s\n", message);
  return type != E_WARNING;
}

bool merge(IPDF* pdf, const char* output, char** inputs) {
  rbpdfSetOnErrorProc(pdf, nullptr, onError);
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  if (!rbpdfCreateNewPDFWfile(pdf, nullptr)) return false;
  for (; *inputs; ++inputs) {
    if (rbpdfOpenImportFileWfile(pdf, *inputs, ptOpen, nullptr) < 0) return false;
    if (rbpdfImportPDFFile(pdf, rbpdfGetPageCount(pdf) + 1, 1.0, 1.0) < 0) return false;
  }
  return writeBeside(output,
                     [&](const char* path) { return rbpdfOpenOutputFile(pdf, path) && rbpdfCloseFile(pdf); });
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 3) {
    std::fprintf(stderr, "usage: merge OUT IN...\n");
    return 2;
  }
  IPDF* pdf = rbpdfCreateInstance();
  const bool isSaved = merge(pdf, arguments[1], arguments + 2);
  rbpdfDeleteInstance(pdf);
  return isSaved ? 0 : 1;
}
