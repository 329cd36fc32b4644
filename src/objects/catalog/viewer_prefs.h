// How a viewer shows and prints the document: "/ViewerPreferences" of the catalogue.
#pragma once

#include <cstdint>
#include <vector>

#include "objects/core/key_writer.h"
#include "public/constants.h"

namespace Vidudi {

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
