/*
 * Gives the tour its look by turning a few styles into calls on the document. The font, colours,
 * line and leading that a method sets stay set in the document, so a caller chooses its own again
 * after section, paragraph, panel or listing. Text is painted in the fill colour, which is why the
 * font methods set both.
 */
#include "tour.h"

namespace tour {

void Tour::setFont(const char* name, uint32_t style, double size, int color) const {
  pdf.call("SetFont", name, style, size, kNotEmbedded, cp1252);
  pdf.call("SetFillColor", color);
}

void Tour::setTitleFont(double size, int color) const {
  pdf.call("SetFont", "P052", fsRegular, size, kEmbedded, cpUnicode);
  pdf.call("SetFillColor", color);
}

void Tour::setLine(double width, int color) const {
  pdf.call("SetLineWidth", width);
  pdf.call("SetStrokeColor", color);
}

void Tour::writeRight(double right, double y, const std::string& text) const {
  // The width is measured in the current font, so the caller sets the font first.
  pdf.call("WriteText", right - pdf.call("GetTextWidth", text).number(), y, text);
}

void Tour::section(double y, const char* text) const {
  setFont("Helvetica", fsBold, 10, kBlue);
  pdf.call("WriteText", kLeft, y, text);
  setLine(0.5, kLightGray);
  // The rule begins 8 points after the heading, measured in the font set above.
  pdf.call("MoveTo", kLeft + pdf.call("GetTextWidth", text).number() + 8, y + 3);
  pdf.call("LineTo", kRight, y + 3);
  pdf.call("StrokePath");
}

void Tour::paragraph(Point topLeft, double width, const std::string& text) const {
  setFont("Helvetica", fsRegular, 11, kInk);
  pdf.call("SetLeading", 16.0);
  // The height equals the y of the top, so the rectangle reaches down to the lower edge of the
  // page.
  pdf.call("WriteFTextEx", topLeft.x, topLeft.y, width, topLeft.y, taLeft, text);
}

void Tour::panel(Point bottomLeft, double width, double height) const {
  pdf.call("SetFillColor", kPaper);
  pdf.call("RoundRect", bottomLeft.x, bottomLeft.y, width, height, 8.0, fmFill);
}

void Tour::listing(Point bottomLeft, double width, double height, const std::string& text) const {
  // The panel comes first, as it lies under the text and changes the fill colour.
  panel(bottomLeft, width, height);
  setFont("Courier", fsRegular, 10, kInk);
  pdf.call("SetLeading", 20.0);
  pdf.call("WriteFTextEx", bottomLeft.x + 16, bottomLeft.y + height - 10, width - 32, height, taLeft, text);
}

}  // namespace tour
