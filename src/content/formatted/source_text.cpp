#include "content/formatted/source_text.h"

#include <algorithm>
#include <span>
#include <utility>

#include "content/formatted/commands.h"
#include "fontdriver/text/bidi.h"
#include "fontdriver/text/cjk.h"
#include "fontdriver/text/unicode.h"
#include "public/constants.h"

namespace Vidudi {

using DRV_FONT::IFont;

SourceText::SourceText(std::string_view text, const IFont& font, int32_t bidiMode, Commands commands)
    : commands_(commands) {
  if (DRV_FONT::isCJKCodePage(font.GetCodePage())) {
    // Some of these encodings shift between character sets, so that a word cannot be read by itself.
    ownUnits_ = DRV_FONT::ConvertCJKText(font.GetCodePage(), text);
  } else if (font.IsBidi()) {
    for (const uint8_t code : text) {
      const char16_t character = code < ' ' ? code : font.GetEncodingMap()[code];
      ownUnits_ += character ? character : u'?';
    }
  } else {
    bytes_ = text;
    ownUnits_.resize(text.size());
    std::ranges::transform(text, ownUnits_.begin(), [](uint8_t code) { return char16_t{code}; });
  }
  units_ = ownUnits_;
  if (font.IsBidi()) resolveDirections(bidiMode);
}

SourceText::SourceText(std::u16string_view text, const IFont& font, int32_t bidiMode, Commands commands,
                       FallbackFonts fallbacks)
    : units_(text), commands_(commands), fallbacks_(std::move(fallbacks)) {
  const bool showsUnicode = font.TakesUnicode() || !fallbacks_.empty();
  if (font.IsBidi() || (bidiMode != bmNone && showsUnicode)) resolveDirections(bidiMode);
}

// The letters of a command must not count as left-to-right text.
std::u16string SourceText::withCommandsMasked() const {
  constexpr char16_t kWithoutDirection = 0x200D;
  std::u16string text(units_);
  if (!HasCommands()) return text;
  for (size_t at = text.find(u'\\'); at != text.npos; at = text.find(u'\\', at)) {
    const FTextToken token = readFTextToken(units_.substr(at));
    if (token.kind == FTextToken::kCommand) text.replace(at, token.length, token.length, kWithoutDirection);
    at += token.length;
  }
  return text;
}

// Levels are those of whole paragraphs. Brackets are mirrored and directional controls dropped here, so that
// words are measured as they will be seen.
void SourceText::resolveDirections(int32_t bidiMode) {
  baseLevel_ = bidiMode == bmRightToLeft;
  const std::u16string masked = withCommandsMasked();
  const std::vector<uint8_t> levels = DRV_FONT::BidiLevels(masked, baseLevel_);
  std::u16string seen;
  for (size_t i = 0; i < units_.size(); ++i) {
    if (DRV_FONT::isBidiControl(units_[i])) continue;
    const bool isMirrored = levels[i] % 2 != 0 && masked[i] == units_[i];
    seen += isMirrored ? DRV_FONT::mirrorImage(units_[i]) : units_[i];
    levels_.push_back(levels[i]);
  }
  ownUnits_ = std::move(seen);
  units_ = ownUnits_;
  if (std::ranges::all_of(levels_, [](uint8_t level) { return level == 0; })) levels_.clear();
}

bool SourceText::HasMultiUnitCodes(const IFont& font) const {
  return HasBytes() && font.IsCIDFont() && (font.GetExtCMap() || !font.IsCIDKeyed());
}

size_t SourceText::CharacterLength(size_t at, const IFont& font) const {
  const size_t rest = units_.size() - at;
  if (!HasMultiUnitCodes(font)) return DRV_FONT::characterLength(units_.substr(at));
  size_t length = units_[at] > 0x80 ? 2 : 1;
  if (const auto* cmaps = font.GetExtCMap()) {
    uint16_t cid = 0;
    length = cmaps->encoding->GetCID({reinterpret_cast<const uint8_t*>(bytes_.data()) + at, rest}, cid);
  }
  return std::clamp<size_t>(length, 1, rest);
}

double SourceText::Advance(Span span, IFont& font, double size, const DRV_FONT::TextSpacing& spacing) const {
  const double width = HasBytes() ? font.GetTextWidth(Bytes(span), size, spacing)
                                  : fallbacks_.TextWidth(font, Units(span), size, spacing);
  return width + spacing.character * spacing.scaling * 0.01;
}

}  // namespace Vidudi
