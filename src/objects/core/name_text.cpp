/*
 * Compares names held in different forms, and brings names from a file into the form callers use.
 */
#include "objects/core/name_text.h"

#include <algorithm>
#include <optional>
#include <string>

#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"
#include "foundation/text/utf8.h"

namespace Vidudi {

bool isSameName(const TPDFName& a, const TPDFName& b) {
  if (a.empty() || b.empty()) return a.empty() == b.empty();
  // Texts compare only within one form; otherwise the written tokens decide.
  return a.form() == b.form() ? a.text() == b.text() : a.token() == b.token();
}

TPDFName asCallerName(const TPDFName& name) {
  const auto isASCII = [](char c) { return static_cast<uint8_t>(c) < 0x80; };
  if (name.form() != TPDFName::Form::UTF8 || std::ranges::all_of(name.text(), isASCII)) return name;
  // Without the "/".
  std::string text = name.text().substr(1);
  const std::optional<std::u16string> units = DEDIRO::UTF8ToUnicode(text);
  if (!units) DEDIRO::PDFDocToAnsi(text);
  const TPDFName same = units ? TPDFName(DEDIRO::callerText(*units)) : TPDFName(text, TPDFName::Form::Raw);
  // A conversion that would change the written name is dropped.
  return same.token() == name.token() ? same : name;
}

}  // namespace Vidudi
