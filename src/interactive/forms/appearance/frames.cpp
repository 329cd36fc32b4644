/*
 * Writes the PDF operators for a widget's background, border line and bevels. The public functions
 * choose the colours for the pressed or unpressed state, open a graphics state with Begin, pass
 * the work to a helper that branches on the border style, and close the state with End. The
 * helpers draw through FramePen, which holds the stream, the box and the border width and turns
 * margins into paths. Paint order matters, since later shapes cover earlier ones: background, then
 * bevels, then border line.
 */
#include "interactive/forms/appearance/frames.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numbers>
#include <optional>
#include <utility>

#include "foundation/math/color.h"
#include "interactive/forms/fields/field_tree.h"
#include "objects/color/color_operator.h"

namespace Vidudi {
namespace {

using DEDIRO::CStream;
using DEDIRO::Point;

struct Color {
  uint32_t value = 0;
  int32_t space = esDeviceGray;
};
using Paintable = std::optional<Color>;

constexpr Color kBlack{0};
constexpr Color kMidGray{0x80};
constexpr Color kLightGray{0xC0};
constexpr Color kWhite{0xFF};

constexpr double kThinnestBorder = 0.01;
constexpr uint8_t kShadow = 50;
constexpr uint8_t kRoundShadow = 65;
constexpr uint8_t kButtonShadow = 75;

Paintable colorOf(uint32_t value, int32_t space) {
  return value == NO_COLOR ? Paintable() : Color{value, space};
}
Paintable backgroundOf(const CPDFField& field) { return colorOf(field.backColor, field.backColorSpace); }
Paintable borderOf(const CPDFField& field) { return colorOf(field.borderColor, field.borderColorSpace); }

// The background in shadow, or the substitute when there is none. Ink darkens by getting more.
Color shadowOf(const CPDFField& field, uint8_t amount, Color substitute) {
  const Paintable color = backgroundOf(field);
  if (!color) return substitute;
  if (color->space != esDeviceCMYK) return {DEDIRO::DarkenColor(color->value, amount), color->space};
  // CMYK has black in the lowest byte, and that byte alone grows. The cap keeps it from carrying
  // into the next ink: with an amount of 50, 0x20 becomes 0x52, while 0xE0 ends at 0xFF.
  const uint32_t black = std::min<uint32_t>((color->value & 0xFF) + amount, 0xFF);
  return {(color->value & ~0xFFu) | black, esDeviceCMYK};
}

bool hasBorderLine(const CPDFField& field) { return field.border.width > kThinnestBorder && borderOf(field); }
// Bevels need no colour of their own.
bool hasBorder(const CPDFField& field) {
  return hasBorderLine(field) || (field.border.width > kThinnestBorder && field.border.HasBevels());
}

struct Bevels {
  Color upperLeft;
  Color lowerRight;
};

Bevels insetBevels(Press press) {
  return press == Press::Up ? Bevels{kMidGray, kLightGray} : Bevels{kBlack, kWhite};
}

// Draws the parts of one frame.
class FramePen {
 public:
  FramePen(CStream& out, const CPDFField& field, BoxSize size)
      : out_(out), field_(field), w_(size.width), h_(size.height), bw_(field.border.width) {}

  void Begin() { out_.Printf("q\n%f w\n", bw_); }
  void End() { out_.Write("Q\n"); }

  Box Inset(double margin) const { return {margin, margin, w_ - margin, h_ - margin}; }

  void FillBox(Paintable color) {
    if (!color) return;
    rectangle(0, color, {});
  }
  // A stroke is centred on its path, so the path runs half a line width inside the box. With a
  // width of 2 and a box of 100 by 20 it is 1 1 98 18, and the line covers the outer 2 units.
  void BorderBox(Paintable fill) { rectangle(bw_ / 2, fill, borderOf(field_)); }
  void BorderLine(Point from, Point to) {
    select({}, borderOf(field_));
    line(from, to);
    out_.Write("S\n");
  }
  // Has to be called before the border is stroked. The pattern then stays set until End, so the
  // dividers of a comb field are dashed too.
  void DashIfWanted() {
    if (field_.border.style == bsDashed) out_.Printf("[%f %f]0 d\n", 3 * bw_, 3 * bw_);
  }
  // Both shapes are bands that lie between one and two border widths from the edge, just inside
  // the line. They meet in diagonals at the lower left and upper right corners.
  void BoxBevels(const Bevels& shades) {
    const double a = bw_;
    const double b = 2 * bw_;
    polygon(shades.upperLeft, {{a, a}, {a, h_ - a}, {w_ - a, h_ - a}, {w_ - b, h_ - b}, {b, h_ - b}, {b, b}});
    polygon(shades.lowerRight,
            {{w_ - a, h_ - a}, {w_ - a, a}, {a, a}, {b, b}, {w_ - b, b}, {w_ - b, h_ - b}});
  }
  // None when the lines would leave no room between them.
  void Dividers(int32_t cells) {
    // A box 100 wide with 4 cells gives a step of 25 and lines at 25, 50 and 75. They take the
    // stroke colour that BorderBox has set, so the border comes first.
    const double step = w_ / cells;
    if (step < std::max(bw_, 0.5) || cells > kMostCells) return;
    for (int32_t i = 1; i < cells; ++i) line({i * step, bw_ / 2}, {i * step, h_ - bw_ / 2});
    out_.Write("S\n");
  }

