/*
 * Paths, text, images and shadings become PDF operators here, with as few changes of state as
 * possible. A path or text whose pattern has a background is first drawn in that solid colour by a
 * call to the same method, then again with the pattern. The remembered state mirrors the graphics
 * state of the page and is pushed and popped together with q and Q. Whatever is not text first
 * closes an open text object, since PDF allows neither paths nor q inside one.
 */
#include "metafile/playback/output.h"

#include <array>
#include <cmath>
#include <utility>

#include "foundation/math/color.h"

namespace Vidudi::emf {
namespace {

// Takes over a value that is new to the content.
template <class Value>
bool differs(std::optional<Value>& written, const Value& value) {
  // An empty optional equals no value, so the first use of a setting is always written. After true
  // the caller must write the operator, because the value already counts as in effect.
  if (written == value) return false;
  written = value;
  return true;
}

}  // namespace

bool isInvertibleAsWritten(const Matrix& m) {
  // A scale of 0.000004 becomes 0 here, so a matrix with it in a and d is refused although its
  // exact determinant is not 0.
  const auto written = [](double value) { return std::round(value * 1e5); };
  const double determinant = written(m.a) * written(m.d) - written(m.b) * written(m.c);
  // One infinity or NaN among the terms makes the sum not finite, so a single test covers the
  // offsets too.
  return determinant != 0 && std::isfinite(determinant + m.e + m.f);
}

// Once something can be seen, no more need be measured.
void TEMFOutput::mark(std::span<const Point> points) {
  // The result only rises: a later drawing inside lifts OutsidePicture, while one outside takes
  // nothing back.
  if (marks_ == Marks::InPicture) return;
  TBounds bounds;
  for (const Point& point : points) bounds.Add(point);
  marks_ = bounds.Touches(picture_) ? Marks::InPicture : Marks::OutsidePicture;
}

void TEMFOutput::Fill(const CPathBuffer& path, const Ink& ink, InsideRule rule) {
  // The ink from Below has no background of its own, so this goes one level deep.
  if (ink.background) Fill(path, ink.Below(), rule);
  EndText();
  mark(path.points);
  writeInk(ink, Paint::Fill);
  WritePathAndPaint(path, out_, rule == InsideRule::EvenOdd ? "f*" : "f");
}

void TEMFOutput::Stroke(const CPathBuffer& path, const LineStyle& style) {
  if (style.ink.background) Stroke(path, style.Below());
  EndText();
  mark(path.points);
  writeLineState(style);
  WritePathAndPaint(path, out_, "S");
}

void TEMFOutput::Outline(const CPathBuffer& path, const LineStyle& style) {
  if (style.ink.background) Outline(path, style.Below());
  EndText();
  mark(path.points);
  writeLineState(style);
  WritePathAndPaint(path, out_, "s");
}

void TEMFOutput::FillAndOutline(const CPathBuffer& path, const Ink& ink, InsideRule rule,
                                const LineStyle& style) {
  // One operator cannot paint two layers each for area and line. The fill has to be complete
  // before the outline, or its background would cover the inner half of the line.
  if (ink.background || style.ink.background) {
    Fill(path, ink, rule);
    return Outline(path, style);
  }
  EndText();
  mark(path.points);
  writeInk(ink, Paint::Fill);
  writeLineState(style);
  WritePathAndPaint(path, out_, rule == InsideRule::EvenOdd ? "b*" : "b");
}

void TEMFOutput::ShowText(const TextStyle& style, const Matrix& m, std::string_view codes) {
  if (style.fill.background || style.outline.ink.background) {
    // An ink without a background stays as it is in the copy, so the lower layer is a whole text
    // with both its fill and outline.
    TextStyle below = style;
    below.fill = style.fill.Below();
    below.outline = style.outline.Below();
    ShowText(below, m, codes);
  }
  const double length = style.size * static_cast<double>(codes.size());  // at most
  // A generous box around the baseline: 10 bytes at size 12 reach from 0 to 120 across and from
  // -12 to 12 in height, before the matrix applies.
  mark(std::array{m.apply(0, -style.size), m.apply(length, -style.size), m.apply(0, style.size),
                  m.apply(length, style.size)});
  if (!std::exchange(isInText_, true)) out_.Write("BT\n");
  // PDF allows these operators inside a text object, so a new colour or font need not end it.
  writeTextState(style);
  // Tm replaces the text matrix, so a run does not depend on where the last one ended.
  out_.PrintfMem("%f %f %f %f %.2f %.2f Tm\n[(", m.a, m.b, m.c, m.d, m.e, m.f);
  out_.Write(codes);
  out_.Write(")]TJ\n");
}

void TEMFOutput::EndText() {
  if (std::exchange(isInText_, false)) out_.Write("ET\n");
}

void TEMFOutput::PlaceImage(DEDIRO::CBaseResource& image, const Matrix& m,
                            std::optional<uint32_t> stencilColor, DEDIRO::CBaseResource* opacity) {
  EndText();
  // An image fills the unit square, which the matrix takes to its place.
  mark(std::array{m.apply(0, 0), m.apply(1, 0), m.apply(0, 1), m.apply(1, 1)});
  out_.Write("q\n");
  if (opacity) out_.PrintfMem("%s gs\n", nameOf(*opacity));
  // Not writeInk, which would remember the colour as in effect although the Q below undoes it.
  if (stencilColor) writeColor(*stencilColor, Paint::Fill);
  out_.PrintfMem("%f %f %f %f %f %f cm\n%s Do\nQ\n", m.a, m.b, m.c, m.d, m.e, m.f, nameOf(image));
}

void TEMFOutput::PaintShading(DEDIRO::CBaseResource& shading, const CPathBuffer& area) {
  EndText();
  mark(area.points);
  out_.Write("q\n");
  // The area becomes the clip and is not painted itself; sh then fills all of that clip, and Q
  // lifts it.
  WritePathAndPaint(area, out_, "W n");
  out_.PrintfMem("%s sh\nQ\n", nameOf(shading));
}

void TEMFOutput::SaveState(uint64_t clipNumber) {
  EndText();
  // Copied before the clip number changes, so that RestoreState brings back the number of the
  // outer level. With 0 the new level keeps that number.
  saved_.push_back(written_);
  if (clipNumber != 0) written_.clipNumber = clipNumber;
  out_.Write("q\n");
}

void TEMFOutput::RestoreState() {
  // Without this a surplus call would write a Q for a q that this object never wrote.
  if (saved_.empty()) return;
  EndText();
  // Q undoes all that was set since the q. If red was in effect before and blue inside, red counts
  // as written again.
  written_ = std::move(saved_.back());
  saved_.pop_back();
  out_.Write("Q\n");
}

void TEMFOutput::RestoreAll() {
  while (!saved_.empty()) RestoreState();
}

// In PDF a clip can only get narrower until the next Q, so a level should be saved before this if
// the old clip is needed again.
void TEMFOutput::Clip(const CClipRegion& region) {
  EndText();
  region.WriteClipPath(out_);
}

void TEMFOutput::writeInk(const Ink& ink, Paint paint) {
  const bool fills = paint == Paint::Fill;
  if (!differs(fills ? written_.fill : written_.stroke, ink)) return;
  if (!ink.pattern) return writeColor(ink.color, paint);
  // The Pattern colour space must be selected before a pattern can be named.
  out_.PrintfMem(fills ? "/Pattern cs\n%s scn\n" : "/Pattern CS\n%s SCN\n", nameOf(*ink.pattern));
}

void TEMFOutput::writeColor(uint32_t color, Paint paint) {
  const bool isExtreme = color == kBlack || color == kWhite;
  if (isExtreme && colorKind_ == DEDIRO::esDeviceRGB && blackAndWhite_ == BlackAndWhite::AsColors) {
    out_.PrintfMem("%s %s\n", color == kBlack ? "0 0 0" : "1 1 1", paint == Paint::Fill ? "rg" : "RG");
    return;
  }
  WriteColorOp(out_, DEDIRO::RGBToColorSpace(color, colorKind_), colorKind_, paint);
}

void TEMFOutput::writeLineState(const LineStyle& style) {
  // An empty dash is written as well, as []0 d, which makes lines solid whatever the page had
  // left.
  if (differs(written_.dash, style.dash)) {
    out_.Write("[");
    for (const double& length : style.dash)
      out_.PrintfMem(&length == style.dash.data() ? "%f" : " %f", length);
    out_.Write("]0 d\n");
  }
  writeInk(style.ink, Paint::Stroke);
  if (differs(written_.cap, style.cap)) out_.PrintfMem("%d J\n", static_cast<int32_t>(style.cap));
  if (differs(written_.join, style.join)) out_.PrintfMem("%d j\n", static_cast<int32_t>(style.join));
  if (differs(written_.lineWidth, style.width)) out_.PrintfMem("%f w\n", style.width);
  // The limit has no effect on other joins, so it waits until a miter join needs it.
  if (style.join == LineJoin::Miter && differs(written_.miterLimit, style.miterLimit))
    out_.PrintfMem("%f M\n", style.miterLimit);
}

void TEMFOutput::writeTextState(const TextStyle& style) {
  // Clip mode paints nothing, so it needs neither of the two inks.
  if (style.mode == TextMode::Fill || style.mode == TextMode::FillAndStroke)
    writeInk(style.fill, Paint::Fill);
  if (style.mode == TextMode::Stroke || style.mode == TextMode::FillAndStroke) writeLineState(style.outline);
  if (differs(written_.textMode, style.mode)) out_.PrintfMem("%d Tr\n", static_cast<int32_t>(style.mode));
  if (differs(written_.scaling, style.scaling)) out_.PrintfMem("%f Tz\n", style.scaling);
  if (differs(written_.characterSpacing, style.characterSpacing))
    out_.PrintfMem("%f Tc\n", style.characterSpacing);
  // A style has no word spacing, but the page may have left one that would shift the text.
  if (differs(written_.wordSpacing, 0.0)) out_.Write("0 Tw\n");
  // Tf sets font and size together, so a change of either writes both.
  if (written_.font == style.font && written_.fontSize == style.size) return;
  written_.font = style.font;
  written_.fontSize = style.size;
  out_.PrintfMem("%s %f Tf\n", nameOf(*style.font), style.size);
}

}  // namespace Vidudi::emf
