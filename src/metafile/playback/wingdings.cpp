/*
 * Translates Wingdings codes into ZapfDingbats codes by way of Unicode. The table is built at the
 * first call of DingbatOf, which looks up the signs of kSigns in the dingbats code page; after
 * that a call only reads it.
 */
#include "metafile/playback/wingdings.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "fontdriver/text/code_pages.h"
#include "public/constants.h"

namespace Vidudi::emf {
namespace {

// Signs whose codes follow each other.
struct Signs {
  // The code of the first sign; those after it count up by one, so a run must not pass 0xFF.
  uint8_t first;
  std::u16string_view characters;
};
constexpr Signs kSigns[] = {
    {0x20, u" ✏✂✁"},        {0x28, u"☎✆✉✉"},       {0x3E, u"✇✍"},
    {0x41, u"✌"},           {0x46, u"☞"},          {0x51, u"✈"},
    {0x54, u"❄"},           {0x56, u"✞✞✞✠✡"},      {0x6C, u"●❍■❏❐❑❒◆◆◆❖◆✖"},
    {0x7D, u"❝❞"},          {0x81, u"①②③④⑤⑥⑦⑧⑨⑩"}, {0x8C, u"❶❷❸❹❺❻❼❽❾❿"},
    {0x9E, u"●●■❍❍❍❍❍❍■❏"}, {0xAA, u"✦★✶✴✹✵"},     {0xB5, u"✪✰"},
    {0xD8, u"➢"},           {0xDC, u"➲"},          {0xE0, u"→"},
    {0xE4, u"➚"},           {0xE6, u"➘"},          {0xE8, u"➔"},
    {0xF0, u"➪"},           {0xFB, u"✘✔✘✔"},
};

std::array<uint8_t, 256> makeTable() {
  DRV_FONT::EncodingMap dingbats{};
  DRV_FONT::InitCodePageMap(cpDingbats, 0, dingbats);
  const auto codeOf = [&](char16_t sign) {
    // Each sign has to be in the code page: for a missing one the search ends behind the map, and
    // the result is no code of that sign.
    return static_cast<uint8_t>(std::ranges::find(dingbats, sign) - dingbats.begin());
  };
  std::array<uint8_t, 256> table;
  // Has to come before the runs, which then overwrite the box where a sign is known.
  table.fill(codeOf(u'❏'));
  for (const Signs& signs : kSigns) std::ranges::transform(signs.characters, &table[signs.first], codeOf);
  return table;
}

}  // namespace

uint8_t DingbatOf(uint8_t wingdingsCode) {
  static const std::array<uint8_t, 256> kTable = makeTable();
  return kTable[wingdingsCode];
}

}  // namespace Vidudi::emf
