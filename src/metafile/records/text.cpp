// The text records. Each is one run, drawn in a text space whose origin is the start of its baseline and
// whose unit is the logical one.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include "fontdriver/text/bidi.h"
#include "foundation/text/chars.h"
#include "foundation/text/encoding.h"
#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

// ETO_NO_RECT and ETO_SMALL_CHARS are looked at for small text only, where they decide how the
// record is laid out.
enum TextOption : uint32_t {
  ETO_OPAQUE = 0x2,
  ETO_CLIPPED = 0x4,
  ETO_GLYPH_INDEX = 0x10,
  ETO_NO_RECT = 0x100,
  ETO_SMALL_CHARS = 0x200,
  ETO_PDY = 0x2000,
};

// The alignments overlap in their bits, so mask first and compare afterwards. 6 contains the bit
// of TA_RIGHT but means centred, and 24 contains that of TA_BOTTOM but means the baseline.
enum TextAlign : uint32_t {
  TA_UPDATECP = 1,
  TA_RIGHT = 2,
  TA_CENTER = 6,  // also the mask of the horizontal alignment
  TA_TOP = 0,
  TA_BOTTOM = 8,
  TA_BASELINE = 24,  // also the mask of the vertical one
};

constexpr uint32_t GM_COMPATIBLE = 1;
constexpr Matrix kSlant = {.c = 0.2679491};  // 15 degrees

// What a record asks for, before a font is chosen. It is changed on the way: measure() empties the
// advances when the letters are to be placed without them.
struct Run {
  Point reference;
  uint32_t options = 0;
  bool isCompatible = false;  // the letters stand upright whichever way the axes point
  Rect rectangle = kNoRect;
  // Percent across, from the scale in the record. It counts only where the chosen font brings no
  // scaling of its own.
  double scaling = 100;
  double sizeByBounds = 0;
  std::u16string text = {};
  std::vector<int32_t> advances = {};  // one for each unit, or none
  bool hasNegativeScale = false;       // the record says that y grows upwards
};

// A run with its font, measured.
struct Layout {
  ChosenFont font;
  double scaling = 100;
  double characterSpacing = 0;
  double width = 0;
  Matrix matrix = {};  // from the text space to the output
};

std::u16string readText(const Record& record, uint64_t at, uint64_t count, uint64_t unitSize) {
  const Record units = record.Part(at, count * unitSize);
  std::u16string text(count, 0);
  for (size_t i = 0; i < count; ++i)
    text[i] =
        unitSize == 1 ? DEDIRO::WinAnsiToUnicode(units.Byte(i)) : static_cast<char16_t>(units.Half(2 * i));
  return text;
}

// Of pairs only the horizontal advance counts.
std::vector<int32_t> readAdvances(const Record& record, uint64_t at, uint64_t count, uint32_t options) {
  // Without an offset, or when the record is too short for all advances, there are none and the
  // widths of the font count.
  if (at == 0 || !record.Has(at, 4 * count)) return {};
  // Pairs take 8 bytes a unit. With ETO_PDY they need only fit, otherwise the flag is ignored.
  // Without it they are recognised by filling the record exactly: 5 units at offset 100 of 140
  // bytes are pairs, read in steps of 8.
  const bool hasPairs = options & ETO_PDY ? record.Has(at, 8 * count) : record.Size() - at == 8 * count;
  std::vector<int32_t> advances(count);
  for (size_t i = 0; i < count; ++i) advances[i] = record.Int(at + (hasPairs ? 8 : 4) * i);
  return advances;
}

// A glyph index may be 32 or less and still be a visible letter, so glyph runs are never blank.
bool isBlank(const Run& run) {
  return run.text.size() == 1 && !(run.options & ETO_GLYPH_INDEX) &&
         (run.text[0] <= u' ' || run.text[0] == 0xA0);
}

