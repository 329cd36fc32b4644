/*
 * Stores and reports how a viewer presents the document: page labels in the navigation state;
 * preferences, print settings, layout, mode and language in the catalog state. The CPDF methods
 * pass their work to Guarded or Answer under the name of the call, and the helpers above them do
 * what takes more than an assignment. Some answers point into the document's own storage, namely
 * the print ranges and the language, so a change to either affects what a caller was given before.
 */
#include "document/viewing.h"

#include <iterator>
#include <utility>
#include <vector>

#include "document/cpdf.h"
#include "document/state/catalog.h"
#include "document/state/navigation.h"
#include "foundation/text/caller_text.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;
using DEDIRO::TDualString;
using LabelsOfInput = NavigationState::LabelsOfInput;

int32_t addPageLabel(Context& context, uint32_t startPage, int32_t style, TDualString prefix,
                     int32_t firstNumber) {
  // Callers count pages from 1, so 0 names none. The upper bound keeps startPage - 1 within
  // int32_t.
  if (startPage == 0 || startPage > INT32_MAX) return kNoSuchPage;
  NavigationState& navigation = *context.doc.navigation;
  // Who labels pages before they come has a numbering of their own; a cover or an inserted page has just a
  // name.
  if (navigation.labelsOfInput == LabelsOfInput::AwaitPages) {
    // With 3 pages so far, a label for page 4 keeps those of the input out, while one for page 2
    // lets them come. This is decided once, by the first label, because the state leaves
    // AwaitPages here.
    navigation.labelsOfInput =
        startPage > context.doc.pages.size() ? LabelsOfInput::StayBehind : LabelsOfInput::ComeWithPages;
  }
  // Ranges count from 0: a label for page 5 is stored with startPage 4.
  return static_cast<int32_t>(navigation.pageLabels.Set({.startPage = static_cast<int32_t>(startPage - 1),
                                                         .style = style,
                                                         .firstNumber = firstNumber,
                                                         .prefix = std::move(prefix),
                                                         .origin = TPageLabel::Origin::Caller}));
}

int32_t getPageLabel(Context& context, int32_t index, TPDFPageLabel* record) {
  auto& ranges = context.doc.navigation->pageLabels.ranges;
  // The index counts label ranges, not pages, and the record is left untouched on failure.
  if (index < 0 || index >= std::ssize(ranges) || !record) return kInvalidHandle;
  // Adding 1 undoes the shift made in addPageLabel. A negative first number is reported as 1, and
  // an empty prefix is never reported as Unicode.
  TPageLabel& label = ranges[static_cast<size_t>(index)];
  *record = {.StartRange = label.startPage + 1,
             .Format = label.style,
             .FirstPageNum = label.firstNumber < 0 ? 1 : label.firstNumber,
             .Prefix = DEDIRO::handOut(label.prefix),
             .PrefixLen = static_cast<uint32_t>(label.prefix.length()),
             .PrefixUni = label.prefix.isUnicode() && !label.prefix.empty()};
  return 0;
}

// The flags add up, until 0 clears them.
void setViewerPreferences(Context& context, uint32_t flags, uint32_t additionalValues) {
  TViewerPreferences& preferences = context.doc.catalog->viewerPreferences;
  // Flags 1 and then 4 leave 5. With flags 0 the additional values are cleared too, whatever the
  // caller passes for them.
  preferences.flags = flags == 0 ? 0 : preferences.flags | flags;
  preferences.additionalValues = flags == 0 ? 0 : preferences.additionalValues | additionalValues;
}

int32_t getViewerPreferences(Context& context, int32_t* flags, int32_t* additionalValues) {
  // Both results are needed: if either pointer is null, neither is written.
  if (!flags || !additionalValues) return kNullPointer;
  const TViewerPreferences& preferences = context.doc.catalog->viewerPreferences;
  *flags = static_cast<int32_t>(preferences.flags);
  *additionalValues = static_cast<int32_t>(preferences.additionalValues);
  return 0;
}

}  // namespace

TPDFPrintSettings describePrintSettings(const TViewerPreferences& preferences) {
  // The list is flat, two numbers to a range, so four numbers are reported as 2 ranges. Without
  // ranges the pointer is null explicitly, because data() of an empty vector need not be.
  // Otherwise it holds only until the ranges are changed.
  const auto& ranges = preferences.printRanges;
  return {.DuplexMode = preferences.duplexMode,
          .NumCopies = preferences.numCopies,
          .PickTrayByPDFSize = preferences.pickTrayByPDFSize,
          .PrintRanges = ranges.empty() ? nullptr : ranges.data(),
          .PrintRangesCount = static_cast<uint32_t>(ranges.size() / 2),
          .PrintScaling = preferences.printScaling};
}

