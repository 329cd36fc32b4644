/*
 * Turns font dictionaries of an input into fonts of the document or of its form. readFont and
 * readFormFonts ask the object map first, then readBySubtype sends the dictionary to the reader
 * for Type 0, Type 3 or one-byte fonts. A one-byte font is gathered in a record that ends as a
 * standard font, a host font, more widths for an earlier font, or a new imported font. The
 * resources of a Type 3 font are read after the font was made, because its glyphs can lead back to
 * it. Damage is thrown by require, and readFormFonts confines it to the one font.
 */
#include "import/resources/fonts.h"

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "document/context.h"
#include "document/state/forms.h"
#include "fontdriver/text/glyph_names.h"
#include "foundation/text/chars.h"
#include "import/resources/font_parts.h"
#include "import/resources/known_fonts.h"
#include "import/resources/required.h"
#include "import/resources/resources.h"
#include "pdffonts/font_flags.h"
#include "pdffonts/imported/type3_font.h"
#include "pdffonts/pdf_cmap.h"
#include "pdffonts/to_unicode.h"

namespace Vidudi {
namespace {

using DRV_FONT::IFont;

// In the order of EFontType.
constexpr std::string_view kSubtypes[] = {"/MMType1", "/TrueType", "/Type0", "/Type1", "/Type3"};
// The highest code of one byte, used both to cap /FirstChar and /LastChar and to end loops over
// codes.
constexpr int32_t kLastCode = 255;
// One odd font in an input does not end the document.
constexpr int32_t kUnknownFont = withType(E_FILE_ERROR, kUnknownFontFormat);

bool isNormalising(const Import& importer) {
  return importer.Wants(ifPrepareForPDFA) || importer.Wants2(if2Normalize);
}
// Without a descriptor there are no flags, and the font counts as not symbolic.
bool isSymbolic(const TImportedFontRecord& record) {
  return record.descriptor && (record.descriptor->flags & kFontSymbolic);
}

// Fonts with one byte a code.

int32_t readCode(const Value& value) { return std::min(readCount(value, kBadFontDictionary), kLastCode); }

// Fonts can share one /Widths array. It is parsed once and handed out as a copy, so that
// readWidths can cut its own to the range of its font without changing what the next font gets.
std::vector<float> widthsAt(Import& importer, const Value& value) {
  using Widths = std::vector<float>;
  MapSlot<Widths> slot(importer, value);
  if (slot.Known()) return *slot.Known();
  Widths widths;
  readOptional(value, widths, kObjectNumberTooLarge);
  // Cut before it is kept, so that no font sees more than 256 widths.
  widths.resize(std::min(widths.size(), size_t{kLastCode} + 1));
  // An array written inside the dictionary has the number 0 and cannot be met again, so only one
  // that is an object of its own is kept.
  if (value.ObjectNumber() != 0) slot.Keep(importer.context.doc.Create<Widths>(widths));
  return widths;
}

// There are no more widths than codes from the first to the last.
void readWidths(Import& importer, const Dict& dict, TImportedFontRecord& record) {
  record.widths = widthsAt(importer, dict["/Widths"]);
  // Without widths the codes are not looked at, so a bare standard font needs neither /FirstChar
  // nor /LastChar.
  if (record.widths.empty() && record.type != ftType3) return;
  const int32_t first = readCode(dict["/FirstChar"]), last = readCode(dict["/LastChar"]);
  // A reversed range ends the reading of a font, except for Type 3, where the next step replaces
  // the last code.
  require(first <= last || record.type == ftType3, kBadFontDictionary);
  // Codes 32 to 126 make 95 widths. For a Type 3 font from 40 to 10 the range runs on to 255,
  // which makes 216.
  const auto codes = static_cast<size_t>((first <= last ? last : kLastCode) - first + 1);
  record.firstChar = static_cast<uint8_t>(first);
  // This only shortens: an array with fewer widths than codes is not filled up.
  record.widths.resize(std::min(record.widths.size(), codes));
  record.widths.shrink_to_fit();
}

TImportedFontRecord readRecord(Import& importer, const Dict& dict, EFontType type) {
  TImportedFontRecord record;
  // Set before the widths are read, as readWidths treats Type 3 differently.
  record.type = type;
  dict["/BaseFont"].Get(record.baseFont);
  dict["/Name"].Get(record.name);
  record.encoding = readEncoding(importer, dict["/Encoding"]);
  record.descriptor = readFontDescriptor(importer, dict["/FontDescriptor"], type);
  const Value toUnicode = dict["/ToUnicode"];
  // A /ToUnicode has to be absent or an object of its own, as a stream is. One written directly,
  // such as a name, is refused here, while readType0Font accepts it.
  require(!toUnicode || toUnicode.ObjectNumber() != 0, kBadFontDictionary);
  record.toUnicode = readToUnicode(importer, toUnicode);
  readWidths(importer, dict, record);
  return record;
}

// For a font whose /Subtype is the empty name.
void probeProgram(TImportedFontRecord& record) {
  CPDFFontFile* file = record.descriptor ? record.descriptor->fontFile : nullptr;
  // The tag takes four bytes, so a shorter program is left alone before first(4) is asked for
  // them.
  if (!file || file->GetMemSize() < 4) return;
  const std::string_view tag = DEDIRO::charsOf(file->Contents().first(4));
  // The length is given because the second tag begins with a zero byte, at which a plain literal
  // would end.
  if (tag != "true" && tag != std::string_view("\0\1\0\0", 4)) return;
  // The type and the kind of the file change together, or the font would be written with a program
  // entry that does not fit its type. With another tag it stays the Type 1 font that readBySubtype
  // took it for.
  record.type = ftTrueType;
  file->kind = FontFileKind::FontFile2;
}

struct EncodingTexts {
  // Keyed by the addresses of both sources, so fonts that share encoding and CMap also share the
  // stream made from them. The second may be null.
  std::map<std::pair<const CPDFEncoding*, const CPDFToUnicode*>, CPDFToUnicode*> streams;
};

// A ToUnicode CMap that says what that of the font and its encoding said; the font's own where that is all.
CPDFToUnicode* textsOf(Import& importer, const CPDFEncoding& encoding, CPDFToUnicode* toUnicode) {
  // A reference into the map: each assignment to it below also fills the entry for the next font.
  CPDFToUnicode*& stream = importer.State<EncodingTexts>().streams[{&encoding, toUnicode}];
  if (stream) return stream;
  CodeMeanings meanings;
  // The counter is wider than a byte, since a byte could never pass 255 and the loop would not
  // end.
  for (uint16_t code = 0; code <= kLastCode; ++code) {
    std::u16string text = DRV_FONT::GlyphNameToText(encoding.GlyphName(static_cast<uint8_t>(code)));
    // Codes whose glyph name has no text are left out, so the list can stay empty.
    if (!text.empty()) meanings.emplace_back(code, std::move(text));
  }
  const auto cmap = toUnicode ? toUnicode->Read(nullptr) : nullptr;
  // The CMap of the font, which may be null, is used as it is when the encoding gives no texts or
  // joinMeanings returns false.
  if (meanings.empty() || (cmap && !joinMeanings(*cmap, meanings))) return stream = toUnicode;
  stream = &importer.context.doc.Create<CPDFToUnicode>();
  writeToUnicodeCMap(*stream, meanings, CodeLength::OneByte);
  return stream;
}

// PDF/A wants a TrueType font either symbolic or with an encoding. Without a program the flag stays: it tells
// a stand-in that the codes are those of the standard encoding.
void settleTrueTypeEncoding(Import& importer, TImportedFontRecord& record) {
  if (record.type != ftTrueType || !record.descriptor) return;
  uint32_t& flags = record.descriptor->flags;
  // When normalising, a symbolic font loses its encoding. Otherwise a font that claims to be
  // nonsymbolic but has no encoding is declared symbolic.
  if (isNormalising(importer) && isSymbolic(record)) {
    const bool tellsTexts = record.encoding && record.descriptor->fontFile;
    // The glyph names are about to go with the encoding, so the texts they stand for are moved to
    // the ToUnicode CMap first.
    if (tellsTexts) record.toUnicode = textsOf(importer, *record.encoding, record.toUnicode);
    record.encoding = nullptr;
  } else if (!record.encoding && (flags & kFontNonsymbolic) && record.descriptor->fontFile) {
    // One flag is swapped for the other, so that both are never set here. The flags belong to the
    // descriptor, so the change shows in whatever else uses it.
    flags = (flags & ~kFontNonsymbolic) | kFontSymbolic;
  }
}

// Dictionaries that differ in nothing but the codes that they give widths for are one font.
struct SimpleFonts {
  using Entries = std::tuple<CPDFFontDescriptor*, EFontType, CPDFEncoding*, CPDFStreamObj*, std::string>;
  // The first font with widths for each set of entries. The pointers are compared by address, the
  // name by its text.
  std::map<Entries, CPDFAnsiFontBase*> first;
};

// Tries the cheapest result first: a standard font, a font of the host, an earlier font that takes
// the widths as well, and last a new one.
IFont& createSimpleFont(Import& importer, TImportedFontRecord record) {
  FontList& fonts = importer.context.doc.fonts;
  if (IFont* known = findStandardFont(importer.context, record)) return *known;
  if (IFont* known = findHostFont(importer.context, record)) return *known;
  CPDFAnsiFontBase*& first =
      importer.State<SimpleFonts>()
          .first[{record.descriptor, record.type, record.encoding, record.toUnicode, record.baseFont.text()}];
  // A font that is already loaded keeps the widths it has. For one that is not, codes 160 to 255
  // can join an earlier 32 to 126, if SetWidthsRange agrees.
  const bool canMerge = first && record.descriptor && !record.widths.empty() && !first->IsLoaded();
  if (canMerge && first->SetWidthsRange(record.firstChar, record.widths)) return *first;
  // Asked before the record is moved away, after which its widths can no longer be relied on.
  const bool hasWidths = !record.widths.empty();
  auto font = CPDFAnsiFontBase::Create(fonts.nextHandle(), std::move(record));
  // A font that could not be merged does not displace the first one, which stays the candidate for
  // later widths.
  if (!first && hasWidths) first = font.get();
  return fonts.Add(std::move(font));
}

// Those of a form have the encoding of its texts where they are standard fonts, and are shared with no page.
IFont& createSimpleFormFont(FontList& fonts, TImportedFontRecord record) {
  if (record.descriptor && (record.descriptor->fontFile || !record.widths.empty())) {
    return fonts.Add(CPDFAnsiFontBase::Create(fonts.nextHandle(), std::move(record)));
  }
  // The index cannot be negative here: readSimpleFont lets a font without descriptor or widths
  // pass only under the name of a standard font, and one with a program was handled above.
  const int32_t index = FindStdFontIndexByName(record.baseFont);
  return fonts.Add(
      std::make_unique<CPDFStdFont>(fonts.nextHandle(), index, GetStdFontInfo(index).style, cpPDFDocEnc));
}

IFont& readSimpleFont(Import& importer, const Dict& dict, EFontType type, FontList& fonts) {
  TImportedFontRecord record = readRecord(importer, dict, type);
  // The empty subtype came in as Type 1, and only then is the program asked what it is. This has
  // to precede the encoding step, which looks at the type.
  if (dict["/Subtype"].IsName("/")) probeProgram(record);
  // The text includes the slash, so a size of 1 is the empty name.
  require(record.baseFont.text().size() > 1, kBadFontDictionary);
  const bool hasMetrics = record.descriptor && !record.widths.empty();
  // Without both descriptor and widths nothing tells how wide the glyphs are, unless the name is
  // that of a standard font.
  require(hasMetrics || FindStdFontIndexByName(record.baseFont) >= 0, kBadFontDictionary);
  // What stands in for a program that is not there needs the encoding.
  if (record.descriptor && record.descriptor->fontFile) settleTrueTypeEncoding(importer, record);
  // The list itself tells the purpose: that of the document is for pages and may share fonts,
  // another one is that of the form.
  return &fonts == &importer.context.doc.fonts ? createSimpleFont(importer, std::move(record))
                                               : createSimpleFormFont(fonts, std::move(record));
}

// Type 3 fonts.

struct KnownGlyphs {
  // By the identity of the /CharProcs value, so that fonts with the same dictionary share one
  // table.
  std::unordered_map<const void*, std::shared_ptr<const GlyphTable>> byPlace;
};

std::shared_ptr<const GlyphTable> readCharProcs(Import& importer, const Value& value) {
  std::shared_ptr<const GlyphTable>& known = importer.State<KnownGlyphs>().byPlace[value.Identity()];
  if (known) return known;
  // An absent /CharProcs passes and gives an empty table. A reference to an object that does not
  // exist, or a value of another kind, does not.
  require(!value.IsMissingObject() && (!value || value.IsDict()), kBadFontDictionary);
  std::vector<TGlyphProcedure> procedures;
  for (const auto& [name, glyph] : value.AsDict()) {
    if (!glyph) continue;
    CPDFStreamObj* content = readPlainStream(importer, glyph);
    // One glyph that is no stream fails the font, whereas a null entry was just skipped.
    require(content, kBadFontDictionary);
    procedures.push_back({nameOfToken(name), content});
  }
  // The entry is filled only when all glyphs were read. After a failure it is still null, and the
  // next font tries again.
  return known = std::make_shared<const GlyphTable>(std::move(procedures));
}

// Its resources are left to the caller.
IFont& readType3Font(Import& importer, const Dict& dict, FontList& fonts) {
  TImportedFontRecord record = readRecord(importer, dict, ftType3);
  if (isNormalising(importer) && isSymbolic(record) && record.encoding && record.encoding->IsObject()) {
    // A new encoding takes the differences, because the one that was read may serve other fonts
    // that need its base.
    auto& withoutBase = importer.context.doc.Create<CPDFEncoding>();
    withoutBase.differences = record.encoding->differences;
    record.encoding = &withoutBase;
  }
  Type3Glyphs glyphs;
  readOptional(dict["/FontBBox"], glyphs.fontBBox, kBadFontDictionary);
  readOptional(dict["/FontMatrix"], glyphs.fontMatrix, kBadFontDictionary);
  glyphs.table = readCharProcs(importer, dict["/CharProcs"]);
  // Only the presence is noted here. readType3Resources reads the content once the font can be
  // found.
  glyphs.haveResources = dict.Has("/Resources");
  return fonts.Add(std::make_unique<CPDFType3>(fonts.nextHandle(), std::move(record), std::move(glyphs)));
}

// Each once, as many glyphs name the same.
ContentNames namesIn(Import& importer, const GlyphTable& table) {
  ContentNames names;
  std::unordered_set<std::string_view> known;
  for (const TGlyphProcedure& glyph : table.procedures) {
    for (const std::string& name : namesOf(importer, *glyph.content)) {
      // insert tells whether the name is new, which keeps the order of first use: glyphs with F1
      // Im1 and F1 F2 give F1 Im1 F2.
      if (known.insert(name).second) names.push_back(name);
    }
  }
  return names;
}

struct NamesOfGlyphs {
  // Fonts that share a glyph table have its contents searched once.
  std::unordered_map<const GlyphTable*, ContentNames> byTable;
};

void readType3Resources(Import& importer, const Value& value, IFont& font) {
  // Callers pass any font they have read. The test also makes the cast below valid.
  if (font.GetFontType() != ftType3) return;
  auto& type3 = static_cast<CPDFType3&>(font);
  const GlyphTable& table = *type3.GetGlyphs().table;
  auto& known = importer.State<NamesOfGlyphs>().byTable;
  // Asked with contains, since an empty list of names is a result too and need not be worked out
  // again.
  if (!known.contains(&table)) known[&table] = namesIn(importer, table);
  leaveOpen(importer, type3, readResources(importer, value["/Resources"], known[&table], type3));
}

// Type 0 fonts.

CPDFCIDFontBase* readCIDFont(Import& importer, const Value& value) {
  MapSlot<CPDFCIDFontBase> slot(importer, value);
  if (slot.Known()) return slot.Known();
  require(value.IsDict(), kBadFontDictionary);
  const Dict dict = value.AsDict();
  TImportedCIDFontRecord record;
  record.isTrueType = dict["/Subtype"].IsName("/CIDFontType2");
  // The two subtypes of a CID font are the only ones. Another gives the error for unknown fonts,
  // not that for damaged ones.
  require(record.isTrueType || dict["/Subtype"].IsName("/CIDFontType0"), kUnknownFont);
  dict["/BaseFont"].Get(record.baseFont);
  if (dict.Has("/CIDSystemInfo")) record.systemInfo = readCIDSystemInfo(dict["/CIDSystemInfo"]);
  record.cidToGIDMap = readPlainStream(importer, dict["/CIDToGIDMap"]);
  dict["/DW"].Get(record.defaultWidth);
  readOptional(dict["/DW2"], record.defaultVertical, kObjectNumberTooLarge);
  record.widths = readCIDWidths(dict["/W"]);
  record.verticalMetrics = readCIDVerticalMetrics(dict["/W2"]);
  record.descriptor = readFontDescriptor(importer, dict["/FontDescriptor"], ftType0);
  // Unlike a one-byte font, a CID font cannot do without a descriptor, whatever its name.
  require(record.descriptor, kBadFontDictionary);
  const CPDFFontFile* program = record.descriptor->fontFile;
  // A CIDFontType0 may lack a program, but one that is there must state its subtype.
  require(record.isTrueType || !program || program->subtype != ffsNoSubtype, kUnknownFont);
  return slot.Keep(importer.context.doc.Create<CPDFCIDFontBase>(std::move(record)));
}

IFont& readType0Font(Import& importer, const Dict& dict, FontList& fonts) {
  TType0Record record;
  dict["/BaseFont"].Get(record.baseFont);
  require(record.baseFont.text().size() > 1, kBadFontDictionary);
  // Only the first element of /DescendantFonts is read.
  withCopyLimit(importer,
                [&] { record.descendant = readCIDFont(importer, dict["/DescendantFonts"].AsArray()[0]); });
  record.encoding = readCMap(importer, dict["/Encoding"]);
  const Value toUnicode = dict["/ToUnicode"];
  record.toUnicode = readToUnicode(importer, toUnicode);
  // These two names are no streams, so they are remembered as a flag beside the result of
  // readToUnicode.
  record.isIdentityToUnicode = toUnicode.IsName("/Identity-H") || toUnicode.IsName("/Identity-V");
  const DRV_FONT::CMapCatalogue& cmaps = importer.context.fonts.hostFonts.cmaps;
  return fonts.Add(std::make_unique<CPDFType0>(fonts.nextHandle(), std::move(record), cmaps));
}

// All fonts.

IFont* readBySubtype(Import& importer, const Value& value, FontList& fonts) {
  const Dict dict = requireDict(value, kBadFontDictionary);
  const Value subtype = dict["/Subtype"];
  // Null means no font at all, which callers tell apart from the exception for a subtype that is
  // unknown.
  if (!subtype) return nullptr;
  // The index in kSubtypes is used as the EFontType: /Type0 is at 2 and becomes ftType0. The empty
  // name starts as Type 1 until probeProgram has looked.
  const int32_t type = subtype.IsName("/") ? ftType1 : subtype.NameIndex(kSubtypes);
  require(type >= 0, kUnknownFont);
  if (type == ftType0) return &readType0Font(importer, dict, fonts);
  if (type == ftType3) return &readType3Font(importer, dict, fonts);
  return &readSimpleFont(importer, dict, static_cast<EFontType>(type), fonts);
}

// The fonts of a form.

IFont* findByResName(const FontList& fonts, std::string_view name) {
  const auto found =
      std::ranges::find_if(fonts.all(), [&](const auto& font) { return font->GetResName() == name; });
  return found == fonts.all().end() ? nullptr : found->get();
}

// Forms name the standard fonts alike, so that merged forms have them once.
bool isSameStandardFont(const IFont& font, const Value& value) {
  const bool isPlain = !value["/FontDescriptor"] && !value["/Subtype"].IsName("/Type0");
  // The first test matters: two names that are not standard would both give a negative index and
  // seem alike.
  return font.GetFontIndex() >= 0 && isPlain &&
         font.GetFontIndex() == FindStdFontIndexByName(value["/BaseFont"].Name());
}

// Comments go on naming the fonts of a form that was flattened or deleted.
bool isNameOfEarlierForm(const FormState& forms, std::string_view name, const Value& value) {
  // A released name blocks a new font only if it stood for something else. The same standard font
  // may have it again.
  const auto released = forms.releasedNames.find(std::string(name));
  return released != forms.releasedNames.end() && !isSameStandardFont(*released->second, value);
}

IFont* readFormFont(Import& importer, std::string_view name, const Value& value) {
  // The role keeps these entries apart from those of readFont, so one input object can become both
  // a page font and a form font.
  MapSlot<IFont, FormFontRole> slot(importer, value);
  if (slot.Known()) return slot.Known();
  FormState& forms = *importer.context.doc.forms;
  FontList& fonts = forms.fonts;
  IFont* namesake = findByResName(fonts, name);
  // The form already has this standard font under this name, so the object is mapped to it and
  // nothing is added.
  if (namesake && isSameStandardFont(*namesake, value)) return slot.Keep(namesake);
  IFont* font = readBySubtype(importer, value, fonts);
  if (!font) return nullptr;
  readType3Resources(importer, value, *font);
  const bool isTaken = namesake || isNameOfEarlierForm(forms, name, value);
  // With a second form whose /F1 is another font, that font gets a made-up name. readFormFonts
  // still returns it under F1, so its fields find it.
  isTaken ? font->CreateResName("FT", importer.context.names) : font->SetResName(std::string(name));
  return slot.Keep(font);
}

}  // namespace

IFont* readFont(Import& importer, const Value& value) {
  MapSlot<IFont> slot(importer, value);
  if (slot.Known()) return slot.Known();
  IFont* font = readBySubtype(importer, value, importer.context.doc.fonts);
  // Nothing is kept for a value that is no font.
  if (!font) return nullptr;
  slot.Enter(*font);  // a glyph may show text in its own font
  readType3Resources(importer, value, *font);
  return slot.Keep(font);
}

NamedFonts readFormFonts(Import& importer, const Value& defaultResources) {
  NamedFonts fonts;
  for (const Dict::Entry& entry : defaultResources["/Font"].AsDict()) {
    IFont* font = nullptr;
    // What is thrown for one font ends here: the pointer stays null, the entry is left out and the
    // loop goes on.
    if (entry.value) attempt([&] { font = readFormFont(importer, entry.key, entry.value); });
    if (font) fonts[nameOfToken(entry.key).text()] = font;
  }
  return fonts;
}

}  // namespace Vidudi
