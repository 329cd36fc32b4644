// CContentWriter: turns the drawing calls for one page, template or pattern into the operators of its content
// stream.
//
// It writes no value that is already in effect: it remembers what the content has (TEmittedState) and
// compares that with the document's graphics state before each operator. And it holds operators back:
//   - a path is collected until it is painted;
//   - a clipping path waits, with its "q", until something is drawn under it;
//   - text is collected into one "BT" ... "ET" object until something else is drawn.
// Coordinates are the caller's; the page matrix maps them to the page. Every resource that an operator names
// is registered with the page. The page owns the writer.
//
// Who writes operators of his own takes the stream from BeginOperators and encloses them in "q" and "Q".
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "document/graphics_state.h"
#include "foundation/math/matrix.h"
#include "foundation/stream.h"
#include "objects/page/page.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFStructElem;
class CPDFStructTreeRoot;
struct StructureState;
struct StructTexts;

// The defaults are those of PDF.
struct LineStyle {
  std::vector<float> dash;
  int32_t dashPhase = 0;
  int32_t cap = 0;
  int32_t join = 0;
  float miterLimit = 10;
  bool operator==(const LineStyle&) const = default;
};

// What the content stream has in effect. A value that is not known is written with its next use.
struct TEmittedState {
  struct Paint {
    std::optional<TColorValue> color;  // not known while there is a pattern
    TPatternColor pattern;
  };

  const CPDFExtGState* extGState = nullptr;
  Paint fill, stroke;
  std::optional<LineStyle> lineStyle;
  std::optional<double> lineWidth;  // as it was written
  std::optional<float> charSpacing;
  std::optional<float> wordSpacing;
  std::optional<float> textScaling;
  std::optional<int32_t> textDrawMode;
  const DRV_FONT::IFont* font = nullptr;
  double fontSize = 0;
};

// A layer or a tag that is open in the content.
struct OpenMark {
  DEDIRO::CBaseResource* layer = nullptr;  // null for a tag
  int32_t tag = 0;
  CPDFStructElem* element = nullptr;  // of the tag; null when it is no part of the structure
};
using OpenMarks = std::vector<OpenMark>;  // the outermost first

class CContentWriter : public PageWriter {
 public:
  // `state` is the graphics state that drawing follows. The operators go to the content of the page, which
  // has the line style that PDF starts with.
  CContentWriter(CPDFPage& page, const TGraphicState& state) : CContentWriter(page, state, page.content) {}
  // For operators that become part of the page's content later.
  CContentWriter(CPDFPage& page, const TGraphicState& state, DEDIRO::CStream& out);

