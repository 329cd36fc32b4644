// In which direction the outlines of shapes run, which decides about the holes of what is filled together.
#include "drawn_page.h"

namespace {

// Fills small shapes inside larger squares and checks on the rendered page whether each one leaves
// a hole. The 8 shapes make the columns, and 4 coordinate modes with 2 directions each make the
// rows, which gives 64 cells. A mode changes the coordinates and rewrites the corner that it is
// given, so that the shape still lands in the same spot of the page.
struct Shape {
  const char* name;
  void (*draw)(IPDF*, double x, double y,
               double side);  // in a square, from its corner with the lowest numbers
};
const Shape kShapes[] = {
    {"rectangle", [](IPDF* p, double x, double y, double a) { rbpdfRectangle(p, x, y, a, a, fmNoFill); }},
    {"negative width",
     [](IPDF* p, double x, double y, double a) { rbpdfRectangle(p, x + a, y, -a, a, fmNoFill); }},
    {"round corners",
     [](IPDF* p, double x, double y, double a) { rbpdfRoundRect(p, x, y, a, a, 1, fmNoFill); }},
    {"elliptic corners",
     [](IPDF* p, double x, double y, double a) { rbpdfRoundRectEx(p, x, y, a, a, 1, 2, fmNoFill); }},
    {"ellipse", [](IPDF* p, double x, double y, double a) { rbpdfEllipse(p, x, y, a, a, fmNoFill); }},
    {"circle", [](IPDF* p, double x, double y,
                  double a) { rbpdfDrawCircle(p, x + a / 2, y + a / 2, a / 2, fmNoFill); }},
    {"chord", [](IPDF* p, double x, double y,
                 double a) { rbpdfDrawChord(p, x + a / 2, y + a / 2, a, a, 0, 360, fmNoFill); }},
    {"triangle", [](IPDF* p, double x, double y,
                    double a) { rbpdfTriangle(p, x, y, x + a / 2, y + 2 * a, x + a, y, fmNoFill); }},
};

// Each brings the square of a cell of the page to coordinates of its own.
struct Mode {
  const char* name;
  void (*enter)(IPDF*, double& x, double& y, double side);
};
const Mode kModes[] = {
    {"bottom-up", [](IPDF*, double&, double&, double) {}},
    {"top-down",
     [](IPDF* p, double&, double& y, double side) {
       rbpdfSetPageCoords(p, pcTopDown);
       y = 200 - y - side;
     }},
    {"turned",
     [](IPDF* p, double& x, double& y, double side) {
       rbpdfRotateCoords(p, 90, 200, 0);
       const double across = x;
       x = y;
       // The axes are turned about 200, 0, so a point x, y now lies at 200 - y, x on the page. The
       // cell's corner 7, 7 with side 6 becomes 7, 187, whose square covers 7 to 13 both ways
       // again.
       y = 200 - across - side;
     }},
    {"mirrored",
     [](IPDF* p, double& x, double&, double side) {
       rbpdfScaleCoords(p, -1, 1);
       // The square from 7 to 13 lies from -13 to -7 here, so its lowest corner comes from its
       // right edge.
       x = -x - side;
     }},
};

using Outlines = DrawnPage;

TEST_F(Outlines, RunOnThePageAsTheDrawDirectionSays) {
  constexpr int kCell = 25;
  constexpr double kOuter = 20, kInner = 6;
  for (int row = 0; const Mode& mode : kModes) {
    for (const int32_t direction : {ddClockwise, ddCounterClockwise}) {
      for (int column = 0; const Shape& shape : kShapes) {
        rbpdfSaveGraphicState(pdf);
        double x = column++ * kCell, y = row * kCell;
        rbpdfSetDrawDirection(pdf, ddCounterClockwise);
        rbpdfRectangle(pdf, x, y, kOuter, kOuter, fmNoFill);
        x += 7;
        y += 7;
        // The outer square must already be drawn, because its corner is meant in the untouched
        // coordinates of the page.
        mode.enter(pdf, x, y, kInner);
        rbpdfSetDrawDirection(pdf, direction);
        shape.draw(pdf, x, y, kInner);
        rbpdfClosePath(pdf, fmFill);
        // The next outer square counts from the bottom again.
        rbpdfSetPageCoords(pdf, pcBottomUp);
        rbpdfRestoreGraphicState(pdf);
      }
      ++row;
    }
  }
  Close();
  for (int cell = 0; cell < 64; ++cell) {
    // Under the winding rule a clockwise shape cancels the counterclockwise square around it.
    // Clockwise comes first in the list, so it has the even rows. The sample at 10 is the middle
    // of the inner square, which reaches from 7 to 13.
    const bool hasHole = cell / 8 % 2 == 0;
    EXPECT_TRUE(Shows(hasHole ? kWhite : kBlack, cell % 8 * kCell + 10, cell / 8 * kCell + 10))
        << kModes[cell / 16].name << ", " << kShapes[cell % 8].name;
    // At 3 there is the outer square alone, which shows that it was filled at all.
    EXPECT_TRUE(Shows(kBlack, cell % 8 * kCell + 3, cell / 8 * kCell + 3));
  }
}

}  // namespace
