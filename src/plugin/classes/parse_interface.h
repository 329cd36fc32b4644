// VidudiParseInterfaceVeva: a class of nothing but events, which ParseContent raises for what a page draws.
#pragma once

#include "plugin/host_interface.h"
#include "public/records/interpreter.h"

namespace plugin {

extern ClassDefinition parseInterfaceClass;

// The callbacks for the events that the object handles; their user data is the object. None for nil.
Vidudi::TPDFParseInterface BuildParseInterface(HostObject* object);

}  // namespace plugin
