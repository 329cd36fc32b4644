// The constants that operations take and give: Vidudi::fmFill, Vidudi::cp1252 ... They stand by family in
// constants.inc; each family is an enumeration.
#pragma once

#include <cstdint>

namespace Vidudi {
inline namespace constants {

inline constexpr const char* VIDUDI_VERSIONSTRING = "2.5.4.554";
inline constexpr const char* VIDUDI_REVISION = "$Rev: 110 $";
inline constexpr const char* PDF_LIST_FONT = "Wingdings-Regular";

#define FAMILY(name, type) enum name : type {
#define CONSTANT(name, value) name = value,
#define END_FAMILY \
  }                \
  ;
#include "public/constants.inc"
#undef FAMILY
#undef CONSTANT
#undef END_FAMILY

}  // namespace constants
}  // namespace Vidudi

// The drivers speak in the same constants.
namespace DEDIRO {
using namespace Vidudi::constants;
}
namespace DRV_FONT {
using namespace Vidudi::constants;
}
