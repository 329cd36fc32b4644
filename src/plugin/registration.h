// What the plug-in does when its host loads it: it adapts its class records to the host and registers them.
#pragma once

#include "plugin/host_interface.h"

namespace plugin {

// 0 for a host that does not tell.
extern double hostVersion;

// Registers every class; reads hostVersion.
void PluginEntry();

// Instance data is registered in multiples of 16 bytes.
void RegisterClassDefinition(ClassDefinition& definition);

// Hosts from 2010.029 on want further flags beside two of the old ones.
void FixMemberFlagsForHost(ClassDefinition& definition);

}  // namespace plugin
