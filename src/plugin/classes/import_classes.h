// The script class that describes a named destination of an input. Its objects hold copies.
#pragma once

#include "plugin/host_interface.h"
#include "plugin/script_values.h"
#include "public/records/import.h"

namespace plugin {

ObjectRef makeNamedDestObject(const Vidudi::TPDFNamedDest& dest);

extern ClassDefinition namedDestClass;

}  // namespace plugin
