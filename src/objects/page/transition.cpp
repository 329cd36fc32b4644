/*
 * Writes a page transition as dictionary entries, turning the numbers of the style, dimension and
 * motion into PDF names by their position in a table.
 */
#include "objects/page/transition.h"

namespace Vidudi {

void TTransition::WriteKeys(KeyWriter& keys) const {
  // The position is the style number, so 7 gives /R; reordering would change the effect.
  static constexpr std::string_view kStyles[] = {"",          "/Split",   "/Blinds", "/Box", "/Wipe",
                                                 "/Dissolve", "/Glitter", "/R",      "/Fly", "/Push",
                                                 "/Cover",    "/Uncover", "/Fade"};
  static constexpr std::string_view kDimensions[] = {"", "/H", "/V"};
  static constexpr std::string_view kMotions[] = {"", "/I", "/O"};
  keys.Name("/S", kStyles, style);
  keys.Real("/D", duration, 1);
  keys.Name("/Dm", kDimensions, dimension);
  keys.Name("/M", kMotions, motion);
  // A direction that is not listed here writes no /Di.
  switch (direction) {
    case kNoDirection:
      keys.Name("/Di", "/None");
      break;
    case 0:
    case 90:
    case 180:
    case 270:
    case 315:
      keys.Int("/Di", direction);
      break;
  }
  keys.Real("/SS", scale, 1);
  keys.Bool("/B", opaque, false);
}

}  // namespace Vidudi
