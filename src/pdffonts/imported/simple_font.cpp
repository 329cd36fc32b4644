/*
 * Reads, measures, embeds and writes imported fonts whose codes are single bytes. The constructor
 * derives characters and widths from the font dictionary; texts are worked out when a code is
 * first decoded. LoadFont opens the embedded program, or ReplaceWith puts another font in its
 * place, and AddCode then tells either one which codes are used. VisitParts and WriteObject have
 * to choose the same parts, since one reaches the objects that the other refers to. With a
 * replacement both hand over to it, and the two fonts share one object number.
 */
#include "pdffonts/imported/simple_font.h"

#include <algorithm>
#include <utility>

#include "fontdriver/text/glyph_names.h"
#include "objects/core/key_writer.h"
#include "pdffonts/font_flags.h"
#include "pdffonts/host_font.h"
#include "pdffonts/std14.h"
#include "pdffonts/symbol_widths.h"
#include "pdffonts/to_unicode.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;
using DRV_FONT::EncodingMap;

constexpr size_t kCodes = 256;
constexpr char16_t kSymbolBase = 0xF000;

// A program without a subtype and no program at all give the same answer, so callers that must
// tell them apart have to ask IsEmbedded.
EFontFileSubtype programSubtype(const TImportedFontRecord& record) {
  const bool hasProgram = record.descriptor && record.descriptor->fontFile;
  return hasProgram ? record.descriptor->fontFile->subtype : ffsNoSubtype;
}

// A Latin encoding that gives the codes below 32 no glyphs.
bool beginsAtSpace(const TImportedFontRecord& record) {
  const CPDFEncoding* encoding = record.encoding;
  if (!encoding || encoding->base >= BaseEncoding::MacExpert || record.firstChar < ' ') return false;
  // Holds for an encoding without differences too. The first code of a run is enough to test, as
  // its further codes are higher.
  return std::ranges::all_of(encoding->differences, [](const auto& run) { return run.firstCode >= ' '; });
}

// Whether the CMap has an entry for the code, if only to say that it means nothing.
bool knowsCode(const DRV_FONT::ICMap& cmap, uint8_t code) {
  constexpr std::u16string_view kUnknown = u"\xFFFD";
  std::u16string text;
  double width = 0;
  cmap.DecodeString({&code, 1}, DRV_FONT::CIdentityCMap1(), text, width, {}, 0);
  return text != kUnknown;
}

std::string_view subtypeOf(EFontType type) {
  return type == ftTrueType ? "/TrueType" : type == ftMMType1 ? "/MMType1" : "/Type1";
}

}  // namespace

std::unique_ptr<CPDFAnsiFontBase> CPDFAnsiFontBase::Create(uint32_t handle, TImportedFontRecord record) {
  // Comes before the look at the program, so a TrueType font with an OpenType program stays a
  // CPDFTrueTypeAnsi and is not refused like CPDFOpenTypeAnsi.
  if (record.type == ftTrueType) return std::make_unique<CPDFTrueTypeAnsi>(handle, std::move(record));
  switch (programSubtype(record)) {
    case ffsType1C:
      return std::make_unique<CPDFType1C>(handle, std::move(record));
    case ffsOpenType:
      return std::make_unique<CPDFOpenTypeAnsi>(handle, std::move(record));
    default:
      return std::make_unique<CPDFType1Ansi>(handle, std::move(record));
  }
}

CPDFAnsiFontBase::CPDFAnsiFontBase(uint32_t handle, DRV_FONT::FontKind kind, TImportedFontRecord record,
                                   float widthScale)
    : CPDFImportedFont(handle, kind), record_(std::move(record)), widthScale_(widthScale) {
  // Has to come before describe, which adds names and style but leaves the other metrics alone
  // when there is no descriptor.
  if (const int32_t index = FindStdFontIndexByName(record_.baseFont); index >= 0 && !record_.descriptor) {
    metrics_ = CPDFStdFont(handle, index, fsRegular).GetMetrics();
  }
  describe(record_.baseFont, record_.descriptor);
  BuildWidthsEx();
}

// Characters and widths.

void CPDFAnsiFontBase::InitEncodingFromImport(int32_t& codePage, EncodingMap& characters) const {
  const bool isSymbolic = GetFlags() & kFontSymbolic;
  codePage = record_.encoding ? BaseEncodingToCodePage(record_.encoding->base)
             : isSymbolic     ? cp1252
                              : cpAdobeStd;
  DRV_FONT::InitCodePageMap(codePage, kSymbolBase, characters);
  // Last, because the differences override single codes of the base encoding.
  if (record_.encoding) record_.encoding->ApplyDifferences(characters, DRV_FONT::GlyphNameToUnicode);
}

