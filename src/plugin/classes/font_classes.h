// The script classes that describe a font of a document and a CMap file. They are copies: a script may keep
// them longer than the document.
#pragma once

#include "plugin/script_values.h"
#include "public/records/fonts.h"

namespace plugin {

extern ClassDefinition fontClass;
extern ClassDefinition cmapClass;

// New objects; nil when the host cannot make them.
ObjectRef makeFontObject(const Vidudi::TPDFFont& font);
ObjectRef makeCMapObject(const Vidudi::TPDFCMap& cmap);

}  // namespace plugin
