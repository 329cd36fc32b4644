// Pens, brushes, fonts and palettes: the object table, the stock objects, and what selecting one does.
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <iterator>
#include <utility>

#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

// Keeps the records that create objects in play.objects and turns one into drawing state when it
// is selected, not when it is created. CreateObject stores the record under its handle, and
// DeleteObject empties the entry. SelectObject and SelectBrush look the handle up, and
// kObjectKinds leads from the record type to the function that reads the record into the pen,
// brush or font of play.dc, or into play.palette. Handles from kStockObject on are built from
// constants. Reading so late matters: some of these functions take over a colour, cap or face name
// from what is selected then.
constexpr uint32_t kObjectPaletteSize = 21;

enum BrushStyle : uint32_t { BS_SOLID, BS_NULL, BS_HATCHED, BS_PATTERN, BS_MONOPATTERN = 9 };
constexpr uint32_t kLastHatch = 5;

enum PenStyle : uint32_t {
  PS_SOLID,
  PS_DASH,
  PS_DOT,
  PS_DASHDOT,
  PS_DASHDOTDOT,
  PS_NULL,
  PS_INSIDEFRAME,
  PS_USERSTYLE,
  PS_ALTERNATE,
};

// Dashes and gaps from PS_DASH to PS_DASHDOTDOT. Round and square caps add to each dash.
using DashTable = std::initializer_list<double>[4];
const DashTable kSimpleDashes = {{12, 6}, {1, 3}, {6, 4, 2, 4}, {6, 3, 1, 3, 1, 3}};
const DashTable kFlatDashes = {{3, 1}, {1, 1}, {3, 1, 1, 1}, {3, 1, 1, 1, 1, 1}};
// Dashes are one shorter and gaps one longer than in the flat table, as a cap adds half a line
// width at both ends: {2, 2} comes out as {3, 1}, and the dot of length 0 as {1, 1}.
const DashTable kCappedDashes = {{2, 2}, {0, 2}, {2, 2, 0, 2}, {2, 2, 0, 2, 0, 2}};
const DashTable kCosmeticDashes = {{18, 6}, {1, 3}, {9, 6, 3, 6}, {9, 3, 3, 3, 3, 3}};

// An empty result means an unbroken line. PS_DASHDOT is 3 and takes row 2; PS_ALTERNATE is drawn
// as dots.
std::vector<double> dashOf(const DashTable& table, uint32_t style) {
  if (style == PS_ALTERNATE) style = PS_DOT;
  if (style < PS_DASH || style > PS_DASHDOTDOT) return {};
  return table[style - PS_DASH];
}

Brush solidBrush(uint32_t colorWord) { return {.color = ResolveColor(colorWord, kObjectPaletteSize)}; }

// When hatches are switched off or the number is above 5, the brush stays as the caller made it,
// in its plain colour.
void addHatch(Playback& play, Brush& brush, uint32_t hatch) {
  if (play.HasFlag(mfNoStdPatterns)) return play.Comment("Standard Patterns are disabled!");
  if (hatch > kLastHatch) return;
  brush.kind = Brush::Kind::Hatched;
  brush.hatch = hatch;
}

void addBitmap(Playback& play, Brush& brush, Brush::Kind kind, const DIB& bitmap) {
  if (play.HasFlag(mfNoBmpPatterns)) return play.Comment("Bitmap patterns are disabled!");
  brush.kind = kind;
  brush.bitmap = bitmap;
}

void SetBrush(Playback& play, const Record& record) {
  const uint32_t hatch = record.Word(20);
  const uint32_t style = record.Word(12);
  Brush& brush = play.dc.brush;
  // Styles other than solid and hatched take over the colour of the brush before; it is read
  // before the assignment replaces that brush.
  brush =
      style == BS_SOLID || style == BS_HATCHED ? solidBrush(record.Word(16)) : Brush{.color = brush.color};
  if (style == BS_NULL) brush.kind = Brush::Kind::Null;
  if (style == BS_HATCHED) addHatch(play, brush, hatch);
}

template <Brush::Kind kind>
void SetPatternBrush(Playback& play, const Record& record) {
  // Read before the brush is touched, so that a bitmap that fails to load by an exception leaves
  // the old brush in place.
  const DIB bitmap = ReadDIB(record, 16);
  play.dc.brush = {.color = play.dc.brush.color};
  addBitmap(play, play.dc.brush, kind, bitmap);
}

