// The script classes for what a document says about itself: a page label, the print settings, a named
// destination. They are copies: a script may keep them longer than the document.
#pragma once

#include "plugin/host_interface.h"
#include "plugin/script_values.h"
#include "public/records/import.h"
#include "public/records/metadata.h"

namespace plugin {

extern ClassDefinition pageLabelClass;
extern ClassDefinition printSettingsClass;
extern ClassDefinition namedDestClass;

// New objects; nil when the host cannot make them.
ObjectRef makePageLabelObject(const Vidudi::TPDFPageLabel& label);
ObjectRef makePrintSettingsObject(const Vidudi::TPDFPrintSettings& settings);
ObjectRef makeNamedDestObject(const Vidudi::TPDFNamedDest& dest);

}  // namespace plugin
