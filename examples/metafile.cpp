// Turns an enhanced metafile into a PDF of one page, in the proportions of the picture.
//
//   metafile chart.emf chart.pdf
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "api/rbpdf.h"

namespace {

constexpr double kLongSide = 720;  // points
constexpr double kLeastSide = 3;   // of a page
constexpr int kFrameDpi = 2540;    // as fine as a frame is told

// The frame has the proportions that the author saw: the pixels of a metafile need not be square.
bool measure(IPDF* pdf, const char* in, Vidudi::TIntRect& bounds) {
  rbpdfSetEMFFrameDPI(pdf, kFrameDpi, kFrameDpi);
  rbpdfSetMetaConvFlags(pdf, Vidudi::mfUseRclFrame);
  if (!rbpdfGetLogMetafileSize(pdf, in, &bounds)) return false;
  rbpdfSetMetaConvFlags(pdf, Vidudi::mfDefault);
  const bool hasFrame = bounds.Right > bounds.Left && bounds.Bottom > bounds.Top;
  return hasFrame || rbpdfGetLogMetafileSize(pdf, in, &bounds);
}

bool convert(IPDF* pdf, const char* in, const char* out) {
  Vidudi::TIntRect bounds;
  if (!measure(pdf, in, bounds)) return false;
  const double across = std::abs(1.0 * bounds.Right - bounds.Left);
  const double down = std::abs(1.0 * bounds.Bottom - bounds.Top);
  const double scale = kLongSide / std::max({across, down, 1.0});
  const double width = std::max(across * scale, kLeastSide), height = std::max(down * scale, kLeastSide);

  return rbpdfCreateNewPDFWfile(pdf, out) && rbpdfSetPageWidth(pdf, width) &&
         rbpdfSetPageHeight(pdf, height) && rbpdfAppend(pdf) &&
         rbpdfInsertMetafile(pdf, in, 0, 0, width, height) && rbpdfEndPage(pdf) && rbpdfCloseFile(pdf);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) {
    std::fprintf(stderr, "usage: metafile IN.emf OUT.pdf\n");
    return EXIT_FAILURE;
  }
  IPDF* pdf = rbpdfCreateInstance();
  const bool isDone = convert(pdf, arguments[1], arguments[2]);
  if (!isDone) std::fprintf(stderr, "%s\n", rbpdfGetErrorMessage(pdf));
  rbpdfDeleteInstance(pdf);
  return isDone ? EXIT_SUCCESS : EXIT_FAILURE;
}
