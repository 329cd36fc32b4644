// Rows as PNG files have them: each stands behind the number of a filter, and tells how its bytes differ from
// their neighbours. Photos are smaller so, drawings are larger.
#pragma once

#include <cstdint>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

// What CompressImage gives in place of cfFlate when the rows are filtered. Callers do not ask for it.
constexpr int32_t kFlateOfFilteredRows = 0x100;

// Both take images whose rows are top-down and packed.
bool IsWorthFiltering(const TImageBuffer& image);
Bytes TakeFilteredRows(TImageBuffer& image);

}  // namespace DEDIRO
