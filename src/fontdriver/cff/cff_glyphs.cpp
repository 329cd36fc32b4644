// Glyph names, and the glyph manager that is made from them.
#include <algorithm>
#include <memory>

#include "fontdriver/cff/cff_program.h"
#include "fontdriver/text/glyph_names.h"

namespace DRV_FONT {

namespace {

// The range of values that stand for glyphs without a Unicode value.
constexpr uint16_t kPrivateUse = 0xF000;

// A mark at position 0 does not count, so ".notdef" gives false while "a.sc" gives true.
bool hasAfterFirst(std::string_view name, char mark) {
  const size_t at = name.find(mark);
  return at != 0 && at != std::string_view::npos;
}

// Maps codes by the program's own encoding, or Unicode values by the glyphs' names.
class CCFFCMAP : public IGlyphManager {
 public:
  // With an own encoding both tables stay empty and lookups go to the program's code table.
  // Otherwise glyph 0 keeps the value 0, because the loop that assigns values starts at 1.
  explicit CCFFCMAP(const CCFFProgram& program) : IGlyphManager(program.numGlyphs()), program_(program) {
    if (program.hasOwnEncoding()) return;
    unicodes_.resize(numGlyphs_);
    for (uint16_t glyph = 1; glyph < numGlyphs_; ++glyph) {
      const uint16_t unicode = program.MapGlyphName(program.glyphName(glyph));
      unicodes_[glyph] = unicode ? unicode : kPrivateUse | glyph;
    }
    glyphs_.resize(numGlyphs_);
    for (uint16_t glyph = 0; glyph < numGlyphs_; ++glyph) glyphs_[glyph] = glyph;
    // The sort must be stable: where several glyphs share a value, the lowest index stays in
    // front, and findGlyph takes that one.
    std::ranges::stable_sort(glyphs_, {}, [this](uint16_t glyph) { return unicodes_[glyph]; });
  }

  GlyphManagerType GetType() const override { return GlyphManagerType::kCFF; }

  uint16_t GetGlyphWidth(uint16_t glyph) const override { return program_.GetGlyphWidth(glyph); }
  uint16_t GetAdvance(uint16_t glyph) const override { return program_.GetGlyphWidth(glyph); }
  bool SetGlyphWidth(uint16_t, uint16_t) override { return false; }

  std::optional<uint16_t> IsSymbolic() const override {
    return program_.hasOwnEncoding() ? std::optional<uint16_t>(0) : std::nullopt;
  }

 private:
  // With an own encoding only the low byte counts: code 0x141 reads entry 0x41, and an unmapped
  // code gives glyph 0, not nullopt.
  std::optional<uint16_t> findGlyph(uint32_t code) const override {
    if (program_.hasOwnEncoding()) return program_.codeTable()[code & 0xFF];
    const auto found = std::ranges::lower_bound(
        glyphs_, code, {}, [this](uint16_t glyph) { return uint32_t{unicodes_[glyph]}; });
    // lower_bound stops at the first value that is not below the code, so a gap in the mapping has
    // to be told from a hit.
    if (found == glyphs_.end() || unicodes_[*found] != code) return std::nullopt;
    return *found;
  }
  uint32_t lastMappedCode() const override { return program_.hasOwnEncoding() ? 0xFF : 0xFFFF; }

  const CCFFProgram& program_;
  std::vector<uint16_t> unicodes_;  // of each glyph
  std::vector<uint16_t> glyphs_;    // by Unicode value
};

}  // namespace

// The keys are views into strings_ or the standard strings, so strings_ must not change
// afterwards. For a repeated name emplace keeps the first glyph.
void CCFFProgram::nameGlyphs() {
  for (uint16_t glyph = 0; glyph < numGlyphs(); ++glyph) {
    const std::string_view name = glyphName(glyph);
    if (name.empty()) throw DEDIRO::CDrvException(kBadFontDictionary);
    glyphsByName_.emplace(name, glyph);
  }
}

// Empty as well for a string number beyond the font's strings, which nameGlyphs rejects.
std::string_view CCFFProgram::glyphName(uint16_t glyph) const {
  return glyph < charset_.size() ? stringOf(charset_[glyph]) : std::string_view();
}

uint16_t CCFFProgram::MapGlyphName(std::string_view name) const {
  const auto found = glyphsByName_.find(name);
  const bool known = found != glyphsByName_.end();
  if (hasOwnEncoding_) return known ? found->second : 0;

  // Glyph 12 gives 0xF00C here; an unknown name gives 0.
  const uint16_t privateUse = known ? kPrivateUse | found->second : 0;
  // A variant ("a.sc") or ligature ("f_i") is not the character that its name begins with.
  if (hasAfterFirst(name, '.') || hasAfterFirst(name, '_'))
    return known ? privateUse : GlyphNameToUnicode(name);
  const uint16_t unicode = GlyphNameToUnicodeStrict(name);
  return unicode ? unicode : privateUse;
}

std::unique_ptr<IGlyphManager> CCFFProgram::CreateGlyphManager() const {
  return std::make_unique<CCFFCMAP>(*this);
}

}  // namespace DRV_FONT
