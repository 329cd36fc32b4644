// The records that bring a bitmap, and those that fill a rectangle as if they did. PDF cannot mix an image
// with what lies below it, so most raster operations are drawn as a plain copy.
#include <algorithm>
#include <cmath>
#include <optional>

#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

using DEDIRO::TCropRect;

enum RasterOperation : uint32_t {
  BLACKNESS = 0x000042,
  SRCINVERT = 0x660046,
  SRCAND = 0x8800C6,
  DSTCOPY = 0xAA0029,
  SRCCOPY = 0xCC0020,
  SRCPAINT = 0xEE0086,
  PATCOPY = 0xF00021,
  WHITENESS = 0xFF0062,
};

// The truth table of an operation is its third byte; the upper half holds where the brush has a bit.
constexpr uint8_t kTakesSource = 0xCC, kKeepsDestination = 0xAA;
// The halves differ just where the brush changes the result: 0xCC of SRCCOPY has two equal halves,
// while 0xF0 of PATCOPY has F and 0.
bool usesBrush(uint32_t operation) { return (operation >> 20 & 0xF) != (operation >> 16 & 0xF); }

// A bitmap and where it goes.
struct Blit {
  TEMFImage image;
  Matrix destination;  // from the unit square, the first row at y = 0, to logical units
  double opacity = 1;
};

// (0, 0) goes to `at` and (1, 1) to the opposite corner. A negative side makes a negative factor
// and so mirrors the image.
Matrix destinationOf(Point at, Point size) { return {size.x, 0, 0, size.y, at.x, at.y}; }

TCropRect cropOf(Point at, Point size, const Matrix& transform) {
  // Doubles beyond the range of int32_t cannot be converted, so they are held at two thousand
  // million on either side.
  const auto whole = [](double value) { return static_cast<int32_t>(std::clamp(value, -2e9, 2e9)); };
  const TBounds box =
      TBounds::Around(transform.apply(at.x, at.y), transform.apply(at.x + size.x, at.y + size.y));
  return {whole(box.xMin), whole(box.yMin), whole(box.xMax), whole(box.yMax)};
}

// A negative side of the source mirrors the bitmap.
void setSource(Blit& blit, Point at, Point size, const Matrix& transform = {}) {
  // The crop has its sides in order, whatever the signs of the size, so the mirroring has to go
  // into the destination. For a negative width x becomes 1 - x before the old destination applies.
  blit.image.crop = cropOf(at, size, transform);
  if (size.x < 0) blit.destination = Matrix{.a = -1, .e = 1} * blit.destination;
  if (size.y < 0) blit.destination = Matrix{.d = -1, .f = 1} * blit.destination;
}

// Bitmaps of the device count their rows from the top, and those of one bit take the colours of the text.
TEMFImage deviceImage(const Playback& play, int32_t kind, uint32_t operation, const DIB& dib) {
  return {.dib = dib,
          .record = {.kind = kind,
                     .colorOne = play.dc.backgroundColor,
                     .colorZero = play.dc.textColor,
                     .rasterOperation = operation,
                     .stretchMode = play.dc.stretchMode,
                     .isTopDown = true,
                     .palette = play.palette,
                     .isTransparent = operation == SRCAND}};
}

// The others have their own colours, and count their rows as they store them.
TEMFImage independentImage(const Playback& play, int32_t kind, uint32_t operation, const DIB& dib) {
  TEMFImage image = deviceImage(play, kind, operation, dib);
  const Record header(dib.info);
  // Headers from 40 bytes on have a signed height at offset 8, and a negative one means that the
  // top row comes first. The older, shorter header has no such field.
  image.record.isTopDown = header.Word(0) >= 40 && header.Int(8) < 0;
  image.record.flipsRows = true;
  // Without the brush, the kind that the caller gave is replaced. SRCCOPY is such an operation, so
  // this holds for each EMR_SETDIBITSTODEVICE.
  if (usesBrush(operation)) {
    image.record.colorOne = play.dc.pen.brush.color;
    image.record.colorZero = play.dc.brush.color;
  } else {
    image.record.kind = DEDIRO::bkStretchBlt;  // opaque, unless the operation says otherwise
    image.record.colorOne = image.record.colorZero = kBlack;
  }
  return image;
}

bool isOfDevice(const Record& record) {
  return record.Type() != EMR_SETDIBITSTODEVICE && record.Type() != EMR_STRETCHDIBITS;
}

// Word 96 is the size of the bitmap's bits in the records of the device. With 0 there is no
// bitmap, and the record can only fill its rectangle.
bool hasBitmap(const Record& record) { return !isOfDevice(record) || record.Word(96) != 0; }

