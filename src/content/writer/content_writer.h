// CContentWriter: turns the drawing calls for one page into the operators of its content stream.
//
// It writes no value that is already in effect: it remembers what the content has (TEmittedState) and
// compares that with the document's graphics state before each operator. And it holds operators back:
//   - a path is collected until it is painted;
//   - a clipping path waits, with its "q", until something is drawn under it;
//   - text is collected into one "BT" ... "ET" object until something else is drawn.
// Coordinates are the caller's; the page matrix maps them to the page. The page owns the writer.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "document/graphics_state.h"
#include "foundation/math/matrix.h"
#include "foundation/stream.h"
#include "objects/page/page.h"
#include "public/constants.h"

namespace Vidudi {

// What the content stream has in effect. A value that is not set yet is written with its first use; the line
// style starts at the defaults of PDF.
struct TEmittedState {
  std::optional<TColorValue> fillColor;
  std::optional<TColorValue> strokeColor;
  std::vector<float> dash;
  int32_t dashPhase = 0;
  int32_t lineCap = 0;
  int32_t lineJoin = 0;
  std::optional<float> lineWidth;
  float miterLimit = 10;
  std::optional<float> charSpacing;
  std::optional<float> wordSpacing;
  std::optional<float> textScaling;
  std::optional<int32_t> textDrawMode;
  const DRV_FONT::IFont* font = nullptr;
  double fontSize = 0;
};

class CContentWriter : public PageWriter {
 public:
  // `state` is the graphics state that drawing follows.
  CContentWriter(CPDFPage& page, const TGraphicState& state)
      : page_(page), out_(page.content), state_(state) {}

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
  DRV_FONT::TextRun WriteTextRunA(double x, double y, std::string_view text, int32_t bidiMode = bmNone);
  DRV_FONT::TextRun WriteTextRunW(double x, double y, std::u16string_view text, int32_t bidiMode = bmNone);
  // The same through a text matrix. Text at a point has that of PlaceText.
  DRV_FONT::TextRun WriteMatrixRunA(const DEDIRO::Matrix& matrix, std::string_view text, int32_t bidiMode);
  DRV_FONT::TextRun WriteMatrixRunW(const DEDIRO::Matrix& matrix, std::u16string_view text, int32_t bidiMode);
  DEDIRO::Matrix PlaceText(double x, double y) const;

  // Objects. The matrix maps the unit square, or the box of a template, to the caller's coordinates. A
  // stencil is painted in the fill colour.
  void PlaceXObject(const DEDIRO::Matrix& matrix, std::string_view name, bool isStencil, bool isImage);
  // These register the resource with the page. 0 or a negative code.
  int32_t PaintShading(DEDIRO::CBaseResource& shading);
  int32_t BeginLayer(DEDIRO::CBaseResource& layer);
  int32_t EndLayer();

  // Save levels. A "q" is written only when a clip needs it; RestoreTo closes all that came after the level.
  size_t GetLevel() const { return savedStates_.size(); }
  void RestoreTo(size_t level);

  void SetPageMatrix(const DEDIRO::Matrix& matrix);
  // Ends the content: writes what is held back and closes every open "q".
  void CloseContent();

 private:
  // Held-back output.
  void flush();
  void writeTextObject();
  void drawDecorations();
  void commitClip();
  void paint(std::string_view operation, bool fills, bool strokes);
  void dropPath();
  void startSegment();
  void writePoint(double x, double y, const char* operation);

  // Takes over a value that is new to the content.
  template <typename Known, typename Value>
  static bool differs(Known& known, const Value& value) {
    if (known == value) return false;
    known = value;
    return true;
  }

  // Bring the content in line with a graphics state. `out` is the stream that the next operator goes to.
  void applyFillState(DEDIRO::CStream& out, const TGraphicState& state);
  void applyLineState(DEDIRO::CStream& out, const TGraphicState& state);
  void applyTextState();
  void applyTextColors(int32_t mode, bool isBold);

  template <typename Text>
  DRV_FONT::TextRun writeTextRun(double x, double y, Text text, int32_t bidiMode);
  template <typename Text>
  DRV_FONT::TextRun writeMatrixRun(const DEDIRO::Matrix& matrix, Text text, int32_t bidiMode);
  template <typename Text>
  DRV_FONT::TextRun showText(const DEDIRO::Matrix& matrix, Text text);
  DEDIRO::CStream& textOperators();
  void writeTextMatrix(const DEDIRO::Matrix& matrix);
  bool continueLine(const DEDIRO::Matrix& matrix);
  void addDecorations(const DEDIRO::Matrix& matrix, double width);

  void arc(double cx, double cy, DEDIRO::Point radii, double start, double end);
  void arcSegment(double cx, double cy, DEDIRO::Point radii, double from, double to);
  double upwards() const { return state_.pageCoords == pcTopDown ? -1 : 1; }

  struct Decoration {  // an underline or strike-out line, in page coordinates
    TColorValue color;
    float thickness;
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
  uint32_t openLayers_ = 0;

  DEDIRO::CStream path_{8192};
  uint32_t segments_ = 0;
  DEDIRO::Point current_;
  bool pathOpen_ = false;     // there is a start point
  bool movePending_ = false;  // the "m" of the current point is still to be written
  bool closedRect_ = false;   // the subpath ends with "re" and needs no "h"
  bool arcStartsPath_ = false;

  DEDIRO::CStream clip_{512};
  bool clipPaints_ = false;
  uint32_t clipSaves_ = 0;  // graphics states that were saved when the clip was made

  DEDIRO::CStream text_{256};
  TEmittedState beforeText_;
  bool arrayOpen_ = false;  // "[(" without its ")]TJ"
  bool fullMatrix_ = true;  // the next text matrix is written out
  DEDIRO::Matrix textMatrix_;
  DEDIRO::Point textEnd_;  // of the last run, on its baseline
  std::vector<Decoration> decorations_;
};

}  // namespace Vidudi
