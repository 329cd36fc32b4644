// The objects of a font that is made from a font file: the font dictionary and what stands behind it.
#include <algorithm>

#include "foundation/text/encoding.h"
#include "pdffonts/host_font.h"
#include "pdffonts/to_unicode.h"

namespace Vidudi {
namespace {

using DEDIRO::CStream;
using DRV_FONT::TGlyph;

constexpr int32_t kDefaultWidth = 1000;  // of a CID font without /DW

std::string withoutSpaces(std::string text) {
  std::erase(text, ' ');
  return text;
}

std::string token(const std::string& name) { return TPDFName(name, TPDFName::Form::UTF8).token(); }

// Code and glyph of each record, each code once, in the order of the codes.
std::vector<TGlyph> byCode(const DRV_FONT::IGlyphManager& glyphs) {
  std::vector<TGlyph> records(glyphs.records().begin(), glyphs.records().end());
  std::ranges::stable_sort(records, {}, &TGlyph::code);
  const auto sameCode = [](const TGlyph& a, const TGlyph& b) { return a.code == b.code; };
  records.erase(std::unique(records.begin(), records.end(), sameCode), records.end());
  return records;
}

int32_t writeStream(ObjectWriter& writer, uint32_t number, std::span<const uint8_t> data) {
  CStream stream;
  stream.SetBuffer(data.data(), std::ssize(data));
  return ObjectDict(writer, number).EndWithStream(stream);
}

}  // namespace

// Names. They come from the font file, so that they are written as names only.

std::string CPDFFontBase::taggedName() const {
  const bool hasTag = embedded_ && !complete_ && isSubset();
  return (hasTag ? subsetTag() + "+" : "") + withoutSpaces(GetBaseFont());
}

std::string CPDFFontBase::styledFamilyName() const {
  const bool isBold = DRV_FONT::weightOf(GetFileStyle()) > 500;
  const bool isItalic = GetFileStyle() & fsItalic;
  const char* style = isBold && isItalic ? ",BoldItalic" : isBold ? ",Bold" : isItalic ? ",Italic" : "";
  return withoutSpaces(DEDIRO::UnicodeToUTF8(GetFamilyName())) + style;
}

// Six letters that other subsets of the font do not have: they follow from the glyphs.
std::string CPDFFontBase::subsetTag() const {
  // Without V, as in all names that the engine makes up (DEDIRO::RandomNames).
  static constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUWXYZ";
  uint64_t hash = 0xCBF29CE484222325;
  const auto add = [&hash](uint64_t value) { hash = (hash ^ value) * 0x100000001B3; };
  for (char c : GetBaseFont()) add(static_cast<uint8_t>(c));
  for (const TGlyph& record : glyphManager_->records()) {
    const uint32_t character = IsCIDFont() ? record.unicode : GetEncodingMap()[record.code];
    add(uint64_t{character} << 32 | uint64_t{record.width} << 16 | record.code);
  }
  add(static_cast<uint64_t>(GetBaseCodePage()));
  std::string tag;
  for (hash ^= hash >> 32; tag.size() < 6; hash /= kLetters.size()) tag += kLetters[hash % kLetters.size()];
  return tag;
}

const CPDFFontBase::FontFile& CPDFFontBase::fontFile() {
  if (!madeFontFile_) madeFontFile_ = makeFontFile();
  return *madeFontFile_;
}

// Which objects there are. References to the others are left out (KeyWriter::RefIfNumbered).

void CPDFFontBase::VisitParts(const PartVisitor& visit) {
  const auto visitIf = [&](bool isNeeded, DEDIRO::CBaseObject* part) {
    if (isNeeded) visit(part);
  };
  const bool hasExternalCMap = source_.cmaps && !embedded_;
  visit(&descriptor_);
  visit(sharedEncoding_);
  visitIf(hasEncodingObject(), &encoding_);
  visitIf(IsCIDFont(), &descendant_);
  visitIf(hasExternalCMap, hasExternalCMap ? source_.cmaps->program() : nullptr);
  visit(keptToUnicode_);
  visitIf(!keptToUnicode_ && hasToUnicode(), &toUnicode_);
  visitIf(IsCIDFont() && embedded_, &cidSet_);
  visitIf(hasGlyphMap(), &glyphMap_);
  visitIf(embedded_, &fontFile_);
}

bool CPDFFontBase::hasEncodingObject() const {
  if (IsCIDFont() || sharedEncoding_ || (embedded_ && mapsCodes())) return false;
  return (embedded_ && GetFontKind() == DRV_FONT::FontKind::OpenType) || !makeEncoding()->differences.empty();
}

// The usual names of glyphs and the named encodings tell readers what codes mean; a symbol font has no
// characters.
bool CPDFFontBase::hasToUnicode() const {
  if (IsCIDFont()) return embedded_;
  const bool isNamed = baseEncodingOf(GetBaseCodePage()) != BaseEncoding::None;
  return !IsSymbolic() && (!isNamed || mapsCodes() || hasUnusualNames());
}

// Some fonts have names of their own for some characters, such as "two.superior".
bool CPDFFontBase::hasUnusualNames() const {
  return hasGlyphNames() && std::ranges::any_of(glyphManager_->records(), [this](const TGlyph& record) {
           const auto code = static_cast<uint8_t>(record.code);
           return hasGlyphFor(code) && glyphName(record.glyph) != EncodingGlyphName(GetEncodingMap()[code]);
         });
}

// Glyphs of TrueType programs are found by number; other programs hold the codes.
bool CPDFFontBase::hasGlyphMap() const {
  if (!IsCIDFont() || !embedded_ || !isTrueType()) return false;
  return std::ranges::any_of(glyphManager_->records(),
                             [](const TGlyph& record) { return record.glyph != record.code; });
}

// The font dictionary.

int32_t CPDFFontBase::WriteObject(ObjectWriter& writer) {
  ObjectDict font(writer, GetNumber());
  font.Name("/Type", "/Font");
  IsCIDFont() ? writeType0Font(font) : writeSimpleFont(font);
  return font.End();
}

void CPDFFontBase::writeSimpleFont(ObjectDict& font) {
  const std::vector<TGlyph> records = byCode(*glyphManager_);
  // The default glyph, under code 0, is left out.
  const bool skipsFirst = records.size() > 1 && records[0].code == 0 && !hasGlyphFor(0);
  const auto used = std::span(records).subspan(skipsFirst ? 1 : 0);
  std::vector<int32_t> widths(size_t{used.back().code} - used.front().code + 1u);
  for (const TGlyph& record : used) widths[size_t{record.code} - used.front().code] = record.width;

  font.Name("/Subtype", subtype());
  font.Name("/BaseFont", token(fontName()));
  if (isFormFont_) font.Name("/Name", GetResName());
  font.Int("/FirstChar", used.front().code);
  font.Int("/LastChar", used.back().code);
  if (sharedEncoding_ || encoding_.IsNumbered()) {
    font.Ref("/Encoding", sharedEncoding_ ? sharedEncoding_ : &encoding_);
  } else if (!embedded_ || !mapsCodes()) {
    font.Name("/Encoding", makeEncoding()->BaseName());
  }
  font.Ref("/FontDescriptor", &descriptor_);
  font.RefIfNumbered("/ToUnicode", keptToUnicode_ ? *keptToUnicode_ : toUnicode_);
  font.Ints("/Widths", widths);
}

// The base encoding that suits the code page, and the codes that it does not cover.
std::unique_ptr<CPDFEncoding> CPDFFontBase::makeEncoding() const {
  auto encoding = std::make_unique<CPDFEncoding>(baseEncodingOf(GetBaseCodePage()));
  DRV_FONT::EncodingMap base{};  // not the font's own characters: those of a stand-in have differences
  if (encoding->base != BaseEncoding::None) DRV_FONT::InitCodePageMap(GetBaseCodePage(), 0, base);
  for (const TGlyph& record : byCode(*glyphManager_)) {
    const auto code = static_cast<uint8_t>(record.code);
    if (!hasGlyphFor(code)) continue;
    const std::string name =
        hasGlyphNames() ? glyphName(record.glyph) : std::string(EncodingGlyphName(GetEncodingMap()[code]));
    if (!name.empty() && name != EncodingGlyphName(base[code])) encoding->Add(code, name);
  }
  return encoding;
}

int32_t CPDFFontBase::writeEncoding(ObjectWriter& writer, uint32_t number) {
  const auto encoding = makeEncoding();
  encoding->SetNumber(number);
  return encoding->WriteObject(writer);
}

void CPDFFontBase::writeType0Font(ObjectDict& font) {
  font.Name("/Subtype", "/Type0");
  font.Name("/BaseFont", token(taggedName()));
  if (embedded_) {
    font.Name("/Encoding", IsVertical() ? "/Identity-V" : "/Identity-H");
  } else if (source_.cmaps->program()) {
    font.Ref("/Encoding", source_.cmaps->program());
  } else {
    font.Name("/Encoding", TPDFName(source_.cmaps->encoding->GetCMapName(), TPDFName::Form::UTF8));
  }
  font.Raw("/DescendantFonts").Printf("[%u 0 R]", descendant_.GetNumber());
  font.RefIfNumbered("/ToUnicode", toUnicode_);
}

int32_t CPDFFontBase::writeDescendant(ObjectWriter& writer, uint32_t number) {
  ObjectDict font(writer, number);
  font.Name("/Type", "/Font");
  font.Name("/Subtype", cidSubtype());
  font.Name("/BaseFont", token(taggedName()));
  {
    SubDict info = font.Dict("/CIDSystemInfo");
    const DRV_FONT::ICMap* cmap = embedded_ ? nullptr : source_.cmaps->encoding.get();
    info.String("/Registry", cmap ? cmap->GetRegistry() : "Adobe");
    info.String("/Ordering", cmap ? cmap->GetOrdering() : "Identity");
    info.Int("/Supplement", cmap ? cmap->GetSupplement() : 0);
  }
  font.Ref("/FontDescriptor", &descriptor_);
  if (embedded_ && isTrueType()) {
    glyphMap_.IsNumbered() ? font.Ref("/CIDToGIDMap", &glyphMap_) : font.Name("/CIDToGIDMap", "/Identity");
  }
  writeCIDWidths(font);
  return font.End();
}

// Codes of one width are written as a range, the others as lists. The default width is left out.
void CPDFFontBase::writeCIDWidths(ObjectDict& font) {
  std::vector<TGlyph> records = byCode(*glyphManager_);
  std::erase_if(records, [](const TGlyph& record) { return record.width == kDefaultWidth; });
  CStream& out = font.Raw("/W");
  out.Write("[");
  bool isListOpen = false;
  uint32_t next = 0;
  for (size_t i = 0; i < records.size();) {
    const uint32_t first = records[i].code;
    const int32_t width = records[i].width;
    uint32_t last = first;
    for (++i; i < records.size() && records[i].code == last + 1 && records[i].width == width; ++i) ++last;
    const bool isList = last == first;
    const bool continues = isListOpen && isList && first == next;
    if (isListOpen && !continues) out.Write("]");
    if (continues) {
      out.Printf(" %d", width);
    } else if (isList) {
      out.Printf("%u[%d", first, width);
    } else {
      out.Printf("%u %u %d ", first, last, width);
    }
    isListOpen = isList;
    next = last + 1;
  }
  out.Write(isListOpen ? "]]" : "]");
}

int32_t CPDFFontBase::writeDescriptor(ObjectWriter& writer, uint32_t number) {
  ObjectDict descriptor(writer, number);
  descriptor.Name("/Type", "/FontDescriptor");
  descriptor.Name("/FontName", token(IsCIDFont() ? taggedName() : fontName()));
  descriptor.Int("/Flags", flags_);
  const auto& box = metrics_.fontBBox;
  descriptor.Ints("/FontBBox", std::array<int32_t, 4>{box[0], box[1], box[2], box[3]});
  const std::u16string_view family = GetFamilyName();
  if (!family.empty() && std::ranges::all_of(family, [](char16_t unit) { return unit < 0x80; })) {
    descriptor.String("/FontFamily", DEDIRO::UnicodeToAnsi(family));
  }
  // Whole hundreds from 100 to 900, which the weight of a font need not be.
  descriptor.Int("/FontWeight", std::clamp(metrics_.weight / 100 * 100, 100, 900));
  descriptor.Int("/Ascent", metrics_.ascent);
  descriptor.Int("/CapHeight", metrics_.capHeight);
  descriptor.Int("/Descent", metrics_.descent);
  descriptor.Int("/MissingWidth", metrics_.missingWidth);
  descriptor.Int("/StemV", metrics_.stemV);
  descriptor.Real("/ItalicAngle", static_cast<double>(metrics_.italicAngle));
  descriptor.Int("/XHeight", metrics_.xHeight, 0);
  if (!embedded_) return descriptor.End();
  fontFile();  // settles which glyphs are in it
  descriptor.RefIfNumbered("/CIDSet", cidSet_);
  if (!IsCIDFont() && !charSet().empty()) descriptor.String("/CharSet", charSet());
  descriptor.Ref(fontFileKey(), &fontFile_);
  return descriptor.End();
}

int32_t CPDFFontBase::writeFontFile(ObjectWriter& writer, uint32_t number) {
  const FontFile& made = fontFile();
  ObjectDict file(writer, number);
  for (const auto& [key, length] : made.lengths) file.Int(key, static_cast<int64_t>(length));
  file.Name("/Subtype", made.subtype);
  CStream stream;
  stream.SetBuffer(made.data.data(), std::ssize(made.data));
  const int32_t result = file.EndWithStream(stream);
  madeFontFile_.reset();
  return result;
}

// What the codes mean, for searching and copying text.
int32_t CPDFFontBase::writeToUnicode(ObjectWriter& writer, uint32_t number) {
  CodeMeanings meanings;
  for (const TGlyph& record : byCode(*glyphManager_)) {
    std::u16string text = IsCIDFont() ? textOf(record) : std::u16string(1, GetEncodingMap()[record.code]);
    if (!text.empty() && text[0] != 0) meanings.emplace_back(record.code, std::move(text));
  }
  CStream out(4096);
  writeToUnicodeCMap(out, meanings, IsCIDFont() ? CodeLength::TwoBytes : CodeLength::OneByte);
  return ObjectDict(writer, number).EndWithStream(out);
}

// One bit for each CID that is there, the highest bit of a byte first.
int32_t CPDFFontBase::writeCIDSet(ObjectWriter& writer, uint32_t number) {
  std::vector<uint8_t> bits;
  for (const TGlyph& record : glyphManager_->records()) {
    const size_t byte = record.code / 8u;
    if (byte >= bits.size()) bits.resize(byte + 1);
    bits[byte] |= static_cast<uint8_t>(0x80 >> record.code % 8);
  }
  return writeStream(writer, number, bits);
}

// The glyph of each code, two bytes.
int32_t CPDFFontBase::writeGlyphMap(ObjectWriter& writer, uint32_t number) {
  const std::vector<TGlyph> records = byCode(*glyphManager_);
  std::vector<uint8_t> map(2 * (size_t{records.back().code} + 1));
  for (const TGlyph& record : records) {
    map[2u * record.code] = static_cast<uint8_t>(record.glyph >> 8);
    map[2u * record.code + 1] = static_cast<uint8_t>(record.glyph);
  }
  return writeStream(writer, number, map);
}

}  // namespace Vidudi
