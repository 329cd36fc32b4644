/*
 * Splits a UTF-16 text into runs that one font can show, and measures it run by run. The text's
 * own font is preferred; the fallbacks are asked in the order in which they were added.
 */
#include "content/fonts/fallback_fonts.h"

#include <algorithm>

#include "fontdriver/text/unicode.h"

namespace Vidudi {

using DRV_FONT::IFont;

namespace {

// The text must not be empty. A surrogate pair is taken as one character, so the view moves on by
// two units.
char32_t takeCharacter(std::u16string_view& text) {
  const size_t length = DRV_FONT::characterLength(text);
  const char32_t character =
      length > 1 ? DRV_FONT::Utf16ToUtf32(text.substr(0, length)).front() : text.front();
  text.remove_prefix(length);
  return character;
}

}  // namespace

// What no font has stays with the text's own, which reports it.
IFont& FallbackFonts::fontOf(char32_t character, IFont& own) const {
  constexpr char32_t kGreekMu = 0x03BC;  // Latin fonts answer for it with the micro sign
  if (character != kGreekMu && own.HasCharacter(character)) return own;
  const auto found =
      std::ranges::find_if(fonts_, [&](const IFont* font) { return font->HasCharacter(character); });
  return found == fonts_.end() ? own : **found;
}

FallbackFonts::Run FallbackFonts::FirstRun(IFont& own, std::u16string_view text) const {
  if (empty() || text.empty()) return {own, text.size()};
  std::u16string_view rest = text;
  IFont& font = fontOf(takeCharacter(rest), own);
  // Counted in UTF-16 units, by what `rest` has lost, so that a run does not end inside a pair.
  size_t length = text.size() - rest.size();
  while (!rest.empty() && &fontOf(takeCharacter(rest), own) == &font) length = text.size() - rest.size();
  return {font, length};
}

double FallbackFonts::TextWidth(IFont& own, std::u16string_view text, double size,
                                const DRV_FONT::TextSpacing& spacing) const {
  double width = 0;
  while (!text.empty()) {
    const Run run = FirstRun(own, text);
    width += run.font.GetTextWidth(text.substr(0, run.length), size, spacing);
    text.remove_prefix(run.length);
    // Spacing between two runs belongs to neither: widths of 10 and 5 with a spacing of 1 make 16.
    if (!text.empty()) width += spacing.BehindCharacter();
  }
  return width;
}

}  // namespace Vidudi
