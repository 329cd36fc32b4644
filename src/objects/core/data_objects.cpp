/*
 * Writes generic arrays and dictionaries by letting the entries write themselves in order, with no
 * separator, because each begins with a delimiter or a space.
 */
#include "objects/core/data_objects.h"

namespace Vidudi {

static void writeAll(const DataList& items, const char* open, const char* close, ObjectWriter& writer) {
  writer.Out().Write(open);
  for (const auto& item : items) item->Write(writer);
  writer.Out().Write(close);
}

void CPDFDataArray::Write(ObjectWriter& writer) const { writeAll(items, "[", "]", writer); }
void CPDFDataDictionary::Write(ObjectWriter& writer) const { writeAll(items, "<<", ">>", writer); }

}  // namespace Vidudi
