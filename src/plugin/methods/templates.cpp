// Templates, patterns and shadings.
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Each row ties the declaration that a script sees to one rbpdf function and adds a trace setting
// and, where a parameter is a rectangle or matrix object, its marker. BeginTemplateEx lists
// RectArg before MatrixArg because BBox is declared before Matrix. A trace format starts with %s
// for the name and then follows the declared parameters: PlaceTemplate has %d for the handle and
// four %f for its doubles, so change both together. Handles and indexes are both plain integers
// and easily confused: DeleteTemplate and EditTemplate2 take a handle, DeleteTemplateEx and
// EditTemplate an index.
const MethodDefinition rows[] = {
    METHOD("BeginTemplate(Width as double, Height as double) as integer", rbpdfBeginTemplate, Silent),
    METHOD("BeginTemplateEx(BBox as VidudiPDFRectVeva, Matrix as VidudiMatrixVeva) as integer",
           rbpdfBeginTemplateEx, Silent, RectArg, MatrixArg),
    METHOD("EndTemplate as Boolean", rbpdfEndTemplate, TraceName),
    METHOD("PlaceTemplate(TmplHandle as integer, PosX as double, PosY as double, Width as double, Height as "
           "double) as Boolean",
           rbpdfPlaceTemplate, Trace("%s with TmplHandle: %d, PosX: %f, PosY: %f, Width: %f, Height: %f\n")),
    METHOD("PlaceTemplateEx(TmplHandle as integer, PosX as double, PosY as double, ScaleWidth as double, "
           "ScaleHeight as double) as Boolean",
           rbpdfPlaceTemplateEx,
           Trace("%s with TmplHandle: %d, PosX: %f, PosY: %f, Width: %f, Height: %f\n")),
    METHOD("AutoTemplate(Templ as integer, PosX as double, PosY as double, Width as double, Height as "
           "double) as boolean",
           rbpdfAutoTemplate, Silent),
    METHOD("ClearAutoTemplates as Boolean", rbpdfClearAutoTemplates, Silent),
    METHOD("DeleteTemplate(handle as integer) as Boolean", rbpdfDeleteTemplate, Silent),
    METHOD("DeleteTemplateEx(index as integer) as Boolean", rbpdfDeleteTemplateEx, Silent),
    METHOD("EditTemplate(index as integer) as Boolean", rbpdfEditTemplate, Trace("%s with Index: %d\n")),
    METHOD("EditTemplate2(handle as integer) as Boolean", rbpdfEditTemplate2, Trace("%s with Handle: %d\n")),
    METHOD("GetTemplCount as integer", rbpdfGetTemplCount, TraceName),
    METHOD("GetTemplHandle as integer", rbpdfGetTemplHandle, TraceName),
    METHOD("GetTemplWidth(Handle as integer) as double", rbpdfGetTemplWidth, Silent),
    METHOD("GetTemplHeight(Handle as integer) as double", rbpdfGetTemplHeight, Silent),
    METHOD("BeginPattern(PatternType as integer, TilingType as integer, Width as double, Height as double) "
           "as integer",
           rbpdfBeginPattern, Silent),
    METHOD("EndPattern as Boolean", rbpdfEndPattern, TraceName),
    METHOD("ApplyPattern(PattHandle as integer, ColorMode as integer, ColorValue as integer) as boolean",
           rbpdfApplyPattern, Silent),
    METHOD("CreateStdPattern(Pattern as integer, LineWidth as double, Distance as double, LineColor as "
           "integer, BackColor as integer) as integer",
           rbpdfCreateStdPattern, Silent),
    METHOD("CreateAxialShading(sX as double, sY as double, eX as double, eY as double, SCenter as double, "
           "SColor as integer, EColor as integer, Extend1 as Boolean, Extend2 as boolean) as integer",
           rbpdfCreateAxialShading, Silent),
    METHOD("CreateRadialShading(sX as double, sY as double, R1 as double, eX as double, eY as double, R2 as "
           "double, SCenter as double, SColor as integer, EColor as integer, Extend1 as boolean, Extend2 as "
           "boolean) as integer",
           rbpdfCreateRadialShading, Silent),
    METHOD("ApplyShading(ShadHandle as integer) as boolean", rbpdfApplyShading, Silent),
};

}  // namespace

// A view of the rows, not a copy; it stays valid because rows has static storage.
// completeMainClass copies the rows into mainMethods, and the flags for newer hosts are set after
// that, so this constant table is not written to. The length comes from the array, so a new row
// needs no other change here.
const std::span<const MethodDefinition> kTemplateMethods = rows;

}  // namespace plugin
