// The area that a page paints.
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <unordered_map>
#include <utility>

#include "images/pixels/content_box.h"
#include "interpreter/analysis/analysis.h"
#include "interpreter/analysis/descriptions.h"
#include "interpreter/parser/content_parser.h"
#include "interpreter/prepare.h"
#include "interpreter/text/text_decoder.h"
#include "metafile/geometry/clip_region.h"
#include "metafile/geometry/path_buffer.h"
#include "pdffonts/imported/type3_font.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

constexpr uint8_t kDarkestWhite = 251;
// Long enough to leave the page, yet finite, so that the band stays a polygon that can be clipped.
constexpr double kBeyondAnyPage = 100'000;
constexpr double kShortestAxis = 1e-8;
constexpr TBounds kUnitSquare = {0, 0, 1, 1};

// An area may be a line or a point.
bool exists(const TBounds& area) { return area.xMin <= area.xMax && area.yMin <= area.yMax; }

TBounds boundsOf(const Box& box) { return TBounds::Around({box[0], box[1]}, {box[2], box[3]}); }

// All four corners are needed, as a rotation can bring any of them to an edge: {0, 0, 2, 1} turned
// by 90 degrees becomes {-1, 0, 0, 2}.
TBounds transformed(const TBounds& area, const Matrix& matrix) {
  TBounds result;
  for (const double x : {area.xMin, area.xMax}) {
    for (const double y : {area.yMin, area.yMax}) result.Add(matrix.apply(x, y));
  }
  return result;
}

TBounds intersection(TBounds area, const TBounds& other) {
  area.Intersect(other);
  return area;
}

// What an axial shading covers of `limit`: the band across its axis.
TBounds axialArea(const CPDFShading& shading, const Matrix& ctm, const TBounds& limit) {
  if (shading.coords.size() < 4 || !limit.HasArea()) return {};
  Point from = ctm.apply(shading.coords[0], shading.coords[1]);
  Point to = ctm.apply(shading.coords[2], shading.coords[3]);
  const double length = std::hypot(to.x - from.x, to.y - from.y);
  // An axis without length has no direction, and the next line divides by it.
  if (!std::isfinite(length) || length < kShortestAxis) return {};
  const double dx = (to.x - from.x) / length * kBeyondAnyPage, dy = (to.y - from.y) / length * kBeyondAnyPage;
  if (shading.extendStart) from = {from.x - dx, from.y - dy};
  if (shading.extendEnd) to = {to.x + dx, to.y + dy};
  // The offsets are at right angles to the axis. An axis from (0, 0) to (100, 0) without extension
  // gives a band 100 wide which, cut to a limit of {0, 0, 595, 842}, leaves {0, 0, 100, 842}.
  const TVertex band[] = {
      {from.x - dy, from.y + dx}, {to.x - dy, to.y + dx}, {to.x + dy, to.y - dx}, {from.x + dy, from.y - dx}};
  CClipRegion region;
  region.AddPolygon(band);
  region.IntersectRect(limit);
  return PolygonBounds(region.GetPolygon());
}

// `area` has to exist. Its corners are added as points, so an inverted one would enlarge the
// result instead of adding nothing.
TBounds unite(TBounds all, const TBounds& area) {
  all.Add({area.xMin, area.yMin});
  all.Add({area.xMax, area.yMax});
  return all;
}

// The box that a glyph gives for itself with "d1"; nothing without one.
std::optional<TBounds> boxOfGlyph(const CStream& procedure) {
  ContentTokenizer tokens(procedure.Contents());
  std::array<double, 6> numbers;
  for (double& number : numbers) {
    tokens.SkipSpaceAndComments();
    // "d0" follows two numbers only, so such a glyph ends here at the third.
    if (!startsNumber(tokens.Peek())) return std::nullopt;
    number = tokens.ReadNumber();
  }
  tokens.SkipSpaceAndComments();
  if (tokens.Text(tokens.ReadWord()) != "d1") return std::nullopt;
  // The first two numbers are the advance; the box is in the other four.
  return TBounds::Around({numbers[2], numbers[3]}, {numbers[4], numbers[5]});
}

