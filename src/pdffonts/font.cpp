/*
 * Manages a font's names, code page, widths and used glyphs, and decides under which code a
 * character is written. One of the start methods sets the font up first; all except the Type 0
 * import go through setCodePages. In a CID font, useKey turns a key (a character, a CID or a
 * marked glyph number) into a record of glyphManager_, and textOf turns such a record back into
 * text.
 */
#include "pdffonts/font.h"

#include <algorithm>

#include "fontdriver/host/family_names.h"
#include "fontdriver/text/cjk.h"
#include "fontdriver/text/unicode.h"
#include "foundation/syntax/plain_writer.h"

namespace DRV_FONT {
namespace {

constexpr size_t kMostMissingCodes = 65472;
// The bit lies above every Unicode character and every 16-bit CID, so a marked glyph number cannot
// be mistaken for either.
constexpr uint32_t kGlyphKey = 0x40000000;  // marks the number of a glyph without a character

// Relies on the numeric order of the constants: every code page between these two counts as
// native.
bool isNativeCJK(int32_t codePage) { return codePage >= cpShiftJIS && codePage <= cpJohab; }

ConversionKind conversionFor(int32_t codePage) {
  if (codePage == cpExtCMap) return ConversionKind::ExternalCMap;
  if (codePage == cpGlyphIndexes) return ConversionKind::GlyphIndexes;
  if (isNativeCJK(codePage)) return ConversionKind::DoubleByte;
  return isCJKCodePage(codePage) ? ConversionKind::CJKCodePage : ConversionKind::Unicode;
}

// The converter whose character sets hold the codes of a font's own CJK encoding.
int32_t converterFor(int32_t nativeCodePage) {
  switch (nativeCodePage) {
    case cpShiftJIS:
      return cpCJK_932_Uni;
    case cpBig5:
      return cpCJK_950_Uni;
    case cpGB2312:
      return cpCJK_GBK_Uni;
    case cpWansung:
      return cpCJK_949_Uni;
    default:
      return cpCJK_JOHAB_Uni;
  }
}

}  // namespace

bool IFont::HasFamilyName(DEDIRO::NameHash mode, uint32_t hash) const {
  return std::any_of(familyNames_.begin(), familyNames_.end(),
                     [&](const auto& name) { return name.hashes[static_cast<size_t>(mode)] == hash; });
}

void IFont::setNames(std::string baseFont, std::span<const std::u16string> families) {
  baseFont_ = std::move(baseFont);
  baseFontHashes_ = DEDIRO::CalcNameHashes(baseFont_);
  familyNames_.clear();
  for (const std::u16string& family : families) addFamilyName(familyNames_, family);
}

void IFont::SetLastUse(const LastUse& use) {
  lastUse_ = use;
  size_ = use.size;
}

// Code pages.

void IFont::setCodePages(int32_t asked, int32_t codePage, const EncodingMap& encoding) {
  codePage_ = asked;
  baseCodePage_ = codePage;
  encoding_ = encoding;
  // The reverse table belongs to encoding_ and must be replaced together with it.
  codes_ = ReverseEncoding(encoding);
  // Control characters are left out, all else that the font may hold is written, whatever it says to begin
  // with.
  metrics_.firstChar = std::min<uint16_t>(metrics_.firstChar, 0x20);
}

void IFont::startSingleByteFont(int32_t asked, int32_t codePage, const EncodingMap& encoding,
                                const std::array<uint16_t, 256>& widths, bool recordUse) {
  // Comes before the loop, which compares each code with the firstChar that this call may lower.
  setCodePages(asked, codePage, encoding);
  conversion_ = ConversionKind::SingleByte;
  widths_.assign(widths.begin(), widths.end());
  spaceWidth_ = widths[0x20];
  for (size_t code = 0; code < 256; ++code) {
    // Each state holds the width and the flags of a code in one word, so one lookup answers both.
    // setCodeWidth later exchanges the width bits alone.
    codeStates_[code] = widths[code] | (recordUse ? kNew : 0u) | (encoding[code] ? 0u : kNoCharacter) |
                        (code < metrics_.firstChar ? kBelowFirst : 0u) |
                        (DEDIRO::EscapeOf(static_cast<char>(code)) ? kEscaped : 0u);
  }
}

void IFont::startCIDFont(int32_t asked, int32_t codePage, const EncodingMap& encoding,
                         const TCMapPair* cmaps) {
  setCodePages(asked, codePage, encoding);
  conversion_ = conversionFor(asked);
  cmaps_ = cmaps;
  const uint16_t missing = glyphManager_->defaultGlyph();
  // The default glyph takes code 0, so free codes start at 1. That leaves 0 as the sign in useKey
  // that no codes remain.
  glyphManager_->AddGlyph(0, AddSubsetGlyph(missing), metrics_.missingWidth, 0);
  nextCode_ = 1;

  uint32_t space = encoding[0x20];
  if (cmaps && cmaps->unicode) space = 0x20;
  spaceGlyph_ = glyphManager_->CodeToGlyph(space);
  spaceWidth_ = glyphManager_->GetGlyphWidth(spaceGlyph_);
  if (cmaps) return;  // the space comes with its CID
  const TGlyph* record = useKey(space);
  // useKey returns null when the font has no glyph for the space; the code is then 0.
  spaceCode_ = record ? record->code : uint16_t{0};
}

void IFont::startImportedFont(int32_t codePage, const EncodingMap& encoding,
                              std::span<const float, 256> widths) {
  std::array<uint16_t, 256> whole;
  std::ranges::transform(widths, whole.begin(), [](float width) {
    // Rounds to the nearest whole number, 556.5 to 557. Negative widths and NaN become 0, and the
    // cap keeps the conversion to 16 bits defined.
    return static_cast<uint16_t>(width > 0 ? std::min(width + 0.5f, 65535.0f) : 0.0f);
  });
  startSingleByteFont(codePage, codePage, encoding, whole, true);
  // Puts the exact widths back over the rounded ones that startSingleByteFont has just stored, so
  // it must come after that call. The code states and spaceWidth_ keep the rounded values.
  widths_.assign(widths.begin(), widths.end());
}

void IFont::startImportedType0Font() {
  codePage_ = baseCodePage_ = cpUnicode;
  conversion_ = ConversionKind::ImportedCMap;
}

uint32_t IFont::shareNumber(IFont& replacement, uint32_t next, bool defer, bool assign) {
  // This font takes no number of its own but adopts that of the replacement, so references to
  // either font lead to the same object. A pending state is passed on too.
  next = replacement.AssignNumber(next, defer, assign);
  if (replacement.IsPending()) SetPending();
  if (replacement.IsNumbered()) {
    SetNumber(replacement.GetNumber());
    SetNumbered();
  }
  return next;
}

void IFont::setCodeWidth(uint8_t code, uint16_t width) {
  // The width is kept in two places that must agree. The old bits are cleared first, since OR
  // alone would mix both widths.
  codeStates_[code] = (codeStates_[code] & ~kWidth) | width;
  widths_[code] = width;
}

bool IFont::SetCodePage(int32_t codePage) {
  // Changes only how text is converted from now on. Encoding, base code page and the codes already
  // given to glyphs stay.
  if (!IsCIDKeyed() || cmaps_ || imported_) return false;
  codePage_ = codePage;
  conversion_ = conversionFor(codePage);
  return true;
}

// Missing characters.

void IFont::AddMissingChar(uint32_t code) {
  code &= ~kGlyphKey;
  // The set recognises repeats and the vector keeps the order of first appearance. The size is
  // tested first, so a full list leaves the set unchanged too.
  if (missing_.size() < kMostMissingCodes && knownMissing_.insert(code).second) missing_.push_back(code);
}

uint32_t IFont::GetNewMissingGlyphs() {
  // Remembers the present size as reported: with 5 reported and 8 in the list it returns 3, and a
  // second call returns 0.
  const size_t before = std::exchange(reportedMissing_, missing_.size());
  return static_cast<uint32_t>(missing_.size() - before);
}

// The used glyphs of a CID font.

uint16_t IFont::GlyphOfCID(uint16_t cid) const {
  // Needs cmaps_. Space CIDs are sent to the glyph of U+0020, because the font may have none for
  // U+2002.
  if (isSpaceCID(cid)) return glyphManager_->CodeToGlyph(' ');
  const std::u32string text =
      Utf16ToUtf32(cmaps_->unicode ? cmaps_->unicode->CodeToUnicode(cid) : std::u16string());
  // Only the first character of the CID's text decides. The conversion to UTF-32 comes before, so
  // that a surrogate pair counts as one character.
  const bool hasGlyph = !text.empty() && text[0] != 0 && glyphManager_->HasGlyph(text[0]);
  return hasGlyph ? glyphManager_->CodeToGlyph(text[0]) : glyphManager_->defaultGlyph();
}

// The half-width space of CJK collections has the meaning U+2002.
bool IFont::isSpaceCID(uint16_t cid) const {
  if (!cmaps_->unicode) return false;
  const std::u16string text = cmaps_->unicode->CodeToUnicode(cid);
  return text == u" " || text == u"\u2002";
}

uint32_t IFont::keyOfGlyph(uint16_t glyph) const {
  const uint32_t code = glyphManager_->GlyphToCode(glyph);
  // The character is used only if it leads back to this very glyph. If glyphs 3 and 7 both report
  // a character that maps to 3, glyph 7 gets the key 0x40000007 instead.
  return code != 0 && glyphManager_->CodeToGlyph(code) == glyph ? code : kGlyphKey | glyph;
}

std::optional<uint16_t> IFont::glyphOfKey(uint32_t key) const {
  const auto number = static_cast<uint16_t>(key);
  if (!cmaps_ && !(key & kGlyphKey)) {
    return glyphManager_->HasGlyph(key) ? std::optional(glyphManager_->CodeToGlyph(key)) : std::nullopt;
  }
  const uint16_t glyph = key & kGlyphKey ? number : GlyphOfCID(number);
  if (glyph != glyphManager_->defaultGlyph()) return glyph;
  // The default glyph normally means that the character is missing. A font may draw its space with
  // that same glyph, though, and a CID that means a space is then accepted, unless the glyph is 0.
  const bool isSharedWithSpace = cmaps_ && glyph != 0 && isSpaceCID(number) && glyphManager_->HasGlyph(' ');
  return isSharedWithSpace ? std::optional(glyph) : std::nullopt;
}

const TGlyph* IFont::useKey(uint32_t key) {
  // A key that is already in use keeps its record, and with it the code that earlier text was
  // written with.
  if (const TGlyph* record = glyphManager_->FindByUnicode(key)) return record;
  const auto glyph = glyphOfKey(key);
  if (!glyph) return nullptr;
  const uint16_t width = glyphManager_->GetGlyphWidth(*glyph);
  // With CMaps and a font that is not embedded these values stand: the key is the CID, and the CID
  // is the code.
  uint16_t place = *glyph, code = static_cast<uint16_t>(key);
  if (!cmaps_ || IsEmbedded()) {
    // The place is the code, unless the glyph has it for another character already: each character needs a
    // code of its own to come back when the text is read.
    place = AddSubsetGlyph(*glyph);
    code = place;
    // If a space has place 5 and code 5, a no-break space with the same glyph finds 5 taken and
    // gets nextCode_, say 9, which then moves to 10. After 65535 nextCode_ wraps to 0, and from
    // then on characters share the code of their place.
    if (glyphManager_->FindByCode(code) && nextCode_ != 0) code = nextCode_;
    if (code >= nextCode_ && nextCode_ != 0) nextCode_ = static_cast<uint16_t>(code + 1);
  }
  glyphManager_->AddGlyph(key, place, width, code);
  return &glyphManager_->records().back();
}

std::u16string IFont::textOf(const TGlyph& record) const {
  if (record.unicode & kGlyphKey) return u"\uFFFD";
  std::u16string text;
  if (cmaps_) {
    if (cmaps_->unicode) text = cmaps_->unicode->CodeToUnicode(record.unicode);
  } else if (isNativeCJK(baseCodePage_)) {
    std::string code;
    // A native code above 0xFF is split with its lead byte first, 0x82A0 into 0x82 and 0xA0; a
    // smaller one stays a single byte.
    if (record.unicode > 0xFF) code += static_cast<char>(record.unicode >> 8);
    code += static_cast<char>(record.unicode);
    text = ConvertCJKText(converterFor(baseCodePage_), code);
  } else {
    appendUtf16(text, record.unicode);
  }
  // A lone U+0000 counts as no text. The length is given because the literal alone would end at
  // its first null.
  return text == std::u16string_view(u"\0", 1) ? std::u16string() : text;
}

}  // namespace DRV_FONT
