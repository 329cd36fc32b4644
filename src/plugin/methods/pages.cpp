// Pages and their size.
#include "plugin/method_table.h"

namespace plugin {

namespace {

using GetCoords = METHOD_TYPE("GetPageCoords as integer", rbpdfGetPageCoords, TraceName);
using SetCoords = METHOD_TYPE("SetPageCoords(PageCoords as integer) as Boolean", rbpdfSetPageCoords,
                              Trace("%s with value: %d\n"));

// The engine answers how many pages are left, which may be none, or with a negative code.
constexpr auto deletePage = [](IPDF* pdf, int32_t number) { return rbpdfDeletePage(pdf, number) >= 0; };

// Only the boundary is given by the script; the engine fills a rectangle record, and
// makeRectObject turns it into the object that is returned.
constexpr auto getBBox = objectFrom<rbpdfGetBBox, makeRectObject>;

// DeletePage uses the wrapper above because its count would mislead as a Boolean: deleting the
// only page leaves 0, which must be reported as True. The two rows for page coordinates come from
// named types, not from METHOD, since the accessors at the end run the same types. The trace
// formats follow the arguments, with %f for widths and heights and %d for numbers and page
// positions.
const MethodDefinition rows[] = {
    METHOD("Append as Boolean", rbpdfAppend, TraceName),
    METHOD("EndPage as Boolean", rbpdfEndPage, TraceName),
    METHOD("EditPage(PageNum as integer) as Boolean", rbpdfEditPage, Trace("%s with PageNum: %d\n")),
    METHOD("DeletePage(PageNum as integer) as Boolean", deletePage, Silent),
    METHOD("MovePage(source as integer, dest as integer) as Boolean", rbpdfMovePage,
           Trace("%s with Source: %d, Dest: %d\n")),
    METHOD("ExchangePages(first as integer, second as integer) as Boolean", rbpdfExchangePages,
           Trace("%s with First: %d, Second: %d\n")),
    METHOD("GetPageNum as integer", rbpdfGetPageNum, TraceName),
    METHOD("GetPageCount as integer", rbpdfGetPageCount, TraceName),
    METHOD("SetPageFormat(Value as integer) as Boolean", rbpdfSetPageFormat, Trace("%s with value: %d\n")),
    METHOD("SetPageWidth(value as double) as Boolean", rbpdfSetPageWidth, Trace("%s with value: %f\n")),
    METHOD("GetPageWidth as double", rbpdfGetPageWidth, Silent),
    METHOD("SetPageHeight(value as double) as Boolean", rbpdfSetPageHeight, Trace("%s with value: %f\n")),
    METHOD("GetPageHeight as double", rbpdfGetPageHeight, Silent),
    METHOD("SetOrientation(Value as integer) as Boolean", rbpdfSetOrientation, Trace("%s with value: %d\n")),
    METHOD("GetOrientation as integer", rbpdfGetOrientation, TraceName),
    METHOD(
        "SetBBox(Boundary as integer, LeftX as double, LeftY as double, RightX as double, RightY as double) "
        "as Boolean",
        rbpdfSetBBox, Silent),
    METHOD("GetBBox(boundary as integer) as VidudiPDFRectVeva", getBBox, Silent),
    SetCoords::definition(),
    GetCoords::definition(),
};

}  // namespace

// Holds a view of the static rows, not a copy.
const std::span<const MethodDefinition> kPageMethods = rows;

// Runs the very type that supplies the GetPageCoords row, so reading the value this way and
// calling the method share one conversion and one trace.
intptr_t GetPageCoords(HostObject* object) { return GetCoords::run(object); }
// The counterpart for writing. The unnamed middle parameter is not used, and the Boolean that the
// method gives is dropped, because this function returns nothing.
void SetPageCoords(HostObject* object, intptr_t, intptr_t value) { SetCoords::run(object, value); }

}  // namespace plugin
