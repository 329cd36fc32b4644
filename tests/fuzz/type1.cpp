// A Type 1 font, first as a file, then with the part behind "eexec" taken as plain text: the encryption would
// hide it from the fuzzer.
#include <algorithm>
#include <memory>
#include <string_view>

#include "fontdriver/type1/type1_file.h"
#include "fontdriver/type1/type1_program.h"
#include "foundation/stream.h"

using namespace DRV_FONT;

// Takes one font from its header to the written file and gives up at the first step that refuses.
// The order is fixed: the dictionary can be read once the header is found.
static void load(std::vector<uint8_t> font) {
  TType1Header header;
  CType1Program::Parse(font, header);

  CType1Program program;
  program.SetBuffer(std::make_shared<const FontBytes>(std::move(font)));
  if (program.FindHeader() < 0) return;
  TFontMetrics metrics;
  std::unique_ptr<IGlyphManager> manager;
  // ParseFontDict has to come first, since it fills the metrics whose symbolic flag the glyph
  // manager needs.
  if (program.ParseFontDict(metrics) < 0 || program.CreateGlyphManager(manager, metrics.symbolic) < 0) return;
  program.GetMetrics(metrics);
  for (const TType1Glyph& glyph : program.glyphs()) {
    const uint16_t index = manager->CodeToGlyph(program.MapGlyphName(glyph.name));
    // The sum is cut to 16 bits, so a width of 65500 becomes 64.
    manager->SetGlyphWidth(index, static_cast<uint16_t>(manager->GetGlyphWidth(index) + 100));
  }
  DEDIRO::CStream out(0);
  uint32_t length1, length2;
  program.WriteCharSet(out);
  program.WriteFontFile(out, length1, length2);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::vector<uint8_t> font(data, data + size);
  load(font);

  const size_t eexec = std::string_view(reinterpret_cast<const char*>(data), size).find("eexec\n");
  if (eexec == std::string_view::npos) return 0;
  std::vector<uint8_t> encrypted = font;
  // The 6 skips "eexec" and its line feed. What follows is encrypted here, so that the decryption
  // while loading gives back the bytes of the input.
  encryptType1(std::span(encrypted).subspan(eexec + 6), kEexecKey);
  load(std::move(encrypted));
  return 0;
}
