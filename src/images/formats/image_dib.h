// TEMFBitmap: a bitmap as a metafile draws it, from the converter to the image model.
#pragma once

#include <cstdint>
#include <span>

namespace DEDIRO {

// The records that bring bitmaps.
enum EMFBitmapKind : int32_t {
  bkAlphaBlend = 1,
  bkBitBlt = 2,
  bkPlgBlt = 3,
  bkSetDIBitsToDevice = 4,
  bkPatternBrush = 5,
  bkStretchBlt = 6,
  bkStretchDIBits = 7,
  bkTransparentBlt = 8,
  bkMaskBlt = 9,
  bkMask = 10,  // also an image that has one
  bkMonoBrush = 11,
};

struct TEMFBitmap {
  int32_t kind = bkBitBlt;
  uint32_t colorOne = 0;         // packed RGB, of the pixels of a bitmap that are 1 ...
  uint32_t colorZero = 0;        // ... and 0
  uint32_t rasterOperation = 0;  // or the blend function of bkAlphaBlend
  uint32_t stretchMode = 0;
  std::span<const uint8_t> bitmap;   // header, colour table and rows; or a header with a JPEG or PNG
  bool flipsRows = false;            // after decoding, unless the next one is set
  bool isTopDown = false;            // turned before the source rectangle is cut out
  std::span<const uint8_t> palette;  // the current logical palette, entries of 4 bytes
  bool isTransparent = false;
  uint32_t transparentColor = 0xFFFFFF;
  double x = 0, y = 0, width = 0, height = 0;  // on the page
  double scaleX = 1, scaleY = 1;
  TEMFBitmap* mask = nullptr;
};

}  // namespace DEDIRO
