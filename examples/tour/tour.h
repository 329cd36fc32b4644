// What the chapters of the tour share. `pdf.call("Name", ...)` is what a script writes as pdf.Name(...), and
// a constant such as fmFill is its VaveraZuri.kfmFill. Lengths are points, from the lower left corner.
#pragma once

#include <string>

#include "host/script.h"
#include "public/constants.h"

namespace tour {

using namespace Vidudi::constants;
using script::Value;

constexpr int rgb(int red, int green, int blue) { return red | green << 8 | blue << 16; }
constexpr int kInk = rgb(16, 32, 64), kBlue = rgb(32, 96, 176), kOrange = rgb(240, 128, 32);
constexpr int kPaper = rgb(240, 244, 248), kGray = rgb(96, 108, 128), kLightGray = rgb(196, 204, 216);

constexpr double kLeft = 56, kRight = 539, kWidth = kRight - kLeft;
constexpr int kNoParent = -1;
constexpr bool kEmbedded = true, kNotEmbedded = false;

struct Point {
  double x, y;
};

// A document of the script, and the tour's way of writing in it.
struct Tour {
  script::Host& host;
  Value pdf;

  // One of the standard fonts, which every reader has.
  void setFont(const char* name, uint32_t style, double size, int color) const;
  void setTitleFont(double size, int color) const;
  void setLine(double width, int color) const;
  void writeRight(double right, double y, const std::string& text) const;
  // A small heading across the page.
  void section(double y, const char* text) const;
  void paragraph(Point topLeft, double width, const std::string& text) const;
  void panel(Point bottomLeft, double width, double height) const;
  // Text of a fixed pitch on a panel.
  void listing(Point bottomLeft, double width, double height, const std::string& text) const;
};

void drawFlower(Tour& tour, Point centre, double radius, int color);

// The chapters. Each fills the open page below its heading.
void drawText(Tour& tour);
void drawFonts(Tour& tour);
void drawPaths(Tour& tour);
void drawPaints(Tour& tour);
void drawPictures(Tour& tour);
void drawMetafiles(Tour& tour);
void drawComments(Tour& tour);
void drawForm(Tour& tour);
void drawImports(Tour& tour);
void drawReading(Tour& tour);
void drawProtection(Tour& tour);
void drawKeeping(Tour& tour);

}  // namespace tour
