/*
 * Stores PDF names with their "/" and turns them into tokens only on output. The form kept beside
 * the text decides how token() treats bytes beyond ASCII. Parse takes a token from a source and
 * stores it decoded, so that escapes are made in token() alone.
 */
#include "objects/core/pdf_name.h"

#include "foundation/errors.h"
#include "foundation/syntax/name.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"

namespace Vidudi {
namespace {

// A byte that may stand in a name by itself.
bool isRegularNameByte(uint8_t byte) { return byte < 0x80 && byte != '#' && !DEDIRO::IsKeywordEnd(byte); }

// Two upper-case digits, high half first: a blank, 0x20, becomes "#20".
void appendEscape(std::string& token, uint8_t byte) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  token += '#';
  token += kDigits[byte >> 4];
  token += kDigits[byte & 15];
}

// Takes off one leading "/", so that callers may pass names with or without it.
std::string asUTF8(std::string_view text, bool utf8) {
  if (text.starts_with('/')) text.remove_prefix(1);
  return utf8 ? std::string(text) : DEDIRO::UnicodeToUTF8(DEDIRO::TDualString(text).toUnicode());
}

int sign(int value) { return value < 0 ? -1 : value > 0; }

}  // namespace

void TPDFName::Assign(std::string_view text, Form form) {
  if (text.empty()) return Clear();
  // Built apart from text_, so that `text` may be a view into this very name.
  std::string stored = text.starts_with('/') ? "" : "/";
  stored += text;
  text_ = std::move(stored);
  form_ = form;
}

void TPDFName::AssignText(std::string_view text, bool utf8) { Assign(asUTF8(text, utf8), Form::UTF8); }

std::string_view nameAtStart(std::string_view source) {
  // Steps over the leading "/" before the search for the end, so that it cannot end the token
  // itself.
  size_t end = source.starts_with('/') ? 1 : 0;
  while (end < source.size() && !DEDIRO::IsKeywordEnd(static_cast<uint8_t>(source[end]))) ++end;
  return source.substr(0, end);
}

int32_t TPDFName::Parse(std::string_view& source) {
  const std::string_view token = nameAtStart(source);
  source.remove_prefix(token.size());
  if (token.empty()) return kEmptyText;
  Assign(DEDIRO::DecodeName(token), Form::UTF8);
  return static_cast<int32_t>(text_.size()) - 1;
}

int TPDFName::Compare(std::string_view text) const {
  if (empty() || text.empty()) return -1;
  // The name's own "/" is compared only if the argument brings one. The result is positive when
  // the argument is the greater.
  return sign(text.compare(std::string_view(text_).substr(text[0] == '/' ? 0 : 1)));
}

int TPDFName::CompareText(std::string_view text, bool utf8) const {
  if (empty() || text.empty()) return -1;
  // Both sides become UTF-8 without "/", so the form in which the name is stored does not matter.
  return sign(asUTF8(text, utf8).compare(asUTF8(text_, form_ == Form::UTF8)));
}

std::string TPDFName::token() const {
  if (empty()) return "/Null";
  const std::string_view text = std::string_view(text_).substr(1);
  // When markedUTF8 yields a text, that text replaces the stored one and is treated as UTF-8,
  // whatever the form.
  const auto marked = form_ == Form::UTF8 ? std::nullopt : DEDIRO::markedUTF8(text);
  const Form form = marked ? Form::UTF8 : form_;
  std::string token = "/";
  for (char c : marked.value_or(text)) {
    uint8_t byte = static_cast<uint8_t>(c);
    if (form == Form::Raw) byte = DEDIRO::WinAnsiToPDFDoc(byte);
    const char16_t unit = form == Form::WinAnsi ? DEDIRO::WinAnsiToUnicode(byte) : byte;
    // Tests the converted character, not the byte: 0xE9 becomes U+00E9, in UTF-8 C3 A9, and is
    // written as "#C3#A9".
    if (form == Form::WinAnsi && unit > 0x80) {
      for (char part : DEDIRO::UnicodeToUTF8({&unit, 1})) appendEscape(token, static_cast<uint8_t>(part));
    } else if (isRegularNameByte(byte)) {
      token += static_cast<char>(byte);
    } else {
      // Also takes "#" itself, which becomes "#23", and each byte from 0x80 on in the other two
      // forms.
      appendEscape(token, byte);
    }
  }
  return token;
}

int32_t TPDFName::Write(DEDIRO::CStream& out) const {
  out.Write(token());
  return out.GetError();
}

int32_t TPDFName::WriteEntry(std::string_view key, DEDIRO::CStream& out) const {
  out.Write(key);
  return Write(out);
}

}  // namespace Vidudi
