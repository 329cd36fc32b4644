#include "plugin/classes/document_classes.h"

#include <iterator>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "plugin/method_table.h"

namespace plugin {

namespace {

struct PageLabelData {
  intptr_t StartRange, Format, FirstPageNum, PrefixLen;
  HostString* Prefix;
  bool PrefixUni;
};

struct PrintSettingsData {
  intptr_t DuplexMode, NumCopies, PickTrayByPDFSize, PrintRangesCount, PrintScaling;
  std::vector<int32_t>* ranges;  // null when there are none
};

PageLabelData& labelData(HostObject* object) { return instanceData<PageLabelData>(object, pageLabelClass); }
PrintSettingsData& printData(HostObject* object) {
  return instanceData<PrintSettingsData>(object, printSettingsClass);
}

void PageLabelDestructor(HostObject* object) {
  StringRef::adopt(std::exchange(labelData(object).Prefix, nullptr));
}

void PrintSettingsDestructor(HostObject* object) {
  const std::unique_ptr<std::vector<int32_t>> ranges(std::exchange(printData(object).ranges, nullptr));
}

intptr_t printRangeAt(HostObject* object, intptr_t index) {
  const std::vector<int32_t>* ranges = printData(object).ranges;
  if (ranges && index >= 0 && index < std::ssize(*ranges)) return (*ranges)[static_cast<size_t>(index)];
  RaiseOutOfBoundsException(index < 0 ? "index too small" : "index too big");
  return 0;
}

StringRef prefixOf(const Vidudi::TPDFPageLabel& label) {
  if (!label.PrefixUni) {
    return BuildHostString(static_cast<const char*>(label.Prefix), label.PrefixLen, kWindowsLatin1);
  }
  return BuildHostStringUTF16(
      std::u16string_view(static_cast<const char16_t*>(label.Prefix), label.PrefixLen));
}

PropertyDefinition pageLabelProperties[] = {
    READ_ONLY_FIELD("StartRange", "Integer", PageLabelData, StartRange),
    READ_ONLY_FIELD("Format", "Integer", PageLabelData, Format),
    READ_ONLY_FIELD("FirstPageNum", "Integer", PageLabelData, FirstPageNum),
    READ_ONLY_FIELD("Prefix", "String", PageLabelData, Prefix),
    READ_ONLY_FIELD("PrefixLen", "Integer", PageLabelData, PrefixLen),
    READ_ONLY_FIELD("PrefixUni", "Boolean", PageLabelData, PrefixUni),
};

PropertyDefinition printSettingsProperties[] = {
    READ_ONLY_FIELD("DuplexMode", "Integer", PrintSettingsData, DuplexMode),
    READ_ONLY_FIELD("NumCopies", "Integer", PrintSettingsData, NumCopies),
    READ_ONLY_FIELD("PickTrayByPDFSize", "Integer", PrintSettingsData, PickTrayByPDFSize),
    READ_ONLY_FIELD("PrintRangesCount", "Integer", PrintSettingsData, PrintRangesCount),
    READ_ONLY_FIELD("PrintScaling", "Integer", PrintSettingsData, PrintScaling),
};
MethodDefinition printSettingsMethods[] = {
    FUNCTION("PrintRanges(index as integer) as integer", &printRangeAt),
};

}  // namespace

ClassDefinition pageLabelClass = {.name = "VidudiPageLabelVeva",
                                  .dataSize = sizeof(PageLabelData),
                                  .destructor = &PageLabelDestructor,
                                  .properties = pageLabelProperties};
ClassDefinition printSettingsClass = {.name = "VidudiPrintSettingsVeva",
                                      .dataSize = sizeof(PrintSettingsData),
                                      .destructor = &PrintSettingsDestructor,
                                      .properties = printSettingsProperties,
                                      .methods = printSettingsMethods};

ObjectRef makePageLabelObject(const Vidudi::TPDFPageLabel& label) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(pageLabelClass.name));
  if (!object) return object;
  labelData(object.get()) = {.StartRange = label.StartRange,
                             .Format = label.Format,
                             .FirstPageNum = label.FirstPageNum,
                             .PrefixLen = label.PrefixLen,
                             .Prefix = prefixOf(label).release(),
                             .PrefixUni = label.PrefixUni != 0};
  return object;
}

ObjectRef makePrintSettingsObject(const Vidudi::TPDFPrintSettings& settings) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(printSettingsClass.name));
  if (!object) return object;
  std::unique_ptr<std::vector<int32_t>> ranges;
  if (const int32_t* first = settings.PrintRanges) {
    ranges = std::make_unique<std::vector<int32_t>>(first, first + size_t{2} * settings.PrintRangesCount);
  }
  printData(object.get()) = {.DuplexMode = settings.DuplexMode,
                             .NumCopies = settings.NumCopies,
                             .PickTrayByPDFSize = settings.PickTrayByPDFSize,
                             .PrintRangesCount = settings.PrintRangesCount,
                             .PrintScaling = settings.PrintScaling,
                             .ranges = ranges.release()};
  return object;
}

}  // namespace plugin
