// The script classes of colour spaces, of the attributes of a DeviceN space, and of the values of an extended
// graphics state. They are copies: a script may keep them longer than the document.
#pragma once

#include "plugin/script_values.h"
#include "public/records/colors.h"

namespace plugin {

extern ClassDefinition colorSpaceClass;
extern ClassDefinition deviceNAttributesClass;
extern ClassDefinition extGStateClass;

// New objects; nil when the host cannot make them.
ObjectRef makeColorSpaceObject(const Vidudi::TPDFColorSpaceObj& space);
ObjectRef makeDeviceNAttributesObject(const Vidudi::TDeviceNAttributes& attributes);

// For nil every value is 0.
Vidudi::TPDFExtGState extGStateOf(HostObject* object);

}  // namespace plugin
