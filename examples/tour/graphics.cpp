// Paths, colours, shadings, patterns and templates.
#include <cmath>
#include <numbers>

#include "tour.h"

namespace tour {
namespace {

// Draws the chapters on paths and on paints, and the flower that the cover uses too. The sections
// stand at fixed heights from the top of the page downwards. Colours, line styles and clips are
// state of the engine and last until they are set again or restored, so a section that clips or
// paints with a pattern does it between SaveGraphicState and RestoreGraphicState.
void shapes(Tour& tour) {
  const Value& pdf = tour.pdf;
  tour.section(695, "Shapes");
  tour.setLine(2, kInk);
  pdf.call("SetLineJoinStyle", jsRoundJoin);
  pdf.call("SetFillColor", kBlue);
  pdf.call("RoundRect", kLeft, 580.0, 90.0, 90.0, 12.0, fmFillStroke);
  pdf.call("Triangle", 316.0, 580.0, 416.0, 580.0, 366.0, 670.0, fmFillStroke);
  pdf.call("SetFillColor", kOrange);
  // The circle takes its radius and the pie its full width and height, so 45 and 90 give the same
  // size.
  pdf.call("DrawCircle", 234.0, 625.0, 45.0, fmFillStroke);
  pdf.call("DrawPie", 496.0, 625.0, 90.0, 90.0, 35.0, 325.0, fmFillStroke);
}

void curves(Tour& tour) {
  const Value& pdf = tour.pdf;
  constexpr double kPi = std::numbers::pi;
  tour.section(535, "Lines and curves");
  tour.panel({kLeft, 295}, kWidth, 220);
  pdf.call("SetLineCapStyle", csRoundCap);
  // Round caps add half the line width, 1.5, to both ends of a dash: 12 on and 8 off looks like 15
  // and 5. A dash of length 0 is nothing but its caps, a dot. The empty pattern is a solid line.
  const char* const dashes[] = {"", "12 8", "0 8", "16 7 0 7"};
  double y = 330;
  for (const char* dash : dashes) {
    tour.setLine(3, *dash ? kBlue : kOrange);
    pdf.call("SetLineDashPattern", dash, 0);
    pdf.call("MoveTo", 84.0, y);
    pdf.call("Bezier_1_2_3", 150.0, y + 150, 220.0, y - 80, 296.0, y + 70);
    pdf.call("StrokePath");
    y += 26;
  }
  // Otherwise the outline of the star would be drawn in the last pattern.
  pdf.call("ResetLineDashPattern");

  // A star of one line, filled by the even-odd rule.
  constexpr int kPoints = 11, kStep = 4;
  tour.setLine(1, kInk);
  pdf.call("SetFillColor", kOrange);
  for (int i = 0; i < kPoints; ++i) {
    const double angle = 2 * kPi * i * kStep / kPoints;
    pdf.call(i == 0 ? "MoveTo" : "LineTo", 428 + 90 * std::sin(angle), 403 + 90 * std::cos(angle));
  }
  // The line runs four times round the middle, an even number, which leaves the middle unfilled.
  pdf.call("ClosePath", fmFillStrokeEvOdd);
}

void inks(Tour& tour) {
  const Value& pdf = tour.pdf;
  constexpr int kTints = 10;
  constexpr double kSwatch = kWidth / kTints;
  const auto swatch = [&](int tint, double y) {
    pdf.call("Rectangle", kLeft + kSwatch * (tint - 1), y, kSwatch - 3, 27.0, fmFill);
  };
  tour.section(255, "The tints of cyan, magenta, yellow, black, and of a spot colour");
  pdf.call("SetColorSpace", csDeviceCMYK);
  for (int ink = 0; ink < 4; ++ink) {
    for (int tint = 1; tint <= kTints; ++tint) {
      // The full share for the ink of this row and 0 for the other three. In whole numbers the
      // tints run from 255 * 1 / 10 = 25 to 255.
      const auto amount = [&](int of) { return of == ink ? 255 * tint / kTints : 0; };
      pdf.call("SetFillColorEx", amount(0), amount(1), amount(2), amount(3));
      swatch(tint, 208 - 30 * ink);
    }
  }
  // From here on a colour is a single number, the amount of the spot ink. The orange in RGB stands
  // in for it where that ink is not at hand.
  pdf.call("SetExtColorSpace", pdf.call("CreateSeparationCS", "Tour Orange", esDeviceRGB, 0, kOrange));
  for (int tint = 1; tint <= kTints; ++tint) {
    pdf.call("SetFillColor", 255 * tint / kTints);
    swatch(tint, 80);
  }
}

void shadings(Tour& tour) {
  const Value& pdf = tour.pdf;
  tour.section(695, "Shadings, seen through text and through a circle");
  pdf.call("SaveGraphicState");
  // Some browsers know the outlines of embedded fonts only.
  pdf.call("SetFont", "Liberation Sans", fsBold, 100.0, kEmbedded, cp1252);
  // The letters are not painted but become the clip, so the shading shows only inside them. A clip
  // can only be narrowed, and restoring the state is the way out of it.
  pdf.call("SetTextDrawMode", dmClipping);
  pdf.call("WriteText", kLeft - 3, 590.0, "Sunset");
  pdf.call("ApplyShading",
           pdf.call("CreateAxialShading", kLeft, 0.0, 390.0, 0.0, 1.0, kOrange, kBlue, true, true));
  pdf.call("RestoreGraphicState");

  pdf.call("SaveGraphicState");
  pdf.call("DrawCircle", 489.0, 625.0, 50.0, fmNoFill);
  pdf.call("ClipPath", cmWinding, fmNoFill);
  // The inner circle is a point up and left of the middle, which makes the disc look like a lit
  // ball. The outer radius of 55 goes past the clip of 50.
  pdf.call("ApplyShading", pdf.call("CreateRadialShading", 470.0, 645.0, 0.0, 489.0, 625.0, 55.0, 0.8, kPaper,
                                    kBlue, true, true));
  pdf.call("RestoreGraphicState");
}

void hatching(Tour& tour) {
  const Value& pdf = tour.pdf;
  tour.section(535, "Patterns");
  pdf.call("SaveGraphicState");
  tour.setLine(1, kBlue);
  // The style is also the column: each square is 68 wide and the next begins 83 further on, so the
  // styles must have consecutive values.
  for (int style = spHorizontal; style <= spDiaCross; ++style) {
    pdf.call("ApplyPattern", pdf.call("CreateStdPattern", style, 1.0, 6.0, kBlue, kPaper), cmFill, 0);
    pdf.call("RoundRect", kLeft + 83 * style, 445.0, 68.0, 68.0, 8.0, fmFillStroke);
  }
  pdf.call("RestoreGraphicState");
}

}  // namespace

// One petal is stored; it is placed in turned coordinates, and lets the others shine through.
void drawFlower(Tour& tour, Point centre, double radius, int color) {
  const Value& pdf = tour.pdf;
  constexpr int kPetals = 12;
  const double breadth = 0.4 * radius;
  pdf.call("SaveGraphicState");
  // The petal lies in a box of its own, from 0 to radius and 0 to breadth; where it goes is
  // decided when it is placed.
  const Value petal = pdf.call("BeginTemplate", radius, breadth);
  pdf.call("SetFillColor", color);
  pdf.call("Ellipse", 0.0, 0.0, radius, breadth, fmFill);
  pdf.call("EndTemplate");

  const Value translucent = tour.host.create("VidudiExtGStateVeva");
  translucent.set("FillAlpha", 0.35);
  pdf.call("SetExtGState", pdf.call("CreateExtGState", translucent));
  // Puts the origin into the centre of the flower, as the petals are turned about 0, 0.
  pdf.call("TranslateCoords", centre.x, centre.y);
  for (int i = 0; i < kPetals; ++i) {
    // The turns add up, as nothing is restored inside the loop: 30 degrees, 60, and so on to 360.
    // Half the breadth downwards lays the petal evenly on its axis; with a radius of 150 it goes
    // from -30 to 30.
    pdf.call("RotateCoords", 360.0 / kPetals, 0.0, 0.0);
    pdf.call("PlaceTemplate", petal, 0.0, -breadth / 2, radius, breadth);
  }
  pdf.call("RestoreGraphicState");
}

void drawPaths(Tour& tour) {
  shapes(tour);
  curves(tour);
  inks(tour);
}

void drawPaints(Tour& tour) {
  shadings(tour);
  hatching(tour);
  tour.section(400, "One transparent template, on a layer that the reader can hide");
  // What is drawn before EndLayer belongs to the layer. The flower spans 78 to 378 in height,
  // between the heading and the footer.
  tour.pdf.call("BeginLayer", tour.pdf.call("CreateOCG", "Flower", true, true, oiView));
  drawFlower(tour, {kLeft + kWidth / 2, 228}, 150, kBlue);
  tour.pdf.call("EndLayer");
}

}  // namespace tour