// Needs the font and scaling of the layout and a text that is not empty. Sets the width and leaves
// in run.advances just what WriteTextCodes shall use afterwards.
void measure(const Playback& play, Run& run, Layout& layout) {
  const auto widthOf = [&](std::u16string_view text) {
    const DRV_FONT::TextSpacing spacing{.scaling = static_cast<float>(layout.scaling)};
    return layout.font.font->GetTextWidth(text, layout.font.size, spacing);
  };
  // The single advance is taken as the width even with a stock font, because this comes before the
  // advances are dropped. Control characters are as wide as a space.
  if (isBlank(run)) {
    layout.width = run.advances.empty() ? widthOf(u" ") : run.advances[0];
    return;
  }
  if (play.dc.font.isStock || play.HasFlag(mfNoTextScaling)) run.advances.clear();
  if (run.advances.empty()) {
    layout.width = widthOf(run.text);
    return;
  }
  // The last advance is left out in favour of the letter's own width, so that the run ends with
  // its last letter. Advances of 10, 12 and 9 with a last letter of 7 give 29.
  const size_t last = run.text.size() - 1;
  layout.width =
      std::accumulate(run.advances.begin(), run.advances.end() - 1, widthOf(run.text.substr(last)));
  if (play.HasFlag(mfUseTextScaling) && last > 0) {
    // The difference to the natural width is shared among the gaps, one fewer than the units.
    // Scaling also acts on the spacing, hence the division: 29 instead of 25 with three letters is
    // 2 for each gap at 100 percent, and 4 at 50.
    layout.characterSpacing =
        (layout.width - widthOf(run.text)) / static_cast<double>(last) * 100 / layout.scaling;
    // The spacing now stands for the advances. Keeping both would move the letters twice.
    run.advances.clear();
  }
}

// From the text space to logical units. Moves the current position behind the run when the alignment says so.
Matrix CalcTextMatrix(Playback& play, const Run& run, const Layout& layout) {
  const TDCState& dc = play.dc;
  const bool updates = dc.textAlign & TA_UPDATECP;
  // With TA_UPDATECP the point in the record is ignored. The run starts at the current position,
  // or at the origin if there is none.
  const Point reference = updates ? dc.position.value_or(Point()) : run.reference;
  const uint32_t across = dc.textAlign & TA_CENTER, down = dc.textAlign & TA_BASELINE;
  const double dx = across == TA_RIGHT ? -layout.width : across == TA_CENTER ? -layout.width / 2 : 0;
  const double dy = down == TA_TOP ? -layout.font.ascent : down == TA_BOTTOM ? -layout.font.descent : 0;

  // Tenths of a degree, counter-clockwise as seen with y growing downwards: 900 gives cos 0 and
  // sin 1, which takes the text point (x, 0) to (0, -x), upwards.
  const double angle = dc.font.escapement % 3600 * (std::numbers::pi / 1800);
  // Removes what rounding leaves of a zero, such as the cosine of 90 degrees, so that upright and
  // quarter-turned text gets exact zeros in its matrix.
  const auto snapped = [](double value) { return std::abs(value) < 0.0001 ? 0 : value; };
  const double cos = snapped(std::cos(angle)), sin = snapped(std::sin(angle));
  // A compatible run is mirrored once more where an axis is reversed, which cancels the mirroring
  // of the mapping. In other modes the letters follow the axes.
  const double rightwards = run.isCompatible && dc.mapping.x.factor < 0 ? -1 : 1;
  const bool isFlipped = run.hasNegativeScale ? dc.mapping.ToDevice().d < 0 : dc.mapping.y.factor < 0;
  // Letters rise towards smaller y, since logical y normally grows downwards. The sign turns only
  // for compatible runs on a flipped axis.
  const double upwards = run.isCompatible && isFlipped ? 1 : -1;
  // The angle turns with the axes, also where the letters do not.
  const Matrix placing =
      Matrix{rightwards, 0, 0, upwards} * Matrix{cos, -sin, sin, cos, reference.x, reference.y};

  // The end is taken along the reference line, without dy, and rounded to whole logical units. A
  // left-aligned, level run of 40.6 from x = 100 leaves the position at 141.
  if (updates) {
    const Point end = placing.apply(dx + layout.width, 0);
    play.SetCurrentPosition({std::round(end.x), std::round(end.y)});
  }
  // The alignment shift comes first, in text space, and so turns and mirrors together with the
  // run.
  return Matrix{.e = dx, .f = dy} * placing;
}

