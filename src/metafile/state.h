// What metafiles keep in the settings of an engine, and what they leave in a document for those that follow.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <tuple>

#include "objects/core/object.h"
#include "security/md5.h"

namespace Vidudi {

class CPDFPattern;

struct MetafileSettings {
  uint32_t flags = 0;                        // the mf constants
  int32_t frameDpiX = 100, frameDpiY = 100;  // with mfUseRclFrame
  double patternDistance = 4;                // between the lines of a hatch
  // Kept for scripts: there is no reader for the older format.
  int32_t wmfWidth = 0, wmfHeight = 0;
  int32_t wmfPixelsPerInch = 2400;
};

struct MetafileState {
  // Style, colour, colour space and distance.
  using HatchKey = std::tuple<uint32_t, uint32_t, int32_t, double>;

  std::map<HatchKey, CPDFPattern*> hatchPatterns;
  std::map<DEDIRO::Md5Digest, DEDIRO::CBaseResource*> bitmapPatterns;
  std::set<uint32_t> missingFonts;  // hashes of the names that the caller was told of
};

}  // namespace Vidudi
