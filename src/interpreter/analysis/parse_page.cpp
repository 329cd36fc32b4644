// The operators of a page as calls of the caller's functions.
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "interpreter/analysis/analysis.h"
#include "interpreter/analysis/descriptions.h"
#include "interpreter/parser/content_parser.h"
#include "interpreter/prepare.h"
#include "interpreter/text/text_decoder.h"

namespace Vidudi {

using namespace DEDIRO;
using DRV_FONT::IFont;

namespace {

constexpr size_t kMostDashLengths = 64;
constexpr double kPointsPerInch = 72;

// Null tells the callback that there is no transformation to apply.
const Matrix* matrixOrNull(const CPDFPage& object) {
  return object.matrix == Matrix() ? nullptr : &object.matrix;
}

// Keeps the state of the parse up to date through the base class and passes each operator on by
// raise(), which alone calls the caller's functions. Where both happen, the state changes first,
// so that a callback finds the new values in effect. Operators without a callback are passed over,
// yet the state they change is still followed where later calls depend on it.
class CParsePage : public CBaseAdaptor {
 public:
  // The edition is read once, here, and compared after each callback. The page must therefore have
  // been prepared before the adaptor is made.
  CParsePage(Context& context, const void* data, const TPDFParseInterface& callbacks, uint32_t flags)
      : context_(context), edition_(editionOfOpenPage(context)), data_(data), on_(callbacks), flags_(flags) {}

  int32_t MoveTo(double x, double y) override { return raise(on_.MoveTo, nullptr, x, y); }
  int32_t LineTo(double x, double y) override { return raise(on_.LineTo, nullptr, x, y); }
  int32_t BezierTo1(double x1, double y1, double x3, double y3) override {
    return raise(on_.BezierTo1, nullptr, x1, y1, x3, y3);
  }
  int32_t BezierTo2(double x2, double y2, double x3, double y3) override {
    return raise(on_.BezierTo2, nullptr, x2, y2, x3, y3);
  }
  int32_t BezierTo3(double x1, double y1, double x2, double y2, double x3, double y3) override {
    return raise(on_.BezierTo3, nullptr, x1, y1, x2, y2, x3, y3);
  }
  int32_t Rectangle(double x, double y, double width, double height) override {
    return raise(on_.Rectangle, nullptr, x, y, width, height);
  }
  int32_t ClosePath(int32_t fillMode) override { return raise(on_.ClosePath, nullptr, fillMode); }
  int32_t ClipPath(bool evenOdd, int32_t fillMode) override {
    return raise(on_.ClipPath, nullptr, evenOdd, fillMode);
  }

  int32_t SaveGraphicState() override {
    const int32_t code = CBaseAdaptor::SaveGraphicState();
    // If the state could not be saved, the caller hears nothing of it, so its own stack stays in
    // step with this one.
    return code < 0 ? code : raise(on_.SaveGraphicState);
  }
  int32_t RestoreGraphicState() override {
    const int32_t code = CBaseAdaptor::RestoreGraphicState();
    return code < 0 ? code : raise(on_.RestoreGraphicState);
  }
  int32_t MulMatrix(const Matrix& matrix) override {
    // InsertImage measures images with the matrix of the state, which has to be current even if
    // MulMatrix has no callback.
    CBaseAdaptor::MulMatrix(matrix);
    return raise(on_.MulMatrix, nullptr, &matrix);
  }
  int32_t SetLineWidth(double width) override { return raise(on_.SetLineWidth, nullptr, width); }
  int32_t SetLineCapStyle(int32_t style) override { return raise(on_.SetLineCapStyle, nullptr, style); }
  int32_t SetLineJoinStyle(int32_t style) override { return raise(on_.SetLineJoinStyle, nullptr, style); }
  int32_t SetMiterLimit(double limit) override { return raise(on_.SetMiterLimit, nullptr, limit); }
  int32_t SetLineDashPattern(std::span<const double> lengths, double phase) override {
    return raise(on_.SetLineDashPattern, nullptr, lengths.empty() ? nullptr : lengths.data(),
                 static_cast<uint32_t>(std::min(lengths.size(), kMostDashLengths)),
                 static_cast<int32_t>(std::clamp<double>(narrowOperand(phase), INT32_MIN, INT32_MAX)));
  }