// Later sources override earlier ones: first the missing width for all codes, then the listed
// widths. The widths of a standard font count only when the dictionary lists none, and they are
// copied after the scaling, so widthScale_ does not touch them. SetWidthsRange, LoadFont and
// ReplaceWith call this again to bring the table up to date.
void CPDFAnsiFontBase::BuildWidthsEx() {
  int32_t codePage = 0;
  EncodingMap characters{};
  InitEncodingFromImport(codePage, characters);

  std::array<float, kCodes> widths;
  widths.fill(record_.descriptor ? record_.descriptor->missingWidth.value_or(0) : 0);
  std::ranges::copy(record_.widths, widths.begin() + record_.firstChar);
  for (float& width : widths) width *= widthScale_;
  const int32_t standard = record_.widths.empty() ? FindStdFontIndexByName(record_.baseFont) : -1;
  // A symbol font is measured by way of its encoding; without one it takes the branch below like
  // the text fonts.
  if (standard >= kFirstSymbolFont && record_.encoding) {
    std::ranges::copy(GetSymbolFontWidths(standard, *record_.encoding), widths.begin());
  } else if (standard >= 0) {
    std::ranges::copy(GetStdFontWidths(standard, codePage, characters), widths.begin());
  }

  metrics_.firstChar = record_.firstChar;
  startImportedFont(codePage, characters, widths);
  // Set again so that the value of the record holds, whatever startImportedFont leaves there. With
  // 224 widths from code 32 on, lastChar is 255.
  metrics_.firstChar = record_.firstChar;
  metrics_.lastChar = static_cast<uint16_t>(
      record_.widths.empty() ? kCodes - 1 : record_.firstChar + record_.widths.size() - 1);
}

// Merges further widths into those of the record, where 0 counts as not given. Two different
// widths for a code make it return false, and as the merging is done in a local table, the font is
// then unchanged.
bool CPDFAnsiFontBase::SetWidthsRange(uint8_t first, std::span<const float> widths) {
  std::array<std::optional<float>, kCodes> merged;
  std::ranges::copy(record_.widths, merged.begin() + record_.firstChar);
  for (size_t i = 0; i < widths.size(); ++i) {
    std::optional<float>& width = merged.at(first + i);
    if (width.value_or(0) != 0 && widths[i] != 0 && *width != widths[i]) return false;
    if (width.value_or(0) == 0) width = widths[i];
  }
  // Needs the old firstChar and size, so it comes before both change. Two widths from code 32 and
  // three from 40 give the end 43; codes 34 to 39 lie between and get the missing width.
  const size_t end = std::max(record_.firstChar + record_.widths.size(), first + widths.size());
  const float missing = record_.descriptor ? record_.descriptor->missingWidth.value_or(0) : 0;
  record_.firstChar = std::min(record_.firstChar, first);
  record_.widths.clear();
  for (size_t code = record_.firstChar; code < end; ++code)
    record_.widths.push_back(merged[code].value_or(missing));
  BuildWidthsEx();
  return true;
}

std::string_view CPDFAnsiFontBase::GetGlyphName(uint8_t code) const {
  return record_.encoding ? record_.encoding->GlyphName(code) : std::string_view();
}

// Decoding.

// Null without one, and for one that cannot be read: the encoding then tells what the codes mean.
std::shared_ptr<const DRV_FONT::ICMap> CPDFAnsiFontBase::ParseToUnicode() const {
  return record_.toUnicode ? record_.toUnicode->Read(nullptr) : nullptr;
}

// Touches no width: a font whose base encoding is MacExpert is refused with kBadEncoding.
void CPDFAnsiFontBase::BuildWidths() {
  if (record_.encoding && record_.encoding->base == BaseEncoding::MacExpert)
    throw CDrvException(kBadEncoding);
  ParseToUnicode();
}

// The program, where its own encoding is the one in effect. Text can do without one that is damaged.
std::unique_ptr<SimpleProgram> CPDFAnsiFontBase::openForEncoding() const {
  // The program is opened only for its built-in glyph names. A named base encoding overrules
  // these, and a readable ToUnicode CMap makes them needless.
  const bool hasBase = record_.encoding && record_.encoding->base != BaseEncoding::None;
  if (hasBase || record_.type == ftTrueType || !IsEmbedded() || ParseToUnicode()) return nullptr;
  try {
    return openProgram();
  } catch (const CDrvException& error) {
    // Lack of memory says nothing about the program, so it goes on to the caller. Other errors,
    // such as the kOpenTypeProhibited of CPDFOpenTypeAnsi, leave the text to the encoding.
    if (error.code() == kOutOfMemory) throw;
    return nullptr;
  }
}