// Programs count the average letter of a font in several ways. When the advances are those of the font as it
// is, so was the text.
bool contradictsScaling(const Run& run, const Layout& layout) {
  constexpr double kNotable = 8;  // percent
  constexpr double kRounding = 0.04;
  // With a font scaling of 90, a natural width of 200 and advances adding up to 195, the
  // difference of 5 is below 4 percent, or 8, and the scaling is given up. A font scaling of 95 is
  // kept without this test.
  if (run.advances.empty() || std::abs(layout.font.scaling - 100) < kNotable) return false;
  const double width = std::accumulate(run.advances.begin(), run.advances.end(), 0.0);
  const double ownWidth = layout.font.font->GetTextWidth(run.text, layout.font.size, {});
  return std::abs(width - ownWidth) < kRounding * ownWidth;
}

// The steps depend on each other: the size is needed to choose the font, the scaling to measure,
// and the width to align. Call it once for a run, since CalcTextMatrix may move the current
// position.
Layout layOut(Playback& play, Run& run) {
  constexpr double kDefaultSize = 12;
  LogicalFont& font = play.dc.font;
  // `font` refers to the device state, so the size found here stays there for the text that
  // follows. Small text has no bounds and gets the default.
  if (font.size == 0) {
    font.size = run.sizeByBounds > 0 ? run.sizeByBounds : kDefaultSize;
    font.sizeIsCell = false;
  }
  Layout layout{
      play.fonts.Choose(font, run.text, run.options & ETO_GLYPH_INDEX ? Units::Glyphs : Units::Characters)};
  layout.scaling = layout.font.scaling != 100 ? layout.font.scaling : run.scaling;
  if (contradictsScaling(run, layout)) layout.scaling = 100;
  measure(play, run, layout);
  layout.matrix = CalcTextMatrix(play, run, layout) * play.OutputMatrix();
  return layout;
}

// Text outside a path is filled with the text colour. Text of a path takes the brush and pen
// instead, as the figures do.
TextStyle styleOf(Playback& play, const Layout& layout, std::optional<TextMode> pathMode) {
  const TDCState& dc = play.dc;
  TextStyle style{layout.font.font, layout.font.size, layout.scaling, layout.characterSpacing};
  style.mode = pathMode.value_or(TextMode::Fill);
  style.fill = {dc.textColor};
  if (pathMode == TextMode::Fill || pathMode == TextMode::FillAndStroke) style.fill = play.InkOf(dc.brush);
  if (pathMode == TextMode::Stroke || pathMode == TextMode::FillAndStroke)
    style.outline = play.LineStyleOf(dc.pen);
  // A font that lacks a bold face is thickened by an outline in the ink of the fill. Where the
  // mode already strokes, the pen keeps its own width.
  if (style.mode == TextMode::Fill && layout.font.boldStroke > 0) {
    style.mode = TextMode::FillAndStroke;
    style.outline = {style.fill, layout.font.boldStroke * play.LineUnit()};
  }
  return style;
}

// The lines are laid out in text space from 0 to the width, so they turn and scale with the run.
void DrawTextDecorations(Playback& play, const Layout& layout, const Ink& ink) {
  const auto drawLine = [&](double position, double thickness) {
    CPathBuffer line;
    PathMoveTo(line, layout.matrix, 0, position);
    PathLineTo(line, layout.matrix, layout.width, position);
    if (line.Segments() > 0) play.output.Stroke(line, {ink, std::abs(thickness) * play.LineUnit()});
  };
  const DRV_FONT::IFont& font = *layout.font.font;
  const double size = layout.font.size;
  if (play.dc.font.style & fsUnderlined)
    drawLine(font.GetUnderlinePos(size), font.GetUnderlineThickness(size));
  if (play.dc.font.style & fsStriked) drawLine(font.GetStrikeoutPos(size), font.GetStrikeoutSize(size));
}

// The cell is in text space and the rectangle in logical units, so both are brought to the output
// before they are compared.
bool fitsInto(const Playback& play, const Rect& cell, const Layout& layout, const Rect& rectangle) {
  const TBounds outer = rectangle.Normalized().Transformed(play.OutputMatrix());
  return outer.Contains(cell.Normalized().Transformed(layout.matrix));
}

// Readers refuse letters that are larger than any page.
bool isDrawable(const Playback& play, const Layout& layout) {
  constexpr double kLargestLetter = 14400;
  const Matrix& m = layout.matrix;
  // The lengths of the matrix rows tell how far a unit of text reaches across and up, however it
  // is turned. A size of 100 enlarged 150 times is 15000 and is refused.
  const double across = std::hypot(m.a, m.b) * play.frame.sizeScale.x * layout.scaling / 100;
  const double up = std::hypot(m.c, m.d) * play.frame.sizeScale.y;
  return layout.font.size * std::max(across, up) <= kLargestLetter && isInvertibleAsWritten(m);
}

