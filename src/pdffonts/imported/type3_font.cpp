/*
 * Keeps a font whose glyphs are content streams, finds the stream and width of a code, and writes
 * the dictionary back. A code leads to a glyph name through the encoding of the base class, and
 * the name leads to a stream through the shared GlyphTable. The widths stay in glyph space in the
 * record; the base class gets the scale to derive its own from them.
 */
#include "pdffonts/imported/type3_font.h"

#include <algorithm>
#include <utility>

#include "objects/core/key_writer.h"

namespace Vidudi {
namespace {

// From glyph space to thousandths of an em.
float scaleOf(const DEDIRO::Matrix& matrix) {
  // A matrix with a scale of 0.001 gives 1. The upper bound keeps a huge matrix within the range
  // of a float.
  return static_cast<float>(std::min(1000 * matrix.scale(), 1e12));
}

}  // namespace

GlyphTable::GlyphTable(std::vector<TGlyphProcedure> glyphs) : procedures(std::move(glyphs)) {
  for (const TGlyphProcedure& glyph : procedures) {
    // The keys are views of the names in procedures, without the slash: "/A" is found as "A".
    // Hence procedures is const and the table cannot be copied.
    if (!glyph.name.empty()) byName[std::string_view(glyph.name.text()).substr(1)] = glyph.content;
  }
}

// The base is built before glyphs_, so scaleOf reads the matrix before the glyphs are moved away.
CPDFType3::CPDFType3(uint32_t handle, TImportedFontRecord record, Type3Glyphs glyphs)
    : CPDFAnsiFontBase(handle, DRV_FONT::FontKind::Type3, std::move(record), scaleOf(glyphs.fontMatrix)),
      glyphs_(std::move(glyphs)) {
  record_.type = ftType3;
  describe(record_.name, record_.descriptor);
}

CPDFStreamObj* CPDFType3::FindGlyphProcedure(uint8_t code) const {
  const auto found = glyphs_.table->byName.find(GetGlyphName(code));
  return found == glyphs_.table->byName.end() ? nullptr : found->second;
}

bool CPDFType3::IsGlyphShared(uint8_t code) const {
  if (!record_.encoding) return false;
  const std::string_view glyph = GetGlyphName(code);
  ptrdiff_t uses = 0;
  for (const CPDFEncoding::Run& run : record_.encoding->differences) {
    uses += std::ranges::count_if(run.names, [&](const TPDFName& name) { return name.Compare(glyph) == 0; });
  }
  // The code's own entry counts as one use, so a second one is needed for sharing.
  return uses > 1;
}

float CPDFType3::GetCharWidth(uint8_t code) const {
  // A code below the first one gives a negative difference, which becomes a huge size_t. One
  // comparison thus refuses both ends: with firstChar 32, code 65 has place 33 and code 31 none.
  const auto place = static_cast<size_t>(code - record_.firstChar);
  if (place < record_.widths.size()) return record_.widths[place];
  return record_.descriptor ? record_.descriptor->missingWidth.value_or(0) : 0;
}

bool CPDFType3::SetCharWidth(uint8_t code, float width) {
  const auto place = static_cast<size_t>(code - record_.firstChar);
  if (place >= record_.widths.size()) return false;
  record_.widths[place] = width;
  // The widths of the base class are derived from the record and must be built again after the
  // change.
  BuildWidthsEx();
  return true;
}

// Its glyphs are all there is to it.
void CPDFType3::ReplaceWith(CPDFFontBase&) { throw DEDIRO::CDrvException(kUnknownError); }

void CPDFType3::VisitParts(const PartVisitor& visit) {
  CPDFAnsiFontBase::VisitParts(visit);
  for (const TGlyphProcedure& glyph : glyphs_.table->procedures) visit(glyph.content);
  visitResources(visit);
}

int32_t CPDFType3::WriteObject(ObjectWriter& writer) {
  const DEDIRO::Matrix& matrix = glyphs_.fontMatrix;
  ObjectDict font(writer, GetNumber());
  font.Name("/Type", "/Font");
  font.Name("/Subtype", "/Type3");
  font.Name("/Name", record_.name);
  font.Reals("/FontBBox", glyphs_.fontBBox);
  font.Reals("/FontMatrix", std::array{matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f},
             kExactDecimals);
  if (record_.encoding) record_.encoding->WriteEntry(font);
  font.Ref("/FontDescriptor", record_.descriptor);
  font.Ref("/ToUnicode", record_.toUnicode);
  {
    // The block closes this dictionary before the next entry of the font is written.
    SubDict procedures = font.Dict("/CharProcs");
    for (const TGlyphProcedure& glyph : glyphs_.table->procedures)
      procedures.Ref(glyph.name.token(), glyph.content);
  }
  writeWidths(font);
  if (glyphs_.haveResources) writeResources(font);
  return font.End();
}

}  // namespace Vidudi
