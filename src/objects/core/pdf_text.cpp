/*
 * Writes text records, either as string values through the object writer, which may encrypt them,
 * or as bare bytes.
 */
#include "objects/core/pdf_text.h"

namespace Vidudi {

int32_t WriteEntry(const DEDIRO::TDualString& text, std::string_view key, ObjectWriter& writer) {
  writer.Out().Write(key);
  return writer.WriteString(text);
}

int32_t WriteRaw(const DEDIRO::TDualString& text, DEDIRO::CStream& out) {
  out.Write(text.toPDFText());
  return out.GetError();
}

}  // namespace Vidudi
