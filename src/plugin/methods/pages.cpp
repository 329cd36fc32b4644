// Pages and their size.
#include "plugin/method_table.h"

namespace plugin {

namespace {

using GetCoords = METHOD_TYPE("GetPageCoords as integer", rbpdfGetPageCoords, TraceName);
using SetCoords = METHOD_TYPE("SetPageCoords(PageCoords as integer) as Boolean", rbpdfSetPageCoords,
                              Trace("%s with value: %d\n"));

const MethodDefinition rows[] = {
    METHOD("Append as Boolean", rbpdfAppend, TraceName),
    METHOD("EndPage as Boolean", rbpdfEndPage, TraceName),
    METHOD("GetPageCount as integer", rbpdfGetPageCount, TraceName),
    METHOD("SetPageFormat(Value as integer) as Boolean", rbpdfSetPageFormat, Trace("%s with value: %d\n")),
    METHOD("SetPageWidth(value as double) as Boolean", rbpdfSetPageWidth, Trace("%s with value: %f\n")),
    METHOD("GetPageWidth as double", rbpdfGetPageWidth, Silent),
    METHOD("SetPageHeight(value as double) as Boolean", rbpdfSetPageHeight, Trace("%s with value: %f\n")),
    METHOD("GetPageHeight as double", rbpdfGetPageHeight, Silent),
    SetCoords::definition(),
    GetCoords::definition(),
};

}  // namespace

const std::span<const MethodDefinition> kPageMethods = rows;

intptr_t GetPageCoords(HostObject* object) { return GetCoords::run(object); }
void SetPageCoords(HostObject* object, intptr_t, intptr_t value) { SetCoords::run(object, value); }

}  // namespace plugin
