// The flat functions that take a record of page content in place of an instance.
#include "api/rbpdf.h"

namespace Vidudi::api {

int32_t rbpdfTranslateString2(const TPDFStack* stack, char16_t* text, uint32_t capacity) {
  if (!stack || stack->TextLen > capacity) return 0;
  return rbpdfTranslateString(stack->IFont, stack->Text, stack->TextLen, text, capacity);
}

}  // namespace Vidudi::api
