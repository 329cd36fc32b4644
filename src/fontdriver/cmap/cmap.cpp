/*
 * Turns the bytes of a string into CIDs through an encoding map, and these into Unicode text and
 * widths. The identity maps take the code itself as the CID, from one or two bytes.
 */
#include "fontdriver/cmap/cmap.h"

#include <algorithm>

#include "foundation/stream.h"

namespace DRV_FONT {

size_t ICMap::TranslateCode(std::span<const uint8_t> text, const ICMap& encoding, std::u16string& out) const {
  uint16_t cid = 0;
  const size_t used = encoding.GetCID(text, cid);
  // Replaces earlier text, whereas DecodeString appends.
  out.clear();
  appendText(cid, used, u'\0', out);
  return used;
}

size_t ICMap::DecodeString(std::span<const uint8_t> text, const ICMap& encoding, std::u16string& out,
                           double& width, std::span<const float> widths, float defaultWidth) const {
  size_t codes = 0;
  width = 0;
  for (; !text.empty(); ++codes) {
    uint16_t cid = 0;
    const size_t used = encoding.GetCID(text, cid);
    // A two-byte map reports two bytes even if one is left, so the step is capped. The loop needs
    // GetCID to return more than zero.
    text = text.subspan(std::min(used, text.size()));
    width += cid < widths.size() ? widths[cid] : defaultWidth;
    appendText(cid, used, u'\xFFFD', out);
  }
  return codes;
}

size_t CIdentityCMap::GetCIDW(std::u16string_view text, uint16_t& cid) const {
  cid = text.empty() ? 0 : text[0];
  return 1;
}

int64_t CIdentityCMap::WriteUnicode(uint32_t code, DEDIRO::CStream& out) const {
  return out.Printf("<%.4X>\n", code);
}

size_t CIdentityCMap1::GetCID(std::span<const uint8_t> text, uint16_t& cid) const {
  cid = text.empty() ? 0 : text[0];
  return 1;
}

size_t CIdentityCMap2::GetCID(std::span<const uint8_t> text, uint16_t& cid) const {
  // High byte first: 01 02 is 0x0102. A cut-off code gives 0xFFFD.
  cid = text.size() < 2 ? 0xFFFD : static_cast<uint16_t>(text[0] << 8 | text[1]);
  return 2;
}

void CheckCMapState(const TCMapPair& pair) {
  if (!(pair.flags & TCMapPair::kEncodingLoaded)) throw DEDIRO::CDrvException(kCMapError);
}

}  // namespace DRV_FONT