  // What plain operators could have set comes as their events. A cancellation shows at the last step.
  int32_t SetExtGState(const CPDFExtGState& state) override {
    if (state.lineCap) SetLineCapStyle(*state.lineCap);
    if (state.lineJoin) SetLineJoinStyle(*state.lineJoin);
    // A width of 0 is a valid setting and is passed on, while negative values stand for an absent
    // entry. For the miter limit 0 is absent as well.
    if (state.lineWidth >= 0) SetLineWidth(state.lineWidth);
    if (state.miterLimit > 0) SetMiterLimit(state.miterLimit);
    if (state.dash) {
      const std::vector<double> lengths(state.dash->lengths.begin(), state.dash->lengths.end());
      SetLineDashPattern(lengths, state.dash->phase);
    }
    CBaseAdaptor::SetExtGState(state);
    const TPDFExtGState2 record = describeExtGState(state);
    // The record points into `state` and is valid during the call only. A plain state has been
    // told in full by the events above, so it raises none of its own, but a null callback still
    // lets raise() report a cancellation.
    return raise(state.IsPlain() ? nullptr : on_.SetExtGState, nullptr, &record);
  }

  int32_t SetColor(Paint paint, const ColorOperands& color) override {
    // The components come from the operator, kind and space from the state, which has them for
    // this side of painting already.
    return raise(paint == Paint::Fill ? on_.SetFillColor : on_.SetStrokeColor, nullptr,
                 color.components.data(), static_cast<uint32_t>(color.components.size()), Color(paint).Kind(),
                 Color(paint).Space());
  }

  int32_t SetFont(IFont& font, double size) override {
    CBaseAdaptor::SetFont(font, size);
    // Describing a font costs work that nobody would use without a callback.
    if (!on_.SetFont) return 0;
    const FontDescription description = describeFont(font);
    // The name belongs to the local description, so the pointer is valid until the callback
    // returns. The last argument identifies the font itself.
    return raise(on_.SetFont, nullptr, font.GetFontType(), description.isEmbedded, description.name.c_str(),
                 description.style, size, &font);
  }
  int32_t SetCharSpacing(double spacing) override {
    CBaseAdaptor::SetCharSpacing(spacing);
    return raise(on_.SetCharSpacing, nullptr, spacing);
  }
  int32_t SetWordSpacing(double spacing) override {
    CBaseAdaptor::SetWordSpacing(spacing);
    return raise(on_.SetWordSpacing, nullptr, spacing);
  }
  int32_t SetTextScale(double percent) override {
    CBaseAdaptor::SetTextScale(percent);
    return raise(on_.SetTextScale, nullptr, percent);
  }
  int32_t SetLeading(double leading) override {
    CBaseAdaptor::SetLeading(leading);
    return raise(on_.SetLeading, nullptr, leading);
  }
  int32_t SetTextDrawMode(int32_t mode) override { return raise(on_.SetTextDrawMode, nullptr, mode); }

  // Type 3 text arrives as text like any other, and not as the paths and images that its glyphs
  // draw.
  bool ExpandType3Glyphs() const override { return false; }
  int32_t ShowText(const ShownText& text) override {
    if (!on_.ShowTextArrayW && !on_.ShowTextArrayA) return 0;
    // The matrix has to be taken before passText moves the text position past this run.
    const Matrix matrix = runMatrix();
    // Decoding also yields the width. Without the wide callback the text is merely measured, which
    // saves the decoding.
    const double width =
        on_.ShowTextArrayW ? decoder_.Decode(state_, text.records) : measureText(state_, text.records);
    passText(text, width);
    const auto count = static_cast<uint32_t>(text.records.size());
    // The wide callback takes precedence: if both are set, the other one is not called.
    if (!on_.ShowTextArrayW)
      return raise(on_.ShowTextArrayA, nullptr, &matrix, text.records.data(), count, width);
    // The caller gets the source records along with the decoded ones, and a flag that says whether
    // the decoding succeeded.
    return raise(on_.ShowTextArrayW, text.records.data(), &matrix, decoder_.Records().data(), count, width,
                 decoder_.IsDecoded());
  }

  int32_t DrawShading(CPDFShading& shading) override {
    return raise(on_.DrawShading, nullptr, shading.shadingType, &shading);
  }