Blit readDeviceBlit(const Playback& play, const Record& record, int32_t kind) {
  const Point size = record.ReadPoint(32);
  Blit blit{deviceImage(play, kind, record.Word(40), ReadDIB(record, 84)),
            destinationOf(record.ReadPoint(24), size)};
  // These two have no source size of their own and take that of the destination. In a mask record,
  // offset 100 already holds the origin of the mask.
  const bool stretches = kind != DEDIRO::bkBitBlt && kind != DEDIRO::bkMaskBlt;
  setSource(blit, record.ReadPoint(44), stretches ? record.ReadPoint(100) : size, record.ReadXForm(52));
  return blit;
}

Blit readBlit(const Playback& play, const Record& record) {
  switch (record.Type()) {
    case EMR_SETDIBITSTODEVICE: {
      const DIB dib = ReadDIB(record, 48);
      const DIBFormat format = ReadDIBFormat(dib);
      // The record gives no size for the destination that would be used here: the whole bitmap is
      // placed at one logical unit for each pixel, without a crop.
      return {independentImage(play, DEDIRO::bkSetDIBitsToDevice, SRCCOPY, dib),
              destinationOf(record.ReadPoint(24), {1.0 * format.width, 1.0 * format.height})};
    }
    case EMR_STRETCHDIBITS: {
      Blit blit{independentImage(play, DEDIRO::bkStretchDIBits, record.Word(68), ReadDIB(record, 48)),
                destinationOf(record.ReadPoint(24), record.ReadPoint(72))};
      setSource(blit, record.ReadPoint(32), record.ReadPoint(40));
      return blit;
    }
    case EMR_ALPHABLEND: {
      Blit blit = readDeviceBlit(play, record, DEDIRO::bkAlphaBlend);
      const uint32_t blendFunction = record.Word(40);
      blit.image.record.isTransparent = blendFunction >> 24 != 0;  // each pixel has an opacity of its own
      // The third byte is the opacity of the whole bitmap: 0x00800000 gives 128 / 255, about 0.5.
      if (!blit.image.record.isTransparent) blit.opacity = (blendFunction >> 16 & 0xFF) / 255.0;
      return blit;
    }
    case EMR_TRANSPARENTBLT: {
      Blit blit = readDeviceBlit(play, record, DEDIRO::bkTransparentBlt);
      blit.image.record.isTransparent = true;
      blit.image.record.transparentColor = record.Word(40) & kWhite;
      // Word 40 is a colour in this record, but readDeviceBlit has stored it as the operation.
      // Without this line, ConvertBitmap would compare a colour with DSTCOPY.
      blit.image.record.rasterOperation = SRCCOPY;
      return blit;
    }
    default:
      return readDeviceBlit(play, record,
                            record.Type() == EMR_BITBLT ? DEDIRO::bkBitBlt : DEDIRO::bkStretchBlt);
  }
}

// Nothing for an operation that is not drawn.
std::optional<Blit> ConvertBitmap(const Playback& play, const Record& record) {
  const Blit blit = readBlit(play, record);
  const uint32_t operation = blit.image.record.rasterOperation;
  // DSTCOPY leaves the page as it is, so there is nothing to draw.
  if (operation == DSTCOPY || (operation != SRCCOPY && play.HasFlag(mfSrcCopy_Only))) return {};
  return blit;
}

void place(Playback& play, Blit blit, std::optional<TEMFImage> mask = {}) {
  constexpr double kLeastSide = 0.001;
  const Matrix matrix = blit.destination * play.OutputMatrix();
  const Point sides{std::hypot(matrix.a, matrix.b), std::hypot(matrix.c, matrix.d)};
  const double area = std::abs(matrix.a * matrix.d - matrix.b * matrix.c);
  // Written as a negated test so that sides that are no number fail it too. The area also catches
  // two sides that lie on one line, which have length but cover nothing.
  if (!(sides.x >= kLeastSide && sides.y >= kLeastSide && area > 0 && std::isfinite(area))) return;

  DEDIRO::TEMFBitmap& record = blit.image.record;
  // The size in points has to be set before the image is asked for, because the search for a known
  // image depends on it. The mask gets the same size, so that both are scaled alike.
  record.width = sides.x * play.frame.sizeScale.x;
  record.height = sides.y * play.frame.sizeScale.y;
  if (mask) {
    mask->record.width = record.width;
    mask->record.height = record.height;
  }
  CPDFImage& image = play.resources.Image(blit.image, mask ? &*mask : nullptr);
  std::optional<uint32_t> stencilColor;
  if (image.IsStencil() && !mask) stencilColor = image.buffer.inverted ? record.colorOne : record.colorZero;
  // Lines gathered before this record must be written first, or they would cover the image.
  play.StrokeDrawingPath();
  play.output.PlaceImage(image, matrix, stencilColor, play.resources.Opacity(blit.opacity));
}