int32_t CPDF::AddPageLabelA(uint32_t startPage, int32_t style, const char* prefix, int32_t firstNumber) {
  return Guarded("AddPageLabel", [&](Context& context) {
    return addPageLabel(context, startPage, style, dualText(prefix), firstNumber);
  });
}
int32_t CPDF::AddPageLabelW(uint32_t startPage, int32_t style, const char16_t* prefix, int32_t firstNumber) {
  return Guarded("AddPageLabel", [&](Context& context) {
    return addPageLabel(context, startPage, style, dualText(prefix), firstNumber);
  });
}
int32_t CPDF::GetPageLabel(int32_t index, TPDFPageLabel* label) {
  return Guarded("GetPageLabel", getPageLabel, index, label);
}
int32_t CPDF::GetPageLabelCount() {
  return Guarded("GetPageLabelCount",
                 [](Context& context) { return context.doc.navigation->pageLabels.ranges.size(); });
}
int32_t CPDF::DeletePageLabels() {
  return Guarded("DeletePageLabels", [](Context& context) {
    // Set along with the clearing, so that pages imported later do not bring labels of the input
    // back.
    context.doc.navigation->labelsOfInput = LabelsOfInput::StayBehind;
    context.doc.navigation->pageLabels.ranges.clear();
  });
}

int32_t CPDF::SetViewerPreferences(uint32_t flags, uint32_t additionalValues) {
  return Guarded("SetViewerPreferences", setViewerPreferences, flags, additionalValues);
}
int32_t CPDF::GetViewerPrefrences(int32_t* flags, int32_t* additionalValues) {
  return Guarded("GetViewerPrefrences", getViewerPreferences, flags, additionalValues);
}

int32_t CPDF::SetPrintSettings(int32_t duplexMode, int32_t pickTrayByPDFSize, int32_t copies, int32_t scaling,
                               const int32_t* ranges, uint32_t rangeCount) {
  return Guarded("SetPrintSettings", [&](Context& context) {
    // A count of 3 reads six numbers, and a null pointer gives an empty list whatever the count.
    // The new vector is built in full before it replaces the old one, which is what allows a
    // caller to pass the old ranges back in.
    TViewerPreferences& preferences = context.doc.catalog->viewerPreferences;
    // They may be those that GetPrintSettings has pointed to.
    preferences.printRanges = std::vector(ranges, ranges ? ranges + size_t{2} * rangeCount : ranges);
    preferences.duplexMode = duplexMode;
    preferences.pickTrayByPDFSize = pickTrayByPDFSize;
    preferences.numCopies = copies;
    preferences.printScaling = scaling;
  });
}
int32_t CPDF::GetPrintSettings(TPDFPrintSettings* settings) {
  return Guarded("GetPrintSettings", [&](Context& context) {
    if (!settings) return kNullPointer;
    *settings = describePrintSettings(context.doc.catalog->viewerPreferences);
    return 0;
  });
}

int32_t CPDF::SetPageLayout(int32_t layout) {
  return Guarded("SetPageLayout", [&](Context& context) { context.doc.catalog->pageLayout = layout; });
}
int32_t CPDF::GetPageLayout() {
  return Answer("GetPageLayout", [](Context& context) { return context.doc.catalog->pageLayout; });
}

int32_t CPDF::SetPageMode(int32_t mode) {
  return Guarded("SetPageMode", [&](Context& context) { context.doc.catalog->pageMode = mode; });
}
int32_t CPDF::GetPageMode() {
  return Answer("GetPageMode", [](Context& context) { return context.doc.catalog->pageMode; });
}

int32_t CPDF::SetLanguage(const char* tag) {
  return Guarded("SetLanguage", [&](Context& context) { context.doc.catalog->language = dualText(tag); });
}
const char* CPDF::GetLanguage() {
  return Answer("GetLanguage", [](Context& context) {
    // The narrowed text replaces the stored one, because the caller gets a pointer into it and a
    // local string would be gone on return. Setting or reading the language again may therefore
    // end the life of an earlier result. No language is answered with null, not with an empty
    // string.
    TDualString& language = context.doc.catalog->language;
    language = DEDIRO::narrowedText(language.toUnicode());  // an imported tag may be UTF-16
    return language.ansi().empty() ? nullptr : language.ansi().c_str();
  });
}

}  // namespace Vidudi
