// Reads a CFF program, asks everything about it and embeds a subset, which must be readable again.
#include <algorithm>
#include <cstdlib>
#include <memory>

#include "fontdriver/cff/cff_program.h"

using namespace DRV_FONT;

namespace {

// Turns a CDrvException into false, so that one refused call does not keep the others from
// running. Other exceptions pass through.
template <class Action>
bool succeeds(const Action& action) {
  try {
    action();
    return true;
  } catch (const DEDIRO::CDrvException&) {
    return false;
  }
}

void checkSubset(const CCFFProgram& program, bool asCIDFont, bool keepCIDs) {
  std::vector<uint8_t> file;
  if (!succeeds([&] { file = program.WriteCFFSubset({}, asCIDFont, keepCIDs); })) return;
  // Not wrapped in succeeds: a subset that could be written but not read again throws out of the
  // target and ends the run.
  const CCFFProgram subset(std::make_shared<const FontBytes>(std::move(file)));
  if (subset.numGlyphs() == 0 || subset.numGlyphs() > program.subsetGlyphs().size()) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::optional<TCFFCIDInfo> info;
  CCFFProgram::GetCIDSystemInfo({data, size}, info);
  succeeds([&] { CCFFProgram::ReadFontName({data, size}); });

  std::unique_ptr<CCFFProgram> program;
  if (!succeeds([&] {
        program = std::make_unique<CCFFProgram>(std::make_shared<const FontBytes>(data, data + size));
      }))
    return 0;
  // The limit of 16 glyphs keeps a run short for fonts with many glyphs.
  const uint16_t count = std::min<uint16_t>(program->numGlyphs(), 16);
  for (uint16_t i = 0; i < count; ++i) {
    CGlyphPath path;
    succeeds([&] { program->BuildOutline(i, path); });
    succeeds([&] { program->GetGlyphWidth(i); });
    succeeds([&] { program->AddSubsetGlyph(i, i); });
  }
  if (!program->IsCIDKeyed()) {
    const auto manager = program->CreateGlyphManager();
    for (uint32_t code : {0u, 65u, 0xF001u}) manager->CodeToGlyph(code);
  }
  // The size is asked for here because AddSubsetGlyph may have refused some of the glyphs.
  for (size_t i = 0; i < program->subsetGlyphs().size(); ++i)
    succeeds([&] { program->SetGlyphWidth(i, 500); });
  program->WriteCharSet();

  // With nothing chosen, checkSubset would abort for whatever it read back: a glyph count is
  // either 0 or above the 0 glyphs chosen.
  if (program->subsetGlyphs().empty()) return 0;
  // The plain form is tried only for fonts that are not CID-keyed; the CID form is tried for both
  // kinds, without and with the CIDs kept.
  if (!program->IsCIDKeyed()) checkSubset(*program, false, false);
  checkSubset(*program, true, false);
  checkSubset(*program, true, true);
  return 0;
}
