// Script classes for what a document says about itself: a page label, and the print settings. An object holds
// copies, and can be read after the document is gone.
#pragma once

#include "plugin/host_interface.h"
#include "plugin/script_values.h"
#include "public/records/metadata.h"

namespace plugin {

ObjectRef makePageLabelObject(const Vidudi::TPDFPageLabel& label);
ObjectRef makePrintSettingsObject(const Vidudi::TPDFPrintSettings& settings);

extern ClassDefinition pageLabelClass;
extern ClassDefinition printSettingsClass;

}  // namespace plugin
