#include "interactive/clipped_text.h"

#include <cmath>

#include "content/formatted/state.h"
#include "fontdriver/text/unicode.h"

namespace Vidudi {
namespace {

constexpr size_t kMostUnseen = 16 << 20;  // characters in a document

// Several times what the box has room for: a square of the font size takes two characters of most fonts.
size_t mostCharactersIn(BoxSize box, double fontSize) {
  constexpr double kCharactersPerSquare = 8;
  constexpr double kSmallestLegible = 4;
  const double side = fontSize > 0 ? fontSize : kSmallestLegible;
  const double most = kCharactersPerSquare * (box.width / side + 1) * (box.height / side + 1);
  return static_cast<size_t>(std::fmin(std::fmax(most, 1), UINT32_MAX));
}

}  // namespace

void cutUnseenText(Context& context, BoxSize box, double fontSize, std::u16string& text) {
  const size_t most = mostCharactersIn(box, fontSize);
  if (text.size() <= most) return;
  size_t& unseen = context.doc.formattedText->unseenCharacters;
  unseen += text.size() - most;
  if (unseen <= kMostUnseen) return;
  text.resize(DRV_FONT::isHighSurrogate(text[most - 1]) ? most - 1 : most);
}

}  // namespace Vidudi
