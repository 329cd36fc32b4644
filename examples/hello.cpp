// The smallest program: one page with a text and a square, written to hello.pdf.
#include <cstdio>

#include "api/rbpdf.h"

using namespace Vidudi;

int main() {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfSetOnErrorProc(pdf, nullptr, [](const void*, int32_t, const char* message, int32_t type) {
    std::fprintf(stderr, "%s\n", message);
    return type == E_WARNING ? 0 : 1;  // stop at the first error
  });
  rbpdfCreateNewPDFWfile(pdf, "hello.pdf");
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Helvetica", fsItalic, 24, false, cp1252);
  rbpdfWriteTextA(pdf, 50, 780, "Hello", 5);
  rbpdfSetFillColor(pdf, PDF_RED);
  rbpdfRectangle(pdf, 50, 700, 50, 50, fmFill);
  rbpdfEndPage(pdf);
  const bool isSaved = rbpdfCloseFile(pdf);
  rbpdfDeleteInstance(pdf);
  return isSaved ? 0 : 1;
}
