#include "import/file/value.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "foundation/syntax/name.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "import/file/decryption.h"
#include "import/file/object_file.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Cursor = const uint8_t*;

constexpr size_t kLongestName = 127;    // that old readers take, with its "/"
constexpr ptrdiff_t kLargeText = 1024;  // of an array or a dictionary whose parts the file remembers

std::string_view textBetween(Cursor begin, Cursor end) { return charsOf({begin, end}); }

bool isPair(Cursor p, Cursor end, uint8_t c) { return end - p >= 2 && p[0] == c && p[1] == c; }

Value::Type typeAt(Cursor p, Cursor end) {
  using enum Value::Type;
  if (!p || p >= end) return Null;
  switch (*p) {
    case '/':
      return Name;
    case '(':
      return String;
    case '[':
      return Array;
    case '<':
      return isPair(p, end, '<') ? Dict : String;
    case '+':
    case '-':
    case '.':
    case 0xAD:
      return Number;
    default:
      if (IsDigit(*p)) return Number;
      return IsKeyword("true", p, end) || IsKeyword("false", p, end) ? Bool : Null;
  }
}

// Behind the value or the reference at p, and always behind p itself.
Cursor skipValue(Cursor p, Cursor end) {
  if (IsDelimiter(*p)) return SkipObject(p, end);
  if (Cursor next = p; parseObjRef(p, end, next)) return next;
  for (++p; p < end && !IsKeywordEnd(*p);) ++p;
  return p;
}

// An array or a dictionary that is never closed ends with its object.
bool endsObject(Cursor p, Cursor end) { return p >= end || (*p == 'e' && IsKeyword("endobj", p, end)); }

template <class Places>
using Known = std::unordered_map<const void*, KnownPlaces::Scanned<Places>>;

template <class Places>
const Places* findPlaces(const Known<Places>& known, const Value& value) {
  const auto found = known.find(value.Identity());
  return found == known.end() || found->second.end != value.GetHolder().end ? nullptr : &found->second.places;
}

// Null where that is not worth it: at the first looks, where others have those of the same text with another
// end, and where there is no room left.
template <class Places>
Places* keepPlaces(KnownPlaces& all, Known<Places>& known, const Value& value, Places& places, size_t size) {
  constexpr uint32_t kOften = 16;
  if (++all.looks[value.Identity()] < kOften || all.room < size || known.contains(value.Identity()))
    return nullptr;
  all.room -= size;
  return &(known[value.Identity()] = {value.GetHolder().end, std::move(places)}).places;
}

template <class T, class Source>
bool store(T& target, Source&& value) {
  if (value) target = static_cast<T>(*value);
  return value.has_value();
}

}  // namespace

std::optional<TObjRef> parseObjRef(const uint8_t* p, const uint8_t* end, const uint8_t*& next) {
  TObjRef ref;
  if (!ParseUInt(p, end, p, ref.number)) return std::nullopt;
  if (!ParseUInt(SkipSpaceAndComments(p, end), end, p, ref.generation)) return std::nullopt;
  p = SkipSpaceAndComments(p, end);
  if (p == end || *p != 'R') return std::nullopt;
  next = p + 1;
  return ref;
}

TPDFName nameOfToken(std::string_view token) {
  TPDFName name;
  name.Parse(token);
  return name;
}

TDualString decodeTextString(std::string bytes) {
  TDualString text;
  const bool bigEndian = bytes.starts_with("\xFE\xFF");
  if (bytes.size() % 2 != 0 || !(bigEndian || bytes.starts_with("\xFF\xFE"))) {
    text.TakeAnsi(std::move(bytes), true);
    return text;
  }
  std::u16string units;
  units.reserve(bytes.size() / 2);
  for (size_t i = 2; i < bytes.size(); i += 2) {
    const auto first = static_cast<uint8_t>(bytes[i]);
    const auto second = static_cast<uint8_t>(bytes[i + 1]);
    units += static_cast<char16_t>(bigEndian ? first << 8 | second : second << 8 | first);
  }
  text.TakeUnicode(std::move(units));
  return text;
}

uint8_t colorByte(double component) {
  return static_cast<uint8_t>(std::clamp((component + 0.001) * 255, 0.0, 255.0));
}

// Value ----------------------------------------------------------------------------------------------------

Value::Value(const Holder& holder, const uint8_t* p, uint32_t number)
    : holder_(holder), text_(p), number_(number), type_(typeAt(p, holder.end)) {}

Value Value::Resolve(const Holder& holder, const uint8_t* p) {
  Cursor next = p;
  const std::optional<TObjRef> ref = parseObjRef(p, holder.end, next);
  return ref ? holder.file->GetObject(ref->number) : Value(holder, p);
}

std::string_view Value::Source() const {
  return type_ == Type::Null ? "null" : textBetween(text_, skipValue(text_, holder_.end));
}

void Value::ChargeCopy() const {
  if (text_ && holder_.file->GetCopyLimit()) holder_.file->GetCopyLimit()->Charge(text_);
}