// Only pens of one pixel can be dashed.
void SetPen(Playback& play, const Record& record) {
  Pen pen{.brush = solidBrush(record.Word(24)), .widthKind = Pen::Width::Logical, .width = record.Number(16)};
  const uint32_t style = record.Word(12) & 0xF;
  if (style == PS_NULL) pen.brush.kind = Brush::Kind::Null;
  // A wider pen gets no dashes and draws an unbroken line, whatever its style says.
  if (pen.width < 2) pen.dash = dashOf(kSimpleDashes, style);
  pen.dashUnit = Pen::DashUnit::PagePoint;
  if (!pen.dash.empty()) pen.widthKind = Pen::Width::Pixel;
  // Has to come after the line for dashes, since it overrules it: width 0 ends as Thinnest even
  // when dashed, width 1 as Pixel when dashed and as Logical when not.
  if (pen.width < 1) pen.widthKind = Pen::Width::Thinnest;
  // Cap and join are not taken from the pen before, unlike in SetExtPen; they go back to the
  // defaults of Pen.
  play.dc.pen = std::move(pen);
}

// Appends to pen.dash, which is still empty because dashOf has no row for PS_USERSTYLE. A count of
// 0, one above 29, or entries that run past the record leave the line unbroken.
void SetUserDefDash(Playback& play, Pen& pen, const Record& record) {
  constexpr uint32_t kMaxEntries = 29;
  const uint32_t count = record.Word(48);
  if (count == 0 || count > kMaxEntries || !record.Has(52, 4 * count)) return;
  play.Comment("SetUserDefDash");
  for (uint32_t i = 0; i < count; ++i) pen.dash.push_back(record.Word(52 + 4 * i));
  pen.dashUnit = Pen::DashUnit::Logical;
}

void setGeometry(Playback& play, Pen& pen, const Record& record) {
  constexpr LineCap kCaps[] = {LineCap::Round, LineCap::Square, LineCap::Butt};
  constexpr LineJoin kJoins[] = {LineJoin::Round, LineJoin::Bevel, LineJoin::Miter};
  constexpr uint32_t kFirstBitmapOffset = 44;
  // The cap is in bits 8 to 11 and the join in bits 12 to 15: 0x12100 gives cap 1, Square, and
  // join 2, Miter. Numbers beyond the tables keep what the pen had before.
  const uint32_t cap = record.Word(28) >> 8 & 0xF;
  const uint32_t join = record.Word(28) >> 12 & 0xF;
  if (cap < std::size(kCaps)) pen.cap = kCaps[cap];
  if (join < std::size(kJoins)) pen.join = kJoins[join];

  const uint32_t brushStyle = record.Word(36);
  if (brushStyle == BS_NULL) pen.brush.kind = Brush::Kind::Null;
  if (brushStyle == BS_HATCHED) addHatch(play, pen.brush, record.Word(44));
  // The word at 12 is the offset of the bitmap. Below 44, as with 0, there is none to read, and
  // the pen keeps its plain colour.
  if (brushStyle >= BS_PATTERN && brushStyle <= BS_MONOPATTERN && record.Word(12) >= kFirstBitmapOffset)
    addBitmap(play, pen.brush, Brush::Kind::Bitmap, ReadDIB(record, 12));
}

// A cosmetic pen keeps the cap and the join of the pen before it.
void SetExtPen(Playback& play, const Record& record) {
  constexpr uint32_t kTypeMask = 0xF0000, kGeometric = 0x10000;
  // Covers the fixed fields up to the dash count at 48, so the reads below need no check of their
  // own. A shorter record leaves the old pen selected.
  if (!record.Has(0, 52)) return;
  const uint32_t style = record.Word(28) & 0xF;
  const bool isGeometric = (record.Word(28) & kTypeMask) == kGeometric;
  Pen pen{.brush = solidBrush(record.Word(40)), .cap = play.dc.pen.cap, .join = play.dc.pen.join};
  pen.width = record.Word(32);
  // Width 1 is Thinnest for a cosmetic pen but Logical for a geometric one. Width 0 leaves the
  // default kind.
  if (pen.width > 0)
    pen.widthKind = isGeometric || pen.width > 1 ? Pen::Width::Logical : Pen::Width::Thinnest;
  if (isGeometric) setGeometry(play, pen, record);

  // Needs the final cap, so setGeometry must have run. A cosmetic pen that took over a butt cap
  // uses the flat table too.
  pen.dash = dashOf(pen.cap == LineCap::Butt ? kFlatDashes
                    : isGeometric            ? kCappedDashes
                                             : kCosmeticDashes,
                    style);
  if (pen.widthKind == Pen::Width::Thinnest) pen.dashUnit = Pen::DashUnit::Pixel;
  // Must follow the choice of the dash table and of the pixel unit, as both would overwrite what
  // it sets.
  if (style == PS_USERSTYLE) SetUserDefDash(play, pen, record);
  // Comes after setGeometry, which may have made the brush a hatch or a bitmap; a null pen must
  // win over both.
  if (style == PS_NULL) pen.brush.kind = Brush::Kind::Null;
  play.dc.pen = std::move(pen);
}

