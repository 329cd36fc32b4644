/*
 * Turns the viewer settings, the document information and the page labels of an input into plain
 * records. The functions work on the values they are given and return new records, so merging them
 * into a document is left to the caller. Viewer preferences go through a table that pairs a key
 * with its reader, and the readers fill one shared record. Page labels are stricter than the rest:
 * a bad one throws and none are returned.
 */
#include "import/document/records.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/errors.h"
#include "import/file/keys.h"
#include "import/file/trees.h"
#include "objects/core/name_text.h"
#include "objects/core/standard_names.h"
#include "public/constants.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;
using Prefs = TViewerPreferences;

constexpr std::string_view kPrintScalings[] = {"/AppDefault", "/None"};

// A preference whose value is one of these names.
template <uint32_t flag, const auto& choices>
void readChoice(const Value& value, Prefs& prefs) {
  // A name that is not among the choices sets neither the flag nor a value, so the preference
  // stays unset.
  for (const NamedPreference& choice : choices) {
    if (!value.IsName(choice.name)) continue;
    prefs.flags |= flag;
    prefs.additionalValues |= choice.flag;
  }
}

void readDirection(const Value& value, Prefs& prefs) {
  // The flag is set for whatever value stands here, and anything but /R2L counts as left to right.
  prefs.flags |= vpDirection;
  prefs.additionalValues |= value.IsName("/R2L") ? avDirectionR2L : avDirectionL2R;
}

void readPrintRanges(const Value& value, Prefs& prefs) {
  const std::vector<uint32_t> pages = value.Numbers<uint32_t>();
  // The numbers are pairs of first and last page. An odd count cannot be paired, so [1 3 5] leaves
  // the ranges as they were.
  if (pages.size() % 2 == 0) prefs.printRanges.assign(pages.begin(), pages.end());
}

constexpr KeyRow<Prefs> kPreferenceKeys[] = {
    {"/CenterWindow", flagInto<&Prefs::flags, vpCenterWindow>},
    {"/Direction", readDirection},
    {"/DisplayDocTitle", flagInto<&Prefs::flags, vpDisplayDocTitle>},
    {"/Duplex", indexInto<&Prefs::duplexMode, kDuplexModes>},
    {"/FitWindow", flagInto<&Prefs::flags, vpFitWindow>},
    {"/HideMenubar", flagInto<&Prefs::flags, vpHideMenuBar>},
    {"/HideToolbar", flagInto<&Prefs::flags, vpHideToolBar>},
    {"/HideWindowUI", flagInto<&Prefs::flags, vpHideWindowUI>},
    {"/NonFullScreenPageMode", readChoice<vpNonFullScrPageMode, kNonFullScreenModes>},
    {"/NumCopies", into<&Prefs::numCopies>},
    {"/PickTrayByPDFSize",
     [](const Value& value, Prefs& prefs) { prefs.pickTrayByPDFSize = value.IsTrue(); }},
    {"/PrintArea", readChoice<vpPrintArea, kPageBoxes>},
    {"/PrintClip", readChoice<vpPrintClip, kPageBoxes>},
    {"/PrintPageRange", readPrintRanges},
    {"/PrintScaling", indexInto<&Prefs::printScaling, kPrintScalings>},
    {"/ViewArea", readChoice<vpViewArea, kPageBoxes>},
    {"/ViewClip", readChoice<vpViewClip, kPageBoxes>},
};

// The document has its own.
constexpr std::string_view kInfoKeysLeftOut[] = {"/CreationDate", "/GTS_PDFXConformance", "/ModDate",
                                                 "/SourceModified", "/Trapped"};

TPDFName customKeyOf(std::string_view token) {
  std::string text = nameOfToken(token).text();
  // Control characters become spaces. The unsigned type keeps the UTF-8 bytes from 128 up from
  // counting as negative and being replaced.
  std::ranges::replace_if(
      text, [](unsigned char c) { return c < ' '; }, ' ');
  return asCallerName(TPDFName(text, TPDFName::Form::UTF8));
}

TPageLabel readPageLabel(int32_t startPage, const Dict& dict) {
  TPageLabel label{.startPage = startPage, .style = plfNone, .prefix = dict["/P"].AnsiText()};
  if (const Value style = dict["/S"]) label.style = style.NameIndex(kPageLabelStyles);
  const Value start = dict["/St"];
  if (!dict || label.style < 0 || (start && !start.IsNumber())) throw CDrvException(kBadDictionary);
  // Zero or a negative number is no error and keeps the default, while a /St of another type has
  // thrown above.
  if (start.Int() > 0) label.firstNumber = *start.Int();
  return label;
}

}  // namespace

int32_t readPageLayout(const Value& name) {
  const int32_t layout = name.NameIndex(kPageLayouts);
  return layout < 0 ? plDefault : layout;
}

// A name that is not in the list gives a negative index, which the maximum raises to pmUseNone.
int32_t readPageMode(const Value& name) { return std::max<int32_t>(name.NameIndex(kPageModes), pmUseNone); }

TViewerPreferences readViewerPrefs(const Dict& dict) {
  Prefs prefs;
  readKeys(dict, prefs, kPreferenceKeys);
  return prefs;
}

std::vector<TDocInfoEntry> readDocInfo(const Dict& info) {
  std::vector<TDocInfoEntry> entries;
  for (const auto& [key, value] : info) {
    TDualString text = value.AnsiText();
    if (text.empty() || key == "/" || std::ranges::count(kInfoKeysLeftOut, key) > 0) continue;
    // The position in kInfoKeys becomes the key of the entry, so that list must keep the order of
    // the constants. A position past its end means a custom key.
    const auto standard = std::ranges::find(kInfoKeys, key) - std::begin(kInfoKeys);
    if (standard == std::ssize(kInfoKeys)) {
      entries.push_back({diCustom, customKeyOf(key), std::move(text)});
    } else {
      entries.push_back({static_cast<int32_t>(standard), {}, std::move(text)});
    }
  }
  return entries;
}

std::vector<TPageLabel> readPageLabels(const Value& tree) {
  std::vector<TPageLabel> labels;
  for (const auto& [page, value] : readNumberTree(tree))
    labels.push_back(readPageLabel(page, value.AsDict()));
  std::ranges::stable_sort(labels, {}, &TPageLabel::startPage);
  // After the sort the front holds the lowest page, so a tree that starts at page 2 throws, while
  // an empty one passes.
  if (!labels.empty() && labels.front().startPage != 0) throw CDrvException(kBadDictionary);
  return labels;
}

}  // namespace Vidudi