enum class Shows { WhereWhite, WhereBlack };

TEMFImage asMask(TEMFImage image, Shows shows) {
  image.record.kind = DEDIRO::bkMask;
  // A bitmap drawn with SRCAND arrives here marked as transparent. Left so, it would be made as an
  // image with a transparent colour instead of a plain mask.
  image.record.isTransparent = false;
  image.record.rasterOperation = shows == Shows::WhereBlack ? SRCINVERT : SRCCOPY;
  return image;
}

// `at` is the place of the mask's origin, which its usage and its bitmap follow.
std::optional<TEMFImage> readMask(const Playback& play, const Record& record, uint64_t at, Point size,
                                  Shows shows) {
  // The size of the mask's bits, which is 0 when the record has no mask. It is word 124 in
  // MaskBlt, whose mask starts at 100, and word 136 in PlgBlt, whose mask starts at 112.
  if (record.Word(at + 24) == 0) return {};
  TEMFImage mask = deviceImage(play, DEDIRO::bkMask, 0, ReadDIB(record, at + 12));
  mask.crop = cropOf(record.ReadPoint(at), size, {});
  return asMask(mask, shows);
}

Point sourceSizeOf(const TEMFImage& image) {
  const DIBFormat format = ReadDIBFormat(image.dib);
  const auto& crop = image.crop;
  // A crop that reaches outside counts as the whole bitmap: with 100 by 50 pixels and a crop from
  // 0 to 120 across, the size is 100 by 50. So two records can match although one of them asks for
  // too much.
  const bool isInside = crop && crop->x1 >= 0 && crop->y1 >= 0 && crop->x2 <= int64_t{format.width} &&
                        crop->y2 <= int64_t{format.height};
  return isInside ? Point{1.0 * crop->x2 - crop->x1, 1.0 * crop->y2 - crop->y1}
                  : Point{1.0 * format.width, 1.0 * format.height};
}

std::optional<Record> FindNextBitmap(RecordList records) {
  // The list is a copy, so looking ahead does not take records away from the playback.
  while (const auto record = records.Next()) {
    const uint32_t type = record->Type();
    if (type == EMR_BITBLT || type == EMR_STRETCHBLT || type == EMR_STRETCHDIBITS) return record;
    if (!LeavesBitmapsAlone(type)) break;
  }
  return {};
}

// Deeper bitmaps are masks only where the two operations say so.
bool isMaskFor(const TEMFImage& picture, const TEMFImage& mask) {
  const uint32_t first = mask.record.rasterOperation, second = picture.record.rasterOperation;
  return ReadDIBFormat(mask.dib).bitsPerPixel == 1 || (first == SRCPAINT && second == SRCAND) ||
         (first == SRCAND && second == SRCPAINT);
}

// A picture with transparent parts is drawn in two steps: a mask, then the picture at the same place. They
// become one image.
void DrawBitmapStrips(Playback& play, const Blit& mask) {
  const auto next = FindNextBitmap(play.records);
  if (!next || !hasBitmap(*next)) return;
  const auto picture = ConvertBitmap(play, *next);
  // Each return from here leaves mergedBitmap as it was, which tells DrawBitmap to draw the first
  // bitmap by itself.
  if (!picture || picture->destination != mask.destination) return;
  if (sourceSizeOf(picture->image) != sourceSizeOf(mask.image) || !isMaskFor(picture->image, mask.image))
    return;
  const uint32_t operation = mask.image.record.rasterOperation;
  // SRCAND blackens the page where the mask is black and keeps it where the mask is white, so the
  // picture that follows shows at the black places.
  const bool cutsOut = operation == SRCAND || operation == SRCINVERT;
  place(play, *picture, asMask(mask.image, cutsOut ? Shows::WhereBlack : Shows::WhereWhite));
  // Set only after the image is placed. If that throws, the next record is not skipped and both
  // bitmaps are drawn one by one.
  play.mergedBitmap = next->Address();
}

// Writers mean "everything" by sides of millions, which the record's bounds do not follow.
bool isBeyondPicture(const Playback& play, Point corner) {
  constexpr double kFar = 1e6;
  if (std::abs(corner.x) <= kFar && std::abs(corner.y) <= kFar) return false;
  const TBounds picture = play.frame.bounds.Normalized();
  // Pixels for one logical unit: a line unit of 0.5 and a base scale of 0.25 give 2. A corner at x
  // = 2,000,000 then lies at 4,000,000 pixels, beyond twice the width of a picture of 800, and the
  // fill is dropped.
  const double pixels = play.LineUnit() / play.frame.base.scale();
  return std::abs(corner.x) * pixels > 2 * picture.Width() ||
         std::abs(corner.y) * pixels > 2 * picture.Height();
}

