#include "plugin/classes/font_classes.h"

#include <algorithm>
#include <memory>

#include "plugin/classes/main_class.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

struct FontTables {
  std::u16string encoding;
  std::vector<float> widths;
};

struct FontData {
  float Ascent, CapHeight, Descent, ItalicAngle, SpaceWidth, XHeight, DefWidth;
  HostString *BaseFont, *FontFamily, *FontName;
  intptr_t FirstChar, LastChar, Flags, FontType, WidthsCount;
  FontTables* tables;  // null for an object that the script made
};

struct CMapData {
  HostString *BaseCMap, *CMapName, *DSCBaseCMap, *DSCResName, *DSCTitle;
  HostString *FileName, *FilePath, *Ordering, *Registry;
  intptr_t CIDCount, CMapType, Supplement, WritingMode;
  double CMapVersion, DSCCMapVersion;
};

FontData& fontData(HostObject* object) { return instanceData<FontData>(object, fontClass); }
CMapData& cmapData(HostObject* object) { return instanceData<CMapData>(object, cmapClass); }

void release(HostString*& text) { StringRef::adopt(std::exchange(text, nullptr)); }

void FontDestructor(HostObject* object) {
  FontData& font = fontData(object);
  for (HostString** text : {&font.BaseFont, &font.FontFamily, &font.FontName}) release(*text);
  std::unique_ptr<FontTables>(std::exchange(font.tables, nullptr)).reset();
}

void CMapDestructor(HostObject* object) {
  CMapData& cmap = cmapData(object);
  for (HostString** text : {&cmap.BaseCMap, &cmap.CMapName, &cmap.DSCBaseCMap, &cmap.DSCResName,
                            &cmap.DSCTitle, &cmap.FileName, &cmap.FilePath, &cmap.Ordering, &cmap.Registry}) {
    release(*text);
  }
}

HostString* encodingAt(HostObject* object, intptr_t index) {
  const FontTables* tables = fontData(object).tables;
  if (tables && index >= 0 && index < std::ssize(tables->encoding)) {
    return BuildHostStringUTF16(std::u16string_view(tables->encoding).substr(index, 1)).release();
  }
  RaiseOutOfBoundsException("index out of bounds");
  return nullptr;
}

float widthAt(HostObject* object, intptr_t index) {
  const FontTables* tables = fontData(object).tables;
  if (tables && index >= 0 && index < std::ssize(tables->widths)) return tables->widths[index];
  return RaiseOutOfBoundsException("index out of bounds"), 0.0f;
}

PropertyDefinition fontProperties[] = {
    FIELD("DefWidth", "Single", FontData, DefWidth),
    FIELD("XHeight", "Single", FontData, XHeight),
    FIELD("SpaceWidth", "Single", FontData, SpaceWidth),
    FIELD("ItalicAngle", "Single", FontData, ItalicAngle),
    FIELD("Ascent", "Single", FontData, Ascent),
    FIELD("CapHeight", "Single", FontData, CapHeight),
    FIELD("Descent", "Single", FontData, Descent),
    FIELD("BaseFont", "String", FontData, BaseFont),
    FIELD("FontFamily", "String", FontData, FontFamily),
    FIELD("FontName", "String", FontData, FontName),
    FIELD("FirstChar", "Integer", FontData, FirstChar),
    FIELD("Flags", "Integer", FontData, Flags),
    FIELD("FontType", "Integer", FontData, FontType),
    FIELD("LastChar", "Integer", FontData, LastChar),
    FIELD("WidthsCount", "Integer", FontData, WidthsCount),
};
MethodDefinition fontMethods[] = {
    FUNCTION("Encoding(Index as integer) as string", &encodingAt),
    FUNCTION("Widths(Index as integer) as single", &widthAt),
};

