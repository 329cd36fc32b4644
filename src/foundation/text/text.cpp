/*
 * Keeps one text as 8-bit bytes or as UTF-16 units, and converts, compares and searches it. Text
 * that is assigned passes through TakeAnsi or TakeUnicode, which choose the form to hold and set
 * the raw flag, so the form can differ from the one the caller gave. Comparisons look at the
 * numbers of the held units, not at characters; only textLess and the search without case
 * translate the texts first.
 */
#include "foundation/text/text.h"

#include <algorithm>

#include "foundation/immortal.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"
#include "foundation/text/utf8.h"

namespace DEDIRO {
namespace {

// ansi() and unicode() return references, so the form that is not held needs an empty text that
// outlives the call.
template <class Text>
const Text& noText() {
  static const Immortal<Text> none;
  return *none;
}

uint8_t byteOf(char c) { return static_cast<uint8_t>(c); }

// A byte is widened, not decoded: the WinAnsi euro sign gives 80, not 20AC.
char16_t heldUnit(const TDualString& text, size_t i) {
  return text.isUnicode() ? text.unicode()[i] : byteOf(text.ansi()[i]);
}
// The same as it stands in a file.
char16_t writtenUnit(const TDualString& text, size_t i) {
  const char16_t unit = heldUnit(text, i);
  // Raw bytes already are what is written. A WinAnsi byte counts as its PDFDocEncoding one, so the
  // euro sign, 80, sorts as A0.
  return text.isUnicode() || text.isRaw() ? unit : WinAnsiToPDFDoc(static_cast<uint8_t>(unit));
}

// Compares the way strcmp does.
template <class UnitOf>
int compareUnits(const TDualString& a, const TDualString& b, UnitOf unitOf) {
  for (size_t i = 0; i < std::min(a.length(), b.length()); ++i) {
    const char16_t unit = unitOf(a, i);
    const char16_t other = unitOf(b, i);
    if (unit != other) return unit < other ? -1 : 1;
  }
  return a.length() == b.length() ? 0 : a.length() < b.length() ? -1 : 1;
}

// Both sides are made unsigned first; as signed chars, bytes from 80 up would come before "A". A
// text that is the beginning of the other comes first: "ab" against "abc" gives -1.
template <class Text, class Argument>
int compareText(const Text& text, Argument argument) {
  for (size_t i = 0; i < std::min(text.size(), argument.size()); ++i) {
    const auto unit = static_cast<std::make_unsigned_t<typename Text::value_type>>(text[i]);
    const auto other = static_cast<std::make_unsigned_t<typename Argument::value_type>>(argument[i]);
    if (unit != other) return unit < other ? -1 : 1;
  }
  return text.size() == argument.size() ? 0 : text.size() < argument.size() ? -1 : 1;
}

std::u16string upperCase(const TDualString& text) {
  std::u16string result = text.toUnicode();
  for (char16_t& unit : result) {
    if (unit >= u'a' && unit <= u'z') unit = static_cast<char16_t>(unit - 0x20);
  }
  return result;
}

// Whether readers find the same text in its PDFDocEncoding. That has no no-break space, and text that begins
// like a byte-order mark would be taken for UTF-16 or UTF-8.
bool isInPDFDoc(std::string_view ansi) {
  for (const std::string_view mark : {"\xFE\xFF", "\xFF\xFE", "\xEF\xBB\xBF"}) {
    if (ansi.starts_with(mark)) return false;
  }
  return std::ranges::none_of(ansi, [](char c) { return byteOf(c) == 0xA0; });
}

// "a.pdf" gives "pdf" and "ab." an empty text, while ".pdf" gives nothing. The result points into
// the argument's characters and lives no longer than they do.
template <class Char>
std::optional<std::basic_string_view<Char>> fileExtension(std::basic_string_view<Char> name) {
  const size_t dot = name.rfind(Char('.'));
  if (name.size() < 3 || dot == name.npos || dot == 0) return std::nullopt;
  const Char before = name[dot - 1];
  if (before == '\\' || before == '/' || before == '.' || before == ':') return std::nullopt;
  return name.substr(dot + 1);
}

}  // namespace

size_t TDualString::length() const {
  return std::visit([](const auto& text) { return text.size(); }, text_);
}

const std::string& TDualString::ansi() const {
  return isUnicode() ? noText<std::string>() : std::get<std::string>(text_);
}

const std::u16string& TDualString::unicode() const {
  return isUnicode() ? std::get<std::u16string>(text_) : noText<std::u16string>();
}

// The pointer leads into the record and holds until the text is changed or the record is
// destroyed.
const void* TDualString::data() const {
  if (empty()) return nullptr;
  return isUnicode() ? static_cast<const void*>(unicode().c_str()) : ansi().c_str();
}

std::string TDualString::toAnsi() const {
  if (isUnicode()) return UnicodeToAnsi(unicode());
  std::string text = ansi();
  if (raw_) DEDIRO::PDFDocToAnsi(text);
  return text;
}

std::u16string TDualString::toUnicode() const {
  if (isUnicode()) return unicode();
  return raw_ ? PDFDocToUnicode(ansi()) : AnsiToUnicode(ansi());
}

std::string TDualString::toPDFText() const {
  // UTF-16 is the way out for WinAnsi text that PDFDocEncoding would alter: 61 A0 becomes FE FF 00
  // 61 00 A0.
  if (isUnicode() || (!raw_ && !isInPDFDoc(ansi()))) return UnicodeToPDFText(toUnicode());
  std::string text = ansi();
  if (!raw_) DEDIRO::AnsiToPDFDoc(text);
  return text;
}

void TDualString::AssignAnsiAsUnicode(std::string_view text) { TakeUnicode(AnsiToUnicode(text)); }

void TDualString::TakeAnsi(std::string text, bool raw) {
  // Unless it is raw, text that markedUTF8 recognises is held as UTF-16. The decoded text is
  // dereferenced without a test, so markedUTF8 has to return well-formed UTF-8 only.
  if (const auto utf8 = raw ? std::nullopt : markedUTF8(text)) return TakeUnicode(*UTF8ToUnicode(*utf8));
  text_ = std::move(text);
  raw_ = raw;
}

void TDualString::TakeUnicode(std::u16string text) {
  // An empty text goes back to the 8-bit form, because Equals compares the form too.
  if (text.empty()) return Clear();
  text_ = std::move(text);
  raw_ = false;
}

void TDualString::ToAnsi() {
  if (isUnicode()) TakeAnsi(UnicodeToAnsi(unicode()));
}

void TDualString::ToAnsiLow() {
  if (isUnicode()) TakeAnsi(UnicodeToAnsiLow(unicode()));
}

void TDualString::ToUnicode() {
  if (!isUnicode()) TakeUnicode(toUnicode());
}

void TDualString::AnsiToPDFDoc() {
  if (isUnicode() || raw_) return;
  DEDIRO::AnsiToPDFDoc(std::get<std::string>(text_));
  raw_ = true;
}

// Reads the bytes as PDFDocEncoding whatever the raw flag says. A record holds one form, so a
// single character outside WinAnsi moves the whole text to UTF-16.
void TDualString::PDFDocToAnsi() {
  if (isUnicode()) return;
  std::string& text = std::get<std::string>(text_);
  if (std::any_of(text.begin(), text.end(), [](char c) { return !isInWinAnsi(byteOf(c)); })) {
    return TakeUnicode(PDFDocToUnicode(text));
  }
  DEDIRO::PDFDocToAnsi(text);
  raw_ = false;
}

void TDualString::RemoveSpaces() {
  const bool euro = !isUnicode() && raw_;  // what A0 is in PDFDocEncoding
  std::visit(
      [&](auto& text) {
        using Char = typename std::decay_t<decltype(text)>::value_type;
        std::erase_if(text, [&](Char c) { return c == Char(0x20) || (c == Char(0xA0) && !euro); });
      },
      text_);
}

int TDualString::Compare(const TDualString& other) const {
  // One empty side gives -1 in both directions, so this result is no sort order.
  if (empty() || other.empty()) return length() == other.length() ? 0 : -1;
  return -compareUnits(*this, other, heldUnit);
}

int TDualString::CompareA(std::string_view text) const {
  if (empty()) return -1;
  return isUnicode() ? compareText(unicode(), text) : compareText(ansi(), text);
}

int TDualString::CompareW(std::u16string_view text) const {
  if (empty()) return -1;
  return isUnicode() ? compareText(unicode(), text) : compareText(ansi(), text);
}

int TDualString::CompareBytes(std::string_view text) const {
  if (length() != text.size()) return length() < text.size() ? -1 : 1;
  // CompareA gives -1 for an empty record even against an empty text, so two empty texts are
  // answered here.
  return empty() ? 0 : CompareA(text);
}

int TDualString::CompareUnits(std::u16string_view text) const {
  if (length() != text.size()) return length() < text.size() ? -1 : 1;
  return empty() ? 0 : CompareW(text);
}

bool TDualString::ContainsNoCase(const TDualString& pattern) const {
  // find would report an empty pattern in every text.
  if (pattern.empty()) return empty();
  return upperCase(*this).find(upperCase(pattern)) != std::u16string::npos;
}

bool textLess(const TDualString& a, const TDualString& b) { return compareUnits(a, b, writtenUnit) < 0; }

std::optional<std::string_view> GetFileExt(std::string_view name) { return fileExtension(name); }
std::optional<std::u16string_view> GetFileExt(std::u16string_view name) { return fileExtension(name); }

}  // namespace DEDIRO