// `pathMode` is set for text that is part of a path.
void ShowText(Playback& play, Run run, std::optional<TextMode> pathMode) {
  // Has to come before layOut, as measure() looks at the last letter.
  if (run.text.empty()) return;
  const Layout layout = layOut(play, run);
  if (!isDrawable(play, layout)) return;
  DEDIRO::CStream codes(256);
  // Blank runs get no codes and thus neither background nor letters, but are still underlined or
  // struck out.
  if (!isBlank(run))
    layout.font.font->WriteTextCodes(codes, run.text, run.advances, layout.font.size,
                                     static_cast<float>(layout.scaling));
  // Checked before anything is written to the output, so that a failure leaves no half-drawn run
  // and no saved state behind.
  DEDIRO::throwIfFailed(codes.GetError());
  const TextStyle style = styleOf(play, layout, pathMode);

  // Text that clips must stay in one text object.
  const bool paints = style.mode != TextMode::Clip;
  const Rect cell{0, layout.font.descent, layout.width, layout.font.ascent};
  const bool isClipped = paints && (run.options & ETO_CLIPPED) && !play.HasFlag(mfNoTextClipping) &&
                         !fitsInto(play, cell, layout, run.rectangle);
  if (isClipped) {
    // A clipping rectangle without area hides the whole run, its lines included.
    if (!run.rectangle.Normalized().HasArea()) return;
    CClipRegion region;
    region.SetTransformedRect(run.rectangle.Normalized(), play.OutputMatrix());
    // From here on the function must reach RestoreState below; an early return would leave the
    // clipping in force for later records.
    play.output.SaveState();
    play.output.Clip(region);
  }
  if (codes.GetMemSize() > 0) {
    // The background goes first, or it would cover the letters.
    if (paints && play.dc.isOpaque) {
      play.FillRectangle(cell, layout.matrix,
                         {.color = pathMode ? play.dc.brush.color : play.dc.backgroundColor});
    }
    const std::string_view bytes = DEDIRO::charsOf(codes.Contents());
    play.output.ShowText(style, layout.font.isSlanted ? kSlant * layout.matrix : layout.matrix, bytes);
  }
  if (paints) DrawTextDecorations(play, layout, style.fill);
  if (isClipped) play.output.RestoreState();
}

// The bounds of a record are in pixels of the device.
void FillSolidRect(Playback& play, const Rect& bounds, const Rect& rectangle) {
  play.Comment("FillSolidRect32");
  // Without bounds nothing is filled, even if there is a rectangle. Without a rectangle the bounds
  // are filled instead.
  if (bounds == kNoRect) return;
  const Brush background{.color = play.dc.backgroundColor};
  if (rectangle == kNoRect) return play.FillRectangle(bounds, play.frame.base, background);
  play.FillRectangle(rectangle, play.OutputMatrix(), background);
}

void drawExtText(Playback& play, const Record& record, std::optional<TextMode> pathMode) {
  constexpr double kEmOfBounds = 0.875;
  const uint32_t advancesAt = record.Word(72), count = record.Word(44);
  const Rect bounds = record.ReadRect(8);
  Run run{record.ReadPoint(36), record.Word(52), record.Word(24) == GM_COMPATIBLE, record.ReadRect(56)};
  // The rectangle is filled before the count and mfNoText are looked at, so records without text
  // still paint their background.
  if (run.options & ETO_OPAQUE) FillSolidRect(play, bounds, run.rectangle);
  if (count == 0) return;
  if (play.HasFlag(mfNoText)) return play.Comment("text is disabled!");

  const bool isWide = record.Type() != EMR_EXTTEXTOUTA;
  run.text = readText(record, record.Word(48), count, isWide ? 2 : 1);
  run.advances = readAdvances(record, advancesAt, count, run.options);
  play.Comment("ExtTextOut32");
  if (isWide && play.HasFlag(mfApplyBidiAlgo) && !(run.options & ETO_GLYPH_INDEX)) {
    const bool hasAdvances = !run.advances.empty();
    DEDIRO::CMemPool pool;
    // The reordering moves units and advances together and needs one for each. If there were none,
    // the zeros added here are removed again, or all letters would fall on one spot.
    run.advances.resize(count);
    DRV_FONT::BidiReorderTextPooled(pool, run.text, run.advances);
    if (!hasAdvances) run.advances.clear();
  }
  // Bounds from 10 to 26 give a size of 14. It is used only when the font has no size.
  if (bounds.bottom > 0) run.sizeByBounds = (bounds.bottom - bounds.top) * kEmOfBounds;
  run.hasNegativeScale = record.Float(32) < 0;
  // Units that are as fine across as they are down leave the letters as they are.
  const double across = record.Float(28), down = std::abs(record.Float(32));
  // Across 0.5 and down 1 give 50 percent; 0.5 both ways gives 100. A missing down counts as 1,
  // and the clamp keeps the result from exceeding 100. The test of across also keeps the limits of
  // the clamp in order.
  if (run.isCompatible && across > 0.1 && across < 1)
    run.scaling = 100 * across / std::clamp(down ? down : 1, across, 1.0);
  ShowText(play, std::move(run), pathMode);
}

