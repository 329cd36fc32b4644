// The header of an ICC profile, read and checked before the profile is embedded.
//
// Accepted are input, display, output and colour-space profiles for RGB, CMYK, gray and Lab data. The stream
// holds the profile from position 0; its position is moved.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "foundation/math/color.h"
#include "foundation/stream.h"

namespace Vidudi {

struct TICCProfileInfo {
  std::array<uint8_t, 132> header{};  // the header and the number of tags, as they stand in the file
  int32_t colorKind = esDeviceGray;
  uint32_t components = 0;
  std::string description;  // 8-bit text
};

// Reads the header without a check and returns the major version of the profile format, or a negative code.
int32_t ReadICCHeader(TICCProfileInfo& info, DEDIRO::CStream& profile);

// 0 or a negative code. The first also reads the description, without which an output intent has no name.
int32_t CheckICCProfile(TICCProfileInfo& info, DEDIRO::CStream& profile);
int32_t CheckICCProfileHeader(TICCProfileInfo& info, DEDIRO::CStream& profile);

}  // namespace Vidudi
