// A picture that was cut out of its box, as office programs write a gradient in a round shape: its bands are
// mixed with the ground by XOR, then comes the shape in black, then the bands by XOR once more. Outside the
// shape both cancel out. PDF cannot mix so; the bands are drawn once, clipped to the shape.
#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

enum BinaryOperation : uint32_t { R2_XORPEN = 7, R2_COPYPEN = 13 };

struct CutOut {
  RecordList hidden, shape, visible;
  RecordList rest;
};

// Moves behind the record that changes the operation to `next`, and returns those in front of it. None when
// there is no such record or it sets another operation. Office programs set the operation in effect once more
// before they change it; more than one such record is not looked past, so that no file takes long.
std::optional<RecordList> takeUntil(RecordList& records, BinaryOperation inEffect, BinaryOperation next) {
  const RecordList first = records;
  bool isRepeated = false;
  for (RecordList end = records; const auto record = records.Next(); end = records) {
    if (record->Type() != EMR_SETROP2) continue;
    if (record->Word(8) == next) return first.Until(end);
    if (record->Word(8) != inEffect || isRepeated) return {};
    isRepeated = true;
  }
  return {};
}

std::optional<Record> nextDrawing(RecordList& records) {
  auto record = records.Next();
  while (record && DrawsNothing(record->Type())) record = records.Next();
  return record;
}

bool hasDrawings(RecordList records) { return nextDrawing(records).has_value(); }

bool isOneFigure(RecordList records) {
  auto record = nextDrawing(records);
  if (record && record->Type() == EMR_BEGINPATH) {
    while (record && record->Type() != EMR_FILLPATH && record->Type() != EMR_STROKEANDFILLPATH)
      record = nextDrawing(records);
  }
  return record && FillsFigures(record->Type()) && !hasDrawings(records);
}

// The handles of pens and brushes may differ between the two times that the picture is drawn, its figures may
// not.
std::optional<CutOut> findCutOut(RecordList records) {
  const auto hidden = takeUntil(records, R2_XORPEN, R2_COPYPEN);
  const auto shape = hidden ? takeUntil(records, R2_COPYPEN, R2_XORPEN) : std::nullopt;
  if (!shape || !hasDrawings(*hidden) || !isOneFigure(*shape)) return {};
  const RecordList start = records;
  for (RecordList first = *hidden; const auto record = nextDrawing(first);) {
    const auto again = nextDrawing(records);
    if (!again || !std::ranges::equal(record->From(0), again->From(0))) return {};
  }
  return CutOut{*hidden, *shape, start.Until(records), records};
}

void playPart(Playback& play, const RecordList& part, Drawing drawing = Drawing::Done) {
  play.records = part;
  EnumRecords(play, drawing);
}

// Plays all up to the shape, which it does not paint. Null, with everything as before, when that is not
// black.
std::optional<Figure> catchShape(Playback& play, const CutOut& steps) {
  const TDCState stateBefore = play.dc;
  const std::vector<TEMFObject> objectsBefore = play.objects;
  Figure shape;
  playPart(play, steps.hidden, Drawing::LeftOut);
  play.caught = &shape;
  playPart(play, steps.shape);
  play.caught = nullptr;
  const bool isBlack = shape.brush.kind == Brush::Kind::Solid && shape.brush.color == kBlack;
  if (isBlack && shape.path.Segments() > 1) return shape;
  play.dc = stateBefore;
  play.objects = objectsBefore;
  play.UpdateOutputMatrix();
  return {};
}

}  // namespace

void SetRop2(Playback& play, const Record& record) {
  if (record.Word(8) != R2_XORPEN) return;
  const auto steps = findCutOut(play.records);
  if (!steps) return;
  play.StrokeDrawingPath();
  const RecordList start = play.records;
  auto shape = catchShape(play, *steps);
  play.records = start;
  if (!shape) return;

  const CClipRegion clip = play.dc.clipRegion;
  const uint64_t clipNumber = play.dc.clipNumber;
  play.dc.clipRegion.IntersectRegion(play.RegionOf(std::move(shape->path), shape->rule), &play.clipStepsLeft);
  play.ApplyClip(Playback::ClipChange::Narrower);
  playPart(play, steps->visible);
  play.StrokeDrawingPath();
  play.dc.clipRegion = clip;
  play.dc.clipNumber = clipNumber;
  play.RestoreClip();
  play.records = steps->rest;
}

}  // namespace Vidudi::emf
