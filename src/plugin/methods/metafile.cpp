// Metafiles.
#include "plugin/method_table.h"

namespace plugin {

namespace {

using Vidudi::TIntRect;

// The methods with a view do nothing without one.
int32_t insertFileView(IPDF* pdf, const char* path, const TIntRect* view, double x, double y, double width,
                       double height) {
  // The && keeps a null view from reaching the engine, and reduces the engine's answer to 1 for
  // any non-zero value and 0 otherwise.
  return view && rbpdfInsertMetafileExt(pdf, path, view, x, y, width, height);
}

// One string argument of the script fills both buffer and size, through DirectN, so the bytes of
// the metafile may include zeros. The view is tested as in insertFileView.
int32_t insertBufferView(IPDF* pdf, const char* buffer, size_t size, const TIntRect* view, double x, double y,
                         double width, double height) {
  return view && rbpdfInsertMetafileExtEx(pdf, buffer, size, view, x, y, width, height);
}

// The size comes back as an integer rectangle object, made from the record that the engine fills.
constexpr auto sizeOfFile = objectFrom<rbpdfGetLogMetafileSize, makeIntRectObject>;
// The same for a metafile in memory; the DirectN converter of its row supplies the pointer and the
// length that the engine's Ex function takes.
constexpr auto sizeOfBuffer = objectFrom<rbpdfGetLogMetafileSizeEx, makeIntRectObject>;

// The rows with a view and a file or buffer go through the two functions above, not straight to
// the engine, to get their test for a missing view. In a Trace format the first %s stands for the
// method's name and the rest for the arguments in order, so the format has to match their types:
// %f for the doubles of SetEMFPatternDistance, %d for the integers of SetEMFFrameDPI. A new
// argument needs its own place in the format.
const MethodDefinition rows[] = {
    METHOD("InsertMetafile(FileName as folderitem, PosX as double, PosY as double, Width as double, Height "
           "as double) as Boolean",
           rbpdfInsertMetafile, Silent, File),
    METHOD("InsertMetafileEx(Buffer as string, PosX as double, PosY as double, Width as double, Height as "
           "double) as Boolean",
           rbpdfInsertMetafileEx, Silent, DirectN),
    METHOD("InsertMetafileExt(FileName as folderitem, View as VidudiRectVeva, PosX as double, PosY as "
           "double, Width as double, Height as double) as Boolean",
           insertFileView, Silent, File, IntRectArg),
    METHOD("InsertMetafileExtEx(Buffer as String, View as VidudiRectVeva, PosX as double, PosY as double, "
           "Width as double, Height as double) as Boolean",
           insertBufferView, Silent, DirectN, IntRectArg),
    METHOD("InsertMetafileFromHandle(hEnhMetafileHandle as integer, PosX as double, PosY as double, Width as "
           "double, Height as double) as Boolean",
           rbpdfInsertMetafileFromHandle, Silent),
    METHOD("InsertMetafileFromHandleEx(hEnhMetafileHandle as integer, View as VidudiRectVeva, PosX as "
           "double, PosY as double, Width as double, Height as double) as Boolean",
           rbpdfInsertMetafileFromHandleEx, Silent, IntRectArg),
    METHOD("GetLogMetafileSize(FileName as folderitem) as VidudiRectVeva", sizeOfFile, Silent, File),
    METHOD("GetLogMetafileSizeEx(Buffer as string) as VidudiRectVeva", sizeOfBuffer, Silent, DirectN),
    METHOD("SetEMFFrameDPI(DPIX as integer, DPIY as integer) as Boolean", rbpdfSetEMFFrameDPI,
           Trace("%s with DPIX: %d DPIY: %d\n")),
    METHOD("SetEMFPatternDistance(value as double) as Boolean", rbpdfSetEMFPatternDistance,
           Trace("%s with value: %f\n")),
    METHOD("GetEMFPatternDistance as double", rbpdfGetEMFPatternDistance, Silent),
    METHOD("SetMetaConvFlags(Flags as integer) as Boolean", rbpdfSetMetaConvFlags,
           Trace("%s with value: %d\n")),
    METHOD("GetMetaConvFlags as integer", rbpdfGetMetaConvFlags, TraceName),
    METHOD("SetWMFDefExtent(Width as integer, Height as integer) as Boolean", rbpdfSetWMFDefExtent, Silent),
    METHOD("GetWMFDefExtent(byref width as integer, byref height as integer) as Boolean",
           rbpdfGetWMFDefExtent, Silent, Out, Out),
    METHOD("SetWMFPixelPerInch(Value as integer) as Boolean", rbpdfSetWMFPixelPerInch,
           Trace("%s with value: %d\n")),
    METHOD("GetWMFPixelPerInch as integer", rbpdfGetWMFPixelPerInch, TraceName),
};

}  // namespace

// The number of methods is taken from the array, so a row added above needs no other change here.
const std::span<const MethodDefinition> kMetafileMethods = rows;

}  // namespace plugin
