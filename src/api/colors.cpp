// The flat functions on colours, colour spaces and plain records, which need no instance.
#include "api/rbpdf.h"
#include "content/color/describe.h"
#include "foundation/alive.h"

namespace Vidudi::api {

// The third parameter is unnamed because nothing reads it.
uint32_t rbpdfConvColor(const double* components, uint32_t count, uint32_t, const void* space,
                        int32_t destination) {
  return convertColorAt(components, count, space, destination);
}

// An address that Find does not know gives 0 and leaves the record as it was.
int32_t rbpdfGetColorSpaceObjEx(const void* space, TPDFColorSpaceObj* record) {
  IPDFColorSpace* live = DEDIRO::Alive<IPDFColorSpace>::Find(space);
  if (!live || !record) return 0;
  *record = FillColorSpaceRecord(*live);
  return 1;
}

int32_t rbpdfGetDeviceNAttributes(const void* attributes, TDeviceNAttributes* record) {
  const CDeviceNOptions* live = DEDIRO::Alive<CDeviceNOptions>::Find(attributes);
  if (!live || !record) return 0;
  *record = FillDeviceNAttributes(*live);
  return 1;
}

// Assigning an empty value also resets what a reused record held before.
int32_t rbpdfInitExtGState(TPDFExtGState* record) {
  if (!record) return 0;
  *record = {};
  return 1;
}

// The parameters stand in the reverse of the order in which the matrices apply: `second` comes
// first in the call but is the right operand here, so swapping them changes the result.
int32_t rbpdfMultiplyMatrix(const TPDFMatrix* second, const TPDFMatrix* first, TPDFMatrix* product) {
  if (!first || !second || !product) return 0;
  *product = *first * *second;
  return 1;
}

}  // namespace Vidudi::api
