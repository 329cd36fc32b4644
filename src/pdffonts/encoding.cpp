/*
 * Maps the codes of one-byte fonts to glyph names and writes the result as a font's /Encoding. An
 * encoding is a base plus runs of names that override it: Add extends the runs, and GlyphName
 * searches them before it turns to the base. The first difference changes what WriteEntry writes,
 * from the name of the base to a reference, so the differences must be complete before fonts are
 * written.
 */
#include "pdffonts/encoding.h"

#include <array>

#include "fontdriver/font_types.h"
#include "fontdriver/text/code_pages.h"
#include "fontdriver/text/glyph_names.h"
#include "objects/core/key_writer.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

// Characters for which the list of glyph names has another name first.
constexpr std::pair<char16_t, std::string_view> kNames[] = {
    {0x0020, "space"},  {0x007C, "bar"},    {0x00A0, "space"},
    {0x00AD, "hyphen"}, {0x00AF, "macron"}, {0x00B5, "mu"},
};

}  // namespace

std::string_view EncodingGlyphName(char16_t character) {
  for (const auto& [known, name] : kNames) {
    if (known == character) return name;
  }
  return DRV_FONT::UnicodeToGlyphName(character);
}

int32_t BaseEncodingToCodePage(BaseEncoding base) {
  return base == BaseEncoding::WinAnsi ? cp1252 : base == BaseEncoding::MacRoman ? cpMacRoman : cpAdobeStd;
}

BaseEncoding baseEncodingOf(int32_t codePage) {
  if (codePage == cp1252) return BaseEncoding::WinAnsi;
  return codePage == cpMacRoman ? BaseEncoding::MacRoman : BaseEncoding::None;
}

// Without a base the differences are those from StandardEncoding.
std::unique_ptr<CPDFEncoding> CPDFEncoding::PDFDoc() {
  auto encoding = std::make_unique<CPDFEncoding>();
  DRV_FONT::EncodingMap characters{};
  DRV_FONT::InitCodePageMap(cpPDFDocEnc, 0, characters);
  for (int code = 0x18; code <= 0xFF; ++code) {
    const auto byte = static_cast<uint8_t>(code);
    const std::string_view standard = DRV_FONT::StdEncodingGlyphName(byte);
    // A code is skipped only when both encodings leave it empty. Where StandardEncoding alone has
    // a glyph, .notdef must be written to hide it. Code 0x41 is "A" in both and needs no entry,
    // while 0x27 differs (quotesingle, not quoteright).
    if (characters[byte] == 0 && standard.empty()) continue;
    const std::string_view name = EncodingGlyphName(characters[byte]);  // .notdef for none
    if (name != standard) encoding->Add(byte, name);
  }
  return encoding;
}

void CPDFEncoding::Add(uint8_t code, std::string_view name) {
  // A run goes on only while codes follow each other. One that starts at 0x18 and has 8 names ends
  // before 0x20, so code 0x27 opens a new run.
  if (differences.empty() || differences.back().firstCode + differences.back().names.size() != code) {
    differences.push_back({code, {}});
  }
  differences.back().names.emplace_back(name, TPDFName::Form::UTF8);
}

std::string_view CPDFEncoding::BaseName() const {
  return base == BaseEncoding::None ? std::string_view() : kBaseEncodings[static_cast<size_t>(base)];
}

std::string_view CPDFEncoding::GlyphName(uint8_t code) const {
  // Searched from the back, so that a later run wins over an earlier one for the same code.
  for (auto run = differences.rbegin(); run != differences.rend(); ++run) {
    // A code below the run gives a negative difference, which becomes a huge size_t and fails the
    // size test as well.
    const auto place = static_cast<size_t>(code - run->firstCode);
    if (place >= run->names.size() || run->names[place].empty()) continue;
    return std::string_view(run->names[place].text()).substr(1);
  }
  if (base != BaseEncoding::WinAnsi && base != BaseEncoding::MacRoman) return {};
  DRV_FONT::EncodingMap characters{};
  DRV_FONT::InitCodePageMap(BaseEncodingToCodePage(base), 0, characters);
  return characters[code] != 0 ? EncodingGlyphName(characters[code]) : std::string_view();
}

void CPDFEncoding::WriteEntry(KeyWriter& font) const {
  IsObject() ? font.Ref("/Encoding", this) : font.Name("/Encoding", BaseName());
}

int32_t CPDFEncoding::WriteObject(ObjectWriter& writer) {
  ObjectDict encoding(writer, GetNumber());
  encoding.Name("/Type", "/Encoding");
  encoding.Name("/BaseEncoding", BaseName());
  if (!differences.empty()) {
    DEDIRO::CStream& out = encoding.Raw("/Differences");
    char separator = '[';
    for (const Run& run : differences) {
      // The first run is preceded by the bracket, later ones by a space, without which the number
      // would become part of the name before it: "[24/breve/caron 39/quotesingle]".
      out.Write({&separator, 1});
      out.Printf("%d", run.firstCode);
      for (const TPDFName& name : run.names) name.Write(out);
      separator = ' ';
    }
    out.Write("]");
  }
  return encoding.End();
}

}  // namespace Vidudi
