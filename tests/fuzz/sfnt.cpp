// Opens any bytes as a TrueType font in each mode and writes a subset of what opens.
#include "fontdriver/cmap/cmap.h"
#include "fontdriver/sfnt/truetype.h"

using namespace DRV_FONT;

namespace {

// Uses a font that has been opened and then writes it with the glyphs of 256 codes.
void useAndWrite(CTrueType& program) {
  IGlyphManager& manager = *program.glyphManager();
  for (uint32_t code = 0; code < 256; ++code) {
    // Symbolic fonts have their characters behind a base: with 0xF000, code 65 asks for 0xF041.
    const uint32_t unicode = manager.IsSymbolic().value_or(0) + code;
    const uint16_t glyph = manager.CodeToGlyph(unicode);
    // In CID mode the program gives the glyph a number of its own, and the manager has to get that
    // one.
    manager.AddGlyph(unicode, program.IsCIDMode() ? program.AddGlyph(glyph) : glyph,
                     manager.GetGlyphWidth(glyph), static_cast<uint16_t>(code));
  }
  manager.GlyphToCode(1);
  program.GlyphNameToCode("A");
  const std::vector<uint16_t> codes(256, 65);
  program.ApplyWidths(codes, 0, std::vector<float>{500, 600});
  // What could be opened can be written.
  if (program.WriteFontProgram(u"Family", "Family").empty()) __builtin_trap();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto font = std::make_shared<const FontBytes>(data, data + size);
  // Declared before the loop because one mode holds its address, so it has to outlive the
  // programs.
  TCMapPair cmaps;
  cmaps.encoding = std::make_unique<CIdentityCMap2>();
  cmaps.encoding->SetVertical();
  const SfntOpenOptions modes[] = {
      {},
      {.collectionIndex = 1, .codePage = cpShiftJIS, .cidMode = true},
      {.codePage = cpExtCMap, .cidMode = true, .lenient = true, .cidMap = &cmaps},
  };
  // Each mode gets a fresh program and fresh metrics, so that no state is carried over; the font
  // bytes are shared.
  for (const SfntOpenOptions& mode : modes) {
    TFontMetrics metrics;
    CTrueType program(font, metrics);
    if (program.Open(mode) == 0) useAndWrite(program);
  }
  return 0;
}
