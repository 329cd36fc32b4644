// PDF/A: what callers pass in and receive.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {

// What a conversion to PDF/A still needs from AddRenderingIntent.
enum TNeededIntent : int32_t { niNone, niRGB, niCMYK, niGray };

// A font has to be embedded and the machine does not have it. The callback calls ReplaceFont or ReplaceFontEx
// with `font` and returns 0, or cancels with -1. `stdFontIndex` is -1 for all but the 14 standard fonts.
using TOnFontNotFoundProc = int32_t (*)(const void* data, const void* font, const char* name, uint32_t style,
                                        int32_t stdFontIndex, int32_t isSymbolFont);

// A colour space needs a profile of version 2: its own is newer, or it is to stand in for DeviceRGB or
// DeviceCMYK. The callback calls ReplaceICCProfile and returns 0, or declines with a negative value. `type`:
// ictGray ...
using TOnReplaceICCProfile = int32_t (*)(const void* data, int32_t type, int32_t colorSpace);

}  // namespace Vidudi
