// Fonts and CMaps as callers of the engine see them. The texts and tables stay where they are.
#pragma once

#include "pdffonts/manager.h"
#include "public/records/fonts.h"

namespace Vidudi {

TPDFFont DescribeFont(const LiveFont& font);
TPDFCMap DescribeCMap(const DRV_FONT::TCMapFile& file);

}  // namespace Vidudi
