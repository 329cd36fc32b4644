// TDCState: what the records of a metafile have set so far, as the device context that they were recorded
// from had it. It is a plain value; saving the state copies it. Colours are 0x00BBGGRR, lengths logical
// units.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "fontdriver/font_types.h"
#include "metafile/geometry/clip_region.h"
#include "metafile/playback/dib.h"
#include "metafile/playback/record.h"

namespace Vidudi::emf {

constexpr uint32_t kBlack = 0;
constexpr uint32_t kWhite = 0xFFFFFF;

// What a brush fills with, and what a pen draws with.
struct Brush {
  enum class Kind { Null, Solid, Hatched, Bitmap, MonoBitmap };
  Kind kind = Kind::Solid;
  uint32_t color = kWhite;
  uint32_t hatch = 0;
  DIB bitmap = {};

  bool IsNull() const { return kind == Kind::Null; }
};

// The numbers are those of PDF.
enum class LineCap : int32_t { Butt, Round, Square };
enum class LineJoin : int32_t { Miter, Round, Bevel };

struct Pen {
  enum class Width {
    Logical,
    Pixel,
    Thinnest,  // a pixel, but no more than one of a screen
  };
  enum class DashUnit { PenWidth, Logical, Pixel, PagePoint };

  Brush brush{.color = kBlack};
  Width widthKind = Width::Pixel;
  double width = 1;
  LineCap cap = LineCap::Round;
  LineJoin join = LineJoin::Round;
  std::vector<double> dash = {};
  DashUnit dashUnit = DashUnit::PenWidth;
};

struct LogicalFont {
  std::u16string face;  // empty: any font of the family
  uint32_t style = DRV_FONT::fsRegular;
  uint8_t characterSet = 0;
  uint8_t pitchAndFamily = 0;
  double size = 12;         // 0: the first text tells
  bool sizeIsCell = false;  // from ascent to descent, not the em
  double averageWidth = 0;
  int32_t escapement = 0;  // tenths of a degree
  bool isStock = false;
  bool wasNameless = false;  // its size and style outlast the selection of a stock font
};

enum MapMode : int32_t {
  MM_TEXT = 1,
  MM_LOMETRIC,
  MM_HIMETRIC,
  MM_LOENGLISH,
  MM_HIENGLISH,
  MM_TWIPS,
  MM_ISOTROPIC,
  MM_ANISOTROPIC,
};

// From logical units to the pixels of the device.
struct Mapping {
  struct Axis {
    double windowOrigin = 0, windowExtent = 1;
    double viewportOrigin = 0, viewportExtent = 1;
    double factor = 1;
  };

  Matrix world;
  // They differ until the first record sets the mode: window and viewport begin with the size of the picture.
  int32_t requestedMode = MM_TEXT;
  int32_t mode = MM_ANISOTROPIC;
  Axis x, y;
  bool hasOwnViewport = false;  // not the one that the picture began with

  // To be called after each change of an origin or an extent.
  void Recalculate();
  void SetWindowExtent(Point extent);
  void SetViewportExtent(Point extent);
  Matrix ToDevice() const;
};

struct TDCState {
  Pen pen;
  Brush brush;
  LogicalFont font;
  Mapping mapping;

  uint32_t textColor = kBlack;
  uint32_t backgroundColor = kWhite;
  bool isOpaque = true;  // the background of text and hatching
  uint32_t textAlign = 0;
  InsideRule fillRule = InsideRule::EvenOdd;
  bool isClockwise = false;
  double miterLimit = 10;
  uint32_t stretchMode = 0;
  std::optional<Point> position;

  // In the coordinates of the output. Each change gets a higher number; 0 stands for no clipping.
  CClipRegion clipRegion;
  CClipRegion metaRegion;
  uint64_t clipNumber = 0;
};

// A colour word of a record, which may be an index into the first `paletteSize` default colours.
uint32_t ResolveColor(uint32_t word, uint32_t paletteSize);

}  // namespace Vidudi::emf
