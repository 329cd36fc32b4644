// The records that only change the device context: modes, colours, the mapping, saving and restoring.
#include <algorithm>
#include <utility>

#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

constexpr uint32_t kTextPaletteSize = 22;

// How many logical units go to a millimetre, from MM_LOMETRIC to MM_TWIPS.
constexpr double kUnitsPerMillimetre[] = {10, 100, 100 / 25.4, 1000 / 25.4, 1440 / 25.4};

using ExtentSetter = void (Mapping::*)(Point);

// The member pointer picks the window or the viewport origin, on both axes alike. The mapping has
// to be recalculated before the output matrix is updated from it.
void setOrigin(Playback& play, const Record& record, double Mapping::Axis::*origin, const char* comment) {
  const Point point = record.ReadPoint(8);
  Mapping& mapping = play.dc.mapping;
  mapping.x.*origin = point.x;
  mapping.y.*origin = point.y;
  mapping.Recalculate();
  play.Comment(comment, record.Int(8), record.Int(12));
  play.UpdateOutputMatrix();
}

void setExtents(Mapping& mapping, Point window, Point viewport) {
  mapping.SetWindowExtent(window);
  mapping.SetViewportExtent(viewport);
}

// An extent of 0 brings back the mapping that the picture began with.
void setExtent(Playback& play, const Record& record, ExtentSetter setter, const char* comment) {
  const Point extent = record.ReadPoint(8);
  play.Comment(comment, record.Int(8), record.Int(12));
  Mapping& mapping = play.dc.mapping;
  // The mode that the picture asked for last decides here. In MM_TEXT a unit stays one pixel
  // whatever extent is given, and the modes with a fixed scale ignore the record.
  if (mapping.requestedMode == MM_TEXT) {
    setExtents(mapping, {1, 1}, {1, 1});
  } else if (mapping.requestedMode != MM_ISOTROPIC && mapping.requestedMode != MM_ANISOTROPIC) {
    return;
  } else if (extent.x == 0 || extent.y == 0) {
    const Rect& bounds = play.frame.bounds;
    const Point size{bounds.right - bounds.left, bounds.bottom - bounds.top};
    // Both axes are cleared, so the origins go too, while the world transform stays. Equal window
    // and viewport extents then give a scale of 1.
    mapping.x = mapping.y = {};
    setExtents(mapping, size, size);
  } else {
    (mapping.*setter)(extent);
  }
  play.UpdateOutputMatrix();
}

void scaleExtent(Playback& play, const Record& record, double Mapping::Axis::*extent) {
  const Point x = record.ReadPoint(8);  // numerator and denominator
  const Point y = record.ReadPoint(16);
  // A denominator of 0 cannot be divided by, and a numerator of 0 would leave an extent of 0. The
  // four are checked before anything changes, so a record applies to both axes or to neither.
  if (x.x == 0 || x.y == 0 || y.x == 0 || y.y == 0) return;
  Mapping& mapping = play.dc.mapping;
  // With 3 and 2, an extent of 200 becomes 300.
  mapping.x.*extent *= x.x / x.y;
  mapping.y.*extent *= y.x / y.y;
  mapping.Recalculate();
  play.UpdateOutputMatrix();
}

void commentMatrix(Playback& play, const char* format, const Matrix& m) {
  play.Comment(format, m.a, m.b, m.c, m.d, m.e, m.f);
}

}  // namespace

void SetBkColor(Playback& play, const Record& record) {
  play.dc.backgroundColor = ResolveColor(record.Word(8), kTextPaletteSize);
}

void SetTextColor(Playback& play, const Record& record) {
  play.dc.textColor = ResolveColor(record.Word(8), kTextPaletteSize);
}

void SetBkMode(Playback& play, const Record& record) {
  constexpr uint32_t kOpaque = 2;
  // Any value other than 2 counts as transparent. SetPolyFillMode and SetArcDirection likewise
  // test for one value and take the rest as the other choice.
  play.dc.isOpaque = record.Word(8) == kOpaque;
  play.Comment(play.dc.isOpaque ? "Opaque" : "Transparent");
}

void SetPolyFillMode(Playback& play, const Record& record) {
  constexpr uint32_t kWinding = 2;
  play.dc.fillRule = record.Word(8) == kWinding ? InsideRule::NonZero : InsideRule::EvenOdd;
}

void SetStretchBltMode(Playback& play, const Record& record) { play.dc.stretchMode = record.Word(8); }

void SetTextAlign(Playback& play, const Record& record) { play.dc.textAlign = record.Word(8); }

void SetArcDirection(Playback& play, const Record& record) {
  constexpr uint32_t kCounterClockwise = 1;
  play.dc.isClockwise = record.Word(8) != kCounterClockwise;
}

// Writers are divided on whether the limit is a float or an integer.
void SetMiterLimit(Playback& play, const Record& record) {
  constexpr uint32_t kLargestInteger = 0xFFFF;
  // The size of the word tells them apart. An integer 10 is 0x0000000A, while 10.0 as a float is
  // 0x41200000, far above the limit. Floats with a pattern up to 0xFFFF are next to zero and no
  // use as a miter limit.
  const double limit = record.Word(8) <= kLargestInteger ? record.Word(8) : record.Float(8);
  // Lines that are still waiting were drawn under the old limit.
  play.StrokeDrawingPath();
  play.dc.miterLimit = std::max(limit, 1.0);
}

