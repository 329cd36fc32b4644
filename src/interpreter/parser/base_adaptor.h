// CBaseAdaptor: receives the operators of a content stream from CContentParser, and keeps its graphics state.
//
// Each job (reading text, measuring, converting colours ...) derives from it and overrides the events that it
// cares about; an override of a state event calls the one here. An event returns 0 to go on. Anything else
// ends the parse and becomes its result.
//
// Forms, pattern cells and Type 3 glyphs come to the same adaptor, each inside a StateBracket.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "interpreter/parser/parse_state.h"
#include "interpreter/parser/tokenizer.h"
#include "objects/color/color_operator.h"
#include "objects/graphics/ext_gstate.h"
#include "objects/graphics/shading.h"
#include "objects/image/image.h"
#include "objects/page/pattern.h"
#include "public/records/interpreter.h"

namespace Vidudi {

constexpr int32_t kAnswerKnown = -1;  // an adaptor ends the parse early, and nothing is wrong
constexpr int32_t kSkipContent = 1;   // of BeginTemplate and BeginPattern

enum class ImageOrigin { Resource, Inline };

// The operand of a text operator.
struct ShownText {
  std::span<const TTextRecordA> records;
  double lastAdvance = 0;  // of the numbers behind the last string of an array
};

struct ColorOperands {
  std::span<const double> components;
  // Operands, operator and the white space behind it; none where a pattern or a space stands there too.
  std::optional<ByteRange> place = {};
  DEDIRO::CStream* content = nullptr;
  bool namesSpace = false;  // "rg" and the like; "sc" counts on the space in effect
};

// A form, pattern cell or glyph procedure that is about to be read.
struct NestedContent {
  DEDIRO::CStream& stream;
  CPDFPage* object;          // null for a glyph
  PageResources& resources;  // those that are in force
};

// An image that is painted in the fill colour.
inline bool isStencil(const CPDFImage& image) {
  return image.isDictionary ? image.hasTransparentColor : image.IsStencil();
}

class CBaseAdaptor {
 public:
  virtual ~CBaseAdaptor() = default;

  const ParseState& State() const { return state_; }
  DRV_FONT::IFont* GetFont() const { return state_.font; }
  // From text space, with the start of the line as its origin, to user space.
  DEDIRO::Matrix LineMatrix() const;

  // Paths.
  virtual int32_t MoveTo(double x, double y) { return 0; }
  virtual int32_t LineTo(double x, double y) { return 0; }
  virtual int32_t BezierTo1(double x1, double y1, double x3, double y3) { return 0; }
  virtual int32_t BezierTo2(double x2, double y2, double x3, double y3) { return 0; }
  virtual int32_t BezierTo3(double x1, double y1, double x2, double y2, double x3, double y3) { return 0; }
  virtual int32_t Rectangle(double x, double y, double width, double height) { return 0; }
  virtual int32_t ClosePath(int32_t fillMode) { return 0; }
  virtual int32_t ClipPath(bool evenOdd, int32_t fillMode) { return 0; }

  // The graphics state.
  virtual int32_t SaveGraphicState();
  virtual int32_t RestoreGraphicState();
  virtual int32_t MulMatrix(const DEDIRO::Matrix& matrix);
  virtual int32_t SetExtGState(const CPDFExtGState& state);
  virtual int32_t SetLineWidth(double width);
  virtual int32_t SetLineCapStyle(int32_t style) { return 0; }
  virtual int32_t SetLineJoinStyle(int32_t style) { return 0; }
  virtual int32_t SetMiterLimit(double limit) { return 0; }
  virtual int32_t SetLineDashPattern(std::span<const double> lengths, double phase) { return 0; }
  virtual int32_t SetRenderingIntent(std::optional<int32_t> intent) { return 0; }

