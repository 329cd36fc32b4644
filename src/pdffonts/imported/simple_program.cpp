/*
 * Opens the embedded program of a one-byte font in one of three formats and writes it anew for
 * embedding. The constructors parse the program and prepare the lookup of glyphs. After that Use
 * finds the glyph of a code, through the names of the font's encoding or the program's own tables,
 * and gives it the width of the dictionary. Store comes last, because it writes the widths, and in
 * two of the formats the choice of glyphs, that the calls of Use have left behind.
 */
#include "pdffonts/imported/simple_program.h"

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "fontdriver/cff/cff_program.h"
#include "fontdriver/sfnt/code_maps.h"
#include "fontdriver/sfnt/truetype.h"
#include "fontdriver/text/glyph_names.h"
#include "fontdriver/type1/type1_program.h"
#include "pdffonts/font_flags.h"
#include "pdffonts/imported/imposed_widths.h"
#include "pdffonts/imported/simple_font.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

// The font must have a descriptor with a font file, since both pointers are followed without a
// test.
DRV_FONT::FontData programOf(const CPDFAnsiFontBase& font) {
  return font.GetFontDescriptor()->fontFile->Data();
}

// Only a subset lists its glyphs in the descriptor.
bool hasSubsetTag(const CPDFAnsiFontBase& font) {
  // Six characters, a plus sign and at least one character more: "ABCDEF+Sans" is tagged,
  // "ABCDEF+" with its seven characters is not.
  const auto isTagged = [](std::string_view name) { return name.size() >= 8 && name[6] == '+'; };
  return isTagged(font.GetBaseFont()) || isTagged(GetFontName(font));
}

// The glyphs of a program by their names, which must outlive it.
class NamedGlyphs {
 public:
  // Of two glyphs with the same name the first one stays. Glyph .notdef is left out, so that no
  // name leads to it.
  void Add(std::string_view name, size_t glyph) {
    if (name != ".notdef") glyphs_.try_emplace(name, static_cast<uint16_t>(glyph));
  }

  // Encodings and programs may know a character by different names.
  std::optional<uint16_t> Find(std::string_view name) const {
    if (const auto found = glyphs_.find(name); found != glyphs_.end()) return found->second;
    const uint16_t character = DRV_FONT::GlyphNameToUnicodeStrict(name);
    // Comes into play only when the exact name is missing, and goes through the whole table.
    // Character 0 stands for a name without a known character; it must match nothing, or two
    // unknown names would be taken for the same glyph.
    for (const auto& [other, glyph] : glyphs_) {
      if (character != 0 && DRV_FONT::GlyphNameToUnicodeStrict(other) == character) return glyph;
    }
    return std::nullopt;
  }

 private:
  std::unordered_map<std::string_view, uint16_t> glyphs_;
};

class Type1Program final : public SimpleProgram {
 public:
  explicit Type1Program(const CPDFAnsiFontBase& font) : font_(font) {
    DRV_FONT::TFontMetrics metrics{.firstChar = 0, .lastChar = 255};
    program_.SetBuffer(programOf(font));
    // The steps build on each other: the font dictionary is parsed after the header is found, and
    // the names below can be read only when the glyphs are there.
    throwIfFailed(program_.FindHeader());
    throwIfFailed(program_.ParseFontDict(metrics));
    throwIfFailed(program_.CreateGlyphManager(manager_, false));
    for (size_t glyph = 0; glyph < program_.glyphs().size(); ++glyph)
      names_.Add(program_.glyphs()[glyph].name, glyph);
  }

  bool Use(uint8_t code, float width) override {
    const std::string_view name = font_.GetGlyphName(code);
    const auto glyph = names_.Find(name.empty() ? BuiltInName(code) : name);
    if (!glyph) return false;
    // Several codes may lead to one glyph, which has a single width. That is why widths_ lives as
    // long as the program and is told the glyph along with the wanted and the present width.
    widths_.Impose(*glyph, width, manager_->GetGlyphWidth(*glyph),
                   [&](uint16_t wanted) { return manager_->SetGlyphWidth(*glyph, wanted); });
    return true;
  }

  void Store(FontSubset& subset) override {
    throwIfFailed(program_.WriteFontFile(subset.file, subset.file.lengths[0], subset.file.lengths[1]));
    if (!hasSubsetTag(font_)) return;
    DEDIRO::CStream names(1024);
    throwIfFailed(program_.WriteCharSet(names));
    subset.descriptor.charSet.TakeAnsi({names.Contents().begin(), names.Contents().end()}, true);
  }