void SetPalette(Playback& play, const Record& record) {
  // An empty palette record changes nothing. The entries take four bytes each, from 16 on.
  if (const uint32_t count = record.Half(14)) play.palette = record.Bytes(16, 4 * count);
}

uint32_t styleOfFont(const Record& record) {
  int32_t weight = record.Int(28);
  if (weight <= 0) weight = 400;
  // Small weights count in hundreds: 7 becomes 700, while 400 stays. Zero and below have already
  // become 400, and the upper end is cut at 1000.
  if (weight <= 10) weight *= 100;
  uint32_t style = static_cast<uint32_t>(std::min(weight, 1000)) << DRV_FONT::kWeightShift;
  if (record.Byte(32)) style |= fsItalic;
  if (record.Byte(33)) style |= fsUnderlined;
  if (record.Byte(34)) style |= fsStriked;
  return style;
}

// An at sign marks the form of a font for vertical text.
std::u16string faceOfFont(const Record& record) {
  constexpr uint64_t kAt = 40, kEnd = 104;
  const Record units = record.Part(0, kEnd);
  std::u16string face;
  for (uint64_t at = kAt; at < kEnd && units.Half(at) != 0; at += 2)
    face += static_cast<char16_t>(units.Half(at));
  // Drops the sign and the spaces behind it: "@ Arial" becomes "Arial". A name of nothing else
  // becomes empty, and SetFont then treats the font as nameless.
  if (face.starts_with(u'@')) face.erase(0, face.find_first_not_of(u' ', 1));
  return face;
}

// A record without a face name changes the font that there is.
void SetFont(Playback& play, const Record& record) {
  constexpr double kEmOfCell = 0.84;
  const double height = record.Number(12);
  LogicalFont font{.face = faceOfFont(record),
                   .style = styleOfFont(record),
                   .characterSet = record.Byte(35),
                   .pitchAndFamily = record.Byte(39),
                   .size = std::abs(height),
                   .sizeIsCell = height > 0,
                   .averageWidth = std::abs(record.Number(16)),
                   .escapement = record.Int(20)};
  if (font.face.empty()) {
    font.face = play.dc.font.face;
    font.characterSet = play.dc.font.characterSet;
    font.wasNameless = true;
    // A positive height measures the cell, so it is scaled down to the em: 20 becomes 16.8, while
    // -20 stays 20. Clearing the flag keeps it from being taken for a cell height again.
    if (std::exchange(font.sizeIsCell, false)) font.size *= kEmOfCell;
    play.Comment("%%Font size: %f, Style: %d\n", font.size, static_cast<int32_t>(font.style));
  }
  play.fonts.WarnOfFontFile(font);
  play.dc.font = std::move(font);
}

// After a nameless font, its style, escapement and size live on in the stock font. The mark is
// passed on as well, so they also outlast several stock fonts in a row.
void SetStockFont(Playback& play, bool hasFixedPitch) {
  play.Comment("SetStockFont32");
  LogicalFont font{.pitchAndFamily = hasFixedPitch, .isStock = true};
  if (const LogicalFont& before = play.dc.font; before.wasNameless) {
    font.wasNameless = true;
    font.style = before.style;
    font.escapement = before.escapement;
    if (before.size > 0) font.size = before.size;
  }
  play.dc.font = std::move(font);
}

struct ObjectRow {
  uint32_t type;  // of the record that creates it
  const char* name;
  const char* comment;
  Handler* select;
};
constexpr ObjectRow kObjectKinds[] = {
    {38, "Pen", "SetPen32", SetPen},
    {39, "Brush", "SetBrush32", SetBrush},
    {49, "Palette", "SetPalette32", SetPalette},
    {82, "Font", "SetFont32", SetFont},
    {93, "MonoBrush", "SetPatternBrush32", SetPatternBrush<Brush::Kind::MonoBitmap>},
    {94, "PatternBrush", "SetPatternBrush32", SetPatternBrush<Brush::Kind::Bitmap>},
    {95, "ExtPen", "SetExtPen32", SetExtPen},
};