  // `margin` is the distance from the largest circle in the box.
  void Circle(double margin, Paintable fill, Paintable stroke) {
    if (!fill && !stroke) return;
    select(fill, stroke);
    arc(margin, 0, 4);
    out_.Write(paintOperator(fill, stroke));
  }
  void RoundBevels(const Bevels& shades) {
    // Angles run counterclockwise from the right, so 45 to 225 degrees is the upper left half. At
    // 1.5 widths from the edge the stroke covers the ring between one and two widths, as the bands
    // of BoxBevels do. S leaves the arcs open; closing them would draw a line across the circle.
    for (const auto& [color, start] : {std::pair(shades.upperLeft, 45), std::pair(shades.lowerRight, 225)}) {
      select({}, color);
      arc(1.5 * bw_, start, 2);
      out_.Write("S\n");
    }
  }

 private:
  static constexpr int32_t kMostCells = 30000;  // more than the largest page can show

  static const char* paintOperator(Paintable fill, Paintable stroke) {
    return !stroke ? "f\n" : fill ? "b\n" : "s\n";
  }
  // Has to run before a path is begun: PDF allows no colour operators between the construction of
  // a path and its painting.
  void select(Paintable fill, Paintable stroke) {
    if (fill) WriteColorOp(out_, fill->value, fill->space, Paint::Fill);
    if (stroke) WriteColorOp(out_, stroke->value, stroke->space, Paint::Stroke);
  }
  void line(Point from, Point to) { out_.Printf("%.2f %.2f m\n%.2f %.2f l\n", from.x, from.y, to.x, to.y); }
  void rectangle(double margin, Paintable fill, Paintable stroke) {
    if (!fill && !stroke) return;
    select(fill, stroke);
    out_.Printf("%.2f %.2f %.2f %.2f re\n", margin, margin, w_ - 2 * margin, h_ - 2 * margin);
    out_.Write(paintOperator(fill, stroke));
  }
  void polygon(Color color, std::initializer_list<Point> points) {
    select(color, {});
    // The points must be taken by reference, because the first one, which starts the path with
    // "m", is recognised by its address.
    for (const Point& point : points) {
      out_.Printf("%.2f %.2f %s\n", point.x, point.y, &point == points.begin() ? "m" : "l");
    }
    out_.Write("f\n");
  }
  void arc(double margin, double startDegrees, int quarters) {
    constexpr double kHandle = 0.5522847498;  // of a Bezier curve that is a quarter of a circle
    const double radius = std::min(w_, h_) / 2 - margin;
    const double angle = startDegrees * std::numbers::pi / 180;
    const Point center{w_ / 2, h_ / 2};
    Point from{radius * std::cos(angle), radius * std::sin(angle)};
    out_.Printf("%.3f %.3f m\n", center.x + from.x, center.y + from.y);
    for (int i = 0; i < quarters; ++i) {
      // A quarter turn takes x, y to -y, x. Relative to the centre, either end point is also the
      // direction of the tangent at the other, which gives the handles: from 10, 0 to 0, 10 they
      // are 10, 5.52 and 5.52, 10.
      const Point to{-from.y, from.x};
      out_.Printf("%.3f %.3f %.3f %.3f %.3f %.3f c\n", center.x + from.x + kHandle * to.x,
                  center.y + from.y + kHandle * to.y, center.x + to.x + kHandle * from.x,
                  center.y + to.y + kHandle * from.y, center.x + to.x, center.y + to.y);
      from = to;
    }
  }

