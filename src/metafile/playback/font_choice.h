// FontChoice: finds the font of the document that draws a text in a logical font.
//
// Fonts belong to the document and are shared with the caller's own text. Whatever choosing changes in them,
// and in the settings of the font search, is put back when the FontChoice goes.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "fontdriver/host/family_names.h"
#include "metafile/playback/dc_state.h"
#include "pdffonts/font.h"

namespace Vidudi {
class Context;
}

namespace Vidudi::emf {

enum class Units { Characters, Glyphs };

// Lengths are logical units.
struct ChosenFont {
  DRV_FONT::IFont* font = nullptr;
  double size = 0;
  double ascent = 0, descent = 0;  // of the cell; the descent is negative
  double scaling = 100;
  // For a style that the font lacks.
  double boldStroke = 0;
  bool isSlanted = false;
};

class FontChoice {
 public:
  FontChoice(Context& context, uint32_t flags);
  FontChoice(const FontChoice&) = delete;
  FontChoice& operator=(const FontChoice&) = delete;
  ~FontChoice();

  // For a symbol font the codes in `text` become the font's own characters. Throws when there is no font at
  // all.
  ChosenFont Choose(const LogicalFont& wanted, std::u16string& text, Units units);
  // A face name like "times.ttf" is never taken for a file to open. Once for each name and document.
  void WarnOfFontFile(const LogicalFont& wanted);

 private:
  // What a text asks of a font.
  enum class Need { Latin, Symbols, Unicode, Glyphs, OtherScripts };
  enum class Source { Host, Standard };
  using Key = std::tuple<std::u16string, uint32_t, uint8_t, Need>;  // face, style, family

  template <class Search>
  DRV_FONT::IFont* once(const Key& key, Search search);
  DRV_FONT::IFont& withCharactersOf(std::u16string_view text, DRV_FONT::IFont& font, uint32_t style);
  Need needOf(const LogicalFont& wanted, std::u16string_view text, Units units) const;
  DRV_FONT::IFont* find(const LogicalFont& wanted, Need need);
  void warnOfSymbols(const std::u16string& face);
  DRV_FONT::IFont* findNamed(const LogicalFont& wanted, int32_t codePage);
  DRV_FONT::IFont* select(std::initializer_list<std::u16string_view> families, uint32_t style,
                          int32_t codePage, Source source = Source::Host);
  DRV_FONT::IFont* select(const DRV_FONT::FontKey& name, uint32_t style, int32_t codePage, Source source);

  Context& context_;
  const uint32_t flags_;
  const std::array<int32_t, 4> searchOrder_;
  const bool usedStdFonts_;
  std::vector<int32_t> codePages_;  // of the caller's fonts, by handle
  struct Found {
    DRV_FONT::IFont* font;
    int32_t codePage;
  };
  std::map<Key, Found> found_;
};

}  // namespace Vidudi::emf
