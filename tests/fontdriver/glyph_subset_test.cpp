#include "fontdriver/sfnt/glyph_subset.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <vector>

using namespace DRV_FONT;

namespace {

// Each glyph is composed of the glyphs that it lists; one that lists none is empty.
struct Composites {
  explicit Composites(const std::vector<std::vector<uint16_t>>& glyphs) {
    constexpr uint32_t kMoreComponents = 0x20;
    loca.u32(0);
    for (const std::vector<uint16_t>& parts : glyphs) {
      for (size_t i = 0; i < 5 && !parts.empty(); ++i) glyf.u16(i == 0 ? 0xFFFF : 0);
      for (const uint16_t& part : parts) {
        for (uint32_t field : {&part == &parts.back() ? 0 : kMoreComponents, uint32_t{part}, 0u})
          glyf.u16(field);
      }
      loca.u32(static_cast<uint32_t>(glyf.size()));
    }
    table = GlyfTable(glyf.data(), loca.data(), false, static_cast<uint16_t>(glyphs.size()));
  }

  DEDIRO::ByteWriter glyf, loca;
  GlyfTable table;
};

TEST(GlyphSubset, AGlyphThatClosesARingOfCompositesLosesItsContours) {
  const Composites font({{1, 1, 2}, {3}, {1, 0}, {}});
  GlyphSubset subset;
  subset.add(font.table, 0);
  const std::vector<uint8_t> loca = subset.loca(false);
  const GlyfTable written(subset.outlines(), loca, false, 4);
  const auto isComposite = [&](uint16_t glyph) { return written.glyph(*subset.find(glyph))[0] == 0xFF; };
  EXPECT_TRUE(isComposite(0));
  EXPECT_TRUE(isComposite(1)) << "it comes twice, but not inside itself";
  EXPECT_FALSE(isComposite(2));
}

}  // namespace
