/*
 * Serves the standard fonts from built-in tables: a name and a style, or a hash, are turned into
 * an index, which selects the row of names, the row of metrics and the column of widths. The
 * constructor copies these into metrics_ and ends in start(), which builds the characters and
 * widths of the codes and runs again when the encoding changes or another font takes over. After
 * ReplaceWith, used codes, numbering and writing go to the replacement, and imposedWidths_ carries
 * the widths between the two. Without a replacement, WriteObject writes a dictionary of names and
 * an encoding.
 */
#include "pdffonts/std14.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <utility>

#include "fontdriver/text/glyph_names.h"
#include "foundation/text/encoding.h"
#include "objects/core/key_writer.h"
#include "pdffonts/font_flags.h"
#include "pdffonts/host_font.h"
#include "pdffonts/symbol_widths.h"

namespace Vidudi {
namespace {

// The rows of kTextWidths have to ascend by `unicode`, because textWidth searches them by halves.
struct TextWidths {
  char16_t unicode;
  std::array<uint16_t, 6> widths;
};
#include "pdffonts/standard_widths.inc"

using DEDIRO::NameHash;
using DRV_FONT::EncodingMap;

// Symbol and ZapfDingbats stand last in the tables, so `index >= kSymbol` means either of them.
constexpr int32_t kSymbol = kFirstSymbolFont;
constexpr uint16_t kFixedWidth = 600;

// The order is part of the logic: for the text fonts index / 4 is the family and index % 4 the
// style, in the order regular, bold, italic, bold italic. A bold row has fsBold in place of
// fsRegular, not both, since find() compares the style as a whole.
constexpr std::array<StandardFontInfo, kStandardFonts> kInfo = {{
    {"Courier", "Courier", u"Courier", fsRegular, "/Cour", "Courier New"},
    {"Courier-Bold", "Courier", u"Courier", fsBold, "/CoBo", "Courier New"},
    {"Courier-Oblique", "Courier", u"Courier", fsRegular | fsItalic, "/CoOb", "Courier New"},
    {"Courier-BoldOblique", "Courier", u"Courier", fsBold | fsItalic, "/CoBO", "Courier New"},
    {"Helvetica", "Helvetica", u"Helvetica", fsRegular, "/Helv", "Arial"},
    {"Helvetica-Bold", "Helvetica", u"Helvetica", fsBold, "/HeBo", "Arial"},
    {"Helvetica-Oblique", "Helvetica", u"Helvetica", fsRegular | fsItalic, "/HeOb", "Arial"},
    {"Helvetica-BoldOblique", "Helvetica", u"Helvetica", fsBold | fsItalic, "/HeBO", "Arial"},
    {"Times-Roman", "Times", u"Times", fsRegular, "/TiRo", "Times New Roman"},
    {"Times-Bold", "Times", u"Times", fsBold, "/TiBo", "Times New Roman"},
    {"Times-Italic", "Times", u"Times", fsRegular | fsItalic, "/TiIt", "Times New Roman"},
    {"Times-BoldItalic", "Times", u"Times", fsBold | fsItalic, "/TiBI", "Times New Roman"},
    {"Symbol", "Symbol", u"Symbol", fsRegular, "/Symb", "Symbol"},
    {"ZapfDingbats", "ZapfDingbats", u"ZapfDingbats", fsRegular, "/ZaDb", "ITC Zapf Dingbats"},
}};

struct MetricsRow {
  uint16_t weight;
  int16_t ascent, descent, capHeight;
  int16_t strikeoutPosition;
  float italicAngle;
  std::array<int16_t, 4> box;
};
// In the order of kInfo. A box is left, bottom, right, top.
constexpr std::array<MetricsRow, kStandardFonts> kMetrics = {{
    {500, 629, -157, 562, 281, 0, {-6, -249, 639, 803}},
    {700, 629, -157, 562, 281, 0, {-88, -249, 697, 811}},
    {500, 629, -157, 562, 281, -12, {-6, -249, 639, 803}},
    {700, 629, -157, 562, 281, -12, {-88, -249, 697, 811}},
    {500, 718, -207, 718, 259, 0, {-166, -225, 1000, 931}},
    {700, 718, -207, 718, 259, 0, {-170, -228, 1003, 962}},
    {500, 718, -207, 718, 259, -12, {-166, -225, 1000, 931}},
    {700, 718, -207, 718, 259, -12, {-170, -228, 1003, 962}},
    {500, 683, -217, 662, 231, 0, {-168, -218, 1000, 898}},
    {700, 683, -217, 676, 238, 0, {-168, -218, 1000, 935}},
    {500, 683, -217, 653, 226, -12, {-169, -217, 1010, 883}},
    {700, 683, -217, 669, 234, -12, {-200, -218, 996, 921}},
    {500, 1010, -293, 717, 258, 0, {-180, -293, 1090, 1010}},
    {500, 820, -143, 677, 338, 0, {-1, -143, 981, 820}},
}};

bool isFixedPitch(int32_t index) { return index < 4; }

// The columns of kTextWidths: Helvetica, Helvetica-Bold (slanted ones are as wide) and the four Times.
size_t columnOf(int32_t index) { return static_cast<size_t>(index < 8 ? (index - 4) % 2 : index - 6); }

uint16_t textWidth(char16_t unicode, size_t column, uint16_t otherwise) {
  const auto place = std::ranges::lower_bound(kTextWidths, unicode, {}, &TextWidths::unicode);
  const bool found = place != kTextWidths.end() && place->unicode == unicode;
  return found ? place->widths[column] : otherwise;
}

// Signs that the lists of characters have with another value, as codes that follow each other.
struct Signs {
  uint8_t first;
  std::u16string_view characters;
};
// A sign gets the code `first` plus its place in the string, so each has to be a single UTF-16
// unit.
constexpr Signs kOtherSymbols[] = {
    {0x44, u"Δ"}, {0x57, u"Ω"},          {0x6D, u"μ"}, {0xBD, u"⏐⎯"}, {0xD4, u"™"},
    {0xE1, u"⟨"}, {0xE6, u"⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪"}, {0xF1, u"⟩"}, {0xF4, u"⎮"},  {0xF6, u"⎞⎟⎠⎤⎥⎦⎫⎬⎭"},
};
// Fourteen brackets, thus the codes 0x80 to 0x8D.
constexpr Signs kOtherDingbats[] = {{0x80, u"❨❩❪❫❬❭❮❯❰❱❲❳❴❵"}};

EncodingMap dingbats() {
  EncodingMap characters{};
  DRV_FONT::InitCodePageMap(cpDingbats, 0, characters);
  return characters;
}

// The regular list comes first, then the runs of other signs. In Symbol, ⎝ is the third of the run
// at 0xE6 and gets 0xE6 + 2 = 0xE8.
std::optional<uint8_t> findSign(const EncodingMap& characters, std::span<const Signs> others, char16_t sign) {
  const auto place = std::ranges::find(characters, sign);
  if (place != characters.end()) return static_cast<uint8_t>(place - characters.begin());
  for (const Signs& signs : others) {
    const size_t index = signs.characters.find(sign);
    if (index != signs.characters.npos) return static_cast<uint8_t>(signs.first + index);
  }
  return std::nullopt;
}

// The place of a character in kSymbolCharacters is its code. A name without a character, or with
// one that is not in the list, gives 0.
char16_t symbolNameToCode(std::string_view name) {
  const char16_t character = DRV_FONT::GlyphNameToUnicode(name);
  const auto* place = std::ranges::find(kSymbolCharacters, character);
  const bool found = character != 0 && place != kSymbolCharacters.end();
  return found ? static_cast<char16_t>(place - kSymbolCharacters.begin()) : u'\0';
}

bool takesCodePage(int32_t codePage) {
  return codePage == cp1252 || codePage == cpSymbol || codePage == cpMacRoman || codePage == cpAdobeStd ||
         codePage == cpPDFDocEnc;
}
// Narrower than takesCodePage: the constructor accepts more pages for a text font than a lookup by
// name does.
bool isLatinCodePage(int32_t codePage) { return codePage == cp1252 || codePage == cpMacRoman; }

// `matchesName` and `matchesFamily` test a row of the table.
template <class MatchesName, class MatchesFamily>
int32_t find(uint32_t style, int32_t selMode, MatchesName matchesName, MatchesFamily matchesFamily) {
  // Any weight is reduced to the two that the table has: 700 with fsItalic becomes fsBold |
  // fsItalic, the fourth row of a family.
  const uint32_t row = DRV_FONT::weightOf(style) > 600 ? fsBold : fsRegular;
  for (int32_t index = 0; index < kStandardFonts; ++index) {
    const StandardFontInfo& font = kInfo[static_cast<size_t>(index)];
    if (selMode != smFamilyName) {
      // A full name settles the style already, so the requested one is not compared.
      if (matchesName(font)) return index;
    } else if (matchesFamily(font) && (index >= kSymbol || font.style == (row | (style & fsItalic)))) {
      return index;
    }
  }
  return -1;
}

}  // namespace

const StandardFontInfo& GetStdFontInfo(int32_t index) { return kInfo.at(static_cast<size_t>(index)); }

// "/Arial,Bold" is found at index 5: 5 / 4 = 1 is Arial and 5 % 4 = 1 is ",Bold". The rest after
// the family has to equal the style exactly, so "/ArialMT" gives -1.
int32_t FindStdFontIndexByName(const TPDFName& baseFont) {
  static constexpr std::string_view kWindowsFamilies[] = {"CourierNew", "Arial", "TimesNewRoman"};
  static constexpr std::string_view kWindowsStyles[] = {"", ",Bold", ",Italic", ",BoldItalic"};
  if (baseFont.empty()) return -1;
  const std::string_view name = std::string_view(baseFont.text()).substr(1);
  for (int32_t index = 0; index < kStandardFonts; ++index) {
    if (name == GetStdFontInfo(index).name) return index;
    // The symbol fonts have no Windows name here, and 12 / 4 would reach past the three families.
    if (index >= kSymbol) continue;
    const std::string_view family = kWindowsFamilies[index / 4];
    if (name.starts_with(family) && name.substr(family.size()) == kWindowsStyles[index % 4]) return index;
  }
  return -1;
}

std::array<uint16_t, 256> GetStdFontWidths(int32_t index, int32_t codePage, const EncodingMap& characters) {
  // The symbol fonts have fixed widths for their own codes; code page and characters play no part.
  if (index == kSymbol) return kSymbolWidths;
  if (index > kSymbol) return kDingbatsWidths;
  std::array<uint16_t, 256> widths;
  widths.fill(kFixedWidth);
  if (isFixedPitch(index)) return widths;
  const size_t column = columnOf(index);
  // The width of codes whose character is not in the table: that of a bullet for code page 1252,
  // else that of a space.
  const uint16_t otherwise = textWidth(codePage == cp1252 ? u'\u2022' : u' ', column, 0);
  std::ranges::transform(characters, widths.begin(),
                         [&](char16_t unicode) { return textWidth(unicode, column, otherwise); });
  return widths;
}

// Their glyphs are known by the codes of their own encodings.
std::array<uint16_t, 256> GetSymbolFontWidths(int32_t index, const CPDFEncoding& encoding) {
  // The map holds codes of the font instead of characters. If a difference puts /alpha at 0x41,
  // the entry becomes 0x61, the code of alpha in Symbol, and 0x41 gets the width stored for 0x61.
  const bool isSymbol = index == kSymbol;
  EncodingMap codes{};
  DRV_FONT::InitCodePageMap(cpSymbol, 0, codes);
  encoding.ApplyDifferences(codes, [isSymbol](std::string_view name) {
    return isSymbol ? symbolNameToCode(name) : char16_t{DRV_FONT::ZapfDingbatsNameToCode(name)};
  });
  const std::array<uint16_t, 256>& own = isSymbol ? kSymbolWidths : kDingbatsWidths;
  std::array<uint16_t, 256> widths;
  std::ranges::transform(codes, widths.begin(), [&](char16_t code) { return own[code & 0xFF]; });
  return widths;
}

int32_t CPDFStdFntHdlr::FindStdFontA(std::string_view name, uint32_t style, int32_t codePage,
                                     int32_t selMode) const {
  if (!useStdFonts_ || codePage == cpGlyphIndexes) return -1;
  const int32_t index = find(
      style, selMode, [&](const auto& font) { return name == font.name; },
      [&](const auto& font) { return name == font.family; });
  // Symbol fonts are accepted for other code pages too, as they bring their own codes. A failed
  // search is -1 on either branch.
  return index >= kSymbol || isLatinCodePage(codePage) ? index : -1;
}

int32_t CPDFStdFntHdlr::FindStdFontW(std::u16string_view name, uint32_t style, int32_t codePage,
                                     int32_t selMode) const {
  return FindStdFontA(DEDIRO::UnicodeToAnsi(name), style, codePage, selMode);
}

int32_t CPDFStdFntHdlr::FindStdFontByHash(NameHash mode, uint32_t hash, uint32_t style, int32_t codePage,
                                          int32_t selMode) const {
  if (!useStdFonts_ || codePage == cpGlyphIndexes) return -1;
  const auto hashOf = [mode](const char* name) {
    // The hashes of the rows are computed during the search, and `mode` picks the one to compare.
    return DEDIRO::CalcNameHashes(name)[static_cast<size_t>(mode)];
  };
  const int32_t index = find(
      style, selMode, [&](const auto& font) { return hashOf(font.name) == hash; },
      [&](const auto& font) { return hashOf(font.family) == hash; });
  return index >= kSymbol || selMode == smFamilyName || isLatinCodePage(codePage) ? index : -1;
}

CPDFStdFont::CPDFStdFont(uint32_t handle, int32_t index, uint32_t style, int32_t codePage)
    : IFont(handle, DRV_FONT::FontKind::StdFont), index_(index) {
  // Has to come before the tables are read, since kMetrics is indexed without a check.
  if (index < 0 || index >= kStandardFonts) throw DEDIRO::CDrvException(kUnknownConstant);
  if (!takesCodePage(codePage)) throw DEDIRO::CDrvException(kNoUnicodeInType1);
  const MetricsRow& row = kMetrics[static_cast<size_t>(index)];
  const StandardFontInfo& info = GetStdFontInfo(index);
  metrics_.ascent = row.ascent;
  metrics_.descent = row.descent;
  metrics_.capHeight = row.capHeight;
  metrics_.underlinePosition = -100;
  metrics_.underlineThickness = metrics_.strikeoutSize = 50;
  metrics_.strikeoutPosition = row.strikeoutPosition;
  metrics_.italicAngle = row.italicAngle;
  metrics_.fixedPitch = isFixedPitch(index);
  metrics_.weight = row.weight;
  metrics_.fontBBox = row.box;
  // The full height of the box: for Helvetica 931 + 225 = 1156.
  metrics_.lineHeight = static_cast<uint16_t>(row.box[3] - row.box[1]);
  metrics_.firstChar = 32;
  metrics_.lastChar = 255;
  metrics_.fileStyle = info.style;
  // An explicit style is kept even where the row has another; fileStyle keeps that of the row.
  metrics_.style = style == FontSource::kOwnStyle ? info.style : style;
  const std::u16string family = info.familyUnicode;
  setNames(info.name, {&family, 1});
  if (index >= kSymbol) codePage = cpSymbol;
  // For a text font cpSymbol asks for its built-in encoding, which is Adobe Standard. The font
  // stays registered under cpSymbol all the same.
  const bool hasLatinCodes = codePage == cpSymbol && index < kSymbol;  // the own codes of a text font
  start(codePage, hasLatinCodes ? cpAdobeStd : codePage);
}

void CPDFStdFont::start(int32_t asked, int32_t codePage) {
  EncodingMap encoding{};
  DRV_FONT::InitCodePageMap(codePage, 0xF000, encoding);
  // The no-break space of WinAnsi, and below that of Mac Roman at 0xCA, is treated as a plain
  // space and so gets its width.
  if (codePage == cp1252) encoding[0xA0] = u' ';
  if (codePage == cpMacRoman) encoding[0xCA] = u' ';
  metrics_.symbolic = index_ >= kSymbol;
  // Before the widths are looked up, so that they follow the changed characters.
  if (importedEncoding_) importedEncoding_->ApplyDifferences(encoding, DRV_FONT::GlyphNameToUnicode);
  auto widths = GetStdFontWidths(index_, codePage, encoding);
  // The widths from GetStdFontWidths ignore the map, so for symbol fonts the differences have to
  // be resolved by code.
  if (importedEncoding_ && index_ >= kSymbol) widths = GetSymbolFontWidths(index_, *importedEncoding_);
  metrics_.missingWidth = widths[' '];
  startSingleByteFont(asked, codePage, encoding, widths, replacement_ != nullptr);
  // PDF has no predefined name for PDFDocEncoding in a font, so the file needs an encoding object.
  // One that was set from outside takes precedence.
  if (codePage == cpPDFDocEnc && !encoding_) {
    ownEncoding_ = CPDFEncoding::PDFDoc();
    encoding_ = ownEncoding_.get();
  }
}

uint32_t CPDFStdFont::GetFlags() const {
  // Goes by the page in effect: Helvetica asked for with cpSymbol runs on cpAdobeStd and counts as
  // symbolic.
  const bool hasOwnCodes = GetBaseCodePage() == cpSymbol || GetBaseCodePage() == cpAdobeStd;
  return FlagsOf(metrics_) | (hasOwnCodes ? kFontSymbolic : kFontNonsymbolic);
}

void CPDFStdFont::InitEncoding(DEDIRO::CBaseObject& pdfDocEncoding) {
  isFormFont_ = true;
  if (GetResName().empty()) SetResName(GetStdFontInfo(index_).formName);
  // Symbol fonts keep their own codes in forms and get just the resource name.
  if (index_ >= kSymbol) return;
  // Redirected before ownEncoding_ is released, as it may point there. Being set, it also keeps
  // start() from making another one.
  encoding_ = &pdfDocEncoding;
  importedEncoding_ = nullptr;
  ownEncoding_.reset();
  start(GetCodePage(), cpPDFDocEnc);
}

void CPDFStdFont::SetEncoding(CPDFEncoding& encoding) {
  HideFromLookup();
  encoding_ = &encoding;
  importedEncoding_ = &encoding;
  // Differences can name codes below 32, where the constructor let the font begin.
  metrics_.firstChar = 0;
  start(GetCodePage(), GetBaseCodePage());
}

std::unique_ptr<CPDFEncoding> CPDFStdFont::encodingOfCodePage() const {
  const int32_t page = GetBaseCodePage();
  return page == cpPDFDocEnc ? CPDFEncoding::PDFDoc() : std::make_unique<CPDFEncoding>(baseEncodingOf(page));
}

// The order matters. The other font needs its encoding before widths can be imposed on its glyphs,
// and replacement_ has to be set when start() runs, which passes that on. ResetUsedGlyphs comes
// last because it works on imposedWidths_ and may change the entries of code 0 and the space.
void CPDFStdFont::ReplaceWith(CPDFFontBase& font) {
  font.SetInUse();
  font.HideFromLookup();
  // A temporary encoding lives until this call returns, so the other font must not keep the
  // pointer.
  font.ApplyPDFEncoding(
      importedEncoding_ ? importedEncoding_ : encodingOfCodePage().get(),
      {.isSymbolic = IsSymbolic(), .hasControlCodes = GetBaseCodePage() == cpMacRoman && !importedEncoding_});
  replacement_ = &font;
  hasUsedCodes_ = false;
  start(GetCodePage(), GetBaseCodePage());
  imposedWidths_.assign(GetWidths().begin(), GetWidths().end());
  font.ResetUsedGlyphs(imposedWidths_);
}

uint8_t CPDFStdFont::SignToCode(char16_t sign) {
  static const EncodingMap kDingbats = dingbats();
  // With an imported encoding the codes no longer follow the built-in lists, so the base class has
  // to search.
  if (importedEncoding_) return IFont::SignToCode(sign);
  const auto code = index_ == kSymbol ? findSign(kSymbolCharacters, kOtherSymbols, sign)
                                      : findSign(kDingbats, kOtherDingbats, sign);
  if (code) return *code;
  AddMissingChar(sign);
  return '?';
}

bool CPDFStdFont::AddCode(uint8_t code) {
  const char c = static_cast<char>(code);
  if (!replacement_) return true;
  hasUsedCodes_ = true;
  // Marks the code as used in the other font and fits the glyph to the width. It throws if the
  // glyph is missing or the width cannot be had. A CFF program keeps its own width up to a
  // difference of 5: if 556 is wanted and the glyph has 553, the entry becomes 553.
  replacement_->GetCharWidths(imposedWidths_, {&c, 1});
  return true;
}

uint32_t CPDFStdFont::AssignNumber(uint32_t next, bool defer, bool assign) {
  if (!replacement_) return CBaseObject::AssignNumber(next, defer, assign);
  // If no code was reported since the replacement, it is unknown what the text uses, so all codes
  // with a width are taken, without those that fail. The exchange makes this happen once, even if
  // numbers are assigned repeatedly.
  if (!std::exchange(hasUsedCodes_, true)) replacement_->GetAllCharWidths(imposedWidths_);
  return shareNumber(*replacement_, next, defer, assign);
}

void CPDFStdFont::VisitParts(const PartVisitor& visit) {
  // Without a replacement encoding_ may be null here, so a visitor has to accept that.
  replacement_ ? replacement_->VisitParts(visit) : visit(encoding_);
}

int32_t CPDFStdFont::WriteObject(ObjectWriter& writer) {
  // Both fonts share one object number, so the object may be written once; beginWriting() decides,
  // and 0 means that nothing was written.
  if (replacement_) return replacement_->beginWriting() ? replacement_->WriteObject(writer) : 0;
  ObjectDict font(writer, GetNumber());
  font.Name("/Type", "/Font");
  font.Name("/Subtype", "/Type1");
  if (isFormFont_) font.Name("/Name", GetResName());
  font.Name("/BaseFont", "/" + GetBaseFont());
  // An encoding object takes precedence over a name. With neither, as for Symbol, the entry is
  // left out and a viewer uses the encoding built into the font.
  if (encoding_) {
    font.Ref("/Encoding", encoding_);
  } else if (GetCodePage() == cp1252) {
    font.Name("/Encoding", "/WinAnsiEncoding");
  } else if (GetCodePage() == cpMacRoman) {
    font.Name("/Encoding", "/MacRomanEncoding");
  }
  return font.End();
}

}  // namespace Vidudi