void drawSmallText(Playback& play, const Record& record, std::optional<TextMode> pathMode) {
  const Point scale{record.Float(28), record.Float(32)};
  Run run{record.ReadPoint(8), record.Word(20), record.Word(24) == GM_COMPATIBLE};
  play.Comment("SmallTextOut32");
  const bool hasRectangle = !(run.options & ETO_NO_RECT);
  if (hasRectangle) run.rectangle = record.ReadRect(36);
  // Without a rectangle there is nothing to clip to or to fill.
  if (!hasRectangle) run.options &= ~(ETO_CLIPPED | ETO_OPAQUE);
  // The rectangle takes 16 bytes, so the text begins at 52 behind it, or at 36 in its place.
  run.text = readText(record, hasRectangle ? 52 : 36, record.Word(16), run.options & ETO_SMALL_CHARS ? 1 : 2);
  if (run.options & ETO_OPAQUE)
    play.FillRectangle(run.rectangle, play.OutputMatrix(), {.color = play.dc.backgroundColor});
  run.hasNegativeScale = scale.y < 0;
  if (run.isCompatible && scale.x != 0 && scale.y != 0) run.scaling = std::abs(scale.y / scale.x * 100);
  ShowText(play, std::move(run), pathMode);
}

void drawText(Playback& play, const Record& record, std::optional<TextMode> pathMode) {
  play.StrokeDrawingPath();
  (record.Type() == EMR_SMALLTEXTOUT ? drawSmallText : drawExtText)(play, record, pathMode);
}

// Keeps the settings that place the text, as they may change before the path is painted. Colours,
// brush and pen are not kept: those in force at the painting apply.
void CapturePathText(Playback& play, const Record& record) {
  const TDCState& dc = play.dc;
  play.pathTexts.push_back({record, dc.font, dc.mapping, dc.isOpaque, dc.textAlign});
}

}  // namespace

void ExtTextOut(Playback& play, const Record& record) {
  if (!play.isInBracket) return drawText(play, record, {});
  play.Comment("ExtTextOut32");
  CapturePathText(play, record);
}

void SmallTextOut(Playback& play, const Record& record) {
  // Here the flag also suppresses the background, unlike in ExtTextOut.
  if (play.HasFlag(mfNoText)) return;
  if (!play.isInBracket) return drawText(play, record, {});
  CapturePathText(play, record);
}

// Painting uses up the text as it does the figures.
void ReplayPathText(Playback& play, TextMode mode) {
  if (play.pathTexts.empty()) return;
  // The whole state is kept, because drawing may also change the font size and the current
  // position.
  const TDCState before = play.dc;
  // The list is emptied before the first text is drawn, so a second painting finds nothing to
  // repeat.
  for (const PathText& text : std::exchange(play.pathTexts, {})) {
    play.dc.font = text.font;
    play.dc.mapping = text.mapping;
    play.dc.isOpaque = text.isOpaque;
    play.dc.textAlign = text.textAlign;
    // Has to follow the change of mapping, which the output matrix depends on.
    play.UpdateOutputMatrix();
    Attempt([&] { drawText(play, text.record, mode); });
  }
  play.dc = before;
  play.UpdateOutputMatrix();
}

}  // namespace Vidudi::emf