// By the ToUnicode CMap, or else by the name of the glyph, or else by the encoding. That one does not know
// better than a CMap that gives the code no letter, as browsers do for glyphs that have none.
std::vector<std::u16string> CPDFAnsiFontBase::readTexts() const {
  const auto cmap = ParseToUnicode();
  const std::unique_ptr<SimpleProgram> program = openForEncoding();
  std::vector<std::u16string> texts(kCodes);
  for (size_t i = 0; i < kCodes; ++i) {
    const auto code = static_cast<uint8_t>(i);
    std::u16string& text = texts[i];
    if (cmap) text = cmap->CodeToUnicode(code);
    // A CMap text that begins with U+0000 counts as no letter, and the glyph name is tried next.
    if (!text.empty() && text[0] != 0) continue;
    std::string_view name = GetGlyphName(code);
    if (name.empty() && program) name = program->BuiltInName(code);
    text = DRV_FONT::GlyphNameToText(name);
    // When the CMap knows the code but gives it no letter, and the name gives none either, the
    // text stays empty even if the encoding has a character for it.
    if (!text.empty() || (cmap && knowsCode(*cmap, code))) continue;
    if (GetEncodingMap()[code] != 0) text = GetEncodingMap()[code];
  }
  return texts;
}

const std::vector<std::u16string>& CPDFAnsiFontBase::texts() const {
  // readTexts returns 256 entries, so an empty vector can only mean that it has not run yet.
  if (texts_.empty()) texts_ = readTexts();
  return texts_;
}

DRV_FONT::DecodedCode CPDFAnsiFontBase::DecodeCode(std::string_view codes) const {
  const auto code = static_cast<uint8_t>(codes[0]);
  // `codes` must not be empty. isSpace goes by the code 32 and not by the character, since PDF
  // applies word spacing to that single-byte code whatever it shows.
  return {.length = 1, .width = GetWidths()[code], .isSpace = code == ' ', .text = texts()[code]};
}

float CPDFAnsiFontBase::spaceWidth() const {
  const auto cmap = ParseToUnicode();
  // The -1 becomes a huge size_t and fails the range test, as does a code above 255; the encoding
  // is then searched for a space. If that finds none, or its width is 0, the usual width is
  // returned.
  auto code = static_cast<size_t>(cmap ? cmap->GetSpaceCode() : -1);
  const EncodingMap& characters = GetEncodingMap();
  if (code >= kCodes) code = static_cast<size_t>(std::ranges::find(characters, u' ') - characters.begin());
  return code < kCodes && GetWidths()[code] != 0 ? GetWidths()[code] : usualSpaceWidth();
}

// Loading the program, or one that stands in for it.

void CPDFAnsiFontBase::LoadFont() {
  if (IsLoaded() || !IsEmbedded()) return;
  // Opened before anything else changes, so a program that throws leaves the font as it was.
  program_ = openProgram();
  if (!program_) return;
  subset_ = std::make_unique<FontSubset>(*record_.descriptor);
  BuildWidthsEx();
  if (!record_.widths.empty()) return;
  // A standard font may come without them, but PDF/A wants them of every font.
  record_.firstChar = 0;
  // All 256 widths go in, which is why firstChar has to be 0: the dictionary then says 0 to 255.
  record_.widths.assign(GetWidths().begin(), GetWidths().end());
}

void CPDFAnsiFontBase::ReplaceWith(CPDFFontBase& font) {
  // Refused before either font is changed.
  if (font.IsCIDFont()) throw CDrvException(kIncompatibleMetrics);
  font.HideFromLookup();
  font.ApplyPDFEncoding(record_.encoding,
                        {.isSymbolic = IsSymbolic() || (GetFlags() & kFontSymbolic),
                         .hasControlCodes = record_.type != ftTrueType && beginsAtSpace(record_)});
  BuildWidthsEx();
  // A copy of the widths of the dictionary, which AddCode and AssignNumber impose on the
  // replacement, so that the text keeps its place.
  imposedWidths_.assign(GetWidths().begin(), GetWidths().end());
  font.ResetUsedGlyphs(imposedWidths_);
  font.KeepToUnicode(record_.toUnicode);
  font.SetInUse();
  replacement_ = &font;
  program_.reset();
  // Codes told to the former program do not count for the replacement.
  hasUsedCodes_ = false;
}

bool CPDFAnsiFontBase::AddCode(uint8_t code) {
  // Without a program to cut down there is nothing to record, so the code is accepted.
  if (!IsLoaded()) return true;
  hasUsedCodes_ = true;
  if (program_) {
    // Use answers false when the program cannot serve the code. The caller gets that answer,
    // except for a space.
    if (program_->Use(code, GetWidths()[code])) return true;
    usesDefaultGlyph_ |= code == ' ';  // subsets often lack the space, which draws nothing
    return code == ' ';
  }
  const char c = static_cast<char>(code);
  // Called for its effect on the replacement; the widths are those of this font, and no result is
  // read.
  replacement_->GetCharWidths(imposedWidths_, {&c, 1});
  return true;
}

