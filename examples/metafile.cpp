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

struct Size {
  double across = 0, down = 0;

  bool HasArea() const { return across > 0 && down > 0; }
};

// As `flags` would place the picture.
bool measure(IPDF* pdf, const char* in, uint32_t flags, Size& size) {
  Vidudi::TIntRect bounds;
  rbpdfSetMetaConvFlags(pdf, flags);
  const bool isKnown = rbpdfGetLogMetafileSize(pdf, in, &bounds);
  rbpdfSetMetaConvFlags(pdf, Vidudi::mfDefault);
  if (isKnown)
    size = {std::abs(1.0 * bounds.Right - bounds.Left), std::abs(1.0 * bounds.Bottom - bounds.Top)};
  return isKnown;
}

// The pixels of a metafile need not be square. The frame, which the author saw, tells their shape: its size
// is known in pixels and in hundredths of a millimetre.
bool measureAsSeen(IPDF* pdf, const char* in, Size& size) {
  Size frame, framePixels;
  rbpdfSetEMFFrameDPI(pdf, kFrameDpi, kFrameDpi);
  if (!measure(pdf, in, Vidudi::mfUseRclFrame, frame) ||
      !measure(pdf, in, Vidudi::mfRclFrameEx, framePixels) || !measure(pdf, in, Vidudi::mfDefault, size)) {
    return false;
  }
  if (frame.HasArea() && framePixels.HasArea()) {
    size.across *= frame.across / framePixels.across;
    size.down *= frame.down / framePixels.down;
  }
  return true;
}

bool convert(IPDF* pdf, const char* in, const char* out) {
  Size size;
  if (!measureAsSeen(pdf, in, size)) return false;
  const auto [across, down] = size;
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
