// Actions, bookmarks, destinations, articles and scripts.
#include "plugin/array_conversions.h"
#include "plugin/classes/interactive_classes.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// One body for the getters that return a script or its name. The type of which is left open
// because most of them take an integer handle, while rbpdfGetJavaScriptEx takes a name as narrow
// text.
template <auto Get>
constexpr auto scriptText = [](IPDF* pdf, auto which) {
  uint32_t length = 0, isUnicode = 0;
  // The engine gives untyped text and reports its kind in isUnicode, so the pointer must not be
  // read before the flag is known. The length is there because the call needs a place to write it.
  const void* text = Get(pdf, which, &length, &isUnicode);
  return flaggedText(text, isUnicode);
};

// Finds a script by the object that owns it and the index of the action on that object, where
// scriptText needs only one key. It also reports the event, which goes straight into the script's
// byref variable, and so it cannot share that template.
constexpr auto getObjectScript = [](IPDF* pdf, int32_t objectType, int32_t object, int32_t index,
                                    int32_t* event) {
  uint32_t length = 0, isUnicode = 0;
  // The flag is passed on exactly as in scriptText, so both ways to a script decode it alike.
  const void* text = rbpdfGetJavaScriptAction2(pdf, objectType, object, index, &length, &isUnicode, event);
  return flaggedText(text, isUnicode);
};

// The engine's bookmark record becomes a script object of its own; the row needs no converter,
// because the handle is a plain integer.
constexpr auto getBookmark = objectFrom<rbpdfGetBookmark, makeBookmarkObject>;

// The names of destinations have one form in all files, which only the operations on texts give them.
constexpr auto createRemoteGoTo = [](IPDF* pdf, const char* file, const char16_t* name, bool newWindow) {
  // Calls the operation on the document object itself, with the name as UTF-16 text. The file
  // stays a narrow path, so only the name is wide here.
  return pdf->CreateGoToRActionExW(file, name, newWindow);
};

using Layers = std::span<const int32_t>;

// Takes three separate lists of layers, each with its own length, and any of them may be empty.
// The order on, off, toggle must be the same in the declaration, in these parameters and in the
// engine call: the lists have one type, so the compiler would not notice a swap.
constexpr auto createSetOCGStateAction = [](IPDF* pdf, Layers on, Layers off, Layers toggle,
                                            bool preserveRB) {
  // The engine counts in 32 bits, while a span's size is a size_t; the count is in elements.
  const auto count = [](Layers layers) { return static_cast<uint32_t>(layers.size()); };
  // With two layers to switch on, none to switch off and one to toggle, the counts passed are 2, 0
  // and 1, each right after its pointer.
  return rbpdfCreateSetOCGStateAction(pdf, on.data(), count(on), off.data(), count(off), toggle.data(),
                                      count(toggle), preserveRB);
};

