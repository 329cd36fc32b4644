// Playback: all that the handlers of the records work on while one metafile is played, and the steps that
// they share: building figures, painting them with pen and brush, and keeping the clip in the output up to
// date.
//
// Figures go into the drawing path, or between the records that begin and end a path into the bracket path.
// Lines gather in the drawing path and are stroked when something comes that would change their look or cover
// them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "metafile/playback/dc_state.h"
#include "metafile/playback/font_choice.h"
#include "metafile/playback/output.h"
#include "metafile/playback/record.h"
#include "metafile/playback/resources.h"

namespace Vidudi::emf {

// What holds for the whole picture.
struct Frame {
  uint32_t flags = 0;  // the mf constants
  Rect bounds;         // in pixels of the device
  Point devicePixels, deviceMillimetres;
  uint32_t handleCount = 0;
  Matrix base;      // from pixels of the device to the output
  Point scale;      // points on the page for a pixel ...
  Point sizeScale;  // ... and for a unit of the output
  double patternDistance = 4;

  TBounds Picture() const { return bounds.Normalized().Transformed(base); }  // in the output
};

// Text between the records that begin and end a path waits for the record that paints the path.
struct PathText {
  Record record;
  LogicalFont font;
  Mapping mapping;
  bool isOpaque;
  uint32_t textAlign;
};

struct Figure {
  CPathBuffer path;
  Brush brush;
  InsideRule rule = InsideRule::EvenOdd;
};

// A slot of the object table holds the record that created the object; it is read when the object is
// selected.
using TEMFObject = std::optional<Record>;

class Playback {
 public:
  Playback(Context& context, const Frame& pictureFrame, std::span<const uint8_t> recordBytes, CPDFPage& page);

  const Frame frame;
  RecordList records;  // those that are still to come
  Resources resources;
  FontChoice fonts;
  TEMFOutput output;

  TDCState dc;
  std::vector<TDCState> savedStates;
  std::vector<TEMFObject> objects;
  std::span<const uint8_t> palette;

  CPathBuffer drawingPath, bracketPath;
  bool isInBracket = false;
  bool isWidened = false;
  bool hasPlusRecords = false;
  int64_t clipStepsLeft;  // of work on the areas of all clips and frames
  std::vector<PathText> pathTexts;
  Figure* caught = nullptr;               // takes the closed figure that would be painted
  const uint8_t* mergedBitmap = nullptr;  // a record to come that was drawn together with its mask

  bool HasFlag(uint32_t flag) const { return (frame.flags & flag) != 0; }
  // A line for those who look for a fault in the content; only with mfDebug.
  void Comment(const char* text) { Comment("%%s\n", text); }
  template <class First, class... Rest>
  void Comment(const char* format, First first, Rest... rest) {
    if (HasFlag(mfDebug)) out_.PrintfMem(format, first, rest...);
  }

  // From logical units to the output. To be updated after each change of the mapping.
  const Matrix& OutputMatrix() const { return matrix_; }
  double LineUnit() const { return lineUnit_; }
  void UpdateOutputMatrix();

  // Figures, in logical units.
  CPathBuffer& Path() { return isInBracket ? bracketPath : drawingPath; }
  void SetCurrentPosition(Point point);
  // A figure that has nothing to do with the current position.
  void StartFigure(Point point);
  // Goes on from the current position, or from `otherwise` while there is none. EndAt tells how far it went.
  void ContinueFigure(Point otherwise);
  void EndAt(Point point) { dc.position = point; }
  void AddLine(Point to) { PathLineTo(Path(), matrix_, to.x, to.y); }
  void AddCurve(Point first, Point second, Point end);
  void AddRectangle(CPathBuffer& path, const Rect& rectangle, const Matrix& matrix) const;

  // Painting; each of these leaves the path empty.
  void StrokeDrawingPath() { StrokePath(drawingPath); }
  void StrokePath(CPathBuffer& path);
  void FillPath(CPathBuffer& path, const Brush& brush, InsideRule rule);
  // With the brush and the pen. Inside a bracket the figure is only closed.
  void PaintClosedFigure() { PaintClosedFigure(dc.pen); }
  void PaintClosedFigure(const Pen& pen);
  void FillRectangle(const Rect& rectangle, const Matrix& matrix, const Brush& brush);

  Ink InkOf(const Brush& brush);
  LineStyle LineStyleOf(const Pen& pen);

  // The area of a path, in the coordinates of the output. Throws kTooEntangled when the steps are used up.
  CClipRegion RegionOf(CPathBuffer path, InsideRule rule);
  // After a change of the regions. A narrower clip can lie inside the one that is written.
  enum class ClipChange { Narrower, Other };
  void ApplyClip(ClipChange change);
  // Brings back the clip of a restored state.
  void RestoreClip();

 private:
  double pixel() const { return frame.base.scale(); }
  double widthOf(const Pen& pen) const;
  void writeClipAnew();
  void clip(const CClipRegion& region);

  DEDIRO::CStream& out_;
  Matrix matrix_;
  double lineUnit_ = 1;
  bool isMovePending_ = false;  // the path does not end at the current position
  uint64_t lastClipNumber_ = 0;
  int64_t clipBytesLeft_;
};

}  // namespace Vidudi::emf
