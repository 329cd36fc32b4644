/*
 * Reads back the text that a content stream shows and compares it with a given one. A small
 * scanner walks through the content, remembers the font last selected and hands it with each
 * string to a visitor, which decodes the codes to Unicode. The comparison leaves out white space
 * and direction controls on both sides.
 */
#include "interactive/forms/appearance/picture_text.h"

#include <algorithm>
#include <array>
#include <span>
#include <string>

#include "fontdriver/text/bidi.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "pdffonts/font.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

std::u16string decoded(const DRV_FONT::IFont* font, const TPDFString& string) {
  std::string bytes = string.value;
  if (string.isHex) HexToBin(string.value, bytes);
  std::u16string text;
  for (std::string_view codes = bytes; font && !codes.empty();) {
    const DRV_FONT::DecodedCode code = font->DecodeCode(codes);
    text += code.text;
    // The loop ends because DecodeCode has to report a length above zero; the minimum keeps a code
    // that is cut off at the end from reaching past the string.
    codes.remove_prefix(std::min(code.length, codes.size()));
  }
  return text;
}

// All strings of the content, each with the font that it selects.
template <typename Visit>
void visitStrings(const CPDFPage& picture, Visit visit) {
  const std::span<const uint8_t> content = picture.content.Contents();
  const uint8_t* p = content.data();
  const uint8_t* const end = p + content.size();
  const DRV_FONT::IFont* font = nullptr;
  std::string_view name;
  while ((p = SkipSpaceAndComments(p, end)) < end) {
    const uint8_t* const token = p;
    // Has to be tested before the strings, because a hexadecimal string begins with "<" too.
    // Strings inside a dictionary are not shown and are skipped with it.
    if (*p == '<' && end - p > 1 && p[1] == '<') {
      p = SkipDict(p, end);
    } else if (const TPDFString string = ParsePDFString(p, end); string.found) {
      visit(font, string);
      p = string.next;
    } else if (*p == '/') {
      p = SkipName(p, end);
      name = charsOf({token, p});
    } else {
      // In "/F1 12 Tf" the name comes first, so the last name seen is the font. Strings before the
      // first Tf get a null font and decode to nothing.
      if (IsKeyword("Tf", p, end))
        font = static_cast<DRV_FONT::IFont*>(picture.FindResourceByName(ResourceKind::Font, name));
      while (++p < end && !IsKeywordEnd(*p)) continue;
    }
  }
}

std::u16string textOf(const CPDFPage& picture) {
  std::u16string text;
  visitStrings(picture, [&](const auto* font, const auto& string) { text += decoded(font, string); });
  return text;
}

std::u16string withoutSpaces(std::u16string text) {
  constexpr char16_t kNoBreakSpace = 0xA0;
  std::erase_if(text, [](char16_t unit) {
    return IsWhiteSpace(unit) || unit == kNoBreakSpace || DRV_FONT::isBidiControl(unit);
  });
  return text;
}

}  // namespace

bool showsText(CPDFPage& picture, std::u16string_view text) {
  throwIfFailed(picture.LoadContent());
  const std::u16string wanted = withoutSpaces(std::u16string(text));
  const std::u16string shown = withoutSpaces(textOf(picture));
  if (wanted.empty() || shown == wanted) return !wanted.empty();
  // The picture may hold the text in visual order. It is reordered for both base directions, with
  // its spaces still in place, and stripped afterwards.
  return std::ranges::any_of(std::array<uint8_t, 2>{0, 1}, [&](uint8_t baseLevel) {
    std::u16string seen(text);
    DRV_FONT::BidiReorderText(seen, baseLevel);
    return shown == withoutSpaces(seen);
  });
}

bool showsAnyText(CPDFPage& picture) {
  throwIfFailed(picture.LoadContent());
  bool isShown = false;
  visitStrings(picture, [&](const auto* font, const auto& string) {
    const std::u16string text = decoded(font, string);
    // Bytes that decode to nothing count as shown, whereas readable text of nothing but spaces
    // does not.
    isShown |= text.empty() ? !string.value.empty() : !withoutSpaces(text).empty();
  });
  return isShown;
}

}  // namespace Vidudi