// Bitmap fonts often have a box of one point only.
TBounds boxOfGlyphs(const Type3Glyphs& glyphs) {
  TBounds all = boundsOf(glyphs.fontBBox);
  for (const TGlyphProcedure& glyph : glyphs.table->procedures) {
    if (const auto box = glyph.content ? boxOfGlyph(*glyph.content) : std::nullopt) all = unite(all, *box);
  }
  return transformed(all, glyphs.fontMatrix);
}

struct Reach {
  double lowest, highest;
};

// How far the letters of a font reach from the baseline, for a font size of 1.
Reach reachOf(const DRV_FONT::IFont& font) {
  if (font.GetFontType() == ftType3) {
    const TBounds box = boxOfGlyphs(dynamic_cast<const CPDFType3&>(font).GetGlyphs());
    // A Type 3 font without a usable box goes on to the general metrics below.
    if (box.HasArea()) return {box.yMin, box.yMax};
  }
  // Brackets reach a little deeper than letters; the box of a font that also has formulas, much deeper.
  constexpr int kBelowLetters = 100;
  constexpr int kDeepestLetters = 500;
  const DRV_FONT::TFontMetrics& metrics = font.GetMetrics();
  // Fonts give the descent with either sign, so the sign is dropped and set again.
  const int descent = -std::min(std::abs(metrics.descent), kDeepestLetters);
  // With a descent of -210, a font box down to -250 gives -250, one down to -1200 stops at -310,
  // and one that ends at -100 leaves -210.
  const int lowest = std::min(descent, std::max<int>(metrics.fontBBox[1], descent - kBelowLetters));
  return {lowest / 1000.0, 1};
}

// Collects the bounds of what the parser reports as painted. Path points are brought to page space
// as they arrive, so a later change of the matrix does not move them. Clips are kept as
// rectangles, which may be larger than the real clip but not smaller. Every painted area goes
// through merge, which cuts it to the clip in force.
class CComputeBBox : public CBaseAdaptor {
 public:
  CComputeBBox(const Box& page, uint32_t flags) : flags_(flags) { state_.clip = boundsOf(page); }
  const TBounds& Result() const { return result_; }

  int32_t MoveTo(double x, double y) override {
    PathMoveTo(path_, state_.ctm, x, y);
    return 0;
  }
  int32_t LineTo(double x, double y) override {
    PathLineTo(path_, state_.ctm, x, y);
    return 0;
  }
  int32_t BezierTo1(double x1, double y1, double x3, double y3) override {
    PathCurveToY(path_, state_.ctm, x1, y1, x3, y3);
    return 0;
  }
  int32_t BezierTo2(double x2, double y2, double x3, double y3) override {
    PathCurveToV(path_, state_.ctm, x2, y2, x3, y3);
    return 0;
  }
  int32_t BezierTo3(double x1, double y1, double x2, double y2, double x3, double y3) override {
    PathCurveTo(path_, state_.ctm, x1, y1, x2, y2, x3, y3);
    return 0;
  }
  int32_t Rectangle(double x, double y, double width, double height) override {
    PathTransformedRectangle(path_, state_.ctm, x, y, x + width, y + height);
    return 0;
  }

  int32_t ClosePath(int32_t fillMode) override {
    // This mode just closes the subpath. The path is kept for the operator that paints it.
    if (fillMode == fmClose) {
      PathClose(path_);
      return 0;
    }
    // Taken before the colours are looked at, because a path that is ignored as white has to be
    // emptied too.
    const std::optional<TBounds> area = takePath();
    if (area && shows(sidesOfPath(fillMode))) merge(*area);
    return 0;
  }

