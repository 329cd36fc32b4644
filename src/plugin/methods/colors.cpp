// Colour spaces, graphics-state objects and output intents.
#include <algorithm>

#include "plugin/array_conversions.h"
#include "plugin/classes/color_classes.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

using Vidudi::kUTF8Names;
using Names = std::span<const char* const>;

// Gives scripts the engine's calls for colour spaces, separations, graphics states and output
// intents. Rows whose arguments fit name the engine function; the wrappers before the table split
// blocks and arrays into the pointers and counts that the engine takes, mark colorant names as
// UTF-8 and fill byref parameters. A script value passes its row's conversion, then the wrapper if
// there is one, then the engine. This limit is handled in two ways: createDeviceN cuts a longer
// list to 100 names, addSeparations refuses it.
constexpr size_t kMostColorants = 100;

constexpr auto createCIE = [](IPDF* pdf, int32_t kind, MemoryView white, MemoryView black, MemoryView gamma,
                              MemoryView matrix) {
  // The kind decides how many floats are asked of the Gamma block: 4 for esLab, which is 16 bytes,
  // 3 for esCalRGB and 1 for other kinds.
  const size_t gammaCount = kind == Vidudi::esLab ? 4 : kind == Vidudi::esCalRGB ? 3 : 1;
  // For other kinds the engine gets null, and a block given by the script is not looked at.
  const float* ofCalRGB = kind == Vidudi::esCalRGB ? matrix.elements<float>(9) : nullptr;
  return rbpdfCreateCIEColorSpace(pdf, kind, white.elements<float>(3), black.elements<float>(3),
                                  gamma.elements<float>(gammaCount), ofCalRGB);
};

constexpr auto createIndexed = [](IPDF* pdf, int32_t kind, int32_t handle, MemoryView table, uint32_t count) {
  return rbpdfCreateIndexedColorSpace(pdf, kind, handle, table.data, table.size, count);
};

constexpr auto createSeparation = [](IPDF* pdf, const char* colorant, int32_t kind, int32_t handle,
                                     uint32_t color) {
  // The encoding flag travels in the handle's bits, so a negative handle must become 0 first: -1
  // has all bits set, and -1 | flag would stay -1.
  return rbpdfCreateSeparationCS(pdf, colorant, kind, std::max(handle, 0) | int32_t{kUTF8Names}, color);
};

template <uint32_t Encoding>
constexpr auto createDeviceN =
    [](IPDF* pdf, Names colorants, const char* program, int32_t kind, int32_t handle) {
      // Cut before the flag joins it: 150 names give 100, and the rest are dropped without an
      // error.
      const auto count = static_cast<uint32_t>(std::min(colorants.size(), kMostColorants));
      return rbpdfCreateDeviceNColorSpace(pdf, colorants.data(), count | Encoding, program, kind, handle);
    };

template <uint32_t Encoding>
constexpr auto addSeparations =
    [](IPDF* pdf, int32_t handle, Names colorants, std::span<const int32_t> spaces) {
      // The engine gets one count for both arrays, so three names with two spaces would let it
      // read past the second. Such a call gives false without reaching the engine.
      if (colorants.empty() || colorants.size() != spaces.size() || colorants.size() > kMostColorants)
        return 0;
      return rbpdfAddDeviceNSeparations(pdf, handle, colorants.data(), spaces.data(),
                                        static_cast<uint32_t>(colorants.size()) | Encoding);
    };

constexpr auto addProcessColorants = [](IPDF* pdf, int32_t handle, Names colorants, int32_t kind,
                                        int32_t space) {
  if (colorants.empty()) return 0;
  return rbpdfAddDeviceNProcessColorants(pdf, handle, colorants.data(),
                                         static_cast<uint32_t>(colorants.size()), kind, space);
};

constexpr auto getColorSpaceObj = [](IPDF* pdf, int32_t handle, ObjectRef* object) {
  *object = objectFrom<rbpdfGetColorSpaceObj, makeColorSpaceObject>(pdf, handle);
  // objectFrom does not pass on the engine's code, so the object itself is the sign of success;
  // after a failure it is nil.
  return object->get() != nullptr;
};

constexpr auto getSeparationInfo = [](IPDF* pdf, StringRef* colorant, int32_t* kind) {
  // Starts as null because the text is made below whether or not the engine call succeeds.
  const char* name = nullptr;
  // Kept as a number, since a bool would turn a negative error code into true; scriptResult
  // accepts only values above 0.
  const int32_t hasInfo = rbpdfGetSeparationInfo(pdf, &name, kind);
  *colorant = utf8OrAnsiText(name, kWindowsLatin1);
  return hasInfo;
};

