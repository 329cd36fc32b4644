// CPDFSeparationInfo: tells that a page is one of several colour separations of the same original, and for
// which ink.
#pragma once

#include <vector>

#include "objects/color/color_space.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

class CPDFSeparationInfo : public DEDIRO::CBaseObject {
 public:
  std::vector<DEDIRO::CBaseObject*> pages;    // the plates of the original
  const CPDFSeparationInfo* original = this;  // the same for all plates where each has an object of its own
  TPDFName deviceColorant;
  IPDFColorSpace* colorSpace = nullptr;  // for which it was made; not written

  int32_t WriteObject(ObjectWriter& writer) override;
};

}  // namespace Vidudi
