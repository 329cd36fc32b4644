// Annotations.
#include "plugin/classes/interactive_classes.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Gives scripts the engine's calls for annotations, links and 3D views as one table of methods.
// Most rows name the engine function directly; the wrappers above the table serve calls whose
// arguments or results differ from what the script expects. They turn a filled record into an
// object or nil, a handle into a Boolean and engine text into a host string, and measure a memory
// block before the engine reads it. A call passes the row's conversions, then the wrapper or
// engine function, and a result returns through scriptResult. The wrappers keep no state of their
// own.
template <auto Get>
constexpr auto annotationOf = objectFrom<Get, makeAnnotationObject>;
// ObjectFrom takes the record type from the parameter of makeAnnotationExObject, so an engine
// function used here must fill that same record. The record starts as zeros, and the script gets
// nil unless the engine returns more than 0, so a failed call never yields a half-filled object.
template <auto Get>
constexpr auto annotationExOf = objectFrom<Get, makeAnnotationExObject>;
// Has a name of its own because a row could not hold it bare: the preprocessor does not group by
// angle brackets, so the comma between the two template arguments would split it into two
// arguments of METHOD.
constexpr auto getAnnotBBox = objectFrom<rbpdfGetAnnotBBox, makeRectObject>;

// Stands between the row and the engine to choose how the link's bytes are read: utf8OrAnsiText
// makes the text, and not engineText, which newText uses for a bare char pointer.
constexpr auto getAnnotLink = [](IPDF* pdf, int32_t handle) {
  return utf8OrAnsiText(rbpdfGetAnnotLink(pdf, handle));
};

// The method is a Boolean one, the engine gives a handle.
constexpr auto fileAttachAnnot = [](IPDF* pdf, auto... arguments) {
  // Handle 0 counts as success. Without this comparison scriptResult would apply its own test,
  // value > 0, and report handle 0 as false. Here 0 >= 0 gives true and an error code such as -1
  // gives false; the bool then passes scriptResult unchanged, since true > false holds.
  return rbpdfFileAttachAnnot(pdf, arguments...) >= 0;
};

// 0 is the failure here, also for a block that is too small.
constexpr auto create3DView = [](Caller pdf, int32_t annot, const char* name, bool isDefault,
                                 MemoryView block, double distance, int32_t renderMode, int32_t lighting) {
  // A view without data skips the test and goes on to the engine. Otherwise the block must hold at
  // least kCameraMatrixSize doubles, counted in bytes; one byte less ends the call here, while a
  // longer block passes. The engine gets a pointer and no length, so it cannot make this test
  // itself.
  if (block.data && block.size < Vidudi::kCameraMatrixSize * sizeof(double)) {
    // Reporting needs the script object, which is why this function takes a Caller and not a bare
    // IPDF*. The method's name is written out, so renaming the method in its row needs the same
    // change here.
    ReportOwnError(pdf.object, "Create3DView", Vidudi::kShortBuffer);
    // The error code reaches the script through ReportOwnError and not through the result, unlike
    // Method::fail, which returns the code itself from an Integer method.
    return 0;
  }
  // The count given to elements must stay the one tested above, or the test would cover another
  // range than the engine call. Caller converts itself to IPDF* for the first argument.
  return rbpdfCreate3DView(pdf, annot, name, isDefault, block.elements<double>(Vidudi::kCameraMatrixSize),
                           distance, renderMode, lighting);
};

