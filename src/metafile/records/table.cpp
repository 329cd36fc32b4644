// What each type of record does, and the loop over the records.
#include <iterator>

#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

// A record has a single trait, compared as a whole and not combined as bits. Where two would fit,
// the row must name the one that the functions below have to find: SELECTCLIPPATH draws nothing by
// itself but is marked kClips, so DrawsNothing answers no for it.
enum Trait {
  // The default, for lines, text, bitmaps, the mapping, and saving and restoring, as well as for
  // types that have no handler. None of the questions below is answered with yes for it.
  kPlain,
  kPassive,  // draws nothing, and changes neither the mapping nor the clip
  // SELECTOBJECT has this trait. SELECTPALETTE runs the same handler but is marked passive.
  kSelects,  // draws nothing either, but chooses what others draw with
  // Figures given as shapes, polygons or paths. The records that fill regions, such as PAINTRGN,
  // and GRADIENTFILL are plain.
  kFills,    // paints closed figures
  // OFFSETCLIPRGN is left plain and so still runs under the flag. That does no harm, since its
  // handler returns at once while no clip region is set.
  kClips,    // mfNoClippingRgn switches it off
};

// The position in the table is the type number, so a row that is added or lost in the middle
// shifts every row after it. The static_assert notices a wrong number of rows but not two that
// changed places. A type without support keeps its row, as FLATTENPATH does with a comment and no
// handler.
struct RecordRow {
  // A handler writes its own when the text holds values from the record, as SetWindowExtEx does.
  // SetBkMode has both: the name from here, then its "Opaque" or "Transparent".
  const char* comment = nullptr;  // null: none, or the handler writes its own
  // Several types may share one, such as the 16 and 32 bit forms of PolyBezier. The handler gets
  // the record itself, and with it the means to tell them apart.
  Handler* handler = nullptr;
  Trait trait = kPlain;
};

