// What the font dictionaries of an input refer to: descriptors with their programs, encodings, CMaps and the
// metrics of CID fonts. Programs are kept decoded, and not looked into.
#pragma once

#include "import/document/import.h"
#include "pdffonts/encoding.h"
#include "pdffonts/imported/type0_font.h"

namespace Vidudi {

// Null when the value is absent. The type is that of the font, ftType0 for its descendant.
CPDFFontDescriptor* readFontDescriptor(Import& importer, const Value& value, EFontType type);

// Null when the value is absent or says nothing. Equal encodings of a document are one object.
CPDFEncoding* readEncoding(Import& importer, const Value& value);

// Streams that are written again with their data alone, such as a glyph. Null for what is no stream.
CPDFStreamObj* readPlainStream(Import& importer, const Value& value);
CPDFToUnicode* readToUnicode(Import& importer, const Value& value);

TCIDSystemInfo readCIDSystemInfo(const Value& value);
TCMapRef readCMap(Import& importer, const Value& value);

// /W and /W2; without runs when the value is absent.
CIDWidths readCIDWidths(const Value& value);
CIDVerticalMetrics readCIDVerticalMetrics(const Value& value);

}  // namespace Vidudi
