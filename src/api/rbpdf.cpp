#include "api/rbpdf.h"

#include "document/cpdf.h"
#include "document/version.h"

IPDF* rbpdfCreateInstance() { return new Vidudi::CPDF; }  // the caller owns it until rbpdfDeleteInstance

int32_t rbpdfDeleteInstance(IPDF* pdf) {
  if (!pdf) return 0;
  IPDF::DeleteWhenIdle(pdf);
  return 1;
}

const char* rbpdfGetVidudiVersion() { return Vidudi::kVidudiVersion; }
