/*
 * Writes file names for actions and links, with a Unicode text beside the bytes only where the
 * name needs one.
 */
#include "objects/navigation/file_name.h"

#include <optional>
#include <string>

#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"
#include "foundation/text/utf8.h"

namespace Vidudi {

using DEDIRO::TDualString;

namespace {

TDualString textOf(const TDualString& name) { return name.isUnicode() ? name : fileNameText(name.ansi()); }

}  // namespace

TDualString fileNameText(std::string_view name) {
  const std::string_view bytes = DEDIRO::withoutMark(name);
  const std::optional<std::u16string> text = DEDIRO::UTF8ToUnicode(bytes);
  // UTF-16 has fewer units than UTF-8 has bytes as soon as one letter is beyond ASCII: "é.pdf" has
  // 6 bytes but 5 units. Bytes that are not valid UTF-8 stay as they are.
  return text && text->size() < bytes.size() ? TDualString(*text) : TDualString(bytes);
}

void WriteFileSpec(KeyWriter& keys, const TDualString& name) {
  SubDict spec = keys.Dict("/F");
  spec.String("/F", name.isUnicode() ? DEDIRO::UnicodeToUTF8(name.unicode()) : name.ansi());
  if (const TDualString text = textOf(name); text.isUnicode()) spec.Text("/UF", text);
}

void WriteFileName(KeyWriter& keys, const TDualString& name) {
  if (textOf(name).isUnicode()) return WriteFileSpec(keys, name);
  keys.Text("/F", name);
}

}  // namespace Vidudi
