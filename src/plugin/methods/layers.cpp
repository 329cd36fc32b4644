// Layers and tags.
#include "plugin/array_conversions.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// Splits the array into a pointer and a count of elements, not bytes: an array of three layers is
// passed with 3, and an empty one with 0.
constexpr auto createOCMD = [](IPDF* pdf, int32_t policy, std::span<const int32_t> layers) {
  return rbpdfCreateOCMD(pdf, policy, layers.data(), static_cast<uint32_t>(layers.size()));
};

// Texts come in pairs of rows: the plain name goes to the engine's W function through Utf16, the
// Ansi name to its A function through Ansi. OpenTag mixes them, since its Lang is Ansi in both
// forms and only AltText and Expansion change. Tag is a number and takes no converter, so the
// first converter belongs to Lang.
const MethodDefinition rows[] = {
    METHOD(
        "CreateOCG(name as string, DisplayInUI as boolean, Visible as boolean, Intent as integer) as integer",
        rbpdfCreateOCGW, Silent, Utf16),
    METHOD("CreateOCGAnsi(name as string, DisplayInUI as boolean, Visible as boolean, Intent as integer) as "
           "integer",
           rbpdfCreateOCGA, Silent, Ansi),
    METHOD("CreateOCMD(Visibility as integer, OCGs() as integer) as integer", createOCMD, Silent, Integers),
    METHOD("BeginLayer(OCG as UInt32) as boolean", rbpdfBeginLayer, Silent),
    METHOD("EndLayer as boolean", rbpdfEndLayer, Silent),
    METHOD("AddObjectToLayer(OCG as UInt32, ObjType as integer, Handle as integer) as boolean",
           rbpdfAddObjectToLayer, Silent),
    METHOD("OpenTag(Tag as integer, Lang as string, AltText as string, Expansion as string) as boolean",
           rbpdfOpenTagW, Silent, Ansi, Utf16, Utf16),
    METHOD("OpenTagAnsi(Tag as integer, Lang as string, AltText as string, Expansion as string) as boolean",
           rbpdfOpenTagA, Silent, Ansi, Ansi, Ansi),
    METHOD("CloseTag as boolean", rbpdfCloseTag, Silent),
};

}  // namespace

const std::span<const MethodDefinition> kLayerMethods = rows;

}  // namespace plugin
