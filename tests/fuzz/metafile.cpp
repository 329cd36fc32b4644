// Whole metafiles. The version word of the header, which the converter does not read, gives the flags.
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "api/rbpdf.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr size_t kVersionAt = 44;
  uint32_t version = 0;
  if (size >= kVersionAt + sizeof version) std::memcpy(&version, data + kVersionAt, sizeof version);

  IPDF* pdf = rbpdfCreateInstance();
  rbpdfSetUseSystemFonts(pdf, false);
  rbpdfSetMetaConvFlags(pdf, version ^ 0x10000);
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfAppend(pdf);
  rbpdfSetColorSpace(pdf, static_cast<int32_t>((version >> 28) % 3));
  rbpdfInsertMetafileEx(pdf, data, size, 20, 20, 500, 0);
  rbpdfEndPage(pdf);
  rbpdfCloseFile(pdf);
  rbpdfDeleteInstance(pdf);
  return 0;
}