void Value::NoteCopy(size_t size) const {
  if (text_ && holder_.file->GetCopyLimit()) holder_.file->GetCopyLimit()->Note(text_, size);
}

std::optional<double> Value::Real() const {
  double number = 0;
  Cursor next = text_;
  if (!IsNumber() || !ParseDouble(text_, holder_.end, next, number)) return std::nullopt;
  return number;
}

std::optional<int32_t> Value::Int() const {
  int32_t number = 0;
  Cursor next = text_;
  if (!IsNumber()) return std::nullopt;
  // ".5" has no digit in front of its point.
  if (!ParseIntEx(text_, holder_.end, next, number) && !Real()) return std::nullopt;
  return number;
}

std::optional<uint32_t> Value::UInt() const {
  const std::optional<int32_t> number = Int();
  if (!number) return std::nullopt;
  const bool hasMinus = *text_ == '-' || *text_ == 0xAD;
  if (hasMinus && *number != 0) return std::nullopt;
  return static_cast<uint32_t>(*number);
}

std::string_view Value::NameToken() const {
  return IsName() ? textBetween(text_, SkipName(text_, holder_.end)) : std::string_view();
}

bool Value::IsName(std::string_view name) const { return IsName() && IsSameName(NameToken(), name); }

int32_t Value::NameIndex(std::span<const std::string_view> names) const {
  return IsName() ? FindName(names, NameToken()) : -1;
}

TPDFName Value::Name() const {
  const std::string_view token = NameToken();
  if (token.size() > kLongestName) {
    holder_.file->Note(kFoundLongName);
    ChargeCopy();
    NoteCopy(token.size());
  }
  return nameOfToken(token);
}

std::string Value::String() const {
  if (!IsString()) return {};
  ChargeCopy();
  TPDFString string = ParsePDFString(text_, holder_.end);
  std::string& bytes = string.value;
  NoteCopy(bytes.size());
  if (string.isHex) HexToBin(bytes, bytes);
  const Decryption* decryption = holder_.file->GetDecryption();
  if (decryption && holder_.key.number != 0) decryption->DecryptString(holder_.key, bytes);
  return std::move(bytes);
}

TDualString Value::Text() const { return decodeTextString(String()); }

TDualString Value::AnsiText() const {
  TDualString text = Text();
  text.PDFDocToAnsi();
  return text;
}

std::vector<TDualString> Value::Texts() const {
  if (IsString()) return {Text()};
  std::vector<TDualString> texts;
  for (const Value& item : AsArray()) texts.push_back(item.Text());
  return texts;
}

Dict Value::AsDict() const { return Dict(*this); }
Array Value::AsArray() const { return Array(*this); }
Value Value::operator[](std::string_view key) const { return AsDict()[key]; }

std::optional<std::array<double, 4>> Value::Rect() const {
  const std::vector<double> n = Numbers(4);
  if (n.size() < 4) return std::nullopt;
  return std::array{n[0], n[1], n[2], n[3]};
}

std::optional<std::array<double, 4>> Value::OrderedRect() const {
  const auto rect = Rect();
  if (!rect) return std::nullopt;
  const auto [x1, y1, x2, y2] = *rect;
  return std::array{std::min(x1, x2), std::min(y1, y2), std::max(x1, x2), std::max(y1, y2)};
}

std::optional<Matrix> Value::Matrix() const {
  const std::vector<double> n = Numbers(6);
  if (n.size() < 6) return std::nullopt;
  return DEDIRO::Matrix{n[0], n[1], n[2], n[3], n[4], n[5]};
}

std::optional<DeviceColor> Value::Color() const {
  const std::vector<double> n = Numbers(4);
  if (n.size() == 1) return DeviceColor{esDeviceGray, colorByte(n[0])};
  if (n.size() == 3) return DeviceColor{esDeviceRGB, *RGBColor()};
  if (n.size() < 4) return std::nullopt;
  return DeviceColor{esDeviceCMYK,
                     PackCMYK(colorByte(n[0]), colorByte(n[1]), colorByte(n[2]), colorByte(n[3]))};
}

std::optional<uint32_t> Value::RGBColor() const {
  if (!IsArray()) return std::nullopt;
  std::vector<double> n = Numbers(3);
  n.resize(3);
  return PackRGB(colorByte(n[0]), colorByte(n[1]), colorByte(n[2]));
}

bool Value::Get(bool& target) const {
  if (IsBool()) target = IsTrue();
  return IsBool();
}

bool Value::Get(int32_t& target) const { return store(target, Int()); }
bool Value::Get(uint32_t& target) const { return store(target, UInt()); }
bool Value::Get(double& target) const { return store(target, Real()); }
bool Value::Get(std::array<double, 4>& target) const { return store(target, Rect()); }
bool Value::Get(DEDIRO::Matrix& target) const { return store(target, Matrix()); }

bool Value::Get(float& target) const {
  constexpr double kLimit = std::numeric_limits<float>::max();
  const std::optional<double> number = Real();
  if (number) target = static_cast<float>(std::clamp(*number, -kLimit, kLimit));
  return number.has_value();
}

