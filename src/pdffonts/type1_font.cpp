#include "pdffonts/type1_font.h"

#include "pdffonts/std14.h"

namespace Vidudi {
namespace {

bool takesCodePage(int32_t codePage) {
  return (codePage >= 0 && codePage <= cp874) || codePage == cpMacRoman || codePage == cpAdobeStd ||
         codePage == cpPDFDocEnc;
}

void check(int32_t code) {
  if (code < 0) throw DEDIRO::CDrvException(code);
}

}  // namespace

CPDFType1::CPDFType1(uint32_t handle, const FontSource& source)
    : CPDFFontBase(handle, DRV_FONT::FontKind::Type1, source) {
  if (source.cmaps || !takesCodePage(source.codePage)) throw DEDIRO::CDrvException(kNoUnicodeInType1);
  DRV_FONT::TType1Header header;
  check(DRV_FONT::CType1Program::Parse(*source.data, header));
  const int32_t codePage = header.isDingbats ? int32_t{cpSymbol} : source.codePage;
  const bool isSymbolUse = codePage == cpSymbol;

  metrics_.firstChar = 32;
  metrics_.lastChar = 255;
  program_.SetBuffer(source.data);
  check(program_.FindHeader());
  check(program_.ParseFontDict(metrics_));
  std::unique_ptr<DRV_FONT::IGlyphManager> manager;
  check(program_.CreateGlyphManager(manager, isSymbolUse));
  glyphManager_ = std::move(manager);
  program_.GetMetrics(metrics_);
  if (isSymbolUse && !metrics_.symbolic) throw DEDIRO::CDrvException(kNoSymbolEncoding);
  metrics_.symbolic = isSymbolUse;  // a font with an encoding of its own still has characters
  setNames(header.postScriptName, {&header.familyName, 1});
  embedded_ = source.embed || codePage != cp1252;

  DRV_FONT::EncodingMap encoding{};
  DRV_FONT::InitCodePageMap(codePage, 0, encoding);
  if (codePage == cp1252) encoding[0xA0] = u' ';
  if (codePage == cpMacRoman) encoding[0xCA] = u' ';
  glyphManager_->SetDefaultGlyphByCode(encoding[0]);
  metrics_.missingWidth = glyphManager_->GetGlyphWidth(glyphManager_->defaultGlyph());
  startSimpleFont(codePage, encoding);
  finishLoading(header.style & ~uint32_t{DRV_FONT::kBoldBit});
}

CPDFFontBase::FontFile CPDFType1::makeFontFile() {
  DEDIRO::CStream out(65536);
  uint32_t length1 = 0, length2 = 0;
  check(program_.WriteFontFile(out, length1, length2));
  const auto bytes = out.Contents();
  return {{bytes.begin(), bytes.end()}, {{"/Length1", length1}, {"/Length2", length2}, {"/Length3", 0}}, {}};
}

}  // namespace Vidudi