  // The winding rule is ignored, as it does not change the bounds. A path that draws nothing
  // leaves the clip as it was.
  int32_t ClipPath(bool, int32_t fillMode) override {
    const std::optional<TBounds> area = takePath();
    if (!area) return 0;
    state_.clip.Intersect(*area);
    if (shows(sidesOfPath(fillMode))) merge(*area);
    return 0;
  }

  int32_t BeginTemplate(CPDFPage& form) override {
    state_.clip.Intersect(transformed(boundsOf(form.mediaBox), state_.ctm));
    return 0;
  }
  int32_t BeginPattern(CPDFPattern& pattern, Paint paint) override {
    ApplyPattern(pattern, paint);
    // The filled area counts as a whole, so what a cell of the pattern draws need not be parsed.
    return kSkipContent;
  }
  int32_t ApplyPattern(CPDFPattern&, Paint) override {
    if (const std::optional<TBounds> area = takePath()) merge(*area);
    return 0;
  }

  // Glyph procedures are not run; the boxes that reachOf reads stand for them.
  bool ExpandType3Glyphs() const override { return false; }
  int32_t ShowText(const ShownText& text) override {
    // Matrix and length are taken before passText, so that the area starts where this text starts.
    const Matrix toPage = runMatrix() * state_.ctm;
    const double length = measureText(state_, text.records);
    passText(text, length);
    if (text.records.empty()) return 0;
    const TBounds area = transformed(lettersOf(length), toPage);
    if (shows(sidesOfText(state_.textDrawMode))) merge(area);
    // The clipping modes come last in the list. Text clips even when its colour is ignored or
    // nothing is painted.
    if (state_.textDrawMode >= dmFillClip) textClip_ = unite(textClip_, area);
    return 0;
  }
  // Text clips with all the glyphs of its text object, from the end of that on.
  int32_t EndText() override {
    // Emptied for the next text object. Without the test, a text object that does not clip would
    // leave an empty clip.
    if (exists(textClip_)) state_.clip.Intersect(std::exchange(textClip_, {}));
    return 0;
  }

  int32_t InsertImage(CPDFImage& image, ImageOrigin) override {
    // An image fills the unit square of its matrix. One that is not examined counts in full; a
    // white one adds nothing.
    const TBounds painted = examines(image) ? findPicture(image) : kUnitSquare;
    if (exists(painted)) merge(transformed(painted, state_.ctm));
    return 0;
  }

  int32_t DrawShading(CPDFShading& shading) override {
    // The shading's own box is in its coordinates, while the clip is already in those of the page.
    const TBounds limit = shading.bbox
                              ? intersection(transformed(boundsOf(*shading.bbox), state_.ctm), state_.clip)
                              : state_.clip;
    const auto mergeWithin = [&](const TBounds& area) {
      merge(intersection(transformed(area, state_.ctm), limit));
    };
    const std::vector<double>&c = shading.coords, &domain = shading.domain;
    switch (shading.shadingType) {
      case stAxial:
        merge(axialArea(shading, state_.ctm, limit));
        break;
      case stRadial:
        if (c.size() < 6) break;
        for (const size_t i : {size_t{0}, size_t{3}}) {
          // Three numbers describe a circle: {50, 50, 0, 50, 50, 40} adds the point (50, 50) and
          // the square from (10, 10) to (90, 90).
          mergeWithin({c[i] - c[i + 2], c[i + 1] - c[i + 2], c[i] + c[i + 2], c[i + 1] + c[i + 2]});
        }
        break;
      case stFunctionBased: {
        const auto m = shading.matrix.value_or(std::array<double, 6>{1, 0, 0, 1, 0, 0});
        // The domain lists both x before both y: {0, 2, 0, 5} is the area {0, 0, 2, 5}.
        const TBounds area =
            domain.size() < 4 ? kUnitSquare : TBounds{domain[0], domain[2], domain[1], domain[3]};
        mergeWithin(transformed(area, {m[0], m[1], m[2], m[3], m[4], m[5]}));
        break;
      }
      default:
        // For the remaining types the whole limit counts, without a look at their data.
        merge(limit);
    }
    return 0;
  }

