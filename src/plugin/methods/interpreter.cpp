// Reading and rewriting the content of pages, and writing the images that are found there to files.
#include "api/rbpdf.h"
#include "plugin/classes/content_classes.h"
#include "plugin/classes/parse_interface.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Gives the engine two things made from the same object: the callback table that
// BuildParseInterface derives from events, and events itself. The table is a local, so it is valid
// only until rbpdfParseContent returns.
constexpr auto parseContent = [](IPDF* pdf, HostObject* events, uint32_t flags) {
  const Vidudi::TPDFParseInterface callbacks = BuildParseInterface(events);
  return rbpdfParseContent(pdf, events, &callbacks, flags);
};

// The functions that fill a stack's record.
template <int32_t (*fill)(IPDF*, Vidudi::TPDFStack*)>
constexpr auto filling = [](IPDF* pdf, HostObject* stack) {
  // An object without a stack record ends the call with 0 before the engine is reached.
  if (!stackOf(stack)) return 0;
  // Named, and declared before the engine call, so that it lives until the function returns, after
  // keepStackText has used the object.
  const ObjectRef running(stack);
  const int32_t result = fill(pdf, stackOf(stack));
  // Has to follow the engine call, which writes the record; only a result above 0 counts as
  // success here.
  keepStackText(stack, result > 0);
  return result;
};

constexpr auto initStack = [](IPDF* pdf, HostObject** stack) {
  // An empty variable gets a new stack object, and release() hands its reference to the variable.
  // An object that is already there is used again. The new object stays in the variable even if
  // the engine call then fails.
  if (!*stack) *stack = newObject(stackClass).release();
  return filling<rbpdfInitStack>(pdf, *stack);
};

// The text parameter is generic so that one template serves the engine's narrow and wide
// functions; without a stack record the answer is 0 and nothing is replaced.
template <auto replace>
constexpr auto replacing = [](IPDF* pdf, const auto* text, HostObject* stack) {
  return stackOf(stack) ? replace(pdf, text, stackOf(stack)) : 0;
};

constexpr auto computeBBox = [](IPDF* pdf, uint32_t flags) {
  Vidudi::TPDFRect box = {};
  // Only a positive answer makes a rectangle object; zero and negative codes give an empty
  // reference.
  return rbpdfComputeBBox(pdf, &box, flags) > 0 ? makeRectObject(box) : ObjectRef();
};

constexpr auto addImage = [](IPDF* pdf, int32_t filter, uint32_t flags, HostObject* image) {
  return rbpdfAddImage(pdf, filter, flags, imageOf(image));
};

constexpr auto getImageBuffer = [](IPDF* pdf) {
  // Starts at 0, so the span is empty if the engine reports no size. The span only refers to the
  // engine's bytes and does not own them.
  uint32_t size = 0;
  const char* bytes = rbpdfGetImageBuffer(pdf, &size);
  return std::span(reinterpret_cast<const uint8_t*>(bytes), size);
};

// Each row joins a declaration for scripts to its function, its trace and the converters of its
// arguments. Converters stand in argument order and plain numbers have none: ReplacePageTextEx
// lists Utf16 for the text, then Object for the stack.
const MethodDefinition rows[] = {
    METHOD("ParseContent(ParseInterface as VidudiParseInterfaceVeva, flags as integer) as boolean",
           parseContent, TraceAs("rbpdfParseContent", "%s with object: %zx, flags: %d\n"), Object),
    METHOD("InitStack(byref stack as VidudiPDFStackVeva) as boolean", initStack, Silent,
           Variable<HostObject*>),
    METHOD("GetPageText(stack as VidudiPDFStackVeva) as boolean", filling<rbpdfGetPageText>, Silent, Object),
    METHOD("ReplacePageText(text as string, stack as VidudiPDFStackVeva) as boolean",
           replacing<rbpdfReplacePageText>, Silent, Latin1OrNull, Object),
    METHOD("ReplacePageTextEx(text as string, stack as VidudiPDFStackVeva) as boolean",
           replacing<rbpdfReplacePageTextExW>, Silent, Utf16, Object),
    METHOD("ReplacePageTextExAnsi(text as string, stack as VidudiPDFStackVeva) as boolean",
           replacing<rbpdfReplacePageTextExA>, Silent, Latin1OrNull, Object),
    METHOD("FlushPageContent(stack as VidudiPDFStackVeva) as boolean", filling<rbpdfFlushPageContent>, Silent,
           Object),

    METHOD("ComputeBBox(Flags as integer) as VidudiPDFRectVeva", computeBBox, Silent),
    METHOD("ConvertColors(Flags as integer) as Boolean", rbpdfConvertColors, Silent),
    METHOD("IsEmptyPage as Boolean", rbpdfIsEmptyPage, TraceName),
    METHOD("IsColorPage(GrayIsColor as Boolean) as Boolean", rbpdfIsColorPage,
           Trace("%s with GrayIsColor: %d\n")),

    METHOD("CreateImage(file as folderitem, format as integer) as boolean", rbpdfCreateImage, Silent, Output),
    METHOD("AddImage(Filter as integer, Flags as integer, Image as VidudiImageVeva) as boolean", addImage,
           Silent, Object),
    METHOD("CloseImage as boolean", rbpdfCloseImage, TraceName),
    METHOD("GetImageBuffer as string", getImageBuffer, Silent),
    METHOD("FreeImageBuffer", rbpdfFreeImageBuffer, Silent),
};

}  // namespace

const std::span<const MethodDefinition> kInterpreterMethods = rows;

}  // namespace plugin
