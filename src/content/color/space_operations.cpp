// The operations on colour spaces, spot colours and profiles.
#include <span>
#include <string_view>

#include "content/color/describe.h"
#include "content/color/profiles.h"
#include "content/color/spaces.h"
#include "content/color/spot_colors.h"
#include "document/cpdf.h"
#include "foundation/text/encoding.h"
#include "foundation/text/view.h"

namespace Vidudi {
namespace {

using DEDIRO::UnicodeToUTF8;
using DEDIRO::viewOrEmpty;

// A count or handle that also tells how the names are encoded.
struct FlaggedNumber {
  // The top four bits must be exactly 1 for UTF-8, so 0x10000003 has UTF-8 names. A handle of -1
  // has 15 there and counts as Latin-1. The mask takes the flag out of the number, so this must be
  // unpacked before the word serves as a count or an index.
  explicit FlaggedNumber(uint32_t word)
      : number(word & (kUTF8Names - 1)),
        encoding(word >> 28 == 1 ? NameEncoding::UTF8 : NameEncoding::Latin1) {}

  uint32_t number;
  NameEncoding encoding;
};

}  // namespace

int32_t CPDF::CreateICCBasedColorSpace(const char* path) {
  return Guarded("CreateICCBasedColorSpace", createICCBasedColorSpace, path);
}
// The converted path is a temporary that lives until the inner call returns, so its c_str() must
// not be kept beyond that. Errors carry the same operation name as the narrow form.
int32_t CPDF::CreateICCBasedColorSpaceW(const char16_t* path) {
  return Guarded("CreateICCBasedColorSpace", [&](Context& context) {
    return createICCBasedColorSpace(context, UnicodeToUTF8(viewOrEmpty(path)).c_str());
  });
}

int32_t CPDF::CreateCIEColorSpace(int32_t kind, const float* whitePoint, const float* blackPoint,
                                  const float* gamma, const float* matrix) {
  return Guarded("CreateCIEColorSpace", createCIEColorSpace, kind,
                 CIEValues{whitePoint, blackPoint, gamma, matrix});
}

int32_t CPDF::CreateIndexedColorSpace(int32_t baseKind, int32_t baseHandle, const void* table, size_t size,
                                      uint32_t colorCount) {
  // Without a table the size is ignored and the span has a null data pointer, which
  // createIndexedColorSpace answers with kNullPointer.
  return Guarded("CreateIndexedColorSpace", createIndexedColorSpace, SpaceChoice{baseKind, baseHandle},
                 std::span(static_cast<const uint8_t*>(table), table ? size : 0), colorCount);
}

int32_t CPDF::CreateSeparationCS(const char* colorant, int32_t alternateKind, int32_t alternateHandle,
                                 uint32_t color) {
  // There is no count here to carry the encoding flag, so the handle of the alternate space does.
  // It matters for a device space too, although its handle is otherwise unused.
  const FlaggedNumber handle(static_cast<uint32_t>(alternateHandle));
  return Guarded("CreateSeparationCS", createSeparationCS, viewOrEmpty(colorant), handle.encoding,
                 SpaceChoice{alternateKind, static_cast<int32_t>(handle.number)}, color);
}

int32_t CPDF::CreateDeviceNColorSpace(const char* const* colorants, uint32_t count, const char* program,
                                      int32_t alternateKind, int32_t alternateHandle) {
  const FlaggedNumber names(count);
  // Without an array the list is empty whatever the count says, and createDeviceNColorSpace then
  // returns kEmptyText.
  return Guarded("CreateDeviceNColorSpace", createDeviceNColorSpace,
                 ColorantNames{{colorants, colorants ? names.number : 0}, names.encoding},
                 viewOrEmpty(program), SpaceChoice{alternateKind, alternateHandle});
}

int32_t CPDF::AddDeviceNSeparations(int32_t handle, const char* const* colorants, const int32_t* separations,
                                    uint32_t count) {
  return Guarded("AddDeviceNSeparations", [&](Context& context) {
    const FlaggedNumber names(count);
    // The flag is taken off before the test: a word with the flag alone means no names, so null
    // arrays are allowed, and the call clears the separations set earlier.
    if (names.number > 0 && (!colorants || !separations)) return kNullPointer;
    return addDeviceNSeparations(context, handle, {{colorants, names.number}, names.encoding},
                                 {separations, names.number});
  });
}

int32_t CPDF::AddDeviceNProcessColorants(int32_t handle, const char* const* colorants, uint32_t count,
                                         int32_t processKind, int32_t processHandle) {
  return Guarded("AddDeviceNProcessColorants", [&](Context& context) {
    // The count has no encoding flag here, as these names are stored as UTF-8. A count of 0 needs
    // no array and removes the process colorants.
    if (count > 0 && !colorants) return kNullPointer;
    return addDeviceNProcessColorants(context, handle, {colorants, count}, {processKind, processHandle});
  });
}

int32_t CPDF::RenameSpotColor(const char* colorant, const char* newName) {
  return Guarded("RenameSpotColor", [&](Context& context) {
    // A null colorant must be caught here, because a string_view cannot be made from a null
    // pointer. A null new name becomes an empty one, which renameSpotColor turns into "None".
    return colorant ? renameSpotColor(context, colorant, viewOrEmpty(newName)) : kEmptyText;
  });
}

int32_t CPDF::SetExtColorSpace(int32_t handle) {
  return Guarded("SetExtColorSpace", setExtColorSpace, handle);
}

int32_t CPDF::GetColorSpace() {
  // Reports the fill colour only; the stroke colour may be in another space.
  return Answer("GetColorSpace", [](Context& context) { return context.doc.gState.fillColor.kind; });
}

int32_t CPDF::GetColorSpaceCount() {
  return Guarded("GetColorSpaceCount", [](Context& context) {
    // The spaces are validated before they are counted, so a negative code can come back in place
    // of the count. Otherwise the valid handles run from 0 to the count less 1.
    const int32_t code = validateColorSpaces(context);
    return code < 0 ? code : nextHandle(context.doc.colorSpaces);
  });
}

int32_t CPDF::GetColorSpaceObj(int32_t handle, TPDFColorSpaceObj* record) {
  return Guarded("GetColorSpaceObj", [&](Context& context) {
    // The record is written only after both checks, so it keeps its contents when the call fails.
    if (!record) return kNullPointer;
    IPDFColorSpace* space = findColorSpace(context, handle);
    if (!space) return kInvalidHandle;
    *record = FillColorSpaceRecord(*space);
    return 0;
  });
}

uint32_t CPDF::ConvColor(const double* components, uint32_t count, const void* space, int32_t destination) {
  // Goes past Guarded and takes nothing from the document: the result depends on the arguments
  // alone.
  return convertColorAt(components, count, space, destination);
}

int32_t CPDF::CreateSeparationInfo(int32_t colorSpace) {
  return Guarded("CreateSeparationInfo", createSeparationInfo, colorSpace);
}

int32_t CPDF::SetSeparationInfo(int32_t handle) {
  return Guarded("SetSeparationInfo", setSeparationInfo, handle);
}

int32_t CPDF::GetSeparationInfo(const char** colorant, int32_t* kind) {
  return Guarded("GetSeparationInfo", [&](Context& context) {
    // Tested before the pointers, so that a call without an open page gets kNoOpenPage even when
    // the pointers are null as well.
    if (!context.doc.canvas) return kNoOpenPage;
    return colorant && kind ? getSeparationInfo(context, *colorant, *kind) : kNullPointer;
  });
}

int32_t CPDF::DeleteSeparationInfo(bool allPages) {
  // Both functions have the same signature, so the flag just picks one. For all pages the handles
  // become invalid too; for the open page only its link is cut.
  return Guarded("DeleteSeparationInfo", allPages ? deleteAllSeparationInfo : deletePageSeparationInfo);
}

int32_t CPDF::AddRenderingIntent(const char* path) {
  return Guarded("AddRenderingIntent", [&](Context& context) { return addOutputIntent(context, path); });
}
int32_t CPDF::AddRenderingIntentW(const char16_t* path) {
  return Guarded("AddRenderingIntent", [&](Context& context) {
    return addOutputIntent(context, UnicodeToUTF8(viewOrEmpty(path)).c_str());
  });
}

int32_t CPDF::AddRenderingIntentEx(const void* profile, size_t size) {
  return Guarded("AddRenderingIntentEx", [&](Context& context) {
    // A null profile gives an empty span whatever the size says, so the size is never applied to a
    // null pointer.
    return addOutputIntent(context, std::span(static_cast<const uint8_t*>(profile), profile ? size : 0));
  });
}

int32_t CPDF::ReplaceICCProfile(int32_t colorSpace, const char* path) {
  return Guarded("ReplaceICCProfile", replaceICCProfile, colorSpace, path);
}
int32_t CPDF::ReplaceICCProfileW(int32_t colorSpace, const char16_t* path) {
  return Guarded("ReplaceICCProfile", [&](Context& context) {
    return replaceICCProfile(context, colorSpace, UnicodeToUTF8(viewOrEmpty(path)).c_str());
  });
}

}  // namespace Vidudi
