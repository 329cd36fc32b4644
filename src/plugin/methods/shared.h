// The shared methods of VaveraZuri: packed colours, font styles and other questions that need no object.
#pragma once

#include <vector>

#include "plugin/host_interface.h"

namespace plugin {

extern std::vector<MethodDefinition> sharedMethods;

}  // namespace plugin
