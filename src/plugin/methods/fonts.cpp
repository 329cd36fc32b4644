// Fonts and CMaps.
#include "plugin/array_conversions.h"
#include "plugin/classes/font_classes.h"
#include "plugin/events.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Callbacks of the enumerations. A script cannot end them.
int32_t MyTEnumHostFontProc(const void* data, const char16_t* family, const char* name, uint32_t style) {
  // The two names come in different encodings, the family in UTF-16 and the other as engine text,
  // so they need different conversions.
  MainEvents::raise<"EnumHostFont">(scriptObject(data), BuildHostStringUTF16(family), engineText(name),
                                    style);
  // Whatever the event handler returned has been dropped; the engine gets 0 in any case.
  return 0;
}
int32_t MyTEnumHostFontExProc(const void* data, const char16_t* family, const char* name, uint32_t style,
                              int32_t baseType, int32_t isEmbeddable, const char* path) {
  // Three encodings meet in this call, since the path is UTF-8 and has to be marked as such.
  MainEvents::raise<"EnumHostFontEx">(scriptObject(data), BuildHostStringUTF16(family), engineText(name),
                                      style, baseType, isEmbeddable, BuildHostString(path, kUTF8));
  return 0;
}
int32_t MyTEnumDocFontProc(const void* data, const void* font, int32_t type, const char* baseFont,
                           const char* fontName, int32_t isEmbedded, int32_t isFormFont, uint32_t flags) {
  // The font pointer becomes an integer of pointer size, so the script gets it without loss as a
  // plain number. The two yes or no values stay integers as the engine sent them.
  MainEvents::raise<"EnumDocFont">(scriptObject(data), reinterpret_cast<intptr_t>(font), type,
                                   engineText(baseFont), engineText(fontName), isEmbedded, isFormFont, flags);
  return 0;
}

// Ties an enumeration to its callback at compile time. The script's object is passed as the data
// pointer, from which the callbacks above get it back, and the engine's result goes to the script
// once the events have been raised.
template <const auto& Enumerate, auto Callback>
constexpr auto enumerate = [](Caller caller) { return Enumerate(caller, caller.object, Callback); };
// A callback must have the parameters that its engine function calls it with. The two for host
// fonts are not interchangeable, as the Ex form has three more: the base type, the embeddable flag
// and the path.
constexpr auto enumDocFonts = enumerate<rbpdfEnumDocFonts, &MyTEnumDocFontProc>;
constexpr auto enumHostFonts = enumerate<rbpdfEnumHostFonts, &MyTEnumHostFontProc>;
constexpr auto enumHostFontsEx = enumerate<rbpdfEnumHostFontsEx, &MyTEnumHostFontExProc>;
// Runs the same engine function with neither data nor callback, so no event is raised and its
// return value is the whole outcome.
template <const auto& Enumerate>
constexpr auto countOf = [](IPDF* pdf) { return Enumerate(pdf, nullptr, nullptr); };

// The engine gets the order as a bare pointer without a length, so both arrays below must have
// exactly the number of places that it reads or writes.
constexpr size_t kOrders = 4;

constexpr auto getFontSearchOrder = [](IPDF* pdf) {
  // Zeroed, so that a place which the engine leaves alone reads as 0 and not as a random number.
  int32_t order[kOrders] = {};
  rbpdfGetFontSearchOrder(pdf, order);
  // The entries are widened from 32 bits to the size of a script integer.
  return newArray(kIntegers, kOrders, [&](size_t i) { return intptr_t{order[i]}; });
};

// Kinds of fonts that the array does not have are disabled.
constexpr auto setFontSearchOrder = [](IPDF* pdf, std::span<const int32_t> given) {
  int32_t order[kOrders];
  // Fills the four places whatever the script passes. An array of 2 and 0 becomes 2, 0,
  // fbtDisabled, fbtDisabled, an empty one disables the four kinds, and elements after the fourth
  // are ignored.
  for (size_t i = 0; i < kOrders; ++i) order[i] = i < given.size() ? given[i] : int32_t{Vidudi::fbtDisabled};
  rbpdfSetFontSearchOrder(pdf, order);
};

constexpr auto getMissingGlyphs = [](IPDF* pdf) {
  uint32_t count = 0;
  const uint32_t* codes = rbpdfGetMissingGlyphs(pdf, &count);
  // A null pointer gives an empty array even if the count says otherwise, and then no code is read
  // through it.
  return newArray(kUInt32s, codes ? count : 0, [&](size_t i) { return codes[i]; });
};

// Joins the engine call that fetches a record by its number with the function that makes a script
// object from that record.
constexpr auto getFontEx = objectFrom<rbpdfGetFontEx, makeFontObject>;
constexpr auto getCMap = objectFrom<rbpdfGetCMap, makeCMapObject>;

