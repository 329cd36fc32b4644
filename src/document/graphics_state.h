// TGraphicState: what the next drawing operation will use. Callers change it freely; the content writer
// compares it with what the page's content has in effect and writes the differences.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/math/matrix.h"
#include "objects/color/color_value.h"
#include "pdffonts/font.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFExtGState;
class CPDFPattern;

// A pattern paints in place of the colour. Only an uncoloured one uses the packed value.
struct TPatternColor {
  CPDFPattern* pattern = nullptr;
  uint32_t color = 0;
  bool operator==(const TPatternColor&) const = default;
};

struct TGraphicState {
  DRV_FONT::IFont* font = nullptr;
  double fontSize = 10;
  uint32_t fontStyle = 0;      // a style word, which also has the lines at the text
  int32_t fontWeight = 1000;   // bold is emulated for weights below this
  bool emulateBold = false;    // the font has no such style: its text is stroked as well,
  bool emulateItalic = false;  // or slanted
  DRV_FONT::TextSpacing spacing;
  float leading = 0;
  float textRise = 0;
  int32_t textDrawMode = 0;
  int32_t fontOrigin = orDownLeft;

  TColorValue fillColor;
  TColorValue strokeColor;
  TPatternColor fillPattern;
  TPatternColor strokePattern;
  CPDFExtGState* extGState = nullptr;  // null leaves in effect what the content has
  std::vector<float> dash;
  int32_t dashPhase = 0;
  int32_t lineCap = 0;
  int32_t lineJoin = 0;
  float lineWidth = 1;
  float miterLimit = 10;
  float opacity = 1;  // of annotations

  DEDIRO::Matrix matrix;  // the caller's transformation
  int32_t pageCoords = pcBottomUp;
  int32_t drawDirection = ddCounterClockwise;
  uint32_t flags = 0;  // EGStateFlags
};

}  // namespace Vidudi
