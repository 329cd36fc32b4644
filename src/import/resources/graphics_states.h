// The extended graphics states of an input, with their halftones and soft masks, and transparency groups.
#pragma once

#include <cstdint>

#include "import/document/import.h"
#include "objects/graphics/ext_gstate.h"
#include "objects/graphics/transparency_group.h"

namespace Vidudi {

// It gets a handle in the document.
CPDFExtGState* readExtGState(Import& importer, const Value& value);

// The /Group of a page or form; null when it is absent. Groups with the same entries are one object.
CPDFTransparencyGroup* readTransparencyGroup(Import& importer, const Value& value);
// Of a page that becomes a template. Pages are isolated without saying so, forms are not: readers would blend
// them in the colours of the page below. Where these are the same, as RGB mostly is, the template is not
// isolated, and what it multiplies or darkens goes on showing what is below.
CPDFTransparencyGroup* readGroupOfPlacedPage(Import& importer, const Value& value);

// riNone for what names no intent.
int32_t readRenderingIntent(const Value& value);

}  // namespace Vidudi
