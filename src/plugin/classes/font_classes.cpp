/*
 * Copies fonts and CMaps into script objects. The make functions hand the engine's record to the
 * base of a derived struct, and its initializers replace the text pointers by host strings and the
 * font's two tables by vectors. The script reads those tables by index through encodingAt and
 * widthAt. Font properties can also be written, which alters the object alone; those of a CMap are
 * read-only.
 */
#include "plugin/classes/font_classes.h"

#include <vector>

#include "plugin/classes/record_class.h"
#include "plugin/method_table.h"

namespace plugin {

using Vidudi::TPDFCMap;
using Vidudi::TPDFFont;

namespace {

struct Font : TPDFFont {
  static constexpr ClassDefinition& kClass = fontClass;
  StringRef BaseFont = engineText(TPDFFont::BaseFont);
  // The flag tells which kind of characters the pointer leads to, so it has to go along with it.
  StringRef FontFamily = flaggedText(TPDFFont::FontFamily, FontFamilyUni);
  StringRef FontName = engineText(TPDFFont::FontName);
  // One entry for each value of a byte, so the index runs from 0 to 255.
  std::vector<char16_t> Encoding = copyOf(TPDFFont::Encoding, 256);
  // The count is used once, here. If it is 95, the indices 0 to 94 exist, and they still do after
  // the script has written another number to WidthsCount.
  std::vector<float> Widths = copyOf(TPDFFont::Widths, WidthsCount);
};

HostString* encodingAt(HostObject* object, intptr_t index) {
  const char16_t* character = elementAt(dataOf<Font>(object).Encoding, index);
  // The string has a length of 1 given outright, so an entry of 0 yields one zero character and
  // not an empty string.
  return character ? BuildHostStringUTF16({character, 1}).release() : nullptr;
}

// The index goes into the table as it is, without FirstChar being subtracted. The result is a
// float to match the single in the declaration.
float widthAt(HostObject* object, intptr_t index) {
  const float* width = elementAt(dataOf<Font>(object).Widths, index);
  return width ? *width : 0;
}

PropertyDefinition fontProperties[] = {
    GET_SET(Font, DefWidth, Single),     GET_SET(Font, XHeight, Single),
    GET_SET(Font, SpaceWidth, Single),   GET_SET(Font, ItalicAngle, Single),
    GET_SET(Font, Ascent, Single),       GET_SET(Font, CapHeight, Single),
    GET_SET(Font, Descent, Single),      GET_SET(Font, BaseFont, String),
    GET_SET(Font, FontFamily, String),   GET_SET(Font, FontName, String),
    GET_SET(Font, FirstChar, Integer),   GET_SET(Font, Flags, Integer),
    GET_SET(Font, FontType, Integer),    GET_SET(Font, LastChar, Integer),
    GET_SET(Font, WidthsCount, Integer),
};
MethodDefinition fontMethods[] = {
    FUNCTION("Encoding(Index as integer) as string", &encodingAt),
    FUNCTION("Widths(Index as integer) as single", &widthAt),
};

struct CMap : TPDFCMap {
  static constexpr ClassDefinition& kClass = cmapClass;
  StringRef BaseCMap = engineText(TPDFCMap::BaseCMap, kWindowsLatin1);
  StringRef CMapName = engineText(TPDFCMap::CMapName, kWindowsLatin1);
  StringRef DSCBaseCMap = engineText(TPDFCMap::DSCBaseCMap, kWindowsLatin1);
  StringRef DSCResName = engineText(TPDFCMap::DSCResName, kWindowsLatin1);
  StringRef DSCTitle = engineText(TPDFCMap::DSCTitle, kWindowsLatin1);
  StringRef Ordering = engineText(TPDFCMap::Ordering, kWindowsLatin1);
  StringRef Registry = engineText(TPDFCMap::Registry, kWindowsLatin1);
  // The names and paths of files are read as UTF-8, unlike the texts from within the CMap above.
  StringRef FileName = engineText(FileNameA, kUTF8);
  StringRef FilePath = engineText(FilePathA, kUTF8);
};

PropertyDefinition cmapProperties[] = {
    GET(CMap, FilePath, String),       GET(CMap, CIDCount, Integer),    GET(CMap, CMapType, Integer),
    GET(CMap, Supplement, Integer),    GET(CMap, WritingMode, Integer), GET(CMap, CMapVersion, Double),
    GET(CMap, DSCCMapVersion, Double), GET(CMap, BaseCMap, String),     GET(CMap, CMapName, String),
    GET(CMap, DSCBaseCMap, String),    GET(CMap, DSCResName, String),   GET(CMap, DSCTitle, String),
    GET(CMap, Ordering, String),       GET(CMap, Registry, String),     GET(CMap, FileName, String),
};

}  // namespace

ClassDefinition fontClass = recordClass<Font>("vidudiFontVeva", fontProperties, fontMethods);
ClassDefinition cmapClass = recordClass<CMap>("VidudiCMapVeva", cmapProperties);

ObjectRef makeFontObject(const TPDFFont& font) { return makeObject(Font{font}); }
ObjectRef makeCMapObject(const TPDFCMap& cmap) { return makeObject(CMap{cmap}); }

}  // namespace plugin
