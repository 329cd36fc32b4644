// The script class that takes the parameters of signing in two steps, and gives back what is to be signed.
#pragma once

#include "api/rbpdf.h"
#include "plugin/host_interface.h"

namespace plugin {

extern ClassDefinition sigParmsClass;

// False for nil.
int32_t closeAndSignFileExt(IPDF* pdf, HostObject* parameters);

}  // namespace plugin
