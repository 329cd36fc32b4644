// The flat functions that insert a metafile without a view.
#include "api/rbpdf.h"

namespace Vidudi::api {

// The null takes the place of the view, and the result of the longer form is returned unchanged.
int32_t rbpdfInsertMetafile(IPDF* pdf, const char* path, double x, double y, double width, double height) {
  return rbpdfInsertMetafileExt(pdf, path, nullptr, x, y, width, height);
}

// Only the address and the size of the buffer are passed on; nothing is copied at this level.
int32_t rbpdfInsertMetafileEx(IPDF* pdf, const void* buffer, size_t size, double x, double y, double width,
                              double height) {
  return rbpdfInsertMetafileExtEx(pdf, buffer, size, nullptr, x, y, width, height);
}

// As above, for a metafile given by its handle.
int32_t rbpdfInsertMetafileFromHandle(IPDF* pdf, intptr_t metafile, double x, double y, double width,
                                      double height) {
  return rbpdfInsertMetafileFromHandleEx(pdf, metafile, nullptr, x, y, width, height);
}

}  // namespace Vidudi::api
