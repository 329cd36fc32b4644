/*
 * Merges two sources of what codes mean and writes the result as a CMap. `joinMeanings` works on
 * the sorted list that `writeToUnicodeCMap` then prints in the same order, so a caller that needs
 * both has to join first.
 */
#include "pdffonts/to_unicode.h"

#include <algorithm>
#include <utility>

namespace Vidudi {

bool joinMeanings(const DRV_FONT::ICMap& cmap, CodeMeanings& meanings) {
  constexpr uint16_t kCodes = 256;
  CodeMeanings all;
  bool isLonger = false;
  auto other = meanings.begin();
  for (uint16_t code = 0; code < kCodes; ++code) {
    // The iterator waits at its entry until `code` reaches it, which works only if the codes
    // ascend without duplicates. If the list has 65 and 66 and the CMap knows only 65, the CMap's
    // text is taken for 65, the list's for 66, and the result is true.
    const bool hasOther = other != meanings.end() && other->first == code;
    std::u16string text = cmap.CodeToUnicode(code);
    if (!text.empty() && text[0] != 0) {
      all.emplace_back(code, std::move(text));
    } else if (hasOther) {
      all.push_back(std::move(*other));
      isLonger = true;
    }
    if (hasOther) ++other;
  }
  meanings = std::move(all);
  return isLonger;
}

void writeToUnicodeCMap(DEDIRO::CStream& out, const CodeMeanings& meanings, CodeLength length) {
  constexpr size_t kLongestBlock = 100;  // entries of a section of a CMap
  const bool isWide = length == CodeLength::TwoBytes;
  out.Write(
      "/CIDInit/ProcSet findresource begin\n12 dict begin\nbegincmap\n"
      "/CIDSystemInfo<</Registry(Adobe)/Ordering(UCS)/Supplement 0>>def\n"
      "/CMapName/Adobe-Identity-UCS def\n/CMapType 2 def\n1 begincodespacerange\n");
  out.Write(isWide ? "<0000><FFFF>\n" : "<00><FF>\n");
  out.Write("endcodespacerange\n");
  for (size_t i = 0; i < meanings.size(); ++i) {
    const size_t left = meanings.size() - i;
    // 250 entries make sections of 100, 100 and 50.
    if (i % kLongestBlock == 0)
      out.Printf("%d beginbfchar\n", static_cast<int32_t>(std::min(left, kLongestBlock)));
    out.Printf(isWide ? "<%.4X><" : "<%.2X><", static_cast<uint32_t>(meanings[i].first));
    for (char16_t unit : meanings[i].second) out.Printf("%.4X", static_cast<uint32_t>(unit));
    out.Write(">\n");
    if (left == 1 || (i + 1) % kLongestBlock == 0) out.Write("endbfchar\n");
  }
  out.Write("endcmap\nCMapName currentdict/CMap defineresource pop end end");
}

}  // namespace Vidudi
