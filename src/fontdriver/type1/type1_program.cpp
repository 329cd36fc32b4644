/*
 * Loads a Type 1 font, gives its glyphs codes and widths, and writes the program back for
 * embedding. FindHeader splits the font, decrypts the private part and has a Type1Machine measure
 * the glyphs; CreateGlyphManager then settles the codes and builds the sorted table that
 * CType1CMAP searches. The private part stays decrypted in memory, where widths are changed in
 * place, and WriteFontFile encrypts a copy. Charstrings are known by offsets into that part and
 * names by views into the glyph list, so neither may be rearranged once read.
 */
#include "fontdriver/type1/type1_program.h"

#include <algorithm>
#include <exception>
#include <set>

#include "fontdriver/text/glyph_names.h"
#include "fontdriver/type1/type1_file.h"
#include "fontdriver/type1/type1_machine.h"
#include "foundation/stream.h"

namespace DRV_FONT {

namespace {

// Codes of our own for glyphs that stand for no character by themselves: names must still lead to them.
constexpr uint16_t kFirstPrivateCode = 0xE000;
constexpr uint16_t kLastPrivateCode = 0xEFFF;

// Exceptions end here: a CDrvException gives its own code, another standard exception
// kOutOfMemory, a normal end 0. What `work` changed before it threw stays changed.
template <class Work>
int32_t guarded(Work work) {
  try {
    work();
    return 0;
  } catch (const DEDIRO::CDrvException& e) {
    return e.code();
  } catch (const std::exception&) {  // std::bad_alloc, or a size that no vector can have
    return kOutOfMemory;
  }
}

// "a.sc", "f_f": another form of a character, or several.
bool isVariant(std::string_view name) { return name.find_first_of("._", 1) != name.npos; }

}  // namespace

int32_t CType1Program::ReadFontFile(const std::string& path, const TPOSTResources& resources) {
  return guarded([&] {
    DEDIRO::CStream file;
    if (!file.Open(path.c_str(), "rb")) throw DEDIRO::CDrvException(kCannotOpenFont);
    // A negative size becomes 0, as the cast would make it enormous.
    std::vector<uint8_t> bytes(static_cast<size_t>(std::max<int64_t>(file.GetFileSize(), 0)));
    if (!file.FileSeek(0) || file.ReadFile(bytes.data(), std::ssize(bytes)) != std::ssize(bytes)) {
      throw DEDIRO::CDrvException(kReadFailed);
    }
    if (resources.count > 0)
      bytes = joinPOSTResources(bytes, resources.references, resources.data, resources.count);
    SetBuffer(std::make_shared<const FontBytes>(std::move(bytes)));
  });
}

int32_t CType1Program::FindHeader() {
  return guarded([&] {
    if (!font_) throw DEDIRO::CDrvException(kReadFailed);
    TType1Parts parts = splitType1(*font_);
    // The parts are copies, so this reference can go. A second call then finds no font and gives
    // kReadFailed.
    font_.reset();
    clear_ = std::move(parts.clear);
    private_ = std::move(parts.encrypted);
    TType1Header header;
    // A header that cannot be read is no failure here; the font just does not count as Dingbats.
    if (Parse(clear_, header) == 0) isDingbats_ = header.isDingbats;

    decryptType1(private_, kEexecKey);
    ParsePrivate();
    // The keys are views of the glyph names, so the glyph list must be complete by now and must
    // not grow later.
    indexNames();
    Type1Machine machine(*this);
    for (TType1Glyph& glyph : glyphs_) machine.measure(glyph);
  });
}

// Of several glyphs with one name that nearest to an end of the list counts.
void CType1Program::indexNames() {
  // Works inwards from both ends, and try_emplace keeps the first entry. Six glyphs are taken in
  // the order 0, 5, 1, 4, 2, 3, so a name at 2 and 5 leads to 5.
  for (size_t front = 0, behind = glyphs_.size(); front < behind--; ++front) {
    glyphByName_.try_emplace(glyphs_[front].name, static_cast<uint16_t>(front));
    glyphByName_.try_emplace(glyphs_[behind].name, static_cast<uint16_t>(behind));
  }
}

const TType1Glyph* CType1Program::findGlyph(std::string_view name) const {
  const auto found = glyphByName_.find(name);
  return found == glyphByName_.end() ? nullptr : &glyphs_[found->second];
}

int32_t CType1Program::CreateGlyphManager(std::unique_ptr<IGlyphManager>& manager, bool symbolicUse) {
  return guarded([&] {
    if (encoding_.isOwn && encoding_.names.empty()) throw DEDIRO::CDrvException(kBadFontDictionary);
    // The codes come first, as the constructor of CType1CMAP copies them into its table.
    setCodes(symbolicUse);
    auto codes = std::make_unique<CType1CMAP>(*this);
    // An encoding may have a glyph twice: the fonts of TeX repeat those below 32 from 161 on.
    for (size_t code = 1; symbolicUse && encoding_.isOwn && code < encoding_.names.size(); ++code) {
      const auto glyph = glyphByName_.find(encoding_.names[code]);
      if (glyph != glyphByName_.end()) codes->AddCode(static_cast<uint16_t>(code), glyph->second);
    }
    manager = std::move(codes);
  });
}

// The place of a glyph in the font's own encoding; 0, where nothing can be written, counts as none.
uint16_t CType1Program::encodingCode(std::string_view name) const {
  const auto named = std::ranges::find(encoding_.names, name);
  const auto code = static_cast<uint16_t>(named - encoding_.names.begin());
  return code == 0 || named == encoding_.names.end() ? kNoCode : code;
}

// Works in two passes. Plain character names take their character at once; variants and glyphs
// without a character then take their code if it is free, or else a private one. If "a" and "a.sc"
// both mean 0x61, "a" keeps it and "a.sc" gets a code from 0xE000 on, whichever stands first in
// the list.
void CType1Program::setCodes(bool symbolicUse) {
  std::set<uint16_t> taken;
  std::vector<TType1Glyph*> others;
  bool hasNotdef = false;
  for (TType1Glyph& glyph : glyphs_) {
    if (glyph.name == ".notdef") {
      glyph.code = std::exchange(hasNotdef, true) ? kNoCode : 0;
      continue;
    }
    // Stays 0 in a font used with its own codes, which sends the glyph to its place in the
    // encoding.
    uint16_t character = 0;
    if (!encoding_.isOwn) {
      character = GlyphNameToUnicode(glyph.name);
    } else if (!symbolicUse) {
      character = isDingbats_ ? ZapfDingbatsNameToCode(glyph.name) : GlyphNameToUnicode(glyph.name);
    }
    glyph.code = character != 0 ? character : encodingCode(glyph.name);
    if (character == 0 || isVariant(glyph.name)) {
      others.push_back(&glyph);
    } else {
      taken.insert(glyph.code);
    }
  }
  // The glyph that bears the character's plain name comes first.
  uint16_t next = kFirstPrivateCode;
  for (TType1Glyph* glyph : others) {
    if (glyph->code != kNoCode && taken.insert(glyph->code).second) continue;
    while (next <= kLastPrivateCode && !taken.insert(next).second) ++next;
    glyph->code = next <= kLastPrivateCode ? next++ : kNoCode;
  }
}

uint16_t CType1Program::MapGlyphName(std::string_view name) const {
  if (isDingbats_) return ZapfDingbatsNameToCode(name);
  if (!isVariant(name)) {
    if (const uint16_t code = GlyphNameToUnicode(name)) return code;
  }
  // A variant gets here before the name table is asked, since its glyph may have a private code.
  const TType1Glyph* glyph = findGlyph(name);
  if (glyph && glyph->code != kNoCode) return glyph->code;
  return GlyphNameToUnicode(name);
}

bool CType1Program::SetGlyphWidth(uint16_t glyph, uint16_t width) {
  if (glyph >= glyphs_.size()) return false;
  return guarded([&] { Type1Machine(*this).setWidth(glyphs_[glyph], width); }) == 0;
}

int32_t CType1Program::WriteCharSet(DEDIRO::CStream& out) const {
  for (const TType1Glyph& glyph : glyphs_) {
    if (!glyph.name.empty() && glyph.name[0] != '.') out.Printf("/%n", glyph.name.c_str());
  }
  return out.GetError() < 0 ? kOutOfMemory : 0;
}

int32_t CType1Program::WriteFontFile(DEDIRO::CStream& out, uint32_t& length1, uint32_t& length2) const {
  return guarded([&] {
    std::vector<uint8_t> encrypted = private_;
    const auto encryptCode = [&](const TType1Code& code) {
      // An empty charstring, or a subroutine left out of the array, has offset 0. The length would
      // not tell: code of random bytes alone has length 0 too, yet was decrypted.
      if (lenIV_ < 0 || code.offset == 0) return;
      const auto random = static_cast<uint32_t>(lenIV_);
      // Steps back over the random bytes: with lenIV_ 4, 54 bytes at 1000 are kept as 50 at 1004,
      // and are encrypted here as 54 at 1000.
      encryptType1(std::span(encrypted).subspan(code.offset - random, code.length + random), kCharstringKey);
    };
    for (const TType1Code& subr : subrs_) encryptCode(subr);
    for (const TType1Glyph& glyph : glyphs_) encryptCode(glyph.charstring);
    // This outer layer goes on last, as reading takes it off first.
    encryptType1(encrypted, kEexecKey);

    length1 = static_cast<uint32_t>(clear_.size());
    length2 = static_cast<uint32_t>(encrypted.size());
    out.Write(clear_.data(), std::ssize(clear_));
    out.Write(encrypted.data(), std::ssize(encrypted));
    if (out.GetError() < 0) throw DEDIRO::CDrvException(out.GetError());
  });
}

CType1CMAP::CType1CMAP(CType1Program& program)
    : IGlyphManager(static_cast<uint16_t>(program.glyphs().size())), program_(program) {
  const std::vector<TType1Glyph>& glyphs = program.glyphs();
  for (size_t i = 0; i < glyphs.size(); ++i) {
    const auto glyph = static_cast<uint16_t>(i);
    if (glyphs[i].name == ".notdef" && glyphs[i].code == 0) defaultGlyph_ = notdefGlyph_ = glyph;
    if (glyphs[i].code != kNoCode) codes_.push_back({glyphs[i].code, glyph});
  }
  // Stable, so that of several glyphs with one code the earliest in the font is found.
  std::ranges::stable_sort(codes_, {}, &Code::code);
}

void CType1CMAP::AddCode(uint16_t code, uint16_t glyph) {
  if (glyph == notdefGlyph_ || findGlyph(code)) return;
  codes_.insert(std::ranges::lower_bound(codes_, code, {}, &Code::code), {code, glyph});
}

std::optional<uint16_t> CType1CMAP::findGlyph(uint32_t code) const {
  // Compared in full width, so a code above 0xFFFF finds nothing instead of being cut to a wrong
  // one.
  const auto found = std::ranges::lower_bound(codes_, code, {}, &Code::code);
  return found != codes_.end() && found->code == code ? std::optional(found->glyph) : std::nullopt;
}

uint32_t CType1CMAP::GlyphToCode(uint16_t glyph) const {
  const std::vector<TType1Glyph>& glyphs = program_.glyphs();
  return glyph < glyphs.size() && glyphs[glyph].code != kNoCode ? glyphs[glyph].code : 0;
}

uint16_t CType1CMAP::GetAdvance(uint16_t glyph) const {
  const std::vector<TType1Glyph>& glyphs = program_.glyphs();
  return glyph < glyphs.size() ? glyphs[glyph].width : 0;
}

uint16_t CType1CMAP::GetGlyphWidth(uint16_t glyph) const {
  // Rounds down: 333 units of 2048 to the em give 162.
  return static_cast<uint16_t>(uint32_t{GetAdvance(glyph)} * 1000 / program_.unitsPerEm());
}

std::optional<uint16_t> CType1CMAP::IsSymbolic() const {
  uint16_t base = 0;
  for (const Code& code : codes_) {
    if (code.code == 0 || (code.code >= kFirstPrivateCode && code.code <= kLastPrivateCode)) continue;
    if (code.code < 0xF000 || code.code > 0xF8FF) return {};
    // The lowest code that counts decides: 0xF141 gives 0xF100.
    if (base == 0) base = 0xF000 | (code.code & 0x0F00);
  }
  // Matters only if no code counted, where the answer is 0xF000.
  return base | 0xF000;
}

}  // namespace DRV_FONT
