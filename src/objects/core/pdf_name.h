// TPDFName: a PDF name as a value. It holds the text with its "/" and knows how it has to be written.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/stream.h"

namespace Vidudi {

class TPDFName {
 public:
  enum class Form : uint8_t {
    WinAnsi,  // written as UTF-8
    UTF8,     // UTF-8, or the bytes of a name from a file: written as they are
    Raw,      // 8-bit text, written as PDFDocEncoding
  };

  TPDFName() = default;
  explicit TPDFName(std::string_view text, Form form = Form::WinAnsi) { Assign(text, form); }

  bool empty() const { return text_.empty(); }
  const std::string& text() const { return text_; }  // with its "/"
  Form form() const { return form_; }

  void Clear() { *this = TPDFName(); }
  // The "/" is added when it is missing; an empty text empties the name.
  void Assign(std::string_view text, Form form = Form::WinAnsi);
  // Holds the text as UTF-8. `utf8` tells what it is given as; otherwise it is WinAnsi.
  void AssignText(std::string_view text, bool utf8);
  // Reads the name token at the start of `source` and moves `source` behind it. Returns the length of the
  // name without its "/", or a negative code when there is no token.
  int32_t Parse(std::string_view& source);

  // As strcmp would compare the argument with this name; the "/" does not count when the argument has none.
  // -1 when either is empty.
  int Compare(std::string_view text) const;
  // The same for text in UTF-8 or WinAnsi.
  int CompareText(std::string_view text, bool utf8) const;

  // The name with its "/" and its escapes; "/Null" for an empty one.
  std::string token() const;
  int32_t Write(DEDIRO::CStream& out) const;
  int32_t WriteEntry(std::string_view key, DEDIRO::CStream& out) const;

 private:
  std::string text_;
  Form form_ = Form::WinAnsi;
};

// The name token with which the text begins.
std::string_view nameAtStart(std::string_view source);

}  // namespace Vidudi