void fillDestination(Playback& play, const Record& record, const Brush& brush) {
  const Point at = record.ReadPoint(24), size = record.ReadPoint(32);
  const Point corner{at.x + size.x, at.y + size.y};
  if (size.x == 0 || size.y == 0 || isBeyondPicture(play, corner)) return;
  play.FillRectangle({at.x, at.y, corner.x, corner.y}, play.OutputMatrix(), brush);
}

void drawWithoutBitmap(Playback& play, const Record& record) {
  const uint32_t operation = record.Word(40);
  if (operation == PATCOPY || operation == SRCCOPY) return fillDestination(play, record, play.dc.brush);
  if (operation != BLACKNESS && operation != WHITENESS) return;
  const Record palette(play.palette);
  // The two operations take the first and second palette entry, of four bytes each. If the palette
  // is too short for that, they paint plain black or white.
  const uint64_t entryAt = operation == BLACKNESS ? 0 : 4;
  const uint32_t otherwise = operation == BLACKNESS ? kBlack : kWhite;
  fillDestination(play, record,
                  {.color = palette.Has(entryAt, 4) ? palette.Word(entryAt) & kWhite : otherwise});
}

bool takesImages(Playback& play) {
  if (play.HasFlag(mfNoImages)) play.Comment("Images are disabled!");
  return !play.HasFlag(mfNoImages);
}

}  // namespace

void DrawBitmap(Playback& play, const Record& record) {
  // The address tells a record from all others, so only the one that was drawn together with its
  // mask is passed over.
  if (record.Address() == play.mergedBitmap || !takesImages(play)) return;
  if (!hasBitmap(record)) return drawWithoutBitmap(play, record);
  const auto blit = ConvertBitmap(play, record);
  if (!blit) return;
  // The types above this one, EMR_ALPHABLEND and EMR_TRANSPARENTBLT, bring their own transparency
  // and are not taken as the mask of a next bitmap.
  if (record.Type() <= EMR_STRETCHDIBITS) {
    // The field may still hold the address of an earlier pair, so only a change shows that this
    // bitmap was merged. When the attempt fails, the bitmap is placed alone.
    const uint8_t* const before = play.mergedBitmap;
    Attempt([&] { DrawBitmapStrips(play, *blit); });
    if (play.mergedBitmap != before) return;
  }
  place(play, *blit);
}

void MaskBlt(Playback& play, const Record& record) {
  // The operation has a second truth table in its top byte: 0xAACC0020 takes the source where the
  // mask is set and keeps the page where it is clear.
  const uint8_t whereSet = record.Byte(42), whereClear = record.Byte(43);
  const auto isPlain = [](uint8_t operation) {
    return operation == kTakesSource || operation == kKeepsDestination;
  };
  if (!hasBitmap(record)) {
    if (isPlain(whereSet) && isPlain(whereClear)) fillDestination(play, record, play.dc.brush);
    return;
  }
  if (!takesImages(play)) return;
  Blit blit = readDeviceBlit(play, record, DEDIRO::bkMaskBlt);
  const auto mask = readMask(play, record, 100, record.ReadPoint(32),
                             whereSet == kKeepsDestination ? Shows::WhereBlack : Shows::WhereWhite);
  // The word with two truth tables is no plain raster operation; the mask now does the choosing,
  // and the bitmap itself is copied.
  blit.image.record.rasterOperation = SRCCOPY;
  blit.image.record.isTransparent = !mask;
  place(play, blit, mask);
}

void PlgBlt(Playback& play, const Record& record) {
  if (!takesImages(play)) return;
  // Three corners give a parallelogram, and the fourth follows from them. With (0, 0), (100, 20)
  // and (0, 50), the matrix is 100, 20, 0, 50, 0, 0 and the last corner (100, 70).
  const Point origin = record.ReadPoint(24), right = record.ReadPoint(32), down = record.ReadPoint(40);
  Blit blit{
      deviceImage(play, DEDIRO::bkPlgBlt, SRCCOPY, ReadDIB(record, 96)),
      {right.x - origin.x, right.y - origin.y, down.x - origin.x, down.y - origin.y, origin.x, origin.y}};
  setSource(blit, record.ReadPoint(48), record.ReadPoint(56), record.ReadXForm(64));
  // The mask is cropped with the size of the source, not of the destination, because it covers the
  // bitmap pixel by pixel.
  place(play, blit, readMask(play, record, 112, record.ReadPoint(56), Shows::WhereWhite));
}

}  // namespace Vidudi::emf