// Two names occur twice and are told apart by their parameters. CreateGoToAction with one argument
// takes a named destination and uses the engine's Ex function, and with six it takes a page and
// coordinates. GetJavaScriptAction takes either a handle or an object, an index and a byref event.
// CreateNamedDest and CreateNamedDestAnsi share one wide function and the Utf16 converter, because
// destination names have a single form. AddJavaScript keeps its Name in Ansi even where the script
// is Utf16, so its converters differ. The Integers converter stands once for each array.
const MethodDefinition rows[] = {
    METHOD("CreateGoToAction(NamedDest as integer) as integer", rbpdfCreateGoToActionEx, Silent),
    METHOD("CreateGoToAction(DestType as integer, PageNum as integer, a as double, b as double, c as double, "
           "d as double) as integer",
           rbpdfCreateGoToAction, Silent),
    METHOD("CreateGoToRAction(File as folderitem, PageNum as integer) as integer", rbpdfCreateGoToRAction,
           Silent, File),
    METHOD("CreateGoToRActionEx(File as folderitem, DestName as String, NewWindow as boolean) as integer",
           createRemoteGoTo, Silent, File, Utf16),
    METHOD("CreateHideAction(AField as integer, Hide as boolean) as integer", rbpdfCreateHideAction, Silent),
    METHOD("CreateImpDataAction(DataFile as folderitem) as integer", rbpdfCreateImpDataActionA, Silent, File),
    METHOD("CreateLaunchAction(OP as integer, FileName as folderitem, DefDir as string, Param as string, "
           "NewWindow as boolean) as integer",
           rbpdfCreateLaunchAction, Silent, File, Ansi, Ansi),
    METHOD("CreateNamedAction(Action as integer) as integer", rbpdfCreateNamedAction, Silent),
    METHOD("CreateResetAction as integer", rbpdfCreateResetAction, Silent),
    METHOD("CreateSetOCGStateAction(On() as UInt32, Off() as UInt32, Toggle() as UInt32, PreserveRB as "
           "boolean) as integer",
           createSetOCGStateAction, Silent, Integers, Integers, Integers),
    METHOD("CreateSubmitAction(Flags as integer, URL as string) as integer", rbpdfCreateSubmitAction, Silent,
           Ansi),
    METHOD("CreateURIAction(URL as string) as integer", rbpdfCreateURIAction, Silent, Ansi),
    METHOD("AddActionToObj(ObjType as integer, theEvent as integer, ActHandle as integer, ObjHandle as "
           "integer) as boolean",
           rbpdfAddActionToObj, Silent),
    METHOD("DeleteActionFromObj(ObjType as integer, ActHandle as integer, ObjHandle as integer) as Boolean",
           rbpdfDeleteActionFromObj, Silent),
    METHOD("DeleteActionFromObjEx(ObjType as integer, ObjHandle as integer, ActIndex as integer) as Boolean",
           rbpdfDeleteActionFromObjEx, Silent),
    METHOD("GetActionCount as integer", rbpdfGetActionCount, Silent),
    METHOD("GetActionType(ActHandle as integer) as integer", rbpdfGetActionType, Silent),
    METHOD("GetActionTypeEx(ObjType as integer, ObjHandle as integer, ActIndex as integer) as integer",
           rbpdfGetActionTypeEx, Silent),
    METHOD("GetObjActionCount(ObjType as integer, ObjHandle as integer) as integer", rbpdfGetObjActionCount,
           Silent),
    METHOD("AddFieldToFormAction(Action as integer, AField as integer, Include as Boolean) as boolean",
           rbpdfAddFieldToFormAction, Silent),
    METHOD("AddFieldToHideAction(HideAct as integer, AField as integer) as boolean",
           rbpdfAddFieldToHideAction, Silent),
    METHOD("AddBookmark(title as String, parent as integer, DestPage as integer, Open as boolean) as integer",
           rbpdfAddBookmarkW, Silent, Utf16),
    METHOD("AddBookmarkAnsi(title as String, parent as integer, DestPage as integer, Open as boolean) as "
           "integer",
           rbpdfAddBookmarkA, Silent, Ansi),
    METHOD(
        "AddBookmarkEx(title as String, parent as integer, NamedDest as integer, Open as boolean) as integer",
        rbpdfAddBookmarkExW, Silent, Utf16),
    METHOD("AddBookmarkExAnsi(title as String, parent as integer, NamedDest as integer, Open as boolean) as "
           "integer",
           rbpdfAddBookmarkExA, Silent, Ansi),
    METHOD("ChangeBookmark(ABmk As integer, Text as string, Parent as integer, DestPage as integer, Open as "
           "Boolean) as boolean",
           rbpdfChangeBookmarkW, Silent, Utf16),
    METHOD("ChangeBookmarkAnsi(ABmk As integer, Text as string, Parent as integer, DestPage as integer, Open "
           "as Boolean) as boolean",
           rbpdfChangeBookmarkA, Silent, Ansi),
    METHOD("DeleteBookmark(ABmk as integer) as integer", rbpdfDeleteBookmark, Silent),
    METHOD("FindBookmark(DestPage as integer, Text as string) as integer", rbpdfFindBookmarkW, Silent, Utf16),
    METHOD("FindBookmarkAnsi(DestPage as integer, Text as string) as integer", rbpdfFindBookmarkA, Silent,
           Ansi),
    METHOD("FindNextBookmark as integer", rbpdfFindNextBookmark, Silent),
    METHOD("GetBookmark(ahandle as integer) as VidudiBookmarkVeva", getBookmark, Silent),
    METHOD("GetBookmarkCount as integer", rbpdfGetBookmarkCount, Silent),
    METHOD("SetBookmarkDest(ABmk as integer, DestType as integer, a as double, b as double, c as double, d "
           "as double) as Boolean",
           rbpdfSetBookmarkDest, Silent),
    METHOD("SetBookmarkStyle(ABmk as integer, Style as integer, RGBColor as integer) as Boolean",
           rbpdfSetBookmarkStyle, Silent),
    METHOD("ExchangeBookmarks(Bmk1 as integer, Bmk2 as integer) as Boolean", rbpdfExchangeBookmarks, Silent),
    METHOD("AddJavaScript(Name as string, Script as string) as integer", rbpdfAddJavaScriptW, Silent, Ansi,
           Utf16),
    METHOD("AddJavaScriptAnsi(Name as string, Script as string) as integer", rbpdfAddJavaScriptA, Silent,
           Ansi, Ansi),
    METHOD("ChangeJavaScript(Handle as integer, Text as string) as Boolean", rbpdfChangeJavaScriptW, Silent,
           Utf16),
    METHOD("ChangeJavaScriptAnsi(Handle as integer, Text as string) as Boolean", rbpdfChangeJavaScriptA,
           Silent, Ansi),
    METHOD("ChangeJavaScriptName(Handle as integer, Text as string) as Boolean", rbpdfChangeJavaScriptNameW,
           Silent, Utf16),
    METHOD("ChangeJavaScriptNameAnsi(Handle as integer, Text as string) as Boolean",
           rbpdfChangeJavaScriptNameA, Silent, Ansi),
    METHOD("ChangeJavaScriptAction(Handle as integer, Text as string) as Boolean",
           rbpdfChangeJavaScriptActionW, Silent, Utf16),
    METHOD("ChangeJavaScriptActionAnsi(Handle as integer, Text as string) as Boolean",
           rbpdfChangeJavaScriptActionA, Silent, Ansi),
    METHOD("GetJavaScript(Handle as integer) as string", scriptText<rbpdfGetJavaScript>, Silent),
    METHOD("GetJavaScriptEx(Handle as String) as String", scriptText<rbpdfGetJavaScriptEx>, Silent, Ansi),
    METHOD("GetJavaScriptAction(Handle as integer) as string", scriptText<rbpdfGetJavaScriptAction>, Silent),
    METHOD("GetJavaScriptAction(ObjType as integer, ObjHandle as integer, ActIndex as integer, byref "
           "ObjEvent as integer) as String",
           getObjectScript, Silent, Out),
    METHOD("GetJavaScriptCount as integer", rbpdfGetJavaScriptCount, TraceName),
    METHOD("GetJavaScriptName(Handle as integer) as string", scriptText<rbpdfGetJavaScriptName>, Silent),
    METHOD("CreateJSAction(Script as string) as integer", rbpdfCreateJSActionW, Silent, Utf16),
    METHOD("CreateJSActionAnsi(Script as string) as integer", rbpdfCreateJSActionA, Silent, Ansi),
    METHOD("AddArticle(PosX as double, PosY as double, Width as double, Height as double) as integer",
           rbpdfAddArticle, Silent),
    METHOD("CreateArticleThread(ThreadName as string) as integer", rbpdfCreateArticleThreadW, Silent, Utf16),
    METHOD("CreateArticleThreadAnsi(ThreadName as string) as integer", rbpdfCreateArticleThreadA, Silent,
           Ansi),
    METHOD("CreateNamedDestAnsi(Name as string, DestPage as integer, DestType as integer, a as double, b as "
           "double, c as double, d as double) as integer",
           rbpdfCreateNamedDestW, Silent, Utf16),
    METHOD("CreateNamedDest(Name as string, DestPage as integer, DestType as integer, a as double, b as "
           "double, c as double, d as double) as integer",
           rbpdfCreateNamedDestW, Silent, Utf16),
    METHOD("DeleteJavaScripts(DelJavaScriptActions as boolean)", rbpdfDeleteJavaScripts, Silent),
};

}  // namespace

// Refers to the static table above, so rows can be added or moved there without a count to keep up
// to date.
const std::span<const MethodDefinition> kNavigationMethods = rows;

}  // namespace plugin
