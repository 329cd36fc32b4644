// Metafiles.
#include "plugin/method_table.h"

namespace plugin {

namespace {

using Vidudi::TIntRect;

// The four numbers of a rectangle object; null for nil.
class View {
 public:
  static constexpr char kLetter = 'x';
  explicit View(HostObject* object) : object_(object) {}
  std::tuple<const TIntRect*> arguments() {
    if (!object_) return {nullptr};
    const auto& r = instanceData<IntRectData>(object_, intRectClass);
    view_ = {toInt32(r.left), toInt32(r.top), toInt32(r.right), toInt32(r.bottom)};
    return {&view_};
  }
  unsigned trace() { return static_cast<unsigned>(reinterpret_cast<uintptr_t>(object_)); }

 private:
  HostObject* object_;
  TIntRect view_{};
};

// The methods with a view do nothing without one.
int32_t insertFileView(IPDF* pdf, const char* path, const TIntRect* view, double x, double y, double width,
                       double height) {
  return view && rbpdfInsertMetafileExt(pdf, path, view, x, y, width, height);
}

int32_t insertBufferView(IPDF* pdf, const char* buffer, size_t size, const TIntRect* view, double x, double y,
                         double width, double height) {
  return view && rbpdfInsertMetafileExtEx(pdf, buffer, size, view, x, y, width, height);
}

HostObject* newRect(const TIntRect& r) {
  HostObject* object = PluginNewInstance(intRectClass.name);
  if (object) instanceData<IntRectData>(object, intRectClass) = {r.Left, r.Top, r.Right, r.Bottom};
  return object;
}

HostObject* sizeOfFile(IPDF* pdf, const char* path) {
  TIntRect bounds{};
  return rbpdfGetLogMetafileSize(pdf, path, &bounds) ? newRect(bounds) : nullptr;
}

HostObject* sizeOfBuffer(IPDF* pdf, const char* buffer, size_t size) {
  TIntRect bounds{};
  return rbpdfGetLogMetafileSizeEx(pdf, buffer, size, &bounds) ? newRect(bounds) : nullptr;
}

const MethodDefinition kRows[] = {
    METHOD("InsertMetafile(FileName as folderitem, PosX as double, PosY as double, Width as double, Height "
           "as double) as Boolean",
           rbpdfInsertMetafile, Silent, File),
    METHOD("InsertMetafileEx(Buffer as string, PosX as double, PosY as double, Width as double, Height as "
           "double) as Boolean",
           rbpdfInsertMetafileEx, Silent, DirectN),
    METHOD("InsertMetafileExt(FileName as folderitem, View as VidudiRectVeva, PosX as double, PosY as "
           "double, Width as double, Height as double) as Boolean",
           insertFileView, Silent, File, View),
    METHOD("InsertMetafileExtEx(Buffer as String, View as VidudiRectVeva, PosX as double, PosY as double, "
           "Width as double, Height as double) as Boolean",
           insertBufferView, Silent, DirectN, View),
    METHOD("InsertMetafileFromHandle(hEnhMetafileHandle as integer, PosX as double, PosY as double, Width as "
           "double, Height as double) as Boolean",
           rbpdfInsertMetafileFromHandle, Silent),
    METHOD("InsertMetafileFromHandleEx(hEnhMetafileHandle as integer, View as VidudiRectVeva, PosX as "
           "double, PosY as double, Width as double, Height as double) as Boolean",
           rbpdfInsertMetafileFromHandleEx, Silent, View),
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

const std::span<const MethodDefinition> kMetafileMethods = kRows;

}  // namespace plugin
