// What holds for the images inserted from now on, and the swap file.
#include <algorithm>
#include <string>
#include <utility>

#include "content/color/spaces.h"
#include "document/cpdf.h"
#include "document/life.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

// Quality runs from -1000 to 1000 without 0. Both signs are valid, so the setter has to test zero
// on its own.
constexpr int32_t kMaxQuality = 1000;

}  // namespace

int32_t CPDF::SetCompressionFilter(int32_t filter) {
  return Guarded("SetCompressionFilter", [&](Context& context) {
    // The filters from cfFlate to cfCCITT4 are taken as one unbroken range, with cfJP2K tested
    // apart. A constant added between those two ends would be accepted here without further
    // change.
    const bool isKnown = (filter >= cfFlate && filter <= cfCCITT4) || filter == cfJP2K;
    if (!isKnown) return kUnknownConstant;
    context.settings.images.compression = filter;
    return 0;
  });
}
int32_t CPDF::GetCompressionFilter() {
  return Answer("GetCompressionFilter", [](Context& context) { return context.settings.images.compression; });
}

int32_t CPDF::SetDefBitsPerPixel(int32_t value) {
  return Guarded("SetDefBitsPerPixel", [&](Context& context) {
    // Both ends are valid, and so is each number between them, such as 5. A value outside leaves
    // the earlier setting in place.
    if (value < 4 || value > 24) return kInvalidValue;
    context.settings.images.defBitsPerPixel = value;
    return 0;
  });
}
int32_t CPDF::GetDefBitsPerPixel() {
  return Answer("GetDefBitsPerPixel",
                [](Context& context) { return context.settings.images.defBitsPerPixel; });
}

int32_t CPDF::SetJPEGQuality(int32_t value) {
  return Guarded("SetJPEGQuality", [&](Context& context) {
    if (value == 0 || value < -kMaxQuality || value > kMaxQuality) {
      return kInvalidValue;
    }
    context.settings.images.jpegQuality = value;
    return 0;
  });
}
int32_t CPDF::GetJPEGQuality() {
  return Answer("GetJPEGQuality", [](Context& context) { return context.settings.images.jpegQuality; });
}

int32_t CPDF::SetResolution(int32_t value) {
  return Guarded("SetResolution", [&](Context& context) {
    if (value < 72 || value > 4800) return kInvalidValue;
    context.settings.images.resolution = value;
    return 0;
  });
}
int32_t CPDF::GetResolution() {
  return Answer("GetResolution", [](Context& context) { return context.settings.images.resolution; });
}

int32_t CPDF::SetSaveNewImageFormat(bool value) {
  return Guarded("SetSaveNewImageFormat",
                 [&](Context& context) { context.doc.images.allowResample = value; });
}
int32_t CPDF::GetSaveNewImageFormat() {
  return Answer("GetSaveNewImageFormat", [](Context& context) { return context.doc.images.allowResample; });
}
int32_t CPDF::SetUseTransparency(bool value) {
  return Guarded("SetUseTransparency", [&](Context& context) { context.doc.images.useTransparency = value; });
}
int32_t CPDF::GetUseTransparency() {
  return Answer("GetUseTransparency", [](Context& context) { return context.doc.images.useTransparency; });
}

// The number is bound to the colour space that the fill colour has at this call. A later change of
// the fill space does not renew the pair, so the fill space has to be set first.
int32_t CPDF::SetTransparentColor(uint32_t color) {
  return Guarded("SetTransparentColor", [&](Context& context) {
    context.doc.images.transparentColor = {color, &colorSpaceOf(context, context.doc.gState.fillColor)};
  });
}
// Asks in the present fill space, which can differ from the one at SetTransparentColor, so the
// result need not be the number that was set.
uint32_t CPDF::GetTransparentColor() {
  return Answer("GetTransparentColor", [](Context& context) {
    return transparentColorIn(context, colorSpaceOf(context, context.doc.gState.fillColor));
  });
}

int32_t CPDF::SetGStateFlags(uint32_t flags, bool reset) {
  return Guarded("SetGStateFlags", [&](Context& context) {
    // Without reset, flags can only be added: 1 and then 2 give 3. Taking one away needs reset,
    // with all those that stay.
    context.doc.gState.flags = reset ? flags : context.doc.gState.flags | flags;
  });
}
uint32_t CPDF::GetGStateFlags() {
  return Answer("GetGStateFlags", [](Context& context) { return context.doc.gState.flags; });
}

int32_t CPDF::SetUseSwapFile(bool contents, int32_t limit) {
  return SetUseSwapFileEx(contents, limit, nullptr);
}

// An open document that has a swap file keeps it as it is.
int32_t CPDF::SetUseSwapFileEx(bool contents, int32_t limit, const char* folder) {
  return Guarded("SetUseSwapFile", [&](Context& context) {
    // The limit counts units of 1024 bytes, and a negative one becomes 0. The product needs 64
    // bits: a limit of 4194304 gives 4294967296 bytes.
    const int64_t bytes = int64_t{1024} * std::max(limit, 0);
    std::string chosen = folder ? folder : "";
    // The file comes before the settings, so a failure returns its code and leaves all three of
    // them as they were.
    if (const int32_t code = openSwapFile(context.doc, chosen, bytes); code < 0) return code;
    context.settings.swapContents = contents;
    context.settings.swapLimit = bytes;
    context.settings.swapFolder = std::move(chosen);
    return 0;
  });
}

}  // namespace Vidudi