  std::string_view BuiltInName(uint8_t code) const override {
    const DRV_FONT::TType1Encoding& encoding = program_.encoding();
    // The program's table may be shorter than 256 names. Codes past its end take their name from
    // the standard encoding, while an empty name within the table is returned as it is.
    return code < encoding.names.size() ? encoding.names[code] : DRV_FONT::StdEncodingGlyphName(code);
  }

 private:
  const CPDFAnsiFontBase& font_;
  DRV_FONT::CType1Program program_;
  std::unique_ptr<DRV_FONT::IGlyphManager> manager_;
  NamedGlyphs names_;
  ImposedWidths widths_;
};

class CFFProgram final : public SimpleProgram {
 public:
  explicit CFFProgram(const CPDFAnsiFontBase& font) : font_(font), program_(programOf(font)) {
    // Without names there is nothing to look up. openCFFProgram drops such an object at once, so
    // Use and Store never see it half prepared.
    if (IsCIDKeyed()) return;
    for (uint16_t glyph = 0; glyph < program_.numGlyphs(); ++glyph)
      names_.Add(program_.glyphName(glyph), glyph);
    // Glyph 0 goes in first, because a CFF font must begin with .notdef even when no code uses it.
    program_.AddSubsetGlyph(0, 0);
  }

  bool IsCIDKeyed() const { return program_.IsCIDKeyed(); }

  bool Use(uint8_t code, float width) override {
    const auto glyph = glyphOf(code);
    if (!glyph) return false;
    // The place is the glyph's position in the subset. The program's widths are read and set by
    // place, but widths_ is kept by the glyph number of the original program.
    const uint16_t place = program_.AddSubsetGlyph(*glyph, code);
    widths_.Impose(*glyph, width, program_.GetSubsetGlyph(place)->width,
                   [&](uint16_t wanted) { return program_.SetGlyphWidth(place, wanted); });
    return true;
  }

  void Store(FontSubset& subset) override {
    subset.file.kind = FontFileKind::FontFile3;
    subset.file.subtype = ffsType1C;
    subset.file.SetData(program_.WriteCFFSubset(GetFontName(font_), false, false));
    if (hasSubsetTag(font_)) subset.descriptor.charSet.TakeAnsi(program_.WriteCharSet(), true);
  }

  std::string_view BuiltInName(uint8_t code) const override {
    if (!program_.hasOwnEncoding()) return DRV_FONT::StdEncodingGlyphName(code);
    const uint16_t glyph = program_.codeTable()[code];
    return glyph != 0 ? program_.glyphName(glyph) : std::string_view();
  }

 private:
  std::optional<uint16_t> glyphOf(uint8_t code) const {
    // A name from the encoding settles the matter: if the program lacks that glyph, its own code
    // table is not tried.
    if (const std::string_view name = font_.GetGlyphName(code); !name.empty()) return names_.Find(name);
    if (!program_.hasOwnEncoding()) return names_.Find(DRV_FONT::StdEncodingGlyphName(code));
    const uint16_t glyph = program_.codeTable()[code];
    // Glyph 0 in the code table means that the code has no glyph, so Use returns false for it.
    return glyph != 0 ? std::optional(glyph) : std::nullopt;
  }

  const CPDFAnsiFontBase& font_;
  DRV_FONT::CCFFProgram program_;
  NamedGlyphs names_;
  ImposedWidths widths_;
};

class TrueTypeProgram final : public SimpleProgram {
 public:
  TrueTypeProgram(const CPDFAnsiFontBase& font, const DRV_FONT::FontData& data)
      : font_(font), program_(data, metrics_) {
    throwIfFailed(program_.Open({.embed = true, .lenient = true}));
    // Read before the encoding may be forced to symbol, so that glyphOf searches the maps that the
    // program came with.
    maps_ = program_.ReadCodeMaps();
    // The new code map is one of Unicode only where every reader looks for the characters of a named
    // encoding.
    const CPDFEncoding* encoding = font.GetEncoding();
    // The comparison relies on the order of BaseEncoding: only the encodings declared before
    // MacExpert count as named, and any difference rules them out.
    const bool isNamed =
        encoding && encoding->differences.empty() && encoding->base < BaseEncoding::MacExpert;
    if (!isNamed || (font.GetFlags() & kFontSymbolic)) program_.ForceSymbolEncoding();
    manager().AddGlyph(0, 0, manager().GetGlyphWidth(0), 0);
  }

