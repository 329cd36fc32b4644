// TDualString: the text record of every text that a document keeps (titles, field values, file names ...).
//
// It holds one text, 8-bit or UTF-16, by value. 8-bit text is WinAnsi (foundation/text/caller_text.h), or,
// with the raw flag, already in the form in which it is written: PDFDocEncoding, or plain bytes such as a
// file identifier. An empty record means "not set": optional entries are members of this type, a setter
// assigns whatever it was given, and the entry is written only when the record is not empty.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace DEDIRO {

class TDualString {
 public:
  TDualString() = default;
  // By assignment: when memory runs out, the copy constructor of libstdc++ 12 destroys a variant that holds
  // nothing.
  TDualString(const TDualString& other) : TDualString() { *this = other; }
  TDualString(TDualString&&) noexcept = default;
  TDualString& operator=(const TDualString&) = default;
  TDualString& operator=(TDualString&&) noexcept = default;
  explicit TDualString(std::string_view ansi, bool raw = false) { AssignAnsi(ansi, raw); }
  explicit TDualString(std::u16string_view unicode) { AssignUnicode(unicode); }

  bool empty() const { return length() == 0; }
  size_t length() const;  // bytes or UTF-16 units
  bool isUnicode() const { return std::holds_alternative<std::u16string>(text_); }
  bool isRaw() const { return raw_; }
  // The text in the form that is held; the other form is empty.
  const std::string& ansi() const;
  const std::u16string& unicode() const;
  const void* data() const;  // zero-terminated, for callers; null when there is no text
  // The text in a form of choice, whatever is held.
  std::string toAnsi() const;
  std::u16string toUnicode() const;
  // The bytes of the PDF text string: PDFDocEncoding, or UTF-16 with its byte-order mark.
  std::string toPDFText() const;

  void Clear() { *this = TDualString(); }
  void AssignAnsi(std::string_view text, bool raw = false) { TakeAnsi(std::string(text), raw); }
  void AssignUnicode(std::u16string_view text) { TakeUnicode(std::u16string(text)); }
  void AssignAnsiAsUnicode(std::string_view text);
  void TakeAnsi(std::string text, bool raw = false);
  void TakeUnicode(std::u16string text);

  // Conversions in place.
  void ToAnsi();     // characters outside WinAnsi become "?"
  void ToAnsiLow();  // the low byte of every unit
  void ToUnicode();
  void AnsiToPDFDoc();  // does nothing to raw text, so that it converts only once
  void PDFDocToAnsi();  // text with a character outside WinAnsi becomes UTF-16
  void RemoveSpaces();  // also no-break spaces

  // 1 when this text sorts BEFORE the other, -1 when behind it, 0 when they are equal unit by unit. A record
  // without text gives -1 unless both are empty. To sort, use textLess.
  int Compare(const TDualString& other) const;
  // The usual direction: -1 when this text sorts before the argument.
  int CompareA(std::string_view text) const;
  int CompareW(std::u16string_view text) const;
  // The shorter text comes first; texts of one length are compared unit by unit.
  int CompareBytes(std::string_view text) const;
  int CompareUnits(std::u16string_view text) const;
  // The same form, length and units.
  bool Equals(const TDualString& other) const { return text_ == other.text_; }
  // Case matters only outside A-Z. An empty pattern is found in an empty text alone.
  bool ContainsNoCase(const TDualString& pattern) const;

 private:
  std::variant<std::string, std::u16string> text_;
  bool raw_ = false;
};

// A caller's zero-terminated text; null counts as empty.
template <typename Char>
TDualString dualText(const Char* text) {
  return text ? TDualString(std::basic_string_view<Char>(text)) : TDualString();
}

// The one total order of texts, ascending, by the codes that stand in the file: names that are all 8-bit or
// all UTF-16 come in the order that a name tree needs. Empty texts come first.
bool textLess(const TDualString& a, const TDualString& b);

// What stands behind the last "." of a file name, also when that is nothing. None for names shorter than
// three characters, and when the "." comes first or behind one of \ / . :
std::optional<std::string_view> GetFileExt(std::string_view name);
std::optional<std::u16string_view> GetFileExt(std::u16string_view name);

}  // namespace DEDIRO
