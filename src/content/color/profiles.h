// ICC profiles: the colour spaces that are based on one, output intents, and the spaces that stand in for
// DeviceRGB and DeviceCMYK in a PDF/A document.
//
// Each function returns a handle or 0, or a negative code. Profiles are copied.
#pragma once

#include <cstdint>
#include <span>

#include "document/context.h"
#include "objects/color/color_space.h"

namespace Vidudi {

// The same profile gives the same space.
int32_t createICCBasedColorSpace(Context& context, const char* path);
// Null for a profile that cannot be used.
IPDFColorSpace* colorSpaceOfProfile(Context& context, DEDIRO::CStream& profile);
int32_t replaceICCProfile(Context& context, int32_t colorSpace, const char* path);

// 0 also when the document has an intent of that description already.
int32_t addOutputIntent(Context& context, const char* path);
int32_t addOutputIntent(Context& context, std::span<const uint8_t> profile);

// Asks the caller to put a profile into the colour space, with ReplaceICCProfile. `type` is 1 for RGB and 2
// for CMYK.
using ProfileRequest = int32_t (*)(const void* data, int32_t type, int32_t colorSpace);
constexpr int32_t kNoDefaultSpace = -1;
// A space with the profile of the callback or, without a callback, the first ICC-based one that fits. 0 with
// the space, kNoDefaultSpace without one. After the callback the document may have been stopped.
int32_t setDefaultRGB(Context& context, const void* data, ProfileRequest request, IPDFColorSpace*& space);
int32_t setDefaultCMYK(Context& context, const void* data, ProfileRequest request, IPDFColorSpace*& space);

}  // namespace Vidudi
