// Random bytes that are fit for keys, from the kernel.
#pragma once

#include <cstdint>
#include <span>

namespace DEDIRO {

// Throws CDrvException(kUnknownError) when the kernel has none to give.
void RandBytes(std::span<uint8_t> output);

}  // namespace DEDIRO
