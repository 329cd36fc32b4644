/*
 * Turns keys and values into dictionary syntax on the writer's output. Keys go through Raw and so
 * through out, which first writes the openers still waiting. Methods that leave a value out return
 * before Raw, so a dictionary from DictIfAny stays absent until something is really written into
 * it. Destructors close what was opened.
 */
#include "objects/core/key_writer.h"

#include <cmath>
#include <utility>

#include "foundation/syntax/format.h"

namespace Vidudi {

using DEDIRO::CStream;

namespace {

constexpr int kUsualDecimals = 5;

// Of a very small number the usual decimals would leave little or nothing. What is smaller still is the
// noise of a calculation.
int decimalsFor(double value, int usual) {
  const double size = std::abs(value);
  // 0.000123456 would shrink to 0.00012 with five decimals, so it gets nine. A caller that asks
  // for another number of decimals than the usual one keeps it.
  return usual == kUsualDecimals && size > 5e-7 && size < 1e-3 ? kExactDecimals : usual;
}

}  // namespace

CStream& KeyWriter::out() {
  // The parent goes first, so that nested openers come out from the outside in. The exchange
  // empties the opener, which is then written once and no longer counts as waiting.
  if (parent_) parent_->out();
  if (waiting()) writer_->Out().Write(std::exchange(opener_, {}));
  return writer_->Out();
}

CStream& KeyWriter::Raw(std::string_view key) {
  CStream& stream = out();
  stream.Write(key);
  return stream;
}

void KeyWriter::Int(std::string_view key, int64_t value) { Raw(key).Printf(" %ld", value); }
void KeyWriter::Real(std::string_view key, double value) {
  Raw(key).Printf(decimalsFor(value, kUsualDecimals) == kUsualDecimals ? " %f" : " %.9f", value);
}
void KeyWriter::Bool(std::string_view key, bool value) { Raw(key).Write(value ? " true" : " false"); }

void KeyWriter::Name(std::string_view key, std::string_view name) {
  if (!name.empty()) Raw(key).Write(name);
}

void KeyWriter::Name(std::string_view key, const TPDFName& name) {
  if (!name.empty()) name.Write(Raw(key));
}

void KeyWriter::Name(std::string_view key, std::span<const std::string_view> names, int64_t value) {
  if (value >= 0 && value < std::ssize(names)) Name(key, names[static_cast<size_t>(value)]);
}

void KeyWriter::Text(std::string_view key, const DEDIRO::TDualString& text) {
  if (text.empty()) return;
  Raw(key);
  writer_->WriteString(text);
}

void KeyWriter::String(std::string_view key, std::string_view bytes) {
  Raw(key);
  writer_->WriteString(bytes);
}

void KeyWriter::Ref(std::string_view key, uint32_t number) {
  if (number != 0) Raw(key).Printf(" %u 0 R", number);
}

void KeyWriter::Ref(std::string_view key, const DEDIRO::CBaseObject* object) {
  // An object not in use is left out before its number is checked, so it may lack one without an
  // exception.
  if (!object || !object->IsInUse()) return;
  DEDIRO::require(object->GetNumber() != 0, kUnknownError);
  Ref(key, object->GetNumber());
}

template <class T>
void KeyWriter::numbers(std::string_view key, std::span<const T> values, int decimals) {
  if (values.empty()) return;
  CStream& stream = Raw(key);
  char separator = '[';
  for (T value : values) {
    char text[40];
    // The separator takes the first place and the number follows it, hence 1 + length below: 0 and
    // 612 become "[0" and " 612".
    text[0] = std::exchange(separator, ' ');
    const int32_t length = std::is_integral_v<T>
                               ? DEDIRO::IntToStr(text + 1, static_cast<int64_t>(value))
                               : DEDIRO::RealToStr(text + 1, value, decimalsFor(value, decimals));
    stream.Write(text, 1 + length);
  }
  stream.Write("]");
}

void KeyWriter::Ints(std::string_view key, std::span<const int32_t> values) { numbers(key, values, 0); }

void KeyWriter::Reals(std::string_view key, std::span<const double> values, int decimals) {
  numbers(key, values, decimals);
}

void KeyWriter::Reals(std::string_view key, std::span<const float> values, int decimals) {
  numbers(key, values, decimals);
}

void KeyWriter::item(std::string_view key, uint32_t number, bool& first) {
  if (number == 0) return;
  if (std::exchange(first, false)) {
    Raw(key).Printf("[%u 0 R", number);
  } else {
    // The first reference went through Raw, so no opener can be waiting here. Refs adds the "]"
    // only if `first` was used up.
    writer_->Out().Printf(" %u 0 R", number);
  }
}

void KeyWriter::Color(std::string_view key, uint32_t color, int32_t space) {
  if (color == NO_COLOR) return;
  const auto part = [&](int shift) { return (color >> shift & 0xFF) / 255.0; };
  switch (space) {
    case esDeviceRGB:
      // Red is in the low byte: 0x0000FF gives [1 0 0]. CMYK is packed the other way round, with
      // cyan in the high byte.
      return Reals(key, {part(0), part(8), part(16)});
    case esDeviceCMYK:
      return Reals(key, {part(24), part(16), part(8), part(0)});
    default:
      return Reals(key, {part(0)});
  }
}

SubDict KeyWriter::Dict(std::string_view key) {
  Raw(key).Write("<<");
  // The "<<" is out already. With an empty opener the result is not waiting, so it is closed even
  // when it stays empty.
  return SubDict(*writer_, nullptr, {});
}

SubDict KeyWriter::DictIfAny(std::string_view key) {
  // The result keeps a pointer to this writer, which must outlive it.
  return SubDict(*writer_, this, std::string(key) + "<<");
}

SubDict::~SubDict() {
  if (!waiting()) writer().Out().Write(">>");
}

int32_t ObjectDict::End() {
  // The destructor calls this again after an explicit End; the flag keeps the object from being
  // ended twice.
  return std::exchange(open_, false) ? writer().EndObj() : writer().Out().GetError();
}

int32_t ObjectDict::EndWithStream(const CStream& data, const StreamOptions& options) {
  // The stream object ends the dictionary itself, so the destructor must not add another end.
  open_ = false;
  return writer().WriteStream(data, options);
}

int32_t ObjectDict::EndWithStream(const CStream& data) {
  return EndWithStream(data, {.compress = writer().GetCompressLevel()});
}

}  // namespace Vidudi
