// Spot colours: Separation and DeviceN spaces, the names of their inks, and pages that are the plate of one.
//
// Each function returns a handle or 0, or a negative code.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "content/color/spaces.h"

namespace Vidudi {

enum class NameEncoding { Latin1, UTF8 };

struct ColorantNames {
  std::span<const char* const> names;
  NameEncoding encoding = NameEncoding::Latin1;
};

// `color` is what the full tint looks like, packed for the alternate space.
int32_t createSeparationCS(Context& context, std::string_view colorant, NameEncoding encoding,
                           SpaceChoice alternate, uint32_t color);
// The program, in the PostScript calculator language, turns the tints into a colour of the alternate space.
int32_t createDeviceNColorSpace(Context& context, ColorantNames colorants, std::string_view program,
                                SpaceChoice alternate);
// The attributes of a DeviceN space. Each call replaces what an earlier one has set; no names remove it.
int32_t addDeviceNSeparations(Context& context, int32_t handle, ColorantNames colorants,
                              std::span<const int32_t> separations);
int32_t addDeviceNProcessColorants(Context& context, int32_t handle, std::span<const char* const> names,
                                   SpaceChoice process);

// The names are UTF-8; an empty new one is "None", which prints nothing. Returns how many were changed.
int32_t renameSpotColor(Context& context, std::string_view colorant, std::string_view newName);

// Separation information, for a space of one ink. It has handles of its own.
int32_t createSeparationInfo(Context& context, int32_t colorSpace);
int32_t setSeparationInfo(Context& context, int32_t handle);
// Of the open page; 1 when it has none.
int32_t getSeparationInfo(Context& context, const char*& colorant, int32_t& kind);
int32_t deletePageSeparationInfo(Context& context);
int32_t deleteAllSeparationInfo(Context& context);

}  // namespace Vidudi
