// Lines, paragraphs and fonts.
#include <string>

#include "tour.h"

namespace tour {
namespace {

void standardFonts(Tour& tour) {
  const struct {
    const char* font;
    uint32_t style;
    const char* text;
  } lines[] = {
      {"Helvetica", fsRegular, "Helvetica is one of the fonts that every reader has,"},
      {"Helvetica", fsBold, "also in bold."},
      {"Times", fsRegular, "Times: “quoted”, 100 €, Größe, façade,"},
      {"Times", uint32_t{fsItalic} | fsUnderlined, "in italics and underlined."},
      {"Courier", fsRegular, "Courier   keeps   its   columns."},
  };
  tour.section(695, "Line by line");
  // The leading is the step from one added line to the next, so the five lines take 4 * 24 = 96
  // points from the first to the last. The font may change between them.
  tour.pdf.call("SetLeading", 24.0);
  tour.pdf.call("BeginContinueText", kLeft, 665.0);
  for (const auto& line : lines) {
    tour.setFont(line.font, line.style, 16, kInk);
    tour.pdf.call("AddContinueText", line.text);
  }
  tour.pdf.call("EndContinueText");
}

// Commands in the text change font and colour, and make lists.
void paragraphs(Tour& tour) {
  // Two columns of 229.5 points with a gap of 24 fill the width of 483.
  constexpr double kColumn = (kWidth - 24) / 2, kTop = 503, kHeight = 200;
  // The command takes the colour as a decimal number: kOrange is 240 + 128 * 256 + 32 * 65536,
  // which gives \FC[2130160].
  const auto color = [](int value) { return "\\FC[" + std::to_string(value) + "]"; };
  tour.section(520, "Formatted");
  tour.setFont("Times", fsRegular, 13, kInk);
  tour.pdf.call("SetLeading", 18.0);
  // A command holds until the next one of its kind, so the text itself goes back to Times-Roman
  // and to kInk after the word. The raw strings keep the backslashes as they are.
  tour.pdf.call("WriteFTextEx", kLeft, kTop, kColumn, kHeight, taJustify,
                "Paragraphs are broken into lines at spaces and hyphens, justified or aligned, and continued "
                "in the next column or on the next page when their rectangle is full. A word can be "
                R"(\FT[Times-Bold]bold\FT[Times-Roman], )" +
                    color(kOrange) + "coloured" + color(kInk) +
                    R"(, \ul#underlined\ul# or \st#struck out\st#, and all of this is one call.)");
  tour.pdf.call(
      "WriteFTextEx", kRight - kColumn, kTop + 18, kColumn, kHeight, taLeft,
      R"(\LI[5,1001]Lists have numbers or bullets.\EL#\LI[5,1002]An item of several lines keeps its )"
      R"(indent from the first of them to the last.\EL#\LI[5,1003]They nest six levels deep.\EL#)");
}

void effects(Tour& tour) {
  const Value& pdf = tour.pdf;
  tour.section(340, "Stroked, spaced, slanted");
  tour.panel({kLeft, 80}, kWidth, 240);
  tour.setFont("Helvetica", fsBold, 64, PDF_WHITE);
  tour.setLine(1.5, kBlue);
  // The letters are filled in white and outlined with the blue line set just before. The mode is
  // put back afterwards, or the texts that follow would be outlined too.
  pdf.call("SetTextDrawMode", dmFillStroke);
  pdf.call("WriteText", kLeft + 28, 244.0, "Outlines");
  pdf.call("SetTextDrawMode", dmNormal);

  tour.setFont("Helvetica", fsRegular, 18, kOrange);
  pdf.call("SetCharacterSpacing", 14.0);
  pdf.call("WriteText", kLeft + 30, 204.0, "ROOM TO BREATHE");
  // The spacing would otherwise stay in force for the shadow and the later texts.
  pdf.call("SetCharacterSpacing", 0.0);

  const Value slanted = tour.host.create("VidudiMatrixVeva");
  // Only the third and fourth numbers bend the text: a point 30 above the baseline lands 27 to the
  // right and 15 below it. So the shadow is upside down, half as high and slanted. It starts one
  // point below the upright text at 132.
  slanted.call("Constructor", 1.0, 0.0, 0.9, -0.5, kLeft + 28, 131.0);
  tour.setFont("Times", fsBold, 48, kLightGray);
  // The shadow is written first so that the text stands over it. Both share one font, and only the
  // fill colour changes between them.
  pdf.call("WriteTextMatrix", slanted, "Casts a shadow");
  pdf.call("SetFillColor", kInk);
  pdf.call("WriteText", kLeft + 28, 132.0, "Casts a shadow");
}

}  // namespace

// The three parts go down the page from 695, 520 and 340. Each sets its own fonts and, where it
// needs one, its own leading, so none relies on what the part before it left.
void drawText(Tour& tour) {
  standardFonts(tour);
  paragraphs(tour);
  effects(tour);
}

void drawFonts(Tour& tour) {
  const Value& pdf = tour.pdf;
  const struct {
    const char *font, *kind, *text;
    uint32_t style;
  } lines[] = {
      {"DejaVu Sans", "TrueType", "Ελληνικά, Русский, Tiếng Việt", fsRegular},
      {"DejaVu Serif", "TrueType, bold", "Zażółć gęślą jaźń", fsBold},
      {"C059", "OpenType, italic", "Příliš žluťoučký kůň", fsItalic},
      {"Droid Sans Fallback", "Chinese and Japanese", "你好，世界　こんにちは", fsRegular},
      {"DejaVu Sans", "From right to left", "שלום עולם", fsRegular},
  };
  tour.section(695, "Any text in Unicode");
  // Holds for the loop and is switched off after it, so the text written around the point below is
  // not affected.
  pdf.call("SetBidiMode", bmLeftToRight);
  double y = 655;
  for (const auto& line : lines) {
    tour.setFont("Helvetica", fsRegular, 9, kGray);
    pdf.call("WriteText", kLeft, y + 2, line.kind);
    // The label was written in gray, and the call that sets the sample font does not change the
    // colour.
    pdf.call("SetFillColor", kInk);
    pdf.call("SetFont", line.font, line.style, 22.0, kEmbedded, cpUnicode);
    pdf.call("WriteText", kLeft + 120, y, line.text);
    // Five rows from 655 put the last one at 487, clear of the heading at 430.
    y -= 42;
  }
  pdf.call("SetBidiMode", bmNone);

  tour.section(430, "At any angle");
  // This gives 24 directions. 360 is left out because it would fall on 0 again, and the eight
  // multiples of 45 are orange.
  for (int angle = 0; angle < 360; angle += 15) {
    tour.setTitleFont(16, angle % 45 == 0 ? kOrange : kBlue);
    // The 58 keeps the beginnings of the texts away from the common centre, where they would run
    // into each other.
    pdf.call("WriteAngleText", "around a point", angle, kLeft + kWidth / 2, 245.0, 58.0, 0.0);
  }
}

}  // namespace tour
