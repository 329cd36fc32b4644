// Reads the headers of font files: sfnt fonts and collections, Type 1 fonts, and the resource files of the
// Macintosh that hold such fonts.
#pragma once

#include <string>
#include <vector>

#include "fontdriver/host/font_file.h"

namespace DRV_FONT {

// The fonts of the file; of a collection those before the first damaged one. hostFontsOf keeps them.
std::vector<TFontFileRecord> readFontHeaders(const std::string& path);

}  // namespace DRV_FONT
