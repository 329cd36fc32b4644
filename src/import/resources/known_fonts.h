// Fonts that the engine has itself, for the font dictionaries of an input that say nothing else. Such a font
// may serve several inputs and new text. Both functions give null where the dictionary has to be kept.
#pragma once

#include "document/context.h"
#include "pdffonts/imported/simple_font.h"

namespace Vidudi {

DRV_FONT::IFont* findStandardFont(Context& context, const TImportedFontRecord& record);
// For a font that is not embedded: that of the host with its name, style and widths.
DRV_FONT::IFont* findHostFont(Context& context, const TImportedFontRecord& record);

}  // namespace Vidudi