void SaveDC(Playback& play, const Record&) {
  play.StrokeDrawingPath();
  // The depth is written before the push, and RestoreDC writes it after the removal, so a matching
  // pair shows the same number: 0 for the outermost.
  play.Comment("%%SaveStack: %d\n", static_cast<int32_t>(play.savedStates.size()));
  play.savedStates.push_back(play.dc);
}

void RestoreDC(Playback& play, const Record& record) {
  // The record counts backwards, -1 being the state saved last. Zero and positive numbers become 0
  // and restore nothing. The number is widened before the minus, as the lowest 32-bit integer has
  // no positive counterpart.
  const auto wanted = static_cast<size_t>(std::max<int64_t>(-int64_t{record.Int(8)}, 0));
  play.StrokeDrawingPath();
  auto& saved = play.savedStates;
  // If more is asked for than was saved, the oldest state is restored.
  const size_t count = std::min(wanted, saved.size());
  if (count > 0) {
    // With 3 states saved and -2 in the record, state 1 comes back and one state remains; those
    // saved after it are dropped with it.
    play.dc = std::move(saved[saved.size() - count]);
    saved.resize(saved.size() - count);
    if (play.dc.position) play.SetCurrentPosition(*play.dc.position);
    play.UpdateOutputMatrix();
    // The clip comes last, once the device context and its matrix are those of the restored state.
    play.RestoreClip();
  }
  if (count == wanted) play.Comment("%%RestoreStack: %d\n", static_cast<int32_t>(saved.size()));
}

// Pictures of GDI+ may come with records of GDI beside their own, or without.
void GdiComment(Playback& play, const Record& record) {
  constexpr uint32_t kPlusRecords = 0x2B464D45;  // "EMF+"
  if (record.Word(12) == kPlusRecords) play.hasPlusRecords = true;
}

void SetWindowOrgEx(Playback& play, const Record& record) {
  setOrigin(play, record, &Mapping::Axis::windowOrigin, "%%SetWindowOrgEx32  : %d %d\n");
}

void SetViewportOrgEx(Playback& play, const Record& record) {
  setOrigin(play, record, &Mapping::Axis::viewportOrigin, "%%SetViewPortOrgEx32: %d %d\n");
}

void SetWindowExtEx(Playback& play, const Record& record) {
  setExtent(play, record, &Mapping::SetWindowExtent, "%%SetWindowExtEx32  : %d %d\n");
}

void SetViewportExtEx(Playback& play, const Record& record) {
  setExtent(play, record, &Mapping::SetViewportExtent, "%%SetViewPortExtEx32: %d %d\n");
}

void ScaleWindowExtEx(Playback& play, const Record& record) {
  scaleExtent(play, record, &Mapping::Axis::windowExtent);
}

void ScaleViewportExtEx(Playback& play, const Record& record) {
  scaleExtent(play, record, &Mapping::Axis::viewportExtent);
}

void SetMapMode(Playback& play, const Record& record) {
  const int32_t mode = record.Int(8);
  play.Comment("%%SetMapMode32: %d\n", mode);
  Mapping& mapping = play.dc.mapping;
  // Noted even when the mode does not change, because setExtent goes by it.
  mapping.requestedMode = mode;
  // Setting the same mode again must not reset extents that the picture has given since.
  if (std::exchange(mapping.mode, mode) == mode) return;

  if (mode == MM_TEXT) {
    setExtents(mapping, {1, 1}, {1, 1});
  } else if (mode >= MM_LOMETRIC && mode <= MM_TWIPS) {
    // The window gets the size of the device in units and the viewport its size in pixels. A
    // device 320 mm and 1280 pixels wide has 3200 units in MM_LOMETRIC, so a unit is 0.4 pixels.
    // The minus lets y grow upwards, as it does in these modes.
    const double units = kUnitsPerMillimetre[mode - MM_LOMETRIC];
    const Frame& frame = play.frame;
    setExtents(mapping, {frame.deviceMillimetres.x * units, frame.deviceMillimetres.y * units},
               {frame.devicePixels.x, -frame.devicePixels.y});
  } else {
    // The other modes keep the extents that they find and wait for records that set them.
    mapping.Recalculate();
  }
  play.UpdateOutputMatrix();
}

void SetWorldTransform(Playback& play, const Record& record) {
  play.dc.mapping.world = record.ReadXForm(8);
  commentMatrix(play, "%%SetWorldTransform:    %f %f %f %f %f %f\n", play.dc.mapping.world);
  play.UpdateOutputMatrix();
}

void ModifyWorldTransform(Playback& play, const Record& record) {
  enum Mode : uint32_t { kIdentity = 1, kLeftMultiply, kRightMultiply };
  const uint32_t mode = record.Word(32);
  const Matrix matrix = record.ReadXForm(8);
  commentMatrix(play, "%%ModifyWorldTransform: %f %f %f %f %f %f\n", matrix);
  Matrix& world = play.dc.mapping.world;
  // The order of the factors matters: the two products differ as soon as a rotation or scale meets
  // a translation. Modes outside the three named ones put the matrix in place of the old
  // transform.
  world = mode == kIdentity        ? Matrix()
          : mode == kLeftMultiply  ? matrix * world
          : mode == kRightMultiply ? world * matrix
                                   : matrix;
  play.UpdateOutputMatrix();
}

}  // namespace Vidudi::emf
