// SourceText: the text of one call of the formatted-text writer, in logical order.
//
// Scanner and layout see 16-bit units whatever the caller gave, and name a part of the text by its Span.
// Fonts get that part in the caller's form. Text that may run from right to left also has the embedding level
// of each unit, by which every finished line is put into visual order. The caller's text must outlive this
// one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "content/fonts/fallback_fonts.h"
#include "foundation/text/text.h"
#include "pdffonts/font.h"
#include "pdffonts/manager.h"

namespace Vidudi {

enum class Commands { On, Off };

class SourceText {
 public:
  struct Span {
    size_t begin = 0;
    size_t end = 0;

    size_t size() const { return end - begin; }
    bool empty() const { return begin == end; }
  };

  // `font` is the one with which the text begins. It says what the bytes mean, up to the command for another
  // one of `fonts`.
  SourceText(std::string_view text, const DRV_FONT::IFont& font, const FontList& fonts, int32_t bidiMode,
             Commands commands);
  SourceText(std::u16string_view text, const DRV_FONT::IFont& font, int32_t bidiMode, Commands commands,
             FallbackFonts fallbacks = {});
  SourceText(const SourceText&) = delete;

  std::u16string_view Units() const { return units_; }
  std::u16string_view Units(Span span) const { return units_.substr(span.begin, span.size()); }
  bool HasBytes() const { return !bytes_.empty(); }
  std::string_view Bytes(Span span) const { return bytes_.substr(span.begin, span.size()); }
  // For use outside of the page.
  DEDIRO::TDualString Plain(Span span, const DRV_FONT::IFont& font) const;
  bool HasCommands() const { return commands_ == Commands::On; }
  const FallbackFonts& Fallbacks() const { return fallbacks_; }

  bool IsBlank(size_t at) const;
  bool IsSeen(Span word) const;  // it is more than hard spaces
  // Where the text goes on behind the commands that stand here.
  size_t SkipCommands(size_t at) const;

  // Whether some units belong together although each of them looks like a character.
  bool HasMultiUnitCodes(const DRV_FONT::IFont& font) const;
  // The units of the character that begins here; never 0.
  size_t CharacterLength(size_t at, const DRV_FONT::IFont& font) const;
  // The last place in this part of a word where a line may end: between characters of scripts that are
  // written without blanks. The start of the part when there is none.
  size_t LastBreak(Span part) const;
  size_t LastCharacter(Span part) const;  // where it begins
  // Whether no line may end between the word that ends here and the next one, because of a mark.
  bool IsTied(size_t end, size_t next) const;
  // How far writing the text moves on: with the character spacing behind its last character.
  double Advance(Span span, DRV_FONT::IFont& font, double size, const DRV_FONT::TextSpacing& spacing) const;

  bool IsBidi() const { return !levels_.empty(); }
  uint8_t BaseLevel() const { return baseLevel_; }
  uint8_t Level(size_t at) const { return at < levels_.size() ? levels_[at] : baseLevel_; }

 private:
  void resolveDirections(int32_t bidiMode);
  std::u16string withCommandsMasked() const;

  std::string_view bytes_;  // empty when fonts get the units
  std::u16string_view units_;
  std::u16string ownUnits_;
  Commands commands_;
  FallbackFonts fallbacks_;
  std::vector<uint8_t> levels_;
  uint8_t baseLevel_ = 0;
};

}  // namespace Vidudi