  bool MapsCodes() const override { return program_.IsSymbolEncoding(); }

  bool Use(uint8_t code, float width) override {
    const uint16_t glyph = glyphOf(code);
    // The second test stops a code map that points past the last glyph before the manager is asked
    // for a width.
    if (glyph == 0 || glyph >= manager().numGlyphs()) return false;
    widths_.Impose(glyph, width, manager().GetGlyphWidth(glyph),
                   [&](uint16_t wanted) { return manager().SetGlyphWidth(glyph, wanted); });
    if (MapsCodes()) {
      // Symbol maps keep byte codes in the range from 0xF000: code 0x41 becomes 0xF041.
      addToCodeMap(0xF000u | code, glyph, code);
    } else {
      addToCodeMap(DRV_FONT::GlyphNameToUnicode(font_.GetGlyphName(code)), glyph, code);
      // To some readers the second space and hyphen of WinAnsiEncoding are characters of their own.
      addToCodeMap(font_.GetEncodingMap()[code], glyph, code);
    }
    return true;
  }

  void Store(FontSubset& subset) override {
    const std::u16string_view family = font_.GetFamilyName();
    subset.file.kind = FontFileKind::FontFile2;
    subset.file.SetData(program_.WriteFontProgram(family.empty() ? u"Font" : family, font_.GetBaseFont()));
  }

 private:
  DRV_FONT::IGlyphManager& manager() { return *program_.glyphManager(); }

  void addToCodeMap(uint32_t key, uint16_t glyph, uint8_t code) {
    // The first glyph of a key stays, so using a code again, or reaching one character in both
    // ways, adds nothing.
    if (!manager().FindByUnicode(key)) manager().AddGlyph(key, glyph, manager().GetGlyphWidth(glyph), code);
  }

  // A symbolic font is asked for the code, others for the glyph that the encoding names.
  uint16_t glyphOf(uint8_t code) const {
    // Whichever way is preferred, the other one is tried when it yields 0. The result is 0 only
    // when both fail.
    const bool prefersCode = !font_.GetEncoding() || ((font_.GetFlags() & kFontSymbolic) && maps_.symbol);
    const uint16_t byCode = maps_.GlyphOfCode(code);
    if (prefersCode && byCode != 0) return byCode;
    const uint16_t byName = glyphOfName(code);
    return byName != 0 ? byName : byCode;
  }

  uint16_t glyphOfName(uint8_t code) const {
    std::string_view name = font_.GetGlyphName(code);
    if (name.empty()) name = DRV_FONT::StdEncodingGlyphName(code);
    const uint16_t character = DRV_FONT::GlyphNameToUnicode(name);
    const uint16_t glyph = character != 0 ? maps_.GlyphOfCharacter(character) : uint16_t{0};
    // The program's own glyph names are the last resort, for names without a character and for
    // characters that the code maps lack.
    return glyph != 0 ? glyph : program_.FindGlyphByName(name).value_or(0);
  }

  const CPDFAnsiFontBase& font_;
  // Must be declared before program_, whose constructor takes it: members are built in the order
  // of their declaration.
  DRV_FONT::TFontMetrics metrics_;
  DRV_FONT::CTrueType program_;
  DRV_FONT::CodeMaps maps_;
  ImposedWidths widths_;
};

}  // namespace

std::unique_ptr<SimpleProgram> openTrueTypeProgram(const CPDFAnsiFontBase& font) {
  return std::make_unique<TrueTypeProgram>(font, programOf(font));
}

std::unique_ptr<SimpleProgram> openType1Program(const CPDFAnsiFontBase& font) {
  return std::make_unique<Type1Program>(font);
}

std::unique_ptr<SimpleProgram> openCFFProgram(const CPDFAnsiFontBase& font) {
  auto program = std::make_unique<CFFProgram>(font);
  // Whether the program is CID-keyed is known only once it has been parsed, so the object is built
  // first and then given up.
  if (program->IsCIDKeyed()) return nullptr;
  return program;
}

}  // namespace Vidudi
