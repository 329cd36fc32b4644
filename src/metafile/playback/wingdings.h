// Wingdings: the signs that office programs write as ticks, crosses and bullets, for machines without that
// font.
#pragma once

#include <cstdint>

namespace Vidudi::emf {

// The code of the same or a similar sign in the standard font ZapfDingbats; a box where it has none.
uint8_t DingbatOf(uint8_t wingdingsCode);

}  // namespace Vidudi::emf