// The type must have a row in kObjectKinds, as there is no result for another. A new type led to
// CreateObject needs its row first.
const ObjectRow& kindOf(const Record& record) {
  return *std::ranges::find(kObjectKinds, record.Type(), &ObjectRow::type);
}

constexpr uint32_t kStockObject = 0x80000000;
enum StockObject : uint32_t {
  NULL_BRUSH = 5,
  NULL_PEN = 8,
  OEM_FIXED_FONT = 10,
  ANSI_FIXED_FONT,
  DEFAULT_PALETTE = 15,
  SYSTEM_FIXED_FONT,
};

// Six brushes, then three pens.
constexpr struct {
  const char* comment;
  uint32_t color;
} kStockTools[] = {
    {"Select white brush", kWhite},    {"Select ltgray brush", 0xC0C0C0}, {"Select gray brush", 0x808080},
    {"Select dkgray brush", 0x404040}, {"Select black brush", kBlack},    {"Select null brush", kWhite},
    {"Select white pen", kWhite},      {"Select black pen", kBlack},      {"Select null pen", kBlack},
};

void selectStockObject(Playback& play, uint32_t index) {
  TDCState& dc = play.dc;
  // The index is the position in kStockTools, so the order of its rows is fixed: 0 to 5 are
  // brushes, 6 to 8 pens.
  if (index < std::size(kStockTools)) {
    play.Comment(kStockTools[index].comment);
    const bool isNull = index == NULL_BRUSH || index == NULL_PEN;
    const Brush brush{isNull ? Brush::Kind::Null : Brush::Kind::Solid, kStockTools[index].color};
    if (index <= NULL_BRUSH)
      dc.brush = brush;
    else
      dc.pen = {.brush = brush, .cap = dc.pen.cap, .join = dc.pen.join};
  } else if (index == DEFAULT_PALETTE) {
    play.Comment("Select Default Palette");
    play.palette = {};
  } else if (index >= OEM_FIXED_FONT && index <= SYSTEM_FIXED_FONT) {
    // True for 10, 11 and 16; the fonts 12 to 14 have no fixed pitch.
    SetStockFont(play, index <= ANSI_FIXED_FONT || index == SYSTEM_FIXED_FONT);
  }
}

// False, with the selection unchanged, when the handle is outside the table or its entry is empty.
bool selectFromTable(Playback& play, uint32_t handle) {
  if (handle >= play.objects.size() || !play.objects[handle]) {
    play.Comment(handle < play.objects.size() ? "Select deleted object!" : "Invalid handle!");
    return false;
  }
  const Record& object = *play.objects[handle];
  play.Comment(kindOf(object).comment);
  kindOf(object).select(play, object);
  return true;
}

}  // namespace

// The table does not grow here: a handle beyond its size is dropped with a comment. A handle in
// use is overwritten, which does not change what is selected.
void CreateObject(Playback& play, const Record& record) {
  const uint32_t handle = record.Word(8);
  if (handle >= play.objects.size())
    return play.Comment("%%Create %s: Invalid Handle index!\n", kindOf(record).name);
  play.objects[handle] = record;
}

void DeleteObject(Playback& play, const Record& record) {
  const uint32_t handle = record.Word(8);
  if (handle >= play.objects.size()) return play.Comment("Invalid object handle!");
  play.objects[handle].reset();
}

void SelectObject(Playback& play, const Record& record) {
  const uint32_t handle = record.Word(8);
  // Lines gathered so far belong to the old pen, so they must be drawn before the selection
  // changes.
  play.StrokeDrawingPath();
  if (handle >= kStockObject) return selectStockObject(play, handle - kStockObject);
  selectFromTable(play, handle);
}

// Of the stock objects only the five solid brushes, 0 to 4, are accepted. The null brush, pens and
// fonts give false and leave the brush as it is.
bool SelectBrush(Playback& play, uint32_t handle) {
  if (handle < kStockObject) return selectFromTable(play, handle);
  if (handle - kStockObject >= NULL_BRUSH) return false;
  play.dc.brush = {.color = kStockTools[handle - kStockObject].color};
  return true;
}

}  // namespace Vidudi::emf
