/*
 * Cuts the strings of a composite font into codes, turns these into CIDs for the descendant, and
 * finds out which characters they mean. The pair of CMaps behind all this is loaded by the first
 * call of GetCMaps; code that reads cmaps_ directly counts on such a call before it. To embed the
 * font, LoadFont or ReplaceWith prepares the descendant, AddUsedCodes hands it the CIDs of the
 * text, and AssignNumber and WriteObject follow.
 */
#include "pdffonts/imported/type0_font.h"

#include <algorithm>
#include <span>
#include <utility>

#include "fontdriver/text/unicode.h"
#include "foundation/text/chars.h"
#include "objects/core/key_writer.h"

namespace Vidudi {

using DRV_FONT::TCMapPair;

CPDFType0::CPDFType0(uint32_t handle, TType0Record record, const DRV_FONT::CMapCatalogue& catalogue)
    : CPDFImportedFont(handle, DRV_FONT::FontKind::Type0), record_(std::move(record)), catalogue_(catalogue) {
  // GetFontDescriptor goes through the descendant, so the record must already be in place and its
  // descendant not null.
  describe(record_.baseFont, GetFontDescriptor());
  startImportedType0Font();
}

const TCMapPair& CPDFType0::GetCMaps() const {
  // A loaded encoding marks the pair as read, so the CMaps are loaded once.
  if (cmaps_.encoding) return cmaps_;
  const TCIDSystemInfo& collection = GetDescendant().GetRecord().systemInfo;
  LoadForType0(cmaps_, catalogue_,
               {.name = record_.encoding.name,
                .cmap = record_.encoding.cmap,
                .toUnicode = record_.toUnicode,
                .registry = collection.registry,
                .ordering = collection.ordering});
  return cmaps_;
}

// Decoding.

bool CPDFType0::KnowsCharacters() const {
  const uint32_t flags = GetCMaps().flags;
  return record_.isIdentityToUnicode || (flags & TCMapPair::kUnicodeLoaded);
}

CPDFType0::Code CPDFType0::firstCode(std::string_view codes) const {
  Code code;
  // GetCID returns the length of the code and stores its CID. Where the string ends too early,
  // substr cuts the code short. The bytes are a view, valid only as long as the caller's string.
  code.bytes = codes.substr(0, GetCMaps().encoding->GetCID(DEDIRO::octetsOf(codes), code.cid));
  return code;
}

// A ToUnicode CMap is asked for the code, that of a character collection for the CID.
std::u16string CPDFType0::textOf(const Code& code) const {
  uint32_t value = 0;
  // The first byte is the highest: 0x12 0x34 becomes 0x1234.
  for (char byte : code.bytes) value = value << 8 | static_cast<uint8_t>(byte);
  std::u16string text;
  if (record_.isIdentityToUnicode) {
    text = static_cast<char16_t>(value);
  } else if (KnowsCharacters()) {
    text = cmaps_.unicode->CodeToUnicode(record_.toUnicode ? value : code.cid);
  }
  // Text that begins with a null character counts as no text.
  return text.empty() || text[0] == 0 ? std::u16string() : text;
}

// 0 for a code that means nothing, or several characters.
char32_t CPDFType0::characterOf(const Code& code) const {
  // Counted in UTF-32, so a surrogate pair is one character, while a ligature that stands for "fi"
  // is two and gives 0.
  const std::u32string text = DRV_FONT::Utf16ToUtf32(textOf(code));
  return text.size() == 1 ? text[0] : 0;
}

DRV_FONT::DecodedCode CPDFType0::DecodeCode(std::string_view codes) const {
  const Code code = firstCode(codes);
  const CPDFCIDFontBase& glyphs = GetDescendant();
  return {.length = code.bytes.size(),
          .width = IsVertical() ? glyphs.GetVerticalAdvance(code.cid) : glyphs.GetWidth(code.cid),
          .isSpace = code.bytes == " ",
          .text = textOf(code)};
}

float CPDFType0::spaceWidth() const {
  const int64_t space = record_.isIdentityToUnicode ? ' ' : GetCMaps().unicode->GetSpaceCode();
  if (space < 0) return usualSpaceWidth();
  const auto value = static_cast<uint32_t>(space);
  // With a ToUnicode CMap, or the identity, the value is a code and has to pass through the
  // encoding. From a character collection it already is a CID.
  const bool isCode = record_.toUnicode || record_.isIdentityToUnicode;
  return GetDescendant().GetWidth(
      static_cast<uint16_t>(isCode ? GetCMaps().encoding->CodeToCID(value) : value));
}

// New text.

void CPDFType0::forEachCode(const std::function<void(const Code&)>& visit) const {
  for (uint32_t value = 0; value <= 0xFFFF; ++value) {
    // The array is gone after each round, so a visitor that keeps the bytes must copy them.
    const char bytes[] = {static_cast<char>(value >> 8), static_cast<char>(value)};
    const Code code = firstCode({bytes, 2});
    if (code.cid != 0) visit(code);
    // A one-byte code would turn up again with each second byte. After 0x4100 the value becomes
    // 0x41FF, and the loop goes on with 0x4200.
    if (code.bytes.size() == 1 && code.cid != 0) value |= 0xFF;
  }
}

std::string_view CPDFType0::encodeCharacter(char32_t character) const {
  if (codes_.empty()) {
    // This entry marks the table as made, even if no code follows. It also keeps codes without a
    // single character, for which characterOf gives 0, from being offered for new text. For other
    // characters the first code found stays.
    codes_[0] = "";
    if (KnowsCharacters())
      forEachCode([&](const Code& code) { codes_.try_emplace(characterOf(code), code.bytes); });
  }
  const auto found = codes_.find(character);
  return found == codes_.end() ? std::string_view() : found->second;
}

// Loading the program, or one that stands in for it.

void CPDFType0::LoadFont() {
  DRV_FONT::CheckCMapState(GetCMaps());
  record_.descendant->LoadDescendant();
  const CPDFCMap* last = record_.encoding.cmap;
  while (last && last->useCMap) last = last->useCMap;
  // True when the encoding is a predefined name, or when its chain of streams ends in one. The
  // CMap is then embedded as streams made from the loaded encoding; a chain that consists of
  // streams alone is kept. Loading again makes no second set.
  const bool namesCMap = !last || !last->useCMapName.empty();
  if (namesCMap && embeddedCMaps_.empty()) embeddedCMaps_ = makeCMapStreams(*cmaps_.encoding);
}

void CPDFType0::ReplaceWith(CPDFFontBase& font) {
  // A replacement needs both: the encoding to get from codes to CIDs, and the characters to pick
  // its glyphs.
  const bool isComplete = (GetCMaps().flags & TCMapPair::kEncodingLoaded) && KnowsCharacters();
  if (!isComplete) throw DEDIRO::CDrvException(kBaseCMapNotFound);
  record_.descendant->ReplaceWith(font);
  LoadFont();
}

void CPDFType0::AddUsedCodes(std::string_view codes) {
  CPDFCIDFontBase& glyphs = *record_.descendant;
  // Without a loaded descendant there is nothing to collect, and the loop ends at once.
  while (glyphs.IsLoaded() && !codes.empty()) {
    const Code code = firstCode(codes);
    codes.remove_prefix(code.bytes.size());
    const char32_t character = glyphs.HasReplacement() ? characterOf(code) : 0;
    const bool hasGlyph = glyphs.AddCID(code.cid, character);
    // Subsets often lack the space, which draws nothing.
    if (!hasGlyph && characterOf(code) != ' ') throw DEDIRO::CDrvException(kMissingGlyph);
    // Once set, the mark stays. A missing space sets it too, although it does not throw.
    usesDefaultGlyph_ |= !hasGlyph || code.cid == 0;
  }
}

// Writing.

uint32_t CPDFType0::AssignNumber(uint32_t next, bool defer, bool assign) {
  CPDFCIDFontBase& glyphs = *record_.descendant;
  // Nobody has told which codes the text has: the replacement gets all that it can draw.
  if (IsInUse() && glyphs.HasReplacement() && !glyphs.HasUsedCIDs()) {
    forEachCode([&](const Code& code) {
      // A code that the replacement cannot draw is passed over, since no text is known to need it.
      // Only a lack of memory ends the search.
      try {
        glyphs.AddCID(code.cid, characterOf(code));
      } catch (const DEDIRO::CDrvException& error) {
        if (error.code() == kOutOfMemory) throw;
      }
    });
  }
  return CBaseObject::AssignNumber(next, defer, assign);
}

CPDFCMap* CPDFType0::encodingStream() const {
  // Streams made by LoadFont take precedence over the one from the document. Null means that the
  // encoding is known by its name alone.
  return embeddedCMaps_.empty() ? record_.encoding.cmap : embeddedCMaps_.front().get();
}

bool CPDFType0::SuitsItsCMap() const {
  const CPDFCMap* cmap = encodingStream();
  const TCIDSystemInfo& glyphs = GetDescendant().GetRecord().systemInfo;
  return !cmap || (cmap->registry.toAnsi() == glyphs.registry && cmap->ordering.toAnsi() == glyphs.ordering &&
                   IsVertical() == (cmap->wmode == 1));
}

void CPDFType0::VisitParts(const PartVisitor& visit) {
  visit(record_.descendant);
  visit(encodingStream());
  visit(record_.toUnicode);
}

int32_t CPDFType0::WriteObject(ObjectWriter& writer) {
  ObjectDict font(writer, GetNumber());
  font.Name("/Type", "/Font");
  font.Name("/Subtype", "/Type0");
  font.Name("/BaseFont", record_.baseFont);
  font.Ref("/Encoding", encodingStream());
  if (!encodingStream()) font.Name("/Encoding", record_.encoding.name);
  font.Refs("/DescendantFonts", std::array{record_.descendant});
  font.Ref("/ToUnicode", record_.toUnicode);
  // The identity has no stream to refer to and is written as a name.
  if (!record_.toUnicode && record_.isIdentityToUnicode) font.Name("/ToUnicode", "/Identity-H");
  return font.End();
}

}  // namespace Vidudi