// clang-format off
constexpr RecordRow kRecords[] = {
    /*   0                         */ {"Unknown record!"},
    /*   1 HEADER                  */ {"EMF Header32"},
    /*   2 POLYBEZIER              */ {"PolyBezier32", PolyBezier},
    /*   3 POLYGON                 */ {"Polygon32", Polygon, kFills},
    /*   4 POLYLINE                */ {"Polyline32", Polyline},
    /*   5 POLYBEZIERTO            */ {"PolyBezierTo32", PolyBezierTo},
    /*   6 POLYLINETO              */ {"PolylineTo32", PolylineTo},
    /*   7 POLYPOLYLINE            */ {"PolyPolyline32", PolyPolyline},
    /*   8 POLYPOLYGON             */ {"PolyPolygon32", PolyPolygon, kFills},
    /*   9 SETWINDOWEXTEX          */ {nullptr, SetWindowExtEx},
    /*  10 SETWINDOWORGEX          */ {nullptr, SetWindowOrgEx},
    /*  11 SETVIEWPORTEXTEX        */ {nullptr, SetViewportExtEx},
    /*  12 SETVIEWPORTORGEX        */ {nullptr, SetViewportOrgEx},
    /*  13 SETBRUSHORGEX           */ {"SetBrushOrgEx32", nullptr, kPassive},
    /*  14 EOF                     */ {},
    /*  15 SETPIXELV               */ {nullptr, SetPixelV},
    /*  16 SETMAPPERFLAGS          */ {"SetMapperFlags32", nullptr, kPassive},
    /*  17 SETMAPMODE              */ {nullptr, SetMapMode},
    /*  18 SETBKMODE               */ {"SetBKMode32", SetBkMode, kPassive},
    /*  19 SETPOLYFILLMODE         */ {"SetPolyFillMode32", SetPolyFillMode, kPassive},
    /*  20 SETROP2                 */ {"SetRop232", SetRop2, kPassive},
    /*  21 SETSTRETCHBLTMODE       */ {"SetStretchBltMode32", SetStretchBltMode, kPassive},
    /*  22 SETTEXTALIGN            */ {"SetTextAlign32", SetTextAlign, kPassive},
    /*  23 SETCOLORADJUSTMENT      */ {"SetColorAdjustment32", nullptr, kPassive},
    /*  24 SETTEXTCOLOR            */ {"SetTextColor32", SetTextColor, kPassive},
    /*  25 SETBKCOLOR              */ {"SetBKColor32", SetBkColor, kPassive},
    /*  26 OFFSETCLIPRGN           */ {"OffsetClipRgn32", OffsetClipRgn},
    /*  27 MOVETOEX                */ {nullptr, MoveToEx, kPassive},
    /*  28 SETMETARGN              */ {"SetMetaRgn32", SetMetaRgn, kClips},
    /*  29 EXCLUDECLIPRECT         */ {"ExcludeClipRect32"},
    /*  30 INTERSECTCLIPRECT       */ {"IntersectClipRect32", IntersectClipRect, kClips},
    /*  31 SCALEVIEWPORTEXTEX      */ {"ScaleViewPortEx32", ScaleViewportExtEx},
    /*  32 SCALEWINDOWEXTEX        */ {"ScaleWindowExtEx32", ScaleWindowExtEx},
    /*  33 SAVEDC                  */ {nullptr, SaveDC},
    /*  34 RESTOREDC               */ {nullptr, RestoreDC},
    /*  35 SETWORLDTRANSFORM       */ {nullptr, SetWorldTransform},
    /*  36 MODIFYWORLDTRANSFORM    */ {nullptr, ModifyWorldTransform},
    /*  37 SELECTOBJECT            */ {"SelectObject32", SelectObject, kSelects},
    /*  38 CREATEPEN               */ {nullptr, CreateObject, kPassive},
    /*  39 CREATEBRUSHINDIRECT     */ {nullptr, CreateObject, kPassive},
    /*  40 DELETEOBJECT            */ {"DeleteObject32", DeleteObject, kPassive},
    /*  41 ANGLEARC                */ {"Arc32", AngleArc},
    /*  42 ELLIPSE                 */ {"Ellipse32", Ellipse, kFills},
    /*  43 RECTANGLE               */ {"Rectangle32", Rectangle, kFills},
    /*  44 ROUNDRECT               */ {"RoundRectangle32", RoundRect, kFills},
    /*  45 ARC                     */ {"Arc32", Arc},
    /*  46 CHORD                   */ {"Chord32", Chord, kFills},
    /*  47 PIE                     */ {"Pie32", Pie, kFills},
    /*  48 SELECTPALETTE           */ {"SelectObject32", SelectObject, kPassive},
    /*  49 CREATEPALETTE           */ {nullptr, CreateObject, kPassive},
    /*  50 SETPALETTEENTRIES       */ {"SetPaletteEntries32", nullptr, kPassive},
    /*  51 RESIZEPALETTE           */ {"ResizePalette32", nullptr, kPassive},
    /*  52 REALIZEPALETTE          */ {"RealizePalette32", nullptr, kPassive},
    /*  53 EXTFLOODFILL            */ {"ExtFloodFill32"},
    /*  54 LINETO                  */ {nullptr, LineTo},
    /*  55 ARCTO                   */ {"ArcTo32", ArcTo},
    /*  56 POLYDRAW                */ {"PolyDraw32", PolyDraw},
    /*  57 SETARCDIRECTION         */ {"SetArcDirection32", SetArcDirection, kPassive},
    /*  58 SETMITERLIMIT           */ {"SetMiterlimit32", SetMiterLimit, kPassive},
    /*  59 BEGINPATH               */ {"BeginPath32", BeginPath},
    /*  60 ENDPATH                 */ {"EndPath32", EndPath},
    /*  61 CLOSEFIGURE             */ {nullptr, CloseFigure},
    /*  62 FILLPATH                */ {"FillPath32", FillPath, kFills},
    /*  63 STROKEANDFILLPATH       */ {"StrokeFillPath32", StrokeAndFillPath, kFills},
    /*  64 STROKEPATH              */ {"StrokePath32", StrokePath},
    /*  65 FLATTENPATH             */ {"FlattenPath32"},
    /*  66 WIDENPATH               */ {"WidenPath32", WidenPath},
    /*  67 SELECTCLIPPATH          */ {"SelectClipPath32", SelectClipPath, kClips},
    /*  68 ABORTPATH               */ {"AbortPath32", AbortPath},
    /*  69                         */ {"Unknown record!"},
    /*  70 GDICOMMENT              */ {"GDIComment32", GdiComment, kPassive},
    /*  71 FILLRGN                 */ {"FillRgn32", FillRgn},
    /*  72 FRAMERGN                */ {"FrameRgn32", FrameRgn},
    /*  73 INVERTRGN               */ {"InvertRgn32"},
    /*  74 PAINTRGN                */ {"PaintRgn32", PaintRgn},
    /*  75 EXTSELECTCLIPRGN        */ {"SelectClipRgn32", SelectClipRgn, kClips},
    /*  76 BITBLT                  */ {"BitBlt", DrawBitmap},
    /*  77 STRETCHBLT              */ {"StretchBlt", DrawBitmap},
    /*  78 MASKBLT                 */ {"MaskBlt32", MaskBlt},
    /*  79 PLGBLT                  */ {"PlgBlt32", PlgBlt},
    /*  80 SETDIBITSTODEVICE       */ {"SetDIBitsToDevice", DrawBitmap},
    /*  81 STRETCHDIBITS           */ {"StretchDIBits", DrawBitmap},
    /*  82 EXTCREATEFONTINDIRECTW  */ {nullptr, CreateObject, kPassive},
    /*  83 EXTTEXTOUTA             */ {nullptr, ExtTextOut},
    /*  84 EXTTEXTOUTW             */ {nullptr, ExtTextOut},
    /*  85 POLYBEZIER16            */ {"PolyBezier16", PolyBezier},
    /*  86 POLYGON16               */ {"Polygon16", Polygon, kFills},
    /*  87 POLYLINE16              */ {"Polyline16", Polyline},
    /*  88 POLYBEZIERTO16          */ {"PolyBezierTo16", PolyBezierTo},
    /*  89 POLYLINETO16            */ {"PolylineTo16", PolylineTo},
    /*  90 POLYPOLYLINE16          */ {"PolyPolyline16", PolyPolyline},
    /*  91 POLYPOLYGON16           */ {"PolyPolygon16", PolyPolygon, kFills},
    /*  92 POLYDRAW16              */ {"PolyDraw16", PolyDraw},
    /*  93 CREATEMONOBRUSH         */ {nullptr, CreateObject, kPassive},
    /*  94 CREATEDIBPATTERNBRUSHPT */ {nullptr, CreateObject, kPassive},
    /*  95 EXTCREATEPEN            */ {nullptr, CreateObject, kPassive},
    /*  96 POLYTEXTOUTA            */ {"PolyTextOutA"},
    /*  97 POLYTEXTOUTW            */ {"PolyTextOutW"},
    /*  98 SETICMMODE              */ {"SetICMMode32", nullptr, kPassive},
    /*  99 CREATECOLORSPACE        */ {"CreateColorSapceA32", nullptr, kPassive},
    /* 100 SETCOLORSPACE           */ {"SetColorSapce32", nullptr, kPassive},
    /* 101 DELETECOLORSPACE        */ {"DeleteColorSapce32", nullptr, kPassive},
    /* 102 GLSRECORD               */ {"GLSRecord32", nullptr, kPassive},
    /* 103 GLSBOUNDEDRECORD        */ {"GLSBoundRecord32", nullptr, kPassive},
    /* 104 PIXELFORMAT             */ {"SetPixelFormat32"},
    /* 105 DRAWESCAPE              */ {"DrawEscape32"},
    /* 106 EXTESCAPE               */ {"ExtEscape32"},
    /* 107                         */ {"StartDoc32"},
    /* 108 SMALLTEXTOUT            */ {nullptr, SmallTextOut},
    /* 109 FORCEUFIMAPPING         */ {"ForceUFIMapping32"},
    /* 110 NAMEDESCAPE             */ {"NamedEscape32"},
    /* 111 COLORCORRECTPALETTE     */ {"ColorCorrectPalette32", nullptr, kPassive},
    /* 112 SETICMPROFILEA          */ {"SetICMProfileA32", nullptr, kPassive},
    /* 113 SETICMPROFILEW          */ {"SetICMProfileW32", nullptr, kPassive},
    /* 114 ALPHABLEND              */ {"AlphaBlend", DrawBitmap},
    /* 115 SETLAYOUT               */ {"SetLayout32", nullptr, kPassive},
    /* 116 TRANSPARENTBLT          */ {"TransparentBlt", DrawBitmap},
    /* 117                         */ {"TransparentDIB"},
    /* 118 GRADIENTFILL            */ {"GradientFill32", GradientFill},
    /* 119 SETLINKEDUFIS           */ {"SetLinkEDUFIS32", nullptr, kPassive},
    /* 120 SETTEXTJUSTIFICATION    */ {"SetTextJustification32"},
    /* 121 COLORMATCHTOTARGETW     */ {"ColorMatchToTargetW32"},
    /* 122 CREATECOLORSPACEW       */ {"CreateColorSapceW32"},
};
// clang-format on
static_assert(std::size(kRecords) == 123);