bool Value::Get(TPDFName& target) const {
  if (IsName()) target = Name();
  return IsName();
}

bool Value::Get(std::string& target) const {
  if (IsString()) target = String();
  return IsString();
}

bool Value::Get(TDualString& target) const {
  if (IsString()) target = Text();
  return IsString();
}

bool Value::Get(std::vector<float>& target) const {
  if (IsArray()) target = Numbers<float>();
  return IsArray();
}

bool Value::Get(std::vector<double>& target) const {
  if (IsArray()) target = Numbers<double>();
  return IsArray();
}

// Array ----------------------------------------------------------------------------------------------------

Array::Array(const Value& value) : holder_(value.holder_) {
  if (!value.IsArray()) return;
  value.ChargeCopy();
  KnownPlaces* const known = holder_.file->GetKnownPlaces();
  known_ = known ? findPlaces(known->arrays, value) : nullptr;
  const Cursor textEnd = known_ ? nullptr : scan(value, SIZE_MAX);
  value.NoteCopy(size() * CopyLimit::kItemSize);
  if (known_ || !known || textEnd - value.text_ < kLargeText) return;
  known_ = keepPlaces(*known, known->arrays, value, own_, own_.size() * sizeof(Cursor));
}

const uint8_t* Array::scan(const Value& value, size_t most) {
  if (!value.IsArray()) return nullptr;
  const Cursor end = holder_.end;
  Cursor p = SkipSpaceAndComments(value.text_ + 1, end);
  for (; !endsObject(p, end) && *p != ']' && own_.size() < most;
       p = SkipSpaceAndComments(skipValue(p, end), end)) {
    own_.push_back(p);
  }
  return p;
}

Value Array::operator[](size_t index) const {
  return index < size() ? Value::Resolve(holder_, places()[index]) : Value();
}

// Dict -----------------------------------------------------------------------------------------------------

Dict::Dict(const Value& value) : self_(value) {
  if (!value.IsDict()) return;
  KnownPlaces* const known = value.holder_.file->GetKnownPlaces();
  known_ = known ? findPlaces(known->dicts, value) : nullptr;
  if (known_) return;
  scan();
  if (!known || own_.textEnd - value.text_ < kLargeText) return;
  constexpr size_t kEntrySize = 128;  // with the index
  Places* const kept = keepPlaces(*known, known->dicts, value, own_, own_.entries.size() * kEntrySize);
  known_ = kept;
  if (!kept) return;
  for (const auto& [key, place] : kept->entries) {
    kept->byKey.insert_or_assign(key, place);
    if (kept->hasEscapedKeys)
      kept->byKey.insert_or_assign(value.holder_.file->KeepKey(DecodeName(key)), place);
  }
}

void Dict::scan() {
  constexpr size_t kUsualSize = 12;
  own_.entries.reserve(kUsualSize);
  const Cursor end = self_.holder_.end;
  const auto isOver = [end](Cursor at) { return endsObject(at, end) || isPair(at, end, '>'); };
  Cursor p = SkipSpaceAndComments(self_.text_ + 2, end);
  for (; !isOver(p); p = SkipSpaceAndComments(skipValue(p, end), end)) {
    if (*p != '/') continue;  // where a key belongs: stepped over
    const Cursor keyEnd = SkipName(p, end);
    const std::string_view key = textBetween(p, keyEnd);
    p = SkipSpaceAndComments(keyEnd, end);
    if (isOver(p)) break;
    const bool isEscaped = key.find('#') != std::string_view::npos;
    own_.hasEscapedKeys |= isEscaped;
    own_.entries.push_back({isEscaped ? self_.holder_.file->KeepKey(nameOfToken(key).token()) : key, p});
  }
  own_.textEnd = isPair(p, end, '>') ? p + 2 : p;
}

Value Dict::operator[](std::string_view key) const {
  if (known_) {
    const auto found = known_->byKey.find(key);
    return found == known_->byKey.end() ? Value() : Value::Resolve(self_.holder_, found->second);
  }
  for (auto entry = own_.entries.rbegin(); entry != own_.entries.rend(); ++entry) {
    if (own_.hasEscapedKeys ? IsSameName(entry->key, key) : entry->key == key) {
      return Value::Resolve(self_.holder_, entry->value);
    }
  }
  return {};
}

Dict::Entry Dict::At(size_t index) const {
  const Place& place = places().entries[index];
  return {place.key, Value::Resolve(self_.holder_, place.value)};
}

void Dict::ChargeCopy(size_t entrySize) const {
  self_.ChargeCopy();
  self_.NoteCopy(size() * entrySize);
}

const uint8_t* Dict::StreamKeywordEnd() const {
  constexpr std::string_view kKeyword = "stream";
  const Cursor textEnd = places().textEnd;
  if (!textEnd || self_.holder_.key.number == 0) return nullptr;
  const Cursor p = SkipSpaceAndComments(textEnd, self_.holder_.end);
  return textBetween(p, self_.holder_.end).starts_with(kKeyword) ? p + kKeyword.size() : nullptr;
}

}  // namespace Vidudi