// Conversions follow the order of the parameters that need one: Create3DAnnot gives Ansi to Author
// and Name, then Utf8 to U3DFile and Image. A wrong count does not compile, but Ansi and Utf8 both
// give char pointers, so swapping them goes unnoticed. In the text pairs, Utf16 belongs to the
// engine function ending in W and Ansi to the one ending in A. The trace of WebLink prints a text,
// so it is written only once an engine is found; that of PageLink has numbers alone and comes
// before that test.
const MethodDefinition rows[] = {
    METHOD("TextAnnot(PosX as double, PosY as double, Width as double, Height as double, Author as string, "
           "Text as string, Icon as integer, Open as boolean) as integer",
           rbpdfTextAnnotW, Silent, Utf16, Utf16),
    METHOD("TextAnnotAnsi(PosX as double, PosY as double, Width as double, Height as double, Author as "
           "string, Text as string, Icon as integer, Open as boolean) as integer",
           rbpdfTextAnnotA, Silent, Ansi, Ansi),
    METHOD("FreeTextAnnot(PosX as double, PosY as double, Width as double, Height as double, Author as "
           "string, Text as string, Align as integer) as integer",
           rbpdfFreeTextAnnotW, Silent, Utf16, Utf16),
    METHOD("FreeTextAnnotAnsi(PosX as double, PosY as double, Width as double, Height as double, Author as "
           "string, Text as string, Align as integer) as integer",
           rbpdfFreeTextAnnotA, Silent, Ansi, Ansi),
    METHOD("FileAttachAnnot(PosX as double, PosY as double, Icon as integer, Author as string, Desc as "
           "string, File as folderitem, Compress as boolean) as boolean",
           fileAttachAnnot, Silent, Ansi, Ansi, File),
    METHOD("WebLink(PosX as double, PosY as double, Width as double, Height as double, aText as string) as "
           "integer",
           rbpdfWebLinkW, Trace("%s with PosX: %f, PosY: %f, Width: %f, Height: %f, Text: %s\n"), Utf16),
    METHOD("WebLinkAnsi(PosX as double, PosY as double, Width as double, Height as double, aText as string) "
           "as integer",
           rbpdfWebLinkA, Silent, Ansi),
    METHOD("PageLink(PosX as double, PosY as double, Width as double, Height as double, DestPage as integer) "
           "as integer",
           rbpdfPageLink, Trace("%s with PosX: %f, PosY: %f, Width: %f, Height: %f, DestPage: %d\n")),
    METHOD("PageLink2(PosX as double, PosY as double, Width as double, Height as double, NamedDest as "
           "integer) as integer",
           rbpdfPageLink2, Trace("%s with PosX: %f, PosY: %f, Width: %f, Height: %f, NamedDest: %d\n")),
    METHOD("PageLinkEx(PosX as double, PosY as double, Width as double, Height as double, DestType as "
           "integer, DestPage as integer, a as double, b as double, c as double, d as double) as integer",
           rbpdfPageLinkEx, Silent),
    METHOD("FileLink(PosX as double, PosY as double, Width as double, Height as double, File as folderitem) "
           "as integer",
           rbpdfFileLink, Silent, File),
    METHOD("ChangeLinkAnnot(Handle as integer, URL as string) as Boolean", rbpdfChangeLinkAnnot, Silent,
           Ansi),
    METHOD("FindLinkAnnot(URL as string) as integer", rbpdfFindLinkAnnot, Silent, Ansi),
    METHOD("GetAnnot(ahandle as integer) as VidudiPDFAnnotationVeva", annotationOf<rbpdfGetAnnot>, Silent),
    METHOD("GetAnnotBBox(ahandle as integer) as VidudiPDFRectVeva", getAnnotBBox, Silent),
    METHOD("GetAnnotCount as integer", rbpdfGetAnnotCount, Silent),
    METHOD("GetAnnotFlags as integer", rbpdfGetAnnotFlags, Silent),
    METHOD("GetAnnotType(Handle as integer) as integer", rbpdfGetAnnotType, Silent),
    METHOD("DeleteAnnotation(Handle as integer) as Boolean", rbpdfDeleteAnnotation, Silent),
    METHOD("SetAnnotFlags(Flags as integer) as Boolean", rbpdfSetAnnotFlags, Trace("%s with Flags: %d\n")),
    METHOD("SetAnnotSubject(Handle as integer, Value as string) as Boolean", rbpdfSetAnnotSubjectW, Silent,
           Utf16),
    METHOD("SetAnnotSubjectAnsi(Handle as integer, Value as string) as Boolean", rbpdfSetAnnotSubjectA,
           Silent, Ansi),
    METHOD("ChangeAnnotName(Handle as integer, Name as string) as boolean", rbpdfChangeAnnotNameW, Silent,
           Utf16),
    METHOD("ChangeAnnotNameAnsi(Handle as integer, Name as string) as boolean", rbpdfChangeAnnotNameA, Silent,
           Ansi),
    METHOD("ChangeAnnotPos(Handle as integer, PosX as double, PosY as double, Width as double, Height as "
           "double) as boolean",
           rbpdfChangeAnnotPos, Silent),
    METHOD("SetIconColor(ColorValue as integer) as Boolean", rbpdfSetIconColor, Trace("%s with value: %d\n")),
    METHOD("GetIconColor as integer", rbpdfGetIconColor, TraceName),
    METHOD("SetLinkHighlightMode(Mode as integer) as Boolean", rbpdfSetLinkHighlightMode,
           Trace("%s with value: %d\n")),
    METHOD("GetLinkHighlightMode as integer", rbpdfGetLinkHighlightMode, TraceName),
    METHOD("Create3DAnnot(PosX as double, PosY as double, Width as double, Height as double, Author as "
           "string, Name as string, U3DFile as string, Image as string) as integer",
           rbpdfCreate3DAnnot, Silent, Ansi, Ansi, Utf8, Utf8),
    METHOD("Create3DBackground(IView as integer, BackColor as integer) as Boolean", rbpdfCreate3DBackground,
           Silent),
    METHOD("Create3DGotoViewAction(Base3DAnnot as integer, IView as integer, Named as integer) as integer",
           rbpdfCreate3DGotoViewAction, Silent),
    METHOD("Create3DProjection(IView as integer, ProjType as integer, ScaleType as integer, Diameter as "
           "double, FOV as double) as Boolean",
           rbpdfCreate3DProjection, Silent),
    METHOD(
        "Create3DView(Base3DAnnot as integer, Name as string, SetAsDefault as boolean, Matrix as "
        "memoryblock, CamDistance as double, RenderingMode as integer, LightingSheme as integer) as integer",
        create3DView, Silent, Ansi, Memory),
    METHOD("GetAnnotEx(ahandle as integer) as VidudiPDFAnnotationExVeva", annotationExOf<rbpdfGetAnnotEx>,
           Silent),
    METHOD("GetPageAnnotEx(index as integer) as VidudiPDFAnnotationExVeva",
           annotationExOf<rbpdfGetPageAnnotEx>, Silent),
    METHOD("GetPageAnnot(index as integer) as VidudiPDFAnnotationVeva", annotationOf<rbpdfGetPageAnnot>,
           Silent),
    METHOD("GetPageAnnotCount as integer", rbpdfGetPageAnnotCount, Silent),
    METHOD("CreateAnnotAP(annot as integer) as integer", rbpdfCreateAnnotAP, Silent),
    METHOD(
        "HighlightAnnotAnsi(SubType as integer, PosX as double, PosY as double, Width as double, Height as "
        "double, ColorValue as integer, Author as string, Subject as string, Comment as string) as integer",
        rbpdfHighlightAnnotA, Silent, Ansi, Ansi, Ansi),
    METHOD(
        "HighlightAnnot(SubType as integer, PosX as double, PosY as double, Width as double, Height as "
        "double, ColorValue as integer, Author as string, Subject as string, Comment as string) as integer",
        rbpdfHighlightAnnotW, Silent, Utf16, Utf16, Utf16),
    METHOD("StampAnnotAnsi(SubType as integer, PosX as double, PosY as double, Width as double, Height as "
           "double, Author as string, Subject as string, Comment as string) as integer",
           rbpdfStampAnnotA, Silent, Ansi, Ansi, Ansi),
    METHOD("StampAnnot(SubType as integer, PosX as double, PosY as double, Width as double, Height as "
           "double, Author as string, Subject as string, Comment as string) as integer",
           rbpdfStampAnnotW, Silent, Utf16, Utf16, Utf16),
    METHOD("SetAnnotStringAnsi(Handle as integer, StringType as integer, Value as string) as integer",
           rbpdfSetAnnotStringA, Silent, Ansi),
    METHOD("SetAnnotString(Handle as integer, StringType as integer, Value as string) as integer",
           rbpdfSetAnnotStringW, Silent, Utf16),
    METHOD("Set3DAnnotScriptAnsi(Annot as integer, Value as string) as boolean", rbpdfSet3DAnnotScriptA,
           Silent, Latin1N),
    METHOD("Set3DAnnotProps(Annot as integer, ActType as integer, DeActType as integer, InstType as integer, "
           "DeInstType as integer, DisplayToolbar as boolean, DisplayModelTree as boolean) as boolean",
           rbpdfSet3DAnnotProps, Silent),
    METHOD("SetAnnotBorderStyle(Handle as integer, BorderStyle as integer) as boolean",
           rbpdfSetAnnotBorderStyle, Silent),
    METHOD("SetAnnotBorderWidth(Handle as integer, LineWidth as double) as boolean", rbpdfSetAnnotBorderWidth,
           Silent),
    METHOD("SetAnnotFlagsEx(Handle as integer, Flags as integer) as boolean", rbpdfSetAnnotFlagsEx, Silent),
    METHOD("SetAnnotHighlightMode(Handle as integer, HighlightMode as integer) as boolean",
           rbpdfSetAnnotHighlightMode, Silent),
    METHOD("SetAnnotIcon(Handle as integer, AnnotIcon as integer) as boolean", rbpdfSetAnnotIcon, Silent),
    METHOD("SetAnnotOpenState(Handle as integer, Open as Boolean) as boolean", rbpdfSetAnnotOpenState,
           Silent),
    METHOD("SetAnnotColor(Handle as integer, ColorType as integer, PDFColorSpace as integer, ColorValue as "
           "integer) as boolean",
           rbpdfSetAnnotColor, Silent),
    METHOD("GetAnnotLink(Handle as integer) as string", getAnnotLink, Silent),
};

}  // namespace

// The extern declaration in method_table.h gives this const its external linkage; without it the
// name would be local to this file and could not be linked from registration. The span takes its
// length from the array, so a new row needs no count, and it stays valid because rows has static
// storage.
const std::span<const MethodDefinition> kAnnotationMethods = rows;

}  // namespace plugin