  // Paths.
  bool HasStart() const { return pathOpen_ || segments_ > 0; }
  bool HasSegments() const { return segments_ > 0; }
  void SetCurrentPoint(double x, double y);
  void LineTo(double x, double y);
  void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3);
  void CurveToV(double x2, double y2, double x3, double y3);  // the current point is the first control point
  void CurveToY(double x1, double y1, double x3, double y3);  // the end is the second control point
  void Rectangle(double x, double y, double width, double height);
  // Arcs join the open path with a line, or start a new subpath after BeginArc. Angles are in degrees.
  void BeginArc() { arcStartsPath_ = true; }
  void EllipseArc(double cx, double cy, double width, double height, double start, double end);
  void CircleArc(double cx, double cy, double radius, double start, double end);

  // Painting. PaintPath closes the path only in the modes that say so; FillPath, for shapes, in all.
  void PaintPath(int32_t fillMode);
  void FillPath(int32_t fillMode);
  void Stroke();
  void DiscardPath();
  void Clip(bool evenOdd, int32_t fillMode);

  // Text. The point is where the text starts, in the caller's coordinates; the bidirectional mode says how
  // Hebrew and UTF-16 text is put into visual order.
  DRV_FONT::TextRun WriteTextRun(double x, double y, std::string_view text, int32_t bidiMode = bmNone);
  DRV_FONT::TextRun WriteTextRun(double x, double y, std::u16string_view text, int32_t bidiMode = bmNone);
  // The same through a text matrix. Text at a point has that of PlaceText.
  DRV_FONT::TextRun WriteMatrixRun(const DEDIRO::Matrix& matrix, std::string_view text, int32_t bidiMode);
  DRV_FONT::TextRun WriteMatrixRun(const DEDIRO::Matrix& matrix, std::u16string_view text, int32_t bidiMode);
  DEDIRO::Matrix PlaceText(double x, double y) const;
  // For a layout of the caller's own: the text is neither reordered nor underlined. Its lines, in the fill
  // colour, are drawn when the text object ends.
  void ShowTextRuns(const DEDIRO::Matrix& matrix, std::string_view text);
  void ShowTextRuns(const DEDIRO::Matrix& matrix, std::u16string_view text);
  void AddDecorationLine(DEDIRO::Point from, DEDIRO::Point to, double thickness);

  // Objects. The matrix maps the unit square, or the box of a template, to the caller's coordinates. A
  // stencil is painted in the fill colour; a template starts with black, thin solid lines and plain text.
  enum class ImageKind { Picture, Stencil };
  void PlaceImage(const DEDIRO::Matrix& matrix, DEDIRO::CBaseResource& image, ImageKind kind);
  void PlaceTemplate(const DEDIRO::Matrix& matrix, CPDFPage& form, const Box* visiblePart = nullptr);
  // With a matrix that leads to the page itself, and with other colours to start with.
  void PlaceTemplateOnPage(const DEDIRO::Matrix& matrix, CPDFPage& form, const TColorValue& fill = {},
                           const TColorValue& stroke = {});
  void PaintShading(DEDIRO::CBaseResource& shading);

  // Marked content. With a structure tree, text and images outside of a tag become paragraphs and figures.
  void SetStructure(const StructureState* structure) { structure_ = structure; }
  bool IsTagged() const { return structureTree() != nullptr; }
  int32_t BeginTag(int32_t tag, const StructTexts& texts);
  int32_t EndTag();
  bool HasOpenTag() const;
  void BeginLayer(DEDIRO::CBaseResource& layer);
  int32_t EndLayer();
  // For text that goes on in other content. While the caller keeps the list, tags may be open when this
  // content ends, and the list then has all that was. ContinueMarks leaves content alone that has open marks.
  std::shared_ptr<const OpenMarks> KeepMarks();
  bool KeepsMarks() const { return !keptMarks_.expired(); }
  void ContinueMarks(const OpenMarks& marks);

  // Save levels. A "q" is written only when a clip or an extended graphics state needs it; RestoreTo closes
  // all that came after the level.
  size_t GetLevel() const { return savedStates_.size(); }
  void RestoreTo(size_t level);
  // A level for the extended graphics state that was set. As a clip it waits until something is drawn.
  void BeginLevel();
  size_t CountWrittenLevels() const { return GetLevel() - (clip_.GetMemSize() > 0 ? 1 : 0); }

  const DEDIRO::Matrix& GetPageMatrix() const { return matrix_; }
  void SetPageMatrix(const DEDIRO::Matrix& matrix);

  // Write what is held back: the text object with its underlines, the waiting clip.
  void Flush();
  void CommitClip();
  // Both, and the extended graphics state: the stream is ready for operators of the caller.
  DEDIRO::CStream& BeginOperators();
  // For operators that were written for a new page: its colours, lines and text. A "Q" or ResetState follows.
  void WriteInitialState(const TColorValue& fill = {}, const TColorValue& stroke = {});
  // For content that somebody else has changed: every value is written again with its next use.
  void ResetState() { emitted_ = {}; }
  // For content that somebody else has replaced: also forgets what is held back, and all that is open.
  void StartOver();
  // Tells this content from all others, and from what it was before it was opened or replaced. Never 0.
  uint64_t GetEdition() const { return edition_; }
  void BeginEdition();
  // The content takes its colours from where it is painted, as an uncoloured pattern does.
  void InheritColors() { inheritsColors_ = true; }

  // Ends the content: writes what is held back and closes every open "q" and layer.
  void CloseContent();
  // 0, or the code of a write that has failed.
  int32_t GetError() const override;

  // For tests: nothing counts as being in effect, which must not change the picture.
  static inline bool forgetsState = false;

 private:
  enum class Side { Fill, Stroke };

  // Held-back output.
  void writeTextObject();
  void drawDecorations();
  void endLine();
  void paint(std::string_view operation, bool fills, bool strokes);
  void dropPath();
  void startSegment();
  void writePoint(double x, double y, std::string_view operation);

  // Takes over a value that is new to the content.
  template <typename Known, typename Value>
  static bool differs(Known& known, const Value& value) {
    if (known == value) return false;
    known = value;
    return true;
  }

  // Bring the content in line with the graphics state. `out` is the stream that the next operator goes to.
  void applyPaintState(DEDIRO::CStream& out, bool fills, bool strokes);
  void applyExtGState(DEDIRO::CStream& out);
  TPatternColor forThisPage(const TPatternColor& pattern) const;
  bool hasPaint(Side side, const TColorValue& color, const TPatternColor& pattern) const;
  void applyPaint(DEDIRO::CStream& out, Side side, const TColorValue& color, const TPatternColor& pattern);
  void writePattern(DEDIRO::CStream& out, Side side, const TPatternColor& pattern);
  void writeColor(DEDIRO::CStream& out, Side side, const TColorValue& color, const IPDFColorSpace* known);
  void applyLine(DEDIRO::CStream& out, const TColorValue& color, const TPatternColor& pattern, double width,
                 const LineStyle& style);
  static void writeLineStyle(DEDIRO::CStream& out, const LineStyle& style,
                             const std::optional<LineStyle>& known);
  const LineStyle& lineStyle();
  void writeNamed(DEDIRO::CStream& out, DEDIRO::CBaseResource& resource, std::string_view operation);

  void prepareClip();
  void prepareText(int32_t mode);
  void applyTextState();
  void applyTextColors(int32_t mode, bool isBold);
  template <typename Text>
  DRV_FONT::TextRun writeTextRun(double x, double y, Text text, int32_t bidiMode);
  template <typename Text>
  DRV_FONT::TextRun writeMatrixRun(const DEDIRO::Matrix& matrix, Text text, int32_t bidiMode);
  template <typename Text>
  DRV_FONT::TextRun showText(const DEDIRO::Matrix& onPage, Text text);
  DEDIRO::Matrix beginRun(const DEDIRO::Matrix& matrix);
  void endRun(const DEDIRO::Matrix& matrix, double width);
  DEDIRO::CStream& textOperators();
  void writeTextMatrix(const DEDIRO::Matrix& matrix);
  bool continueLine(const DEDIRO::Matrix& matrix);
  void addDecorations(const DEDIRO::Matrix& matrix, double width);

  void beginTemplate(const DEDIRO::Matrix& matrix, CPDFPage& form, const TColorValue& fill,
                     const TColorValue& stroke);
  CPDFStructTreeRoot* structureTree() const;
  bool openImplicitTag(int32_t tag);
  int32_t openTag(int32_t tag, const StructTexts& texts, CPDFStructElem* element);
  bool closeMark(bool isLayer);
  void finishBeforeTag();

  void arc(DEDIRO::Point center, DEDIRO::Point radii, double start, double end);
  void arcSegment(DEDIRO::Point center, DEDIRO::Point radii, double from, double to);
  double upwards() const { return state_.pageCoords == pcTopDown ? -1 : 1; }

  struct Decoration {  // an underline or strike-out line, in page coordinates
    TColorValue color;
    double thickness;
    DEDIRO::Point from, to;
  };

  CPDFPage& page_;
  DEDIRO::CStream& out_;
  const TGraphicState& state_;

  DEDIRO::Matrix matrix_;
  double lineScale_ = 1;
  TEmittedState emitted_;
  // What was in effect before each open "q", and before a clip that still waits for its "q".
  std::vector<TEmittedState> savedStates_;
  LineStyle wantedStyle_;  // a member, so that its dashes need no new memory for each line
  bool inheritsColors_ = false;
  uint64_t edition_ = 0;

  const StructureState* structure_ = nullptr;  // its tree may come and go
  OpenMarks marks_;
  std::weak_ptr<OpenMarks> keptMarks_;

  DEDIRO::CStream path_{8192};
  uint32_t segments_ = 0;
  DEDIRO::Point current_;
  bool pathOpen_ = false;     // there is a start point
  bool movePending_ = false;  // the "m" of the current point is still to be written
  bool closedRect_ = false;   // the subpath ends with "re" and needs no "h"
  bool arcStartsPath_ = false;

  DEDIRO::CStream clip_{512};
  bool clipPaints_ = false;
  uint32_t clipSaves_ = 0;  // graphics states that were saved when the clip, or the clipping text, was begun

  DEDIRO::CStream text_{256};
  int32_t textMode_ = 0;    // the draw mode of the last run
  bool arrayOpen_ = false;  // "[(" without its ")]TJ"
  bool fullMatrix_ = true;  // the next text matrix is written out
  DEDIRO::Matrix textMatrix_;
  DEDIRO::Point textEnd_;  // of the last run, on its baseline
  std::vector<Decoration> decorations_;
};

}  // namespace Vidudi
