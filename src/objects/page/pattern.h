// CPDFPattern: a colour that is a drawing. A tiling pattern is a content of its own that is repeated; a
// shading pattern fills with a shading and has neither content nor resources.
#pragma once

#include "objects/page/page.h"
#include "public/constants.h"

namespace Vidudi {

class CPatternColorSpace;

struct PatternEntries {
  int32_t patternType = ptColored;
  int32_t tilingType = ttNoDistortion;
  // The distance of the tiles; that of the box unless both are set.
  double xStep = 0;
  double yStep = 0;
  CPatternColorSpace* colorSpace = nullptr;  // in which an uncoloured pattern is painted
  // Of a shading pattern, which cannot do without a shading.
  DEDIRO::CBaseObject* shading = nullptr;
  DEDIRO::CBaseObject* extGState = nullptr;
};

class CPDFPattern : public CPDFPage, public PatternEntries {
 public:
  CPDFPattern() : CPDFPage(512, DEDIRO::ResourceKind::Pattern) { mediaBox = {}; }
  void Init(TSwapFile* swapFile, int32_t pattern, int32_t tiling, double width, double height);

  // The cells stand on the page as it is stored. Hatching has another pattern for pages that are turned
  // sideways, where its lines then run as the reader expects.
  CPDFPattern* sideways = nullptr;
  CPDFPattern& For(const CPDFPage& canvas) {
    const bool isSideways = canvas.GetTurn().a == 0;
    return sideways && isSideways ? *sideways : *this;
  }

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;
};

}  // namespace Vidudi