// The methods whose names end in Ansi give eitherForm both engine functions, the A and the W one,
// with Either as the conversion. The parentheses around it are needed because the preprocessor
// would otherwise split the macro's arguments at the comma between the two. countOf has one
// template argument and does without them. SetCMapDir is listed twice, since a script may pass the
// folder as a folder item or as a string, and both lead to the same engine function.
const MethodDefinition rows[] = {
    METHOD("SetFont(Name as string, Style as integer, Size as double, Embed as boolean, CP as integer) as "
           "integer",
           rbpdfSetFontW, Silent, Utf16),
    METHOD("SetFontAnsi(Name as string, Style as integer, Size as double, Embed as boolean, CP as integer) "
           "as integer",
           (eitherForm<rbpdfSetFontA, rbpdfSetFontW>), Silent, Either),
    METHOD("SetFontEx(Name as string, Style as integer, Size as double, Embed as boolean, CP as integer) as "
           "integer",
           rbpdfSetFontExW, Silent, Utf16),
    METHOD("SetFontExAnsi(Name as string, Style as integer, Size as double, Embed as boolean, CP as integer) "
           "as integer",
           (eitherForm<rbpdfSetFontExA, rbpdfSetFontExW>), Silent, Either),
    METHOD("LoadFont(Buffer as string, Style as integer, size as double, Embed as Boolean, CodePage as "
           "integer) as integer",
           rbpdfLoadFont, Silent, DirectN),
    METHOD("ChangeFont(Handle as integer) as Boolean", rbpdfChangeFont, Silent),
    METHOD("ChangeFontSize(size as double) as Boolean", rbpdfChangeFontSize, Silent),
    METHOD("ChangeFontStyle(Style as integer) as Boolean", rbpdfChangeFontStyle, Silent),
    METHOD("ChangeFontStyleEx(Style as integer) as Boolean", rbpdfChangeFontStyleEx, Silent),
    METHOD("GetActiveFont as integer", rbpdfGetActiveFont, Silent),
    METHOD("SetFontOrigin(Origin as integer) as Boolean", rbpdfSetFontOrigin, Trace("%s with value: %d\n")),
    METHOD("GetFontOrigin as integer", rbpdfGetFontOrigin, TraceName),
    METHOD("SetFontSelMode(Mode as integer) as Boolean", rbpdfSetFontSelMode, Trace("%s with value: %d\n")),
    METHOD("GetFontSelMode as integer", rbpdfGetFontSelMode, TraceName),
    METHOD("SetFontWeight(Weight as integer) as Boolean", rbpdfSetFontWeight, Trace("%s with value: %d\n")),
    METHOD("GetFontWeight as integer", rbpdfGetFontWeight, TraceName),
    METHOD("SetItalicAngle(value as double) as Boolean", rbpdfSetItalicAngle, Trace("%s with value: %f\n")),
    METHOD("GetItalicAngle as double", rbpdfGetItalicAngle, Silent),
    METHOD("GetIsFixedPitch as Boolean", rbpdfGetIsFixedPitch, TraceName),
    METHOD("GetAscent as double", rbpdfGetAscent, Silent),
    METHOD("GetDescent as double", rbpdfGetDescent, Silent),
    METHOD("GetCapHeight as double", rbpdfGetCapHeight, Silent),

    METHOD("SetUseStdFonts(value as Boolean) as Boolean", rbpdfSetUseStdFonts, Trace("%s with value: %d\n")),
    METHOD("GetUseStdFonts as Boolean", rbpdfGetUseStdFonts, TraceName),
    METHOD("SetUseSystemFonts(value as Boolean) as Boolean", rbpdfSetUseSystemFonts,
           Trace("%s with value: %d\n")),
    METHOD("GetUseSystemFonts as Boolean", rbpdfGetUseSystemFonts, TraceName),
    METHOD("AddFontSearchPath(path as folderitem, recursive as boolean) as integer", rbpdfAddFontSearchPath,
           Silent, File),
    METHOD("ClearHostFonts as Boolean", rbpdfClearHostFonts, TraceName),
    METHOD("GetFontSearchOrder as integer()", getFontSearchOrder, Silent),
    METHOD("SetFontSearchOrder(Order() as integer)", setFontSearchOrder, Silent, Integers),

    METHOD("EnumDocFonts as integer", enumDocFonts, Silent),
    METHOD("EnumDocFontsCount as integer", countOf<rbpdfEnumDocFonts>, Silent),
    METHOD("EnumHostFonts as integer", enumHostFonts, Silent),
    METHOD("EnumHostFontsCount as integer", countOf<rbpdfEnumHostFonts>, Silent),
    METHOD("EnumHostFontsEx as integer", enumHostFontsEx, Silent),
    METHOD("EnumHostFontsExCount as integer", countOf<rbpdfEnumHostFontsEx>, Silent),

    METHOD("GetFontCount as integer", rbpdfGetFontCount, Silent),
    METHOD("GetFontEx(Handle as integer) as vidudiFontVeva", getFontEx, Silent),
    METHOD("GetMissingGlyphs as UInt32()", getMissingGlyphs, Silent),
    METHOD("GetCMapCount as integer", rbpdfGetCMapCount, Silent),
    METHOD("GetCMap(index as integer) as VidudiCMapVeva", getCMap, Silent),
    METHOD("LoadCMap(CMapName as string, Embed as Boolean) as integer", rbpdfLoadCMap, Silent, Direct),
    METHOD("SetCMapDir(path as folderitem, Recursive as boolean) as integer", rbpdfSetCMapDir, Silent, File),
    METHOD("SetCMapDir(path as string, Recursive as boolean) as integer", rbpdfSetCMapDir, Silent, Utf8),
    METHOD("SetCIDFont(CMapHandle as integer, Name as string, Style as integer, Size as double, Embed as "
           "boolean) as integer",
           rbpdfSetCIDFont, Silent, Latin1),
};

}  // namespace

// Points at the array above, which lives as long as the plugin is loaded.
const std::span<const MethodDefinition> kFontMethods = rows;

}  // namespace plugin
