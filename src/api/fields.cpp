// The flat function that takes a field in place of an instance.
#include "api/rbpdf.h"
#include "foundation/alive.h"
#include "interactive/forms/fields/field_record.h"

namespace Vidudi::api {

int32_t rbpdfGetFieldExKid(const void* kid, TPDFFieldEx* record) {
  const CPDFField* field = DEDIRO::Alive<CPDFField>::Find(kid);
  if (!field || !record || record->StructSize != sizeof(TPDFFieldEx)) return 0;
  *record = FillFieldExRecord(*field);
  return 1;
}

}  // namespace Vidudi::api
