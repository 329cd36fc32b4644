#include "writer/appearances.h"

#include <array>
#include <utility>

namespace Vidudi {
namespace {

// Appearances take a standard font where there is one of the name, whatever the caller prefers for pages.
class StandardFontsFirst {
 public:
  explicit StandardFontsFirst(CPDFFontManager& fonts)
      : fonts_(fonts),
        searchOrder_(std::exchange(fonts.searchOrder, {fbtStdFont, fbtTrueType, fbtOpenType, fbtType1})),
        selMode_(std::exchange(fonts.selMode, smFamilyName)),
        useStdFonts_(fonts.stdFonts.GetUseStdFonts()) {
    fonts.stdFonts.SetUseStdFonts(true);
  }
  StandardFontsFirst(const StandardFontsFirst&) = delete;
  StandardFontsFirst& operator=(const StandardFontsFirst&) = delete;
  ~StandardFontsFirst() {
    fonts_.searchOrder = searchOrder_;
    fonts_.selMode = selMode_;
    fonts_.stdFonts.SetUseStdFonts(useStdFonts_);
  }

 private:
  CPDFFontManager& fonts_;
  std::array<int32_t, 4> searchOrder_;
  int32_t selMode_;
  bool useStdFonts_;
};

}  // namespace

int32_t createAppearances(Context& context) {
  const StandardFontsFirst preference(context.fonts);
  context.doc.gState.pageCoords = pcBottomUp;
  context.doc.gState.fontOrigin = orDownLeft;
  // Free-text annotations come first, then form fields.
  return 0;
}

}  // namespace Vidudi
