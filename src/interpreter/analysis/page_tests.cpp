// Whether a page is in colour, and whether it is empty.
#include <algorithm>
#include <optional>

#include "content/color/spaces.h"
#include "interpreter/analysis/analysis.h"
#include "interpreter/parser/content_parser.h"
#include "interpreter/prepare.h"
#include "interpreter/text/text_decoder.h"
#include "objects/color/color_space_special.h"

namespace Vidudi {
namespace {

constexpr int32_t stopIf(bool isFound) { return isFound ? kAnswerKnown : 0; }

// Looks for the first thing that is painted in a colour that counts.
class PaintSearch : public CBaseAdaptor {
 public:
  // 1 when it is found, 0 when not, or a negative code.
  int32_t Search(CPDFPage& page) {
    const int32_t result = CContentParser(page, *this).Parse();
    // The code that ended the parse early becomes 1. A parse that ran to its end gives 0, and
    // errors pass through.
    return result == kAnswerKnown ? 1 : result;
  }

  int32_t ClosePath(int32_t fillMode) override { return test(sidesOfPath(fillMode)); }
  int32_t ClipPath(bool, int32_t fillMode) override { return ClosePath(fillMode); }
  int32_t ShowText(const ShownText& text) override {
    // The colour is tested first, so text is decoded only if its colour counts.
    return stopIf(test(sidesOfText(state_.textDrawMode)) != 0 && isVisible(text));
  }

  // Shapes in a glyph are painted with the colours of the text that shows it, so the state of that
  // moment is kept. Colours set inside the glyph then have no influence on test().
  void BeginShape() override { textState_ = state_; }
  int32_t EndNested(const NestedContent& content, bool) override {
    // The end of a nested content without an object of its own ends the glyph. Others leave the
    // kept state in force.
    if (!content.object) textState_.reset();
    return 0;
  }

 protected:
  virtual bool counts(const ColorBytes& color) const = 0;

  // A pattern has been judged when it was selected.
  int32_t test(PaintedSides sides) const {
    // Inside a shape the state of the text decides, elsewhere the current one. The sides say
    // whether fill, stroke or both are looked at.
    const ParseState& painted = textState_ ? *textState_ : state_;
    return stopIf(painted.AnyColor(sides, [this](const PaintColor& color) {
      return color.ColorToBytes().count != ColorBytes::kPattern && counts(color.ColorToBytes());
    }));
  }

 private:
  bool isVisible(const ShownText& text) {
    decoder_.Decode(state_, text.records);
    // Text that cannot be decoded is taken as visible. Decoded text needs at least one character
    // besides spaces and no-break spaces, so a run of three spaces paints nothing.
    return !decoder_.IsDecoded() ||
           decoder_.Text().find_first_not_of(u" \u00A0") != std::u16string_view::npos;
  }

  std::optional<ParseState> textState_;  // of the text whose glyph is being read, if that is a shape
  TextDecoder decoder_;
};

// Takes shadings, patterns and images as paint without looking at their colours. Paths and text
// depend on whiteIsColor_: if it is false, white ones do not count.
class CEmptyPage : public PaintSearch {
 public:
  explicit CEmptyPage(bool whiteIsColor) : whiteIsColor_(whiteIsColor) {}

  int32_t DrawShading(CPDFShading&) override { return kAnswerKnown; }
  int32_t ApplyPattern(CPDFPattern&, Paint) override { return kAnswerKnown; }
  int32_t InsertImage(CPDFImage&, ImageOrigin) override { return kAnswerKnown; }

 private:
  bool counts(const ColorBytes& color) const override { return whiteIsColor_ || !color.IsWhite(); }

  const bool whiteIsColor_;
};

// Judges colours by their components and images, shadings and patterns by their colour spaces. In
// doubt, as with a missing space, the answer is colour.
class CColorPage : public PaintSearch {
 public:
  explicit CColorPage(bool grayIsColor) : grayIsColor_(grayIsColor) {}

  int32_t DrawShading(CPDFShading& shading) override {
    const IPDFColorSpace* space = shading.colorSpace;
    if (!space) return kAnswerKnown;
    if (space->GetValueType() == esDeviceGray) return stopIf(grayIsColor_);
    return stopIf(space->GetValueType() != esICCBased || space->GetDeviceComponents() != 1);
  }

  int32_t ApplyPattern(CPDFPattern& pattern, Paint) override {
    const auto* shading = dynamic_cast<const CPDFShading*>(pattern.shading);
    // A pattern without a shading counts as colour at once, and its content is not examined.
    return stopIf(!shading || isColorSpace(shading->colorSpace));
  }

  int32_t InsertImage(CPDFImage& image, ImageOrigin) override {
    const bool isBitmap = image.buffer.bitsPerPixel == 1;
    // A stencil has no colours of its own and is painted in the current fill colour.
    if (isStencil(image)) return test({.fill = true});
    // A dictionary without a colour space counts as colour, because isColorSpace takes null that
    // way.
    if (image.colorSpace || image.isDictionary) return stopIf(isColorSpace(image.colorSpace));
    return stopIf(!isBitmap && image.colorKind != esDeviceGray);
  }

 private:
  bool counts(const ColorBytes& color) const override {
    if (color.count == 1) return false;
    const uint8_t first = color.values[0];
    // Equal first components make a gray: 128, 128, 128 passes this test and 128, 128, 127 is
    // colour.
    if (color.count < 0 || first != color.values[1] || first != color.values[2]) return true;
    // With grayIsColor_, 128, 128, 128 counts, but black 0, 0, 0 and white 255, 255, 255 in RGB do
    // not. Of four components 255, 255, 255 is no white and counts. The fourth value itself is not
    // looked at.
    return grayIsColor_ && first != 0 && (color.count == 4 || first != UINT8_MAX);
  }

  bool isColorSpace(const IPDFColorSpace* space) const {
    if (!space || space->GetKind() == esPattern) return true;
    if (space->GetDeviceComponents() == 1) return false;
    const auto* indexed = dynamic_cast<const CIndexedColorSpace*>(space);
    // A palette is searched only if gray does not count. Other spaces of several components are
    // colour whatever the values used.
    return !indexed || grayIsColor_ || hasColors(*indexed);
  }

  static bool hasColors(const CIndexedColorSpace& space) {
    // hival is the last valid index, so 1 means two entries. The counter is an int because a byte
    // could not pass 255 to end the loop.
    for (int32_t i = 0; i <= std::min(space.hival, UINT8_MAX); ++i) {
      const auto index = static_cast<uint8_t>(i);
      uint8_t color[4] = {};
      space.ToDevice(&index, color);
      if (color[0] != color[1] || color[0] != color[2]) return true;
    }
    return false;
  }

  const bool grayIsColor_;
};

}  // namespace

int32_t isColorPage(Context& context, bool grayIsColor) {
  return CColorPage(grayIsColor).Search(prepareForParsing(context));
}

int32_t isEmptyPage(Context& context) {
  const int32_t paints = CEmptyPage(false).Search(prepareForParsing(context));
  // The search tells whether something is painted, so 1 and 0 change places, while a negative code
  // is returned as it is.
  return paints < 0 ? paints : !paints;
}

int32_t paintsAnything(Context& context, CPDFPage& content) {
  validateColorSpaces(context);
  const int32_t code = content.LoadContent();
  // White counts here: a content that paints a white rectangle does paint something, though a page
  // with nothing else would be empty.
  return code < 0 ? code : CEmptyPage(true).Search(content);
}

}  // namespace Vidudi