PropertyDefinition cmapProperties[] = {
    READ_ONLY_FIELD("FilePath", "String", CMapData, FilePath),
    READ_ONLY_FIELD("CIDCount", "Integer", CMapData, CIDCount),
    READ_ONLY_FIELD("CMapType", "Integer", CMapData, CMapType),
    READ_ONLY_FIELD("Supplement", "Integer", CMapData, Supplement),
    READ_ONLY_FIELD("WritingMode", "Integer", CMapData, WritingMode),
    READ_ONLY_FIELD("CMapVersion", "Double", CMapData, CMapVersion),
    READ_ONLY_FIELD("DSCCMapVersion", "Double", CMapData, DSCCMapVersion),
    READ_ONLY_FIELD("BaseCMap", "String", CMapData, BaseCMap),
    READ_ONLY_FIELD("CMapName", "String", CMapData, CMapName),
    READ_ONLY_FIELD("DSCBaseCMap", "String", CMapData, DSCBaseCMap),
    READ_ONLY_FIELD("DSCResName", "String", CMapData, DSCResName),
    READ_ONLY_FIELD("DSCTitle", "String", CMapData, DSCTitle),
    READ_ONLY_FIELD("Ordering", "String", CMapData, Ordering),
    READ_ONLY_FIELD("Registry", "String", CMapData, Registry),
    READ_ONLY_FIELD("FileName", "String", CMapData, FileName),
};

HostString* ascii(const char* text) { return BuildHostString(text, kASCII).release(); }
HostString* latin(const char* text) { return BuildHostString(text, kWindowsLatin1).release(); }

}  // namespace

ClassDefinition fontClass = {.name = "vidudiFontVeva",
                             .dataSize = sizeof(FontData),
                             .destructor = &FontDestructor,
                             .properties = fontProperties,
                             .methods = fontMethods};
ClassDefinition cmapClass = {.name = "VidudiCMapVeva",
                             .dataSize = sizeof(CMapData),
                             .destructor = &CMapDestructor,
                             .properties = cmapProperties};

ObjectRef makeFontObject(const Vidudi::TPDFFont& font) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(fontClass.name));
  if (!object) return object;
  auto tables = std::make_unique<FontTables>();
  if (font.Encoding) tables->encoding.assign(font.Encoding, 256);
  if (font.Widths) tables->widths.assign(font.Widths, font.Widths + font.WidthsCount);
  fontData(object.get()) = {
      .Ascent = font.Ascent,
      .CapHeight = font.CapHeight,
      .Descent = font.Descent,
      .ItalicAngle = font.ItalicAngle,
      .SpaceWidth = font.SpaceWidth,
      .XHeight = font.XHeight,
      .DefWidth = font.DefWidth,
      .BaseFont = ascii(font.BaseFont),
      .FontFamily = font.FontFamilyUni
                        ? BuildHostStringUTF16(static_cast<const char16_t*>(font.FontFamily)).release()
                        : ascii(static_cast<const char*>(font.FontFamily)),
      .FontName = ascii(font.FontName),
      .FirstChar = font.FirstChar,
      .LastChar = font.LastChar,
      .Flags = font.Flags,
      .FontType = font.FontType,
      .WidthsCount = font.WidthsCount,
      .tables = tables.release(),
  };
  return object;
}

ObjectRef makeCMapObject(const Vidudi::TPDFCMap& cmap) {
  ObjectRef object = ObjectRef::adopt(PluginNewInstance(cmapClass.name));
  if (!object) return object;
  cmapData(object.get()) = {
      .BaseCMap = latin(cmap.BaseCMap),
      .CMapName = latin(cmap.CMapName),
      .DSCBaseCMap = latin(cmap.DSCBaseCMap),
      .DSCResName = latin(cmap.DSCResName),
      .DSCTitle = latin(cmap.DSCTitle),
      .FileName = BuildHostString(cmap.FileNameA, kUTF8).release(),
      .FilePath = BuildHostString(cmap.FilePathA, kUTF8).release(),
      .Ordering = latin(cmap.Ordering),
      .Registry = latin(cmap.Registry),
      .CIDCount = cmap.CIDCount,
      .CMapType = cmap.CMapType,
      .Supplement = cmap.Supplement,
      .WritingMode = cmap.WritingMode,
      .CMapVersion = cmap.CMapVersion,
      .DSCCMapVersion = cmap.DSCCMapVersion,
  };
  return object;
}

}  // namespace plugin