// Any number may be asked for. The last row is 122, so type 123 and all above it get row 0, which
// has a comment, no handler and the plain trait. The reference is to the constant table and stays
// valid for the whole run.
const RecordRow& rowOf(uint32_t type) { return kRecords[type < std::size(kRecords) ? type : 0]; }

}  // namespace

// Unknown types are plain and so answer no: a caller has to reckon with them changing something.
// SELECTOBJECT answers no as well, since the colours or the brush chosen by it may matter to a
// bitmap.
bool LeavesBitmapsAlone(uint32_t type) { return rowOf(type).trait == kPassive; }

// This is wider than LeavesBitmapsAlone by the records that select. Records for the mapping, the
// clip, and saving and restoring answer no, though they paint nothing themselves; EnumRecords
// therefore passes over them when drawing is left out.
bool DrawsNothing(uint32_t type) {
  const Trait trait = rowOf(type).trait;
  return trait == kPassive || trait == kSelects;
}

// Goes by the type alone. Whether a figure really gets painted still depends on its handler, which
// may find an empty box or an arc without a direction.
bool FillsFigures(uint32_t type) { return rowOf(type).trait == kFills; }

// Takes the records in their order, which matters because the handlers share one Playback: what
// one leaves in the device context, the paths or the saved states is what the next one finds.
void EnumRecords(Playback& play, Drawing drawing) {
  // The loop ends when there is no next record. The EOF record does not end it here; its row is
  // empty, so it passes without effect.
  while (const auto record = play.records.Next()) {
    const RecordRow& row = rowOf(record->Type());
    // The records that draw nothing still run, so objects, colours and text settings are up to
    // date when drawing starts again. The test comes before the comment, so a record that is left
    // out leaves no trace. SAVEDC and RESTOREDC are both left out, which keeps them in step with
    // each other.
    if (drawing == Drawing::LeftOut && !DrawsNothing(record->Type())) continue;
    // The clip records are passed over as a whole, comment included. No region is then set through
    // them, and pictures are painted to their full extent.
    if (row.trait == kClips && play.HasFlag(mfNoClippingRgn)) continue;
    // The comment goes out before the handler runs, so it stands ahead of what the record draws
    // and of the comments that the handler writes itself.
    if (row.comment) play.Comment(row.comment);
    // Each handler has an Attempt of its own, so the unit that is tried is one record and not the
    // whole picture. Without a handler the record is done at this point and has left its comment
    // at most.
    if (row.handler) Attempt([&] { row.handler(play, *record); });
  }
}

}  // namespace Vidudi::emf