  // Colours.
  PaintColor& Color(Paint paint) { return paint == Paint::Fill ? state_.fill : state_.stroke; }
  virtual void ColorSpaceChosen(Paint paint) {}  // it is in effect already
  virtual int32_t SetColor(Paint paint, const ColorOperands& color);
  virtual int32_t ApplyPattern(CPDFPattern& shadingPattern, Paint paint) { return 0; }

  // Text.
  virtual int32_t SetFont(DRV_FONT::IFont& font, double size);
  virtual int32_t SetCharSpacing(double spacing);
  virtual int32_t SetWordSpacing(double spacing);
  virtual int32_t SetTextScale(double percent);
  virtual int32_t SetLeading(double leading);
  virtual int32_t SetTextDrawMode(int32_t mode);
  int32_t SetTextRise(double rise);
  int32_t SetTextMatrix(const DEDIRO::Matrix& matrix);
  int32_t MoveTextPos(double dx, double dy);
  virtual int32_t NextLine() { return MoveTextPos(0, -state_.leading); }
  virtual int32_t ShowText(const ShownText& text) { return 0; }
  virtual int32_t ShowEmptyText() { return 0; }
  virtual int32_t EndText() { return 0; }
  // The glyph that is being read is a mere shape: it is painted as its text is, whatever colours it sets.
  virtual void BeginShape() {}
  // Whether text in a Type 3 font comes as the content of its glyphs, in place of ShowText.
  virtual bool ExpandType3Glyphs() const { return true; }

  // Marked content. Its properties are a dictionary in the content, or the name of one; it may have none.
  virtual int32_t BeginMark(const std::optional<ByteRange>& properties) { return 0; }
  virtual int32_t EndMark() { return 0; }

  // The form, pattern or font to read in place of one that `owner` has among its resources.
  virtual CPDFPage& ChooseContent(CPDFPage& object, PageResources& owner) { return object; }
  virtual DRV_FONT::IFont& ChooseFont(DRV_FONT::IFont& font, PageResources& owner) { return font; }

  // Objects.
  virtual int32_t InsertImage(CPDFImage& image, ImageOrigin origin) { return 0; }
  virtual int32_t DrawShading(CPDFShading& shading) { return 0; }
  // 0 has the content read, and then the End event follows. The matrix of a form is in effect already.
  virtual int32_t BeginTemplate(CPDFPage& form) { return 0; }
  virtual int32_t BeginPattern(CPDFPattern& pattern, Paint paint) { return 0; }
  virtual int32_t EndTemplate() { return 0; }
  virtual int32_t EndPattern() { return 0; }
  // Around every nested content. An adaptor that has seen it before may answer kSkipContent.
  virtual int32_t BeginNested(const NestedContent& content) { return 0; }
  virtual int32_t EndNested(const NestedContent& content, bool usedResources) { return 0; }

  // The "q" of the innermost content that are open. Dropping one raises no event.
  size_t OpenLevels() const { return saved_.size() - floor_; }
  void DropLevel();

  // What a content does to the state ends with it, and its "Q" cannot reach what was saved before.
  class StateBracket {
   public:
    explicit StateBracket(CBaseAdaptor& adaptor);
    StateBracket(const StateBracket&) = delete;
    StateBracket& operator=(const StateBracket&) = delete;
    ~StateBracket();
    ParseState& State() { return adaptor_.state_; }

   private:
    CBaseAdaptor& adaptor_;
    const ParseState state_;
    const DEDIRO::Matrix textMatrix_;
    const size_t floor_;
  };

 protected:
  size_t savedStates() const { return saved_.size(); }
  // From the text space of the next text to user space; without font size and horizontal scaling.
  DEDIRO::Matrix runMatrix() const;
  // Moves on along the line, or down the column, behind a text of this length.
  void passText(const ShownText& text, double length);

  ParseState state_;

 private:
  std::vector<ParseState> saved_;
  size_t floor_ = 0;
  DEDIRO::Matrix textMatrix_;
};

}  // namespace Vidudi