 private:
  // What the letters of a text can cover, in text space from its start.
  TBounds lettersOf(double length) {
    const double size = state_.fontSize;
    // Vertical text runs down from its start, with half the font size to each side.
    if (state_.font->IsVertical()) return TBounds::Around({-size / 2, -length}, {size / 2, 0});
    // Looked up once per font, since a Type 3 font has all its glyphs read for this. At size 10 a
    // lowest of -0.25 becomes -2.5.
    const auto [known, isNew] = reaches_.try_emplace(state_.font);
    if (isNew) known->second = reachOf(*state_.font);
    return TBounds::Around({0, known->second.lowest * size}, {length, known->second.highest * size});
  }

  void merge(const TBounds& area) {
    const TBounds visible = intersection(area, state_.clip);
    // Areas that miss the clip come out inverted and must not reach unite.
    if (exists(visible)) result_ = unite(result_, visible);
  }

  std::optional<TBounds> takePath() {
    TBounds area;
    const bool draws = PathBoundingBox(path_, nullptr, area);
    PathReset(path_);
    return draws ? std::optional(area) : std::nullopt;
  }

  // One visible side is enough: a white fill with a black outline still counts. Without
  // cbfIgnoreWhiteAreas the colour does not matter.
  bool shows(PaintedSides sides) const {
    return state_.AnyColor(sides, [this](const PaintColor& color) {
      return !(flags_ & cbfIgnoreWhiteAreas) || !color.ColorToBytes().IsWhite(kDarkestWhite);
    });
  }

  bool examines(const CPDFImage& image) const {
    if (image.buffer.bitsPerPixel == 1) return flags_ & cbfParse1BitImages;
    // Just 1 and 8 bits can mean something other than colour here. An 8-bit image in an indexed
    // space also goes by the colour flag.
    if (image.buffer.bitsPerPixel != 8) return flags_ & cbfParseColorImages;
    if (image.isDictionary && !image.colorSpace) return false;
    const bool isGray =
        image.colorSpace ? image.colorSpace->GetKind() == esDeviceGray : image.buffer.isGray();
    return flags_ & (isGray ? cbfParseGrayImages : cbfParseColorImages);
  }

  // The part of the unit square that is not white.
  static TBounds findPicture(CPDFImage& image) {
    const ImageDescription description(image, pfDecomprAllImages);
    const TImageBuffer& pixels = image.GetDecoded();
    const auto box =
        pixels.hasPixels() ? ProbeContentBox(pixels, description.record.ColorSpace) : std::nullopt;
    // Pixels that cannot be examined count as painted everywhere, whereas an empty box means that
    // all are white.
    if (!box) return kUnitSquare;
    if (box->empty()) return {};
    const double width = pixels.width, height = pixels.height;
    // Rows count from the top, the unit square from the bottom: with a height of 100, rows 10 to
    // 29 give 0.7 to 0.9. The 1 includes the far edge of the last pixel.
    return {box->minColumn / width, (height - box->maxRow - 1) / height, (box->maxColumn + 1) / width,
            (height - box->minRow) / height};
  }

  const uint32_t flags_;
  TBounds result_;
  TBounds textClip_;
  std::unordered_map<const DRV_FONT::IFont*, Reach> reaches_;
  CPathBuffer path_;
};

}  // namespace

int32_t computeBBox(Context& context, TPDFRect& box, uint32_t flags) {
  // Cleared first, so that the caller has zeros even when preparing the page fails.
  box = {0, 0, 0, 0};
  CPDFPage& page = prepareForParsing(context);
  CComputeBBox measure(page.GetBox(pbCropBox).value_or(page.mediaBox), flags);
  const int32_t result = CContentParser(page, measure).Parse();
  const TBounds& area = measure.Result();
  if (exists(area)) box = {area.xMin, area.yMin, area.xMax, area.yMax};
  // An error code takes precedence over the answer, though the box is already filled.
  return result < 0 ? result : exists(area);
}

}  // namespace Vidudi