  CStream& out_;
  const CPDFField& field_;
  double w_;
  double h_;
  double bw_;
};

// `fill` arrives already shaded when the widget is pressed. A style that is not listed draws
// nothing, not even the background.
Box drawBorderedBox(FramePen& pen, const CPDFField& field, BoxSize size, Press press, Paintable fill) {
  const double width = field.border.width;
  switch (field.border.style) {
    case bsSolid:
    case bsDashed:
      pen.DashIfWanted();
      pen.BorderBox(fill);
      if (combCells(field) > 1) pen.Dividers(combCells(field));
      return pen.Inset(width);
    case bsBevelled: {
      const Color shadow = shadowOf(field, kShadow, kLightGray);
      // The background keeps its own colour even when pressed; the swapped bevels show the press.
      pen.FillBox(backgroundOf(field));
      pen.BoxBevels(press == Press::Up ? Bevels{kWhite, shadow} : Bevels{shadow, kWhite});
      pen.BorderBox({});
      return pen.Inset(width);
    }
    case bsInset:
      pen.FillBox(fill);
      pen.BoxBevels(insetBevels(press));
      pen.BorderBox({});
      return pen.Inset(width);
    case bsUnderline:
      pen.FillBox(fill);
      pen.BorderLine({0, 0}, {size.width, 0});
      return pen.Inset(0);
    default:
      return pen.Inset(0);
  }
}

void drawBorderedCircle(FramePen& pen, const CPDFField& field, Press press) {
  const double margin = field.border.width / 2;
  const Paintable fill = press == Press::Up ? backgroundOf(field) : shadowOf(field, kShadow, kLightGray);
  switch (field.border.style) {
    case bsSolid:
    case bsUnderline:
    case bsDashed:
      pen.DashIfWanted();
      return pen.Circle(margin, fill, borderOf(field));
    case bsBevelled:
      pen.Circle(margin, fill, {});
      pen.RoundBevels(press == Press::Up ? Bevels{kWhite, shadowOf(field, kRoundShadow, kBlack)}
                                         : Bevels{kBlack, kWhite});
      return pen.Circle(margin, {}, borderOf(field));
    case bsInset:
      // When pressed, `fill` is never empty, so the background itself is tested: an inset circle
      // without one stays unfilled.
      if (backgroundOf(field)) pen.Circle(margin, fill, {});
      pen.RoundBevels(insetBevels(press));
      return pen.Circle(margin, {}, borderOf(field));
    default:
      return;
  }
}

// A press reaches this function through `shades` alone, which the bevelled style uses. The other
// styles, inset included, look the same in both states.
Box DrawShadedFrame(FramePen& pen, const CPDFField& field, BoxSize size, const Bevels& shades) {
  const double width = field.border.width;
  switch (field.border.style) {
    case bsSolid:
    case bsDashed:
      pen.DashIfWanted();
      pen.BorderBox(backgroundOf(field));
      return pen.Inset(width / 2);
    case bsBevelled:
    case bsInset:
      pen.FillBox(backgroundOf(field));
      pen.BoxBevels(field.border.style == bsInset ? insetBevels(Press::Up) : shades);
      pen.BorderBox({});
      return pen.Inset(width / 2);
    case bsUnderline:
      pen.FillBox(backgroundOf(field));
      pen.BorderLine({width / 2, width / 2}, {size.width - width, width / 2});
      return pen.Inset(0);
    default:
      return pen.Inset(0);
  }
}

}  // namespace

bool hasFrame(const CPDFField& field) { return backgroundOf(field) || hasBorderLine(field); }

Box DrawFieldFrame(CStream& out, const CPDFField& field, BoxSize size, Press press) {
  FramePen pen(out, field, size);
  const Paintable fill = press == Press::Up ? backgroundOf(field) : shadowOf(field, kShadow, kLightGray);
  Box inside = pen.Inset(0);
  // Nothing has been written so far, so a field without a frame gets no empty q and Q.
  if (!fill && !hasBorder(field)) return inside;
  pen.Begin();
  if (hasBorder(field)) {
    inside = drawBorderedBox(pen, field, size, press, fill);
  } else {
    pen.FillBox(fill);
  }
  pen.End();
  return inside;
}

// The content box is the whole box, whatever the border. Without a border, a press does not change
// the picture.
Box DrawRoundFieldFrame(CStream& out, const CPDFField& field, BoxSize size, Press press) {
  FramePen pen(out, field, size);
  pen.Begin();
  if (hasBorder(field)) {
    drawBorderedCircle(pen, field, press);
  } else {
    pen.Circle(0, backgroundOf(field), {});
  }
  pen.End();
  return pen.Inset(0);
}

Box DrawButtonFrame(CStream& out, const CPDFField& field, BoxSize size, Press press) {
  FramePen pen(out, field, size);
  Box inside = pen.Inset(0);
  if (!hasFrame(field)) return inside;
  const Color shadow = shadowOf(field, kButtonShadow, kLightGray);
  pen.Begin();
  // A button needs a border colour even for its bevels, whereas DrawFieldFrame also accepts bevels
  // alone.
  if (hasBorderLine(field)) {
    inside = DrawShadedFrame(pen, field, size,
                             press == Press::Up ? Bevels{kWhite, shadow} : Bevels{shadow, kWhite});
  } else {
    pen.FillBox(backgroundOf(field));
  }
  pen.End();
  return inside;
}

void drawCross(CStream& out, const CPDFField& field, BoxSize size) {
  // Keeps the ends one unit off the border and at least 2 from the edge: a border of 3 gives 4, no
  // border gives 2.
  const double low = std::max(field.border.width + 1.0, 2.0);
  const double right = size.width - low;
  const double top = size.height - low;
  out.Write("q\n1 w\n");
  WriteColorOp(out, field.textColor == NO_COLOR ? 0 : field.textColor, field.textColorSpace, Paint::Stroke);
  out.Printf("%.2f %.2f m\n%.2f %.2f l\n", low, low, right, top);
  out.Printf("%.2f %.2f m\n%.2f %.2f l\nS\nQ\n", low, top, right, low);
}

}  // namespace Vidudi
