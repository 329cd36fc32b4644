// Document information, page labels, viewer preferences and print settings.
#include <span>

#include "plugin/array_conversions.h"
#include "plugin/classes/document_classes.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// The text is returned as a pointer that the engine supplied. A result of zero or less gives null,
// whatever the engine may have left in text.
constexpr auto getDocInfo = [](IPDF* pdf, int32_t kind) {
  const char16_t* text = nullptr;
  return rbpdfGetDocInfo(pdf, kind, &text) > 0 ? text : nullptr;
};

// Key and value are assigned after each call, also after a failed one, so strings from an earlier
// index do not stay in the script's variables. The key is always narrow text, while the value can
// be either kind, and isUnicode tells flaggedText how to read it.
constexpr auto getDocInfoEx = [](IPDF* pdf, int32_t index, int32_t* kind, StringRef* key, StringRef* value) {
  const char* keyText = nullptr;
  const void* text = nullptr;
  int32_t isUnicode = 0;
  const int32_t length = rbpdfGetDocInfoEx(pdf, index, kind, &keyText, &text, &isUnicode);
  *key = engineText(keyText);
  *value = flaggedText(text, isUnicode);
  return length;
};

// Replaces the script's label in every case, and the boolean result only says whether an object
// was made. After a failure the variable is therefore empty and does not keep the previous label.
constexpr auto getPageLabel = [](IPDF* pdf, int32_t index, ObjectRef* label) {
  *label = objectFrom<rbpdfGetPageLabel, makePageLabelObject>(pdf, index);
  return label->get() != nullptr;
};

// Pairs the engine's getter with the function that makes a script object of its record; used as a
// method directly because no further argument has to be converted.
constexpr auto getPrintSettings = objectFrom<rbpdfGetPrintSettings, makePrintSettingsObject>;

// The ranges are pairs of a first and a last page; an odd last element is left out.
constexpr auto setPrintSettings = [](IPDF* pdf, int32_t mode, int32_t pickTray, int32_t copies,
                                     int32_t scaling, std::span<const int32_t> pages) {
  // Counts pairs, not elements: {1, 3, 7, 9, 12} has five elements and gives 2, for the ranges 1
  // to 3 and 7 to 9. A single element gives 0 ranges.
  const auto pairs = static_cast<uint32_t>(pages.size() / 2);
  return rbpdfSetPrintSettings(pdf, mode, pickTray, copies, scaling, pages.data(), pairs);
};

// The declaration text holds the name that scripts call, so a spelling such as GetViewerPrefrences
// has to stay as it is. Byref arguments need a converter that matches their kind: Out for numbers,
// OutString for strings and OutObject for objects. In the SetDocInfoEx rows the key is Ansi in
// both forms, and only the text changes between Utf16 and Ansi.
const MethodDefinition rows[] = {
    METHOD("SetDocInfo(DInfo as integer, Text as string) as Boolean", rbpdfSetDocInfoW, Silent, Utf16),
    METHOD("SetDocInfoAnsi(DInfo as integer, Text as string) as Boolean", rbpdfSetDocInfoA, Silent, Ansi),
    METHOD("SetDocInfoEx(DInfo as integer, Key as string, Text as string) as Boolean", rbpdfSetDocInfoExW,
           Silent, Ansi, Utf16),
    METHOD("SetDocInfoExAnsi(DInfo as integer, Key as string, Text as string) as Boolean", rbpdfSetDocInfoExA,
           Silent, Ansi, Ansi),
    METHOD("GetDocInfo(dinfo as integer) as string", getDocInfo, Silent),
    METHOD(
        "GetDocInfoEx(index as integer, byref DInfo as Integer, byref key as string, byref value as string) "
        "as integer",
        getDocInfoEx, Silent, Out, OutString, OutString),
    METHOD("GetDocInfoCount as integer", rbpdfGetDocInfoCount, Silent),
    METHOD("SetTrapped(value as boolean)", rbpdfSetTrapped, Silent),
    METHOD("GetTrapped as Boolean", rbpdfGetTrapped, Silent),
    METHOD("SetLanguage(ISOTag as string) as Boolean", rbpdfSetLanguage, Silent, Latin1),
    METHOD("GetLanguage as string", rbpdfGetLanguage, Silent),
    METHOD("AddFileComment(Text as string) as boolean", rbpdfAddFileCommentW, Silent, Utf16),
    METHOD("AddFileCommentAnsi(Text as string) as boolean", rbpdfAddFileCommentA, Silent, Ansi),
    METHOD("CreateStructureTree as boolean", rbpdfCreateStructureTree, Silent),

    METHOD("AddPageLabel(StartRange as UInt32, PageLabelFormat as integer, Value as string, FirstPageNum as "
           "Int32) as integer",
           rbpdfAddPageLabelW, Silent, Utf16),
    METHOD("AddPageLabelAnsi(StartRange as UInt32, PageLabelFormat as integer, Value as string, FirstPageNum "
           "as Int32) as integer",
           rbpdfAddPageLabelA, Silent, Ansi),
    METHOD("GetPageLabel(index as integer, byref Label as VidudiPageLabelVeva) as boolean", getPageLabel,
           Silent, OutObject),
    METHOD("GetPageLabelCount as integer", rbpdfGetPageLabelCount, TraceName),
    METHOD("DeletePageLabels", rbpdfDeletePageLabels, TraceName),

    METHOD("SetPageLayout(Layout as integer) as Boolean", rbpdfSetPageLayout, Trace("%s with value: %d\n")),
    METHOD("GetPageLayout as integer", rbpdfGetPageLayout, TraceName),
    METHOD("SetPageMode(Mode as integer) as Boolean", rbpdfSetPageMode, Trace("%s with value: %d\n")),
    METHOD("GetPageMode as integer", rbpdfGetPageMode, TraceName),
    METHOD("SetViewerPreferences(Value as integer, AddVal as integer) as Boolean", rbpdfSetViewerPreferences,
           Silent),
    METHOD("GetViewerPrefrences(byref Preference as Integer, byref AddVal as Integer) as Boolean",
           rbpdfGetViewerPrefrences, Silent, Out, Out),
    METHOD("SetPrintSettings(Mode as integer, PickTrayByPDFSize as integer, NumCopies as integer, "
           "PrintScaling as integer, PrintRanges() as integer) as boolean",
           setPrintSettings, Silent, Integers),
    METHOD("GetPrintSettings as VidudiPrintSettingsVeva", getPrintSettings, Silent),
};

}  // namespace

// The span refers to rows and copies nothing; rows has static storage, so the view stays valid,
// and its length follows the table.
const std::span<const MethodDefinition> kMetadataMethods = rows;

}  // namespace plugin
