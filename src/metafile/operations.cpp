// The public operations on metafiles, and their settings.
#include <span>

#include "content/numbers.h"
#include "document/cpdf.h"
#include "metafile/insert.h"

namespace Vidudi {
namespace {

// A null buffer gives an empty span whatever size says, so no loader sees a null pointer with a
// length.
std::span<const uint8_t> bytesOf(const void* buffer, size_t size) {
  return {static_cast<const uint8_t*>(buffer), buffer ? size : 0};
}

// Shared by the public insert functions, which differ only in how they load. The order matters:
// canvas and numbers are checked before the work of loading, and CalcScaling must come before
// insertMetafile, which reads the scale, width and height of the picture.
template <class Loader>
int32_t insert(Context& context, Loader load, const TIntRect* view, double x, double y, double width,
               double height) {
  checkMetafileCanvas(context);
  checkNumbers(x, y, width, height);
  CEMF picture(*context.settings.metafile);
  load(picture);
  picture.CalcScaling(width, height, view);
  return insertMetafile(context, picture, x, y);
}

// Needs neither an open canvas nor a target size, as nothing is scaled or drawn. The bounds are
// written only after loading, so when that throws, the caller's rectangle keeps its values.
template <class Loader>
int32_t measure(Context& context, Loader load, TIntRect* bounds) {
  if (!bounds) return kNullPointer;
  CEMF picture(*context.settings.metafile);
  load(picture);
  *bounds = picture.GetBounds();
  return 0;
}

}  // namespace

int32_t CPDF::InsertMetafile(const char* path, const TIntRect* view, double x, double y, double width,
                             double height) {
  return Guarded("InsertMetafile", [&](Context& context) {
    return insert(
        context, [&](CEMF& picture) { picture.LoadFromFile(path); }, view, x, y, width, height);
  });
}

int32_t CPDF::InsertMetafileEx(const void* buffer, size_t size, const TIntRect* view, double x, double y,
                               double width, double height) {
  return Guarded("InsertMetafileEx", [&](Context& context) {
    const auto load = [&](CEMF& picture) { picture.LoadFromBuffer(bytesOf(buffer, size)); };
    return insert(context, load, view, x, y, width, height);
  });
}

// The arguments are left unnamed because none is used: the answer is kWindowsOnly whatever is
// passed.
int32_t CPDF::InsertMetafileFromHandle(intptr_t, const TIntRect*, double, double, double, double) {
  return Guarded("InsertMetafileFromHandle", [](Context&) { return kWindowsOnly; });
}

int32_t CPDF::GetLogMetafileSize(const char* path, TIntRect* bounds) {
  return Guarded("GetLogMetafileSize", [&](Context& context) {
    // Asks the loader for the header extent only, whereas InsertMetafile loads with the default
    // extent.
    return measure(
        context, [&](CEMF& picture) { picture.LoadFromFile(path, CEMF::Extent::Header); }, bounds);
  });
}

int32_t CPDF::GetLogMetafileSizeEx(const void* buffer, size_t size, TIntRect* bounds) {
  return Guarded("GetLogMetafileSizeEx", [&](Context& context) {
    return measure(
        context, [&](CEMF& picture) { picture.LoadFromBuffer(bytesOf(buffer, size)); }, bounds);
  });
}

// Replaces the whole set of flags. To change one, combine it with what GetMetaConvFlags returns.
// The flags are read at each insertion, so a change affects later pictures and not content already
// written.
int32_t CPDF::SetMetaConvFlags(uint32_t flags) {
  return Guarded("SetMetaConvFlags", [&](Context& context) { context.settings.metafile->flags = flags; });
}

uint32_t CPDF::GetMetaConvFlags() {
  return Answer("GetMetaConvFlags", [](Context& context) { return context.settings.metafile->flags; });
}

int32_t CPDF::SetEMFFrameDPI(int32_t x, int32_t y) {
  return Guarded("SetEMFFrameDPI", [&](Context& context) {
    // A zero in either direction refuses the call before anything is stored, so the pair changes
    // together or not at all.
    if (x == 0 || y == 0) return kInvalidValue;
    context.settings.metafile->frameDpiX = x;
    context.settings.metafile->frameDpiY = y;
    return 0;
  });
}

int32_t CPDF::SetEMFPatternDistance(double value) {
  return Guarded("SetEMFPatternDistance", [&](Context& context) {
    // Written as a negation so that NaN, which fails every comparison, is refused too. The limit
    // itself is excluded: 1 fails, 1.5 passes.
    if (!(value > 1)) return kInvalidValue;
    context.settings.metafile->patternDistance = value;
    return 0;
  });
}

double CPDF::GetEMFPatternDistance() {
  return Answer("GetEMFPatternDistance",
                [](Context& context) { return context.settings.metafile->patternDistance; });
}

int32_t CPDF::SetWMFDefExtent(int32_t width, int32_t height) {
  return Guarded("SetWMFDefExtent", [&](Context& context) {
    context.settings.metafile->wmfWidth = width;
    context.settings.metafile->wmfHeight = height;
  });
}

int32_t CPDF::GetWMFDefExtent(int32_t* width, int32_t* height) {
  return Guarded("GetWMFDefExtent", [&](Context& context) {
    // Both pointers are checked before either is written through, so a failed call changes neither
    // value.
    if (!width || !height) return kNullPointer;
    *width = context.settings.metafile->wmfWidth;
    *height = context.settings.metafile->wmfHeight;
    return 0;
  });
}

int32_t CPDF::SetWMFPixelPerInch(int32_t value) {
  return Guarded("SetWMFPixelPerInch", [&](Context& context) {
    // Both ends belong to the range: 2000 and 3000 are taken, 1999 and 3001 are refused and leave
    // the earlier value in place.
    if (value < 2000 || value > 3000) return kInvalidValue;
    context.settings.metafile->wmfPixelsPerInch = value;
    return 0;
  });
}

int32_t CPDF::GetWMFPixelPerInch() {
  return Answer("GetWMFPixelPerInch",
                [](Context& context) { return context.settings.metafile->wmfPixelsPerInch; });
}

}  // namespace Vidudi
