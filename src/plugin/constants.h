// The constants of VaveraZuri: the numbers that the engine takes and gives, by name.
#pragma once

#include <vector>

#include "plugin/host_interface.h"

namespace plugin {

// In the host's declaration form, as "kftTrueType = 1". The texts live as long as the plug-in.
std::vector<ConstantDefinition> ClassConstants();

}  // namespace plugin
