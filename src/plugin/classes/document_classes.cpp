/*
 * Copies page labels, print settings and named destinations into objects that the script can only
 * read. Each make function puts the engine's record into the base of a derived struct, whose
 * initializers then turn texts into host strings and the page ranges into a vector. The properties
 * read from that struct, and printRangeAt serves the ranges by index.
 */
#include "plugin/classes/document_classes.h"

#include <vector>

#include "plugin/classes/record_class.h"
#include "plugin/method_table.h"

namespace plugin {

using Vidudi::TPDFNamedDest;
using Vidudi::TPDFPageLabel;
using Vidudi::TPDFPrintSettings;

namespace {

struct PageLabel : TPDFPageLabel {
  static constexpr ClassDefinition& kClass = pageLabelClass;
  StringRef Prefix = sizedText(TPDFPageLabel::Prefix, PrefixLen, PrefixUni, kWindowsLatin1);
};

PropertyDefinition pageLabelProperties[] = {
    GET(PageLabel, StartRange, Integer),   GET(PageLabel, Format, Integer),
    GET(PageLabel, FirstPageNum, Integer), GET(PageLabel, Prefix, String),
    GET(PageLabel, PrefixLen, Integer),    GET(PageLabel, PrefixUni, Boolean),
};

struct PrintSettings : TPDFPrintSettings {
  static constexpr ClassDefinition& kClass = printSettingsClass;
  // A range is a pair of numbers, so 3 ranges copy 6. The factor is a size_t, which has the
  // product computed in that type.
  std::vector<int32_t> PrintRanges = copyOf(TPDFPrintSettings::PrintRanges, size_t{2} * PrintRangesCount);
};

intptr_t printRangeAt(HostObject* object, intptr_t index) {
  // The message is chosen before it is known whether one is needed. With 3 ranges, -1 is too small
  // and 6 too big, while 0 to 5 are found; the script must therefore count to twice
  // PrintRangesCount.
  const char* message = index < 0 ? "index too small" : "index too big";
  const int32_t* page = elementAt(dataOf<PrintSettings>(object).PrintRanges, index, message);
  return page ? *page : 0;
}

PropertyDefinition printSettingsProperties[] = {
    GET(PrintSettings, DuplexMode, Integer),        GET(PrintSettings, NumCopies, Integer),
    GET(PrintSettings, PickTrayByPDFSize, Integer), GET(PrintSettings, PrintRangesCount, Integer),
    GET(PrintSettings, PrintScaling, Integer),
};
MethodDefinition printSettingsMethods[] = {
    FUNCTION("PrintRanges(index as integer) as integer", &printRangeAt),
};

struct NamedDest : TPDFNamedDest {
  static constexpr ClassDefinition& kClass = namedDestClass;
  StringRef Name =
      NameW ? BuildHostStringUTF16({NameW, NameLen}) : sizedText(TPDFNamedDest::Name, NameLen, false);
};

PropertyDefinition namedDestProperties[] = {
    GET(NamedDest, Name, String),
    GET(NamedDest, DestPage, Integer),
    GET(NamedDest, DestPos, VidudiPDFRectVeva),
    GET(NamedDest, DestType, Integer),
};

}  // namespace

ClassDefinition pageLabelClass = recordClass<PageLabel>("VidudiPageLabelVeva", pageLabelProperties);
ClassDefinition printSettingsClass =
    recordClass<PrintSettings>("VidudiPrintSettingsVeva", printSettingsProperties, printSettingsMethods);
ClassDefinition namedDestClass = recordClass<NamedDest>("VidudiPDFNamedDestVeva", namedDestProperties);

ObjectRef makePageLabelObject(const TPDFPageLabel& label) { return makeObject(PageLabel{label}); }
ObjectRef makePrintSettingsObject(const TPDFPrintSettings& settings) {
  return makeObject(PrintSettings{settings});
}
ObjectRef makeNamedDestObject(const TPDFNamedDest& dest) { return makeObject(NamedDest{dest}); }

}  // namespace plugin
