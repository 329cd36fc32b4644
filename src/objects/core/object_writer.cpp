#include "objects/core/object_writer.h"

namespace Vidudi {

void ObjectWriter::BeginObj(uint32_t number) {
  BeginObjRaw(number);
  out_.Write("<<");
}

void ObjectWriter::BeginObjRaw(uint32_t number) {
  object_ = number;
  recordObject(number, out_.GetPos());
  out_.Printf("%u 0 obj\r", number);
}

int32_t ObjectWriter::EndObj() {
  out_.Write(">>");
  return EndObjRaw();
}

int32_t ObjectWriter::EndObjRaw() {
  out_.Write("\rendobj\r");
  return out_.GetError();
}

int32_t ObjectWriter::WriteString(const DEDIRO::TDualString& text) {
  // Raw text is mostly ready; anything else is converted into a copy, the record keeps its form.
  return text.isRaw() ? putString(text.ansi(), object_) : putString(text.toPDFText(), object_);
}

int32_t ObjectWriter::putString(std::string_view bytes, uint32_t) {
  return DEDIRO::WritePlainString(out_, bytes);
}

int32_t ObjectWriter::putStream(const DEDIRO::CStream& source, const StreamOptions& options, uint32_t) {
  return DEDIRO::WritePlainStream(out_, source, options);
}

}  // namespace Vidudi
