// How a viewer shows and prints the document: "/ViewerPreferences" of the catalogue.
#pragma once

#include <cstdint>
#include <vector>

#include "objects/core/key_writer.h"

namespace Vidudi {

enum TDuplexMode : int32_t { dpmNone, dpmSimplex, dpmFlipShortEdge, dpmFlipLongEdge };
enum TPrintScaling : int32_t { psAppDefault, psNone };

enum TViewerPreference : uint32_t {
  vpHideToolBar = 0x1,
  vpHideMenuBar = 0x2,
  vpHideWindowUI = 0x4,
  vpFitWindow = 0x8,
  vpCenterWindow = 0x10,
  vpDisplayDocTitle = 0x20,
  // These need an additional value.
  vpNonFullScrPageMode = 0x40,
  vpDirection = 0x80,
  vpViewArea = 0x100,
  vpViewClip = 0x200,
  vpPrintArea = 0x400,
  vpPrintClip = 0x800,
};

// Of each group the first that is set counts. One page box serves all four areas.
enum TViewPrefAddVal : uint32_t {
  avNonFullScrUseNone = 0x1,
  avNonFullScrUseOutlines = 0x2,
  avNonFullScrUseThumbs = 0x4,
  avNonFullScrUseOC = 0x400,
  avDirectionL2R = 0x8,
  avDirectionR2L = 0x10,
  avViewPrintArtBox = 0x20,
  avViewPrintBleedBox = 0x40,
  avViewPrintCropBox = 0x80,
  avViewPrintMediaBox = 0x100,
  avViewPrintTrimBox = 0x200,
};

struct TViewerPreferences {
  uint32_t flags = 0;             // TViewerPreference
  uint32_t additionalValues = 0;  // TViewPrefAddVal

  int32_t duplexMode = dpmNone;
  int32_t numCopies = -1;          // written when it is 1 to 5
  int32_t pickTrayByPDFSize = -1;  // 0 no, 1 yes, -1 not set
  int32_t printScaling = psAppDefault;
  std::vector<int32_t> printRanges;  // pairs of a first and a last page, from 1

  // Nothing when nothing is set.
  void Write(KeyWriter& catalogue) const;
};

}  // namespace Vidudi