  int32_t InsertImage(CPDFImage& image, ImageOrigin origin) override {
    // Without a callback the image is not described, which spares decoding it and copying its
    // bytes.
    if (!on_.InsertImage) return 0;
    ImageDescription description(image, flags_);
    TPDFImage& record = description.record;
    record.InlineImage = origin == ImageOrigin::Inline;
    // An image fills the unit square, so the lengths of the transformed axes are its size in
    // points. Taking hypot keeps them right for rotated images.
    const double width = std::hypot(state_.ctm.a, state_.ctm.b),
                 height = std::hypot(state_.ctm.c, state_.ctm.d);
    if (width > 1 && height > 1) {
      // 600 pixels across 144 points, which are 2 inches, give 600 / 144 * 72 = 300 per inch.
      // Images of one point or less keep the resolution already in the record, as the quotient
      // would be huge or undefined.
      record.ResolutionX = static_cast<float>(record.Width / width * kPointsPerInch);
      record.ResolutionY = static_cast<float>(record.Height / height * kPointsPerInch);
    }
    return raise(on_.InsertImage, &record);
  }

  int32_t BeginTemplate(CPDFPage& form) override {
    // Without the callback the caller could not tell where the content begins, so it is left out
    // altogether.
    if (!on_.BeginTemplate) return kSkipContent;
    return raise(on_.BeginTemplate, nullptr, form.index, form.mediaBox.data(), matrixOrNull(form));
  }
  int32_t BeginPattern(CPDFPattern& pattern, Paint paint) override {
    if (!on_.BeginPattern) return kSkipContent;
    // Both steps are passed or neither. One that is 0 still arrives as a value if the other is
    // not.
    const bool hasSteps = pattern.xStep != 0 || pattern.yStep != 0;
    return raise(on_.BeginPattern, paint == Paint::Fill, pattern.index, pattern.patternType,
                 pattern.mediaBox.data(), matrixOrNull(pattern), hasSteps ? &pattern.xStep : nullptr,
                 hasSteps ? &pattern.yStep : nullptr);
  }
  int32_t EndTemplate() override { return raise(on_.EndTemplate); }
  int32_t EndPattern() override { return raise(on_.EndPattern); }

 private:
  // The types of the arguments follow from the callback and the values handed over, so one
  // function serves callbacks of any signature. Each receives the caller's data first. Callbacks
  // that return nothing count as successful, and the result of others goes back to the parser,
  // which ends on what it takes for a failure.
  template <class Result, class... Parameters, class... Values>
  int32_t raise(Result (*callback)(const void*, Parameters...), Values... values) {
    // Once canceled, no callback is called again, even if a step in between has ignored the code.
    // A missing callback is a success.
    if (!callback || isCanceled_) return isCanceled_ ? kCanceled : 0;
    // The size is a property of the font object, which several states may use with different
    // sizes, so it is set anew before each call.
    if (state_.font) state_.font->SetFontSize(state_.fontSize);  // callers measure codes with it
    int32_t result = 0;
    if constexpr (std::is_void_v<Result>) {
      callback(data_, values...);
    } else {
      result = callback(data_, values...);
    }
    // A callback may open, close or alter pages. Another edition means that the page being read is
    // no longer what the parse began with, so the parse stops, whatever the callback returned.
    isCanceled_ = editionOfOpenPage(context_) != edition_;
    return isCanceled_ ? kCanceled : result;
  }

  Context& context_;
  const uint64_t edition_;
  const void* const data_;
  const TPDFParseInterface on_;
  const uint32_t flags_;
  bool isCanceled_ = false;
  TextDecoder decoder_;
};

}  // namespace

int32_t parseContent(Context& context, const void* data, const TPDFParseInterface& callbacks,
                     uint32_t flags) {
  CPDFPage& page = prepareForParsing(context);
  CParsePage adaptor(context, data, callbacks, flags);
  const int32_t result = CContentParser(page, adaptor).Parse();
  // What a callback ends the parse with need not be a code of the engine.
  const bool isCode = result <= kNoOpenPage;
  // Codes up to kNoOpenPage are returned unchanged. Any other value but 0 becomes kCanceled, so
  // the caller cannot mistake its own number for an error of the engine.
  return result == 0 || isCode ? result : kCanceled;
}

}  // namespace Vidudi