// Nil is a state of zeros.
class ExtGStateArg : public Untraced {
 public:
  explicit ExtGStateArg(HostObject* object) : values_(extGStateOf(object)) {}
  // The pointer stays valid for the engine call because run holds the conversions in its tuple
  // until the call returns.
  auto arguments() { return std::tuple(&values_); }

 private:
  Vidudi::TPDFExtGState values_;
};

// kUTF8Names belongs with Utf8Texts and 0 with AnsiTexts; change both together, or the flag no
// longer matches the names. GetSeparationInfo uses TraceAs because the trace would otherwise print
// the wrapper's name.
const MethodDefinition rows[] = {
    METHOD("CreateICCBasedColorSpace(File as folderitem) as Integer", rbpdfCreateICCBasedColorSpace, Silent,
           File),
    METHOD("CreateCIEColorSpace(Base as integer, WhitePoint as memoryblock, BlackPoint as memoryblock, Gamma "
           "as memoryblock, Matrix as memoryblock) as Integer",
           createCIE, Silent, Memory, Memory, Memory, Memory),
    METHOD("CreateIndexedColorSpace(Base as integer, Handle as integer, ColorTable as memoryblock, NumColors "
           "as integer) as Integer",
           createIndexed, Silent, Memory),
    METHOD("SetExtColorSpace(Handle as integer) as Integer", rbpdfSetExtColorSpace,
           Trace("%s with Handle: %d\n")),
    METHOD("GetColorSpace as integer", rbpdfGetColorSpace, Silent),
    METHOD("GetColorSpaceCount as integer", rbpdfGetColorSpaceCount, Silent),
    METHOD("GetColorSpaceObj(Handle as integer, byref ColorSyncProfile as VidudiColorSpaceVeva) as boolean",
           getColorSpaceObj, Silent, OutObject),
    METHOD("CreateSeparationCS(Colorant as string, Alternate as integer, Handle as integer, ColorValue as "
           "integer) as Integer",
           createSeparation, Silent, Utf8),
    METHOD("CreateSeparationCSAnsi(Colorant as string, Alternate as integer, Handle as integer, ColorValue "
           "as integer) as Integer",
           rbpdfCreateSeparationCS, Silent, Ansi),
    METHOD("CreateDeviceNColorSpace(Colorants() as string, PostScriptFunc as string, AlternateColorSpace as "
           "integer, Handle as integer) as integer",
           createDeviceN<kUTF8Names>, Silent, Utf8Texts, Latin1),
    METHOD("CreateDeviceNColorSpaceAnsi(Colorants() as string, PostScriptFunc as string, AlternateColorSpace "
           "as integer, Handle as integer) as integer",
           createDeviceN<0>, Silent, AnsiTexts, Latin1),
    METHOD("AddDeviceNSeparations(DeviceNCS as integer, Colorants() as string, SeparationCS() as integer) as "
           "boolean",
           addSeparations<kUTF8Names>, Silent, Utf8Texts, Integers),
    METHOD("AddDeviceNSeparationsAnsi(DeviceNCS as integer, Colorants() as string, SeparationCS() as "
           "integer) as boolean",
           addSeparations<0>, Silent, AnsiTexts, Integers),
    METHOD("AddDeviceNProcessColorants(DeviceNCS as integer, Colorants() as string, ProcessCS as integer, "
           "Handle as integer) as boolean",
           addProcessColorants, Silent, Utf8Texts),
    METHOD("RenameSpotColor(Colorant as string, NewName as string) as integer", rbpdfRenameSpotColor, Silent,
           Utf8, Utf8),
    METHOD("SetSeparationInfo(Handle as integer) as boolean", rbpdfSetSeparationInfo, Silent),
    METHOD("DeleteSeparationInfo(AllPages as boolean) as boolean", rbpdfDeleteSeparationInfo, Silent),
    METHOD("GetSeparationInfo(byref Colorant as string, byref ColorSpace as integer) as boolean",
           getSeparationInfo, TraceAs("rbpdfGetSeparationInfo", "%s\n"), OutString, Out),
    METHOD("AddRenderingIntent(ICCFile as folderitem) as integer", rbpdfAddRenderingIntent, Silent, File),
    METHOD("AddRenderingIntentEx(buffer as string) as integer", rbpdfAddRenderingIntentEx, Silent, DirectN),
    METHOD("ReplaceICCProfile(ColorSpace as integer, ICCFile as folderitem) as integer",
           rbpdfReplaceICCProfile, Silent, File),
    METHOD("CreateExtGState(e as VidudiExtGStateVeva) as integer", rbpdfCreateExtGState, TraceName,
           ExtGStateArg),
    METHOD("SetExtGState(Handle as integer) as Boolean", rbpdfSetExtGState, Silent),
};

}  // namespace

// The array is local to this file, so other files reach its rows through this span.
const std::span<const MethodDefinition> kColorMethods = rows;

}  // namespace plugin
