// The EUC code pages.
#include "fontdriver/text/cjk.h"
#include "fontdriver/text/cjk_tables.h"

namespace DRV_FONT {
namespace {

// The user's own characters of EUC-JP stand behind the last row of each set.
constexpr int32_t ownCharacter(int32_t base, int32_t lead, int32_t trail) {
  // A lead covers 94 trails, so with base 0xE000 the pair F5 A1 gives U+E000, and FE FE gives
  // 0xE000 + 94 * 9 + 93, which is U+E3AB. That is why the second set starts at 0xE3AC.
  return base + 94 * (lead - 0xF5) + trail - 0xA1;
}

int32_t eucJpPair(int32_t lead, int32_t trail) {
  if (isBetween(lead, 0xF5, 0xFE) && trail >= 0xA1) return ownCharacter(0xE000, lead, trail);
  return kJisX0208.at(lead - 0x80, trail - 0x80);
}

int32_t eucJpTriple(int32_t lead, int32_t trail) {
  // ownCharacter does not test the trail, so this comes first. The table lookup would turn such a
  // trail away by itself.
  if (trail < 0xA1) return kOutside;
  if (isBetween(lead, 0xF5, 0xFE)) return ownCharacter(0xE3AC, lead, trail);
  return kJisX0212.at(lead - 0x80, trail - 0x80);
}

}  // namespace

std::u16string ConvertEUCJP(std::string_view text) {
  constexpr int32_t kKana = 0x8E, kJisX0212Follows = 0x8F;
  std::u16string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    const int32_t lead = byteAt(text, i++);
    if (lead < 0x80) {
      result += static_cast<char16_t>(lead);
      continue;
    }
    // These bytes are dropped alone, and the byte behind one is read as a new lead.
    if (lead < 0xA1 && lead != kKana && lead != kJisX0212Follows) continue;
    if (i == text.size()) break;
    const int32_t next = byteAt(text, i++);
    if (lead == kKana) {
      // A1 to DF become U+FF61 to U+FF9F. With another second byte both bytes are dropped.
      if (isBetween(next, 0xA1, 0xDF)) result += static_cast<char16_t>(0xFF61 + next - 0xA1);
    } else if (lead != kJisX0212Follows) {
      appendAssigned(result, eucJpPair(lead, next));
    } else if (next >= 0xA1) {
      if (i == text.size()) break;
      appendAssigned(result, eucJpTriple(next, byteAt(text, i++)));
    }
  }
  return result;
}

std::u16string ConvertEUCKR(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    const int32_t lead = byteAt(text, i);
    // The index moves on to a trail only for a lead from 0xA1 up. A byte from 80 to A0 is dropped
    // alone, and a lead without a trail ends the loop.
    if (lead < 0x80) {
      result += static_cast<char16_t>(lead);
    } else if (lead >= 0xA1 && ++i < text.size()) {
      appendAssigned(result, kKsX1001.at(lead - 0x80, byteAt(text, i) - 0x80));
    }
  }
  return result;
}

std::u16string ConvertEUCTW(std::string_view text) {
  constexpr int32_t kPlaneFollows = 0x8E;
  std::u16string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    const int32_t lead = byteAt(text, i++);
    if (lead <= 0x80) {
      result += static_cast<char16_t>(lead);
      continue;
    }
    // A lead above 0x80 takes a second byte with it, even when the two then give nothing.
    if (i == text.size()) break;
    const int32_t next = byteAt(text, i++);
    if (lead >= 0xA1) {
      appendCns(result, 1, lead - 0x80, next - 0x80);
    } else if (lead == kPlaneFollows && isBetween(next, 0xA1, 0xB0)) {
      if (text.size() - i < 2) break;
      // The second byte names the plane: 8E A2 C4 A1 asks plane 2 for row 44, cell 21. A plane
      // that appendCns does not have uses up its four bytes and writes nothing.
      appendCns(result, next - 0xA0, byteAt(text, i) - 0x80, byteAt(text, i + 1) - 0x80);
      i += 2;
    }
  }
  return result;
}

}  // namespace DRV_FONT
