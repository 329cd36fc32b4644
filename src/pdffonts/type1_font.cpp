/*
 * Loads a Type 1 program and hands it to the common font base as a font with one byte a code. The
 * constructor checks the file and the code page, lets `program_` build the glyph manager and the
 * metrics, and only then sets up the encoding. The base later asks for characters and for the font
 * file through the overrides, which read the same `program_`.
 */
#include "pdffonts/type1_font.h"

#include "fontdriver/text/glyph_names.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

// Whatever is no sfnt font is taken for a Type 1 font, so this may be any file. It is no fatal error.
constexpr int32_t kNoFont = withType(E_FILE_ERROR, kUnknownFontFormat);

}  // namespace

bool CPDFType1::TakesCodePage(int32_t codePage) {
  return (codePage >= 0 && codePage <= cp874) || codePage == cpMacRoman || codePage == cpAdobeStd ||
         codePage == cpPDFDocEnc;
}

CPDFType1::CPDFType1(uint32_t handle, const FontSource& source)
    : CPDFFontBase(handle, DRV_FONT::FontKind::Type1, source) {
  DRV_FONT::TType1Header header;
  const int32_t parsed = DRV_FONT::CType1Program::Parse(*source.data, header);
  // A failed read becomes the milder `kNoFont`; other results pass unchanged.
  throwIfFailed(parsed == kReadFailed ? kNoFont : parsed);
  if (source.cmaps || !TakesCodePage(source.codePage)) throw DEDIRO::CDrvException(kNoUnicodeInType1);
  // A dingbats font is a symbol font whatever code page was asked for.
  const int32_t codePage = header.isDingbats ? int32_t{cpSymbol} : source.codePage;
  const bool isSymbolUse = codePage == cpSymbol;

  metrics_.firstChar = 32;
  metrics_.lastChar = 255;
  program_.SetBuffer(source.data);
  throwIfFailed(program_.FindHeader());
  throwIfFailed(program_.ParseFontDict(metrics_));
  std::unique_ptr<DRV_FONT::IGlyphManager> manager;
  throwIfFailed(program_.CreateGlyphManager(manager, isSymbolUse));
  glyphManager_ = std::move(manager);
  program_.GetMetrics(metrics_);
  // Must stand before the next line, which replaces the program's own answer with the way the font
  // is used.
  if (isSymbolUse && !metrics_.symbolic) throw DEDIRO::CDrvException(kNoSymbolEncoding);
  metrics_.symbolic = isSymbolUse;  // a font with an encoding of its own still has characters
  setNames(header.postScriptName, {&header.familyName, 1});
  // Only cp1252 can do without embedding.
  embedded_ = source.embed || codePage != cp1252;

  DRV_FONT::EncodingMap encoding{};
  DRV_FONT::InitCodePageMap(codePage, 0, encoding);
  if (!isSymbolUse) glyphManager_->SetMapsCharacters();
  glyphManager_->SetDefaultGlyphByCode(encoding[0]);
  metrics_.missingWidth = glyphManager_->GetGlyphWidth(glyphManager_->defaultGlyph());
  startSimpleFont(codePage, encoding);
  finishLoading(header.style & ~uint32_t{DRV_FONT::kBoldBit});
}

// Unless it was loaded as a symbol font, the program finds its glyphs by their characters.
void CPDFType1::applyBuiltInEncoding(DRV_FONT::EncodingMap& characters) const {
  if (IsSymbolic()) return;
  const std::vector<std::string>& names = program_.encoding().names;
  for (size_t code = 0; code < characters.size(); ++code) {
    const std::string_view name =
        code < names.size() ? names[code] : DRV_FONT::StdEncodingGlyphName(static_cast<uint8_t>(code));
    characters[code] = name.empty() ? char16_t{0} : characterOf(name);
  }
}

CPDFFontBase::FontFile CPDFType1::makeFontFile() {
  DEDIRO::CStream out(65536);
  uint32_t length1 = 0, length2 = 0;
  throwIfFailed(program_.WriteFontFile(out, length1, length2));
  const auto bytes = out.Contents();
  // Length3 is 0 because only two parts are written.
  return {{bytes.begin(), bytes.end()}, {{"/Length1", length1}, {"/Length2", length2}, {"/Length3", 0}}, {}};
}

}  // namespace Vidudi