EFontFileSubtype CPDFTrueTypeAnsi::GetFontFileType() const {
  return programSubtype(record_) == ffsOpenType ? ffsOpenType : ffsNoSubtype;
}

std::unique_ptr<SimpleProgram> CPDFTrueTypeAnsi::openProgram() const { return openTrueTypeProgram(*this); }

std::unique_ptr<SimpleProgram> CPDFType1Ansi::openProgram() const {
  // Without a subtype the program is read as Type 1, with one as CFF; Create has sorted out
  // OpenType before.
  return programSubtype(record_) == ffsNoSubtype ? openType1Program(*this) : openCFFProgram(*this);
}

std::unique_ptr<SimpleProgram> CPDFOpenTypeAnsi::openProgram() const {
  // LoadFont passes this on to its caller, while openForEncoding catches it, so the text can still
  // be read.
  throw CDrvException(kOpenTypeProhibited);
}

// Writing.

uint32_t CPDFAnsiFontBase::AssignNumber(uint32_t next, bool defer, bool assign) {
  if (!replacement_ || !IsInUse()) return CBaseObject::AssignNumber(next, defer, assign);
  // If no code was ever told, the replacement is asked for all of them. The exchange lets this
  // happen once, however often numbers are assigned.
  if (!std::exchange(hasUsedCodes_, true)) replacement_->GetAllCharWidths(imposedWidths_);
  return shareNumber(*replacement_, next, defer, assign);
}

// Once the encoding is left out, it can no longer tell what the codes mean, so a CMap made from
// texts() takes over. It is kept, because VisitParts and WriteObject must refer to the same
// object.
CPDFStreamObj* CPDFAnsiFontBase::toUnicodeToWrite() {
  if (!record_.encoding || !dropsEncoding()) return record_.toUnicode;
  if (!ownToUnicode_) {
    CodeMeanings meanings;
    for (uint16_t code = 0; code < kCodes; ++code) {
      // Codes without a text or with width 0 get no entry.
      if (const std::u16string& text = texts()[code]; !text.empty() && GetWidths()[code] != 0)
        meanings.emplace_back(code, text);
    }
    const auto cmap = ParseToUnicode();
    if (cmap && !joinMeanings(*cmap, meanings)) return record_.toUnicode;
    ownToUnicode_ = std::make_unique<CPDFStreamObj>();
    writeToUnicodeCMap(*ownToUnicode_, meanings, CodeLength::OneByte);
  }
  return ownToUnicode_.get();
}

void CPDFAnsiFontBase::VisitParts(const PartVisitor& visit) {
  if (replacement_) return replacement_->VisitParts(visit);
  // An encoding that is no object of its own is not visited; WriteObject puts it into the font
  // dictionary by WriteEntry.
  if (record_.encoding && record_.encoding->IsObject() && !dropsEncoding()) visit(record_.encoding);
  visit(isSubset() ? &subset_->descriptor : record_.descriptor);
  visit(toUnicodeToWrite());
}

void CPDFAnsiFontBase::storeSubset() {
  program_->Store(*subset_);
  uint32_t& flags = subset_->descriptor.flags;
  // The two flags exclude each other in PDF, so one is cleared as the other is set. This changes
  // the copy in subset_; the imported descriptor may be shared and keeps its flags.
  if (program_->MapsCodes()) flags = (flags & ~kFontNonsymbolic) | kFontSymbolic;
}

void CPDFAnsiFontBase::writeWidths(KeyWriter& keys) const {
  // The three keys are written together or not at all. The values are those of the record, without
  // widthScale_; 95 widths from code 32 on give /LastChar 126.
  if (record_.widths.empty()) return;
  keys.Int("/FirstChar", record_.firstChar);
  keys.Int("/LastChar", record_.firstChar + std::ssize(record_.widths) - 1);
  keys.Reals("/Widths", record_.widths);
}

int32_t CPDFAnsiFontBase::WriteObject(ObjectWriter& writer) {
  if (replacement_) return replacement_->beginWriting() ? replacement_->WriteObject(writer) : 0;
  // Fills the subset's program and settles its flags, so its descriptor and file are complete only
  // after this.
  if (isSubset()) storeSubset();
  ObjectDict font(writer, GetNumber());
  font.Name("/Type", "/Font");
  font.Name("/Subtype", subtypeOf(record_.type));
  font.Name("/BaseFont", record_.baseFont);
  font.Name("/Name", record_.name);
  if (record_.encoding && !dropsEncoding()) record_.encoding->WriteEntry(font);
  font.Ref("/FontDescriptor", isSubset() ? &subset_->descriptor : record_.descriptor);
  font.Ref("/ToUnicode", toUnicodeToWrite());
  writeWidths(font);
  return font.End();
}

}  // namespace Vidudi
