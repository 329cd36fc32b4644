#include "objects/catalog/viewer_prefs.h"

#include <span>

namespace Vidudi {
namespace {

struct FlagName {
  uint32_t flag;
  std::string_view name;
};
constexpr FlagName kSwitches[] = {{vpHideToolBar, "/HideToolbar"},   {vpHideMenuBar, "/HideMenubar"},
                                  {vpHideWindowUI, "/HideWindowUI"}, {vpFitWindow, "/FitWindow"},
                                  {vpCenterWindow, "/CenterWindow"}, {vpDisplayDocTitle, "/DisplayDocTitle"}};
constexpr FlagName kAreas[] = {{vpViewArea, "/ViewArea"},
                               {vpViewClip, "/ViewClip"},
                               {vpPrintArea, "/PrintArea"},
                               {vpPrintClip, "/PrintClip"}};
constexpr FlagName kPageModes[] = {{avNonFullScrUseNone, "/UseNone"},
                                   {avNonFullScrUseOutlines, "/UseOutlines"},
                                   {avNonFullScrUseThumbs, "/UseThumbs"},
                                   {avNonFullScrUseOC, "/UseOC"}};
constexpr FlagName kBoxes[] = {{avViewPrintArtBox, "/ArtBox"},
                               {avViewPrintBleedBox, "/BleedBox"},
                               {avViewPrintCropBox, "/CropBox"},
                               {avViewPrintMediaBox, "/MediaBox"},
                               {avViewPrintTrimBox, "/TrimBox"}};

// The first name whose flag is set, or an empty one.
std::string_view firstOf(std::span<const FlagName> names, uint32_t flags) {
  for (const FlagName& entry : names) {
    if (flags & entry.flag) return entry.name;
  }
  return {};
}

}  // namespace

void TViewerPreferences::Write(KeyWriter& catalogue) const {
  static constexpr std::string_view kDuplex[] = {"", "/Simplex", "/DuplexFlipShortEdge",
                                                 "/DuplexFlipLongEdge"};
  SubDict keys = catalogue.DictIfAny("/ViewerPreferences");
  for (const FlagName& entry : kSwitches) keys.Bool(entry.name, flags & entry.flag, false);
  if (flags & vpNonFullScrPageMode) {
    keys.Name("/NonFullScreenPageMode", firstOf(kPageModes, additionalValues));
  }
  if (flags & vpDirection) keys.Name("/Direction", additionalValues & avDirectionL2R ? "/L2R" : "/R2L");
  for (const FlagName& entry : kAreas) {
    if (flags & entry.flag) keys.Name(entry.name, firstOf(kBoxes, additionalValues));
  }
  keys.Name("/Duplex", kDuplex, duplexMode);
  if (numCopies >= 1 && numCopies <= 5) keys.Int("/NumCopies", numCopies);
  if (pickTrayByPDFSize == 0 || pickTrayByPDFSize == 1) {
    keys.Bool("/PickTrayByPDFSize", pickTrayByPDFSize == 1);
  }
  // A last page that is missing takes its first page along.
  keys.Ints("/PrintPageRange", std::span(printRanges).first(printRanges.size() / 2 * 2));
  if (printScaling == psNone) keys.Name("/PrintScaling", "/None");
}

}  // namespace Vidudi
