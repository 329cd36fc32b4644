/*
 * Decides by a round trip which form a text takes: what WinAnsi gives back unchanged stays 8-bit,
 * the rest goes out as marked UTF-8. handOut puts short texts on the heap, so that the pointer
 * survives a move of the record.
 */
#include "foundation/text/caller_text.h"

#include <utility>

#include "foundation/text/encoding.h"
#include "foundation/text/utf8.h"

namespace DEDIRO {
namespace {

constexpr std::string_view kMark = "\xEF\xBB\xBF";

// A short string lies in its object, and would move with that.
template <class Text>
bool liesInObject(const Text& text) {
  // The capacity of an empty text is what fits into the object itself.
  return text.capacity() <= Text().capacity();
}

template <class Text>
Text onHeap(const Text& text) {
  Text copy;
  // One more than fits into the object forces an allocation.
  copy.reserve(Text().capacity() + 1);
  copy = text;
  return copy;
}

}  // namespace

std::optional<std::string_view> markedUTF8(std::string_view text) {
  if (!text.starts_with(kMark)) return std::nullopt;
  text.remove_prefix(kMark.size());
  return UTF8ToUnicode(text) ? std::optional(text) : std::nullopt;
}

std::string_view withoutMark(std::string_view text) { return markedUTF8(text).value_or(text); }

std::string callerText(std::u16string_view text) {
  const TDualString narrow = narrowedText(text);
  return narrow.isUnicode() ? std::string(kMark) + UnicodeToUTF8(text) : narrow.ansi();
}

std::string callerText(const TDualString& text) {
  return text.isRaw() || text.isUnicode() ? callerText(text.toUnicode()) : text.ansi();
}

TDualString narrowedText(std::u16string_view text) {
  const std::string narrow = UnicodeToAnsi(text);
  // A missing letter becomes "?" and a soft hyphen "-", so neither compares equal and the text
  // stays Unicode.
  return AnsiToUnicode(narrow) == text ? TDualString(narrow) : TDualString(text);
}

const void* handOut(TDualString& text) {
  if (text.isUnicode() && liesInObject(text.unicode())) text.TakeUnicode(onHeap(text.unicode()));
  if (!text.isUnicode() && liesInObject(text.ansi())) text.TakeAnsi(onHeap(text.ansi()), text.isRaw());
  return text.data();
}

}  // namespace DEDIRO
