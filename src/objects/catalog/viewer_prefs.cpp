/*
 * Turns the flags and values of the viewer preferences into the keys of one dictionary, leaving
 * out settings that are absent or out of range.
 */
#include "objects/catalog/viewer_prefs.h"

#include <span>

#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

constexpr NamedPreference kSwitches[] = {
    {vpHideToolBar, "/HideToolbar"},   {vpHideMenuBar, "/HideMenubar"},
    {vpHideWindowUI, "/HideWindowUI"}, {vpFitWindow, "/FitWindow"},
    {vpCenterWindow, "/CenterWindow"}, {vpDisplayDocTitle, "/DisplayDocTitle"}};
constexpr NamedPreference kAreas[] = {{vpViewArea, "/ViewArea"},
                                      {vpViewClip, "/ViewClip"},
                                      {vpPrintArea, "/PrintArea"},
                                      {vpPrintClip, "/PrintClip"}};

// The first name whose flag is set, or an empty one.
std::string_view firstOf(std::span<const NamedPreference> names, uint32_t flags) {
  // The order of the table decides when several flags are set.
  for (const NamedPreference& entry : names) {
    if (flags & entry.flag) return entry.name;
  }
  return {};
}

}  // namespace

void TViewerPreferences::Write(KeyWriter& catalogue) const {
  SubDict keys = catalogue.DictIfAny("/ViewerPreferences");
  // Switches that are off are passed with their default, false.
  for (const NamedPreference& entry : kSwitches) keys.Bool(entry.name, flags & entry.flag, false);
  // The flag tells that a mode was given at all; which one stands in additionalValues.
  if (flags & vpNonFullScrPageMode) {
    keys.Name("/NonFullScreenPageMode", firstOf(kNonFullScreenModes, additionalValues));
  }
  // Without avDirectionL2R the direction counts as right to left.
  if (flags & vpDirection) keys.Name("/Direction", additionalValues & avDirectionL2R ? "/L2R" : "/R2L");
  for (const NamedPreference& entry : kAreas) {
    // The areas share one set of box flags, so those that are set get the same box.
    if (flags & entry.flag) keys.Name(entry.name, firstOf(kPageBoxes, additionalValues));
  }
  keys.Name("/Duplex", kDuplexModes, duplexMode);
  if (numCopies >= 1 && numCopies <= 5) keys.Int("/NumCopies", numCopies);
  // Here 0 is a setting of its own and is written as false; -1 writes nothing.
  if (pickTrayByPDFSize == 0 || pickTrayByPDFSize == 1) {
    keys.Bool("/PickTrayByPDFSize", pickTrayByPDFSize == 1);
  }
  // A last page that is missing takes its first page along.
  keys.Ints("/PrintPageRange", std::span(printRanges).first(printRanges.size() / 2 * 2));
  if (printScaling == psNone) keys.Name("/PrintScaling", "/None");
}

}  // namespace Vidudi
