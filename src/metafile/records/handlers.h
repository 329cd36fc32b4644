// The handlers of the records, by the file that has them. table.cpp says which type leads to which.
#pragma once

#include "metafile/playback/playback.h"

namespace Vidudi::emf {

using Handler = void(Playback& play, const Record& record);

// table.cpp. Plays the records that are left. Only fatal errors are thrown; others end their record.
enum class Drawing { Done, LeftOut };
void EnumRecords(Playback& play, Drawing drawing = Drawing::Done);
// Whether a record of this type may stand between a bitmap and its mask.
bool LeavesBitmapsAlone(uint32_t type);
bool DrawsNothing(uint32_t type);
bool FillsFigures(uint32_t type);

// state.cpp
Handler SetBkColor, SetTextColor, SetBkMode, SetPolyFillMode, SetStretchBltMode, SetTextAlign,
    SetArcDirection, SetMiterLimit, SaveDC, RestoreDC, GdiComment;
Handler SetWindowOrgEx, SetViewportOrgEx, SetWindowExtEx, SetViewportExtEx, ScaleWindowExtEx,
    ScaleViewportExtEx, SetMapMode, SetWorldTransform, ModifyWorldTransform;

// objects.cpp
Handler CreateObject, DeleteObject, SelectObject;
// For the records that name their brush. False when the handle is of no use.
bool SelectBrush(Playback& play, uint32_t handle);

// paths.cpp
Handler BeginPath, EndPath, AbortPath, CloseFigure, WidenPath, FillPath, StrokePath, StrokeAndFillPath;
Handler MoveToEx, LineTo, Polyline, PolylineTo, Polygon, PolyPolyline, PolyPolygon, PolyBezier, PolyBezierTo,
    PolyDraw;

// shapes.cpp
Handler Rectangle, RoundRect, Ellipse, Arc, ArcTo, Chord, Pie, AngleArc, SetPixelV, GradientFill;

// text.cpp
Handler ExtTextOut, SmallTextOut;
// Draws the text that was met inside the path.
void ReplayPathText(Playback& play, TextMode mode);

// bitmaps.cpp
Handler DrawBitmap, MaskBlt, PlgBlt;

// regions.cpp
Handler IntersectClipRect, SelectClipRgn, SelectClipPath, OffsetClipRgn, SetMetaRgn, PaintRgn, FillRgn,
    FrameRgn;

// cut_out.cpp
Handler SetRop2;

}  // namespace Vidudi::emf
