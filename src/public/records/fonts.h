// Fonts and CMaps as callers see them.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"

namespace Vidudi {

// A font that is installed: family and PostScript name, style word, kind (EFontBaseType), whether its licence
// allows embedding, its file.
using TEnumHostFontProc = int32_t (*)(const void* data, const char16_t* family, const char* name,
                                      uint32_t style);
using TEnumHostFontExProc = int32_t (*)(const void* data, const char16_t* family, const char* name,
                                        uint32_t style, int32_t baseType, int32_t isEmbeddable,
                                        const char* path);
// A font that the document uses. `type` is 1 TrueType, 2 Type 0, 3 Type 1, 4 Type 3.
using TEnumDocFontProc = int32_t (*)(const void* data, const void* font, int32_t type, const char* baseFont,
                                     const char* fontName, int32_t isEmbedded, int32_t isFormFont,
                                     uint32_t flags);

// A font of the document. Lengths are thousandths of an em; texts and tables belong to the font.
struct TPDFFont {
  float Ascent;
  const char* BaseFont;
  float CapHeight;
  float Descent;
  const char16_t* Encoding;  // the characters of the 256 codes
  uint32_t FirstChar;
  uint32_t Flags;  // of the font descriptor
  const void* FontFamily;
  int32_t FontFamilyUni;  // FontFamily is UTF-16
  const char* FontName;
  int32_t FontType;
  float ItalicAngle;
  uint32_t LastChar;
  float SpaceWidth;
  const float* Widths;
  uint32_t WidthsCount;
  float XHeight;
  float DefWidth;
  const void* FontFile;  // the embedded program of an imported font; of others the path of the file, or null
  uint32_t Length1;
  uint32_t Length2;
  uint32_t Length3;
  int32_t FontFileType;
};

// A CMap file. The caller sets StructSize; texts are valid until SetCMapDir is called again.
struct TPDFCMap {
  uint32_t StructSize;
  const char* BaseCMap;
  uint32_t CIDCount;
  const char* CMapName;
  int32_t CMapType;
  float CMapVersion;
  const char* DSCBaseCMap;
  float DSCCMapVersion;
  const char* DSCResName;
  const char* DSCTitle;
  const char* FileNameA;
  const char16_t* FileNameW;
  const char* FilePathA;
  const char16_t* FilePathW;
  const char* Ordering;
  const char* Registry;
  int32_t Supplement;
  int32_t WritingMode;
};

}  // namespace Vidudi
