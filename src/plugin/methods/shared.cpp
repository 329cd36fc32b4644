/*
 * Supplies the functions that scripts can call without a document: translating text codes, looking
 * up fonts and colour spaces, converting colours, multiplying matrices, and packing or unpacking
 * colour and style numbers. None of them takes an IPDF, and handles arrive as plain integers that
 * objectAt turns into pointers for the engine. Functions that return a string or object build it
 * in a reference and release it to the caller, with null for failure. Those with byref variables
 * also have to let go of what a variable held before. The table at the end joins each function to
 * its declaration.
 */
#include "plugin/methods/shared.h"

#include "api/rbpdf.h"
#include "plugin/array_conversions.h"
#include "plugin/classes/color_classes.h"
#include "plugin/classes/content_classes.h"
#include "plugin/classes/font_classes.h"
#include "plugin/method_table.h"

namespace plugin {

namespace {

// A font style has its width class in bits 8 to 11 and its weight in bits 20 to 29.
constexpr intptr_t kWeightBits = 0x3FF00000;

// Places count from the lowest byte: for 0x996633, place 0 gives 0x33 and place 2 gives 0x99. The
// shift binds tighter than the mask, so the mask applies to the shifted value.
constexpr intptr_t byteOf(intptr_t packed, int place) { return packed >> (8 * place) & 0xFF; }
// For components that can be negative: a byte of 0xF6 is 246 unsigned and becomes -10 here.
constexpr intptr_t signedByteOf(intptr_t packed, int place) {
  return static_cast<int8_t>(byteOf(packed, place));
}

// Keeps the low eight bits of each part, so 300 becomes 44 and cannot spill into its neighbour.
// The parts 51, 102 and 153 give 0x996633. A part of -10 is stored as 0xF6, which signedByteOf
// turns back.
intptr_t pack(intptr_t low, intptr_t middle, intptr_t high) {
  return byteOf(low, 0) | byteOf(middle, 0) << 8 | byteOf(high, 0) << 16;
}

uint32_t isWrongPassword(intptr_t code) {
  return code == Vidudi::kPasswordNeeded || code == Vidudi::kWrongOpenPassword ||
         code == Vidudi::kWrongOwnerPassword || code == Vidudi::kWrongPassword;
}

// Scripts have the addresses of fonts, colour spaces and attributes from events and record objects. The
// engine looks each up among the living: one that is out of date, or made up, gives nothing.
const void* objectAt(intptr_t address) { return reinterpret_cast<const void*>(address); }

// Width and decoded are reset first, so both are defined even if the engine takes no code.
HostString* translateRawCode(intptr_t font, HostString* text, double* width, bool* decoded,
                             double charSpacing, double wordSpacing, double textScale) {
  *width = 0;
  *decoded = false;
  const StringArg codes(text);
  char16_t units[32];
  uint32_t count = 0, isDecoded = 0;
  const int32_t taken =
      rbpdfTranslateRawCode(objectAt(font), codes.GetRaw(), static_cast<uint32_t>(codes.GetRawLength()),
                            width, units, &count, &isDecoded, static_cast<float>(charSpacing),
                            static_cast<float>(wordSpacing), static_cast<float>(textScale));
  if (taken <= 0) return nullptr;
  *decoded = isDecoded != 0;
  // Exactly count units are used; the array is not searched for a closing zero.
  return BuildHostStringUTF16({units, count}).release();
}

// One code can stand for several characters: where the room was too small, the engine tells how much it
// needs.
template <typename Translate>
HostString* translated(size_t codes, Translate translate) {
  // The first guess is one unit for each code.
  std::u16string units(codes, u'\0');
  const auto run = [&] {
    return static_cast<size_t>(translate(units.data(), static_cast<uint32_t>(units.size())));
  };
  // Adopts the size that the engine asked for. With 3 codes that need 5 units, the string grows to
  // 5 and the call is repeated; with 2 units it shrinks and the first result stands.
  units.resize(run());
  // The lambda fetches data() and size() anew, which matters because growing may have moved the
  // buffer.
  if (units.size() > codes) run();
  return BuildHostStringUTF16(units).release();
}

HostString* translateString(intptr_t font, HostString* text, intptr_t) {
  const StringArg codes(text);
  const auto length = static_cast<uint32_t>(codes.GetRawLength());
  return translated(length, [&](char16_t* units, uint32_t room) {
    return rbpdfTranslateString(objectAt(font), codes.GetRaw(), length, units, room);
  });
}

// The same two-step translation for the text of a stack record, with TextLen as the first guess;
// an object without a record gives null.
HostString* translateStack(HostObject* object, intptr_t) {
  const Vidudi::TPDFStack* stack = stackOf(object);
  if (!stack) return nullptr;
  return translated(stack->TextLen, [&](char16_t* units, uint32_t room) {
    return rbpdfTranslateString2(stack, units, room);
  });
}

// Only the name of a family is given.
uint32_t buildFamilyNameAndStyle(intptr_t font, HostString** name, intptr_t* style) {
  char text[128] = {};
  uint32_t word = 0;
  const bool isFamily = rbpdfBuildFamilyNameAndStyle(objectAt(font), text, &word) == 1;
  StringRef family = isFamily ? BuildHostString(text, kWindowsLatin1) : StringRef();
  // Puts the new string in the caller's variable and takes over the old one, whose reference is
  // released with the temporary. Without this the old string would leak.
  StringRef::adopt(std::exchange(*name, family.release()));
  *style = isFamily ? word : 0;
  return isFamily;
}

// Returns null if the engine does not find the address; otherwise release() leaves the new
// object's reference to the caller.
HostObject* getFont(intptr_t address) {
  Vidudi::TPDFFont font;
  return rbpdfGetFont(objectAt(address), &font) ? makeFontObject(font).release() : nullptr;
}

HostObject* getDeviceNAttributes(intptr_t address) {
  Vidudi::TDeviceNAttributes attributes;
  if (!rbpdfGetDeviceNAttributes(objectAt(address), &attributes)) return nullptr;
  return makeDeviceNAttributesObject(attributes).release();
}

uint32_t getColorSpaceObjEx(intptr_t address, HostObject** variable) {
  // Clears the variable and releases its old object before the lookup, so after a failure it is
  // empty and the result, which tests it, is false.
  ObjectRef::adopt(std::exchange(*variable, nullptr));
  Vidudi::TPDFColorSpaceObj space;
  if (rbpdfGetColorSpaceObjEx(objectAt(address), &space)) *variable = makeColorSpaceObject(space).release();
  return *variable != nullptr;
}

intptr_t convColor(HostObject* colors, intptr_t space, intptr_t destination) {
  double components[32];
  const intptr_t count = elementCount(colors);
  // Refuses an empty array and one that would not fit in components.
  if (count < 1 || count > std::ssize(components)) return 0;
  // The runtime returns an untyped procedure. The cast fits only arrays of doubles, which the
  // declaration of Colors() demands.
  const auto read = reinterpret_cast<double (*)(HostObject*, intptr_t)>(RuntimeArrayDirectGetGetProc(colors));
  if (!read) return 0;
  for (intptr_t i = 0; i < count; ++i) components[i] = read(colors, i);
  return static_cast<int32_t>(
      rbpdfConvColor(components, static_cast<uint32_t>(count), 0, objectAt(space), toInt32(destination)));
}

uint32_t multiplyMatrix(HostObject* second, HostObject* first, HostObject* product) {
  if (!first || !second || !product) return false;
  // The parameter called second is M1 of the declaration, so the engine receives M1 and then M2;
  // the order matters, as matrix products do not commute. The factors and the result are locals,
  // so NewMatrix may be the same object as M1 or M2.
  const DEDIRO::Matrix factors[] = {matrixOf(second), matrixOf(first)};
  DEDIRO::Matrix result;
  rbpdfMultiplyMatrix(&factors[0], &factors[1], &result);
  storeMatrix(product, result);
  return true;
}

// Cyan goes in the top byte and key in the lowest: 1, 2, 3, 4 gives 0x01020304. The result is
// unsigned because a cyan of 128 or more sets the top bit.
uint32_t packCMYK(intptr_t cyan, intptr_t magenta, intptr_t yellow, intptr_t key) {
  return static_cast<uint32_t>(byteOf(cyan, 0) << 24 | pack(key, yellow, magenta));
}

}  // namespace

// The style rows are inverses within their fields: weight 700 becomes 0x2BC00000 and comes back as
// 700, and width 5 becomes 0x500. Both readers mask, so a style that holds weight and width
// together can be taken apart. Only A and B of LAB are read as signed; L and the parts of RGB and
// CMYK run from 0 to 255. TranslateString has two rows, told apart by their first argument.
std::vector<MethodDefinition> sharedMethods = {
    SHARED(
        "TranslateRawCode(IFont as integer, text as string, byref Width as double, byref Decoded as boolean, "
        "CharSpacing as double, WordSpacing as double, TextScale as double) as string",
        &translateRawCode),
    SHARED("TranslateString(IFont as integer, text as string, flags as integer) as string", &translateString),
    SHARED("TranslateString(stack as VidudiPDFStackVeva, flags as integer) as string", &translateStack),
    SHARED(
        "BuildFamilyNameAndStyle(IFont as integer, byref name as string, byref style as integer) as boolean",
        &buildFamilyNameAndStyle),
    SHARED("GetFont(IFont as integer) as vidudiFontVeva", &getFont),
    SHARED("GetSpaceWidth(IFont as integer, FontSize as double) as double",
           [](intptr_t font, double size) { return rbpdfGetSpaceWidth(objectAt(font), size); }),
    SHARED("WidthFromStyle(s as integer) as integer", [](intptr_t s) { return s >> 8 & 0xF; }),
    SHARED("WeightFromStyle(s as integer) as integer", [](intptr_t s) { return (s & kWeightBits) >> 20; }),
    SHARED("WidthToStyle(s as integer) as integer", [](intptr_t s) { return s << 8; }),
    SHARED("WeightToStyle(s as integer) as integer", [](intptr_t s) { return s << 20; }),
    SHARED("IsWrongPwd(errCode as integer) as boolean", &isWrongPassword),
    SHARED("GetDeviceNAttributes(Handle as integer) as VidudiDeviceNAttributesVeva", &getDeviceNAttributes),
    SHARED("GetColorSpaceObjEx(Handle as integer, byref ColorSyncProfile as VidudiColorSpaceVeva) as boolean",
           &getColorSpaceObjEx),
    SHARED("ConvColor(Colors() as double, SourceColorSpaceHandle as integer, DestColorSpace as integer) as "
           "Integer",
           &convColor),
    SHARED("MultiplyMatrix(M1 as VidudiMatrixVeva, M2 as VidudiMatrixVeva, NewMatrix as VidudiMatrixVeva) as "
           "boolean",
           &multiplyMatrix),
    SHARED("GetVidudiVersion as string",
           [] { return BuildHostString(rbpdfGetVidudiVersion(), kASCII).release(); }),
    SHARED("RGB(R as integer, G as integer, B as integer) as integer", &pack),
    SHARED("LAB(L as integer, A as integer, B as integer) as integer", &pack),
    SHARED("CMYK(C as integer, M as integer, Y as integer, K as integer) as UInt32", &packCMYK),
    SHARED("RofRGB(RGB as integer) as integer", [](intptr_t rgb) { return byteOf(rgb, 0); }),
    SHARED("GofRGB(RGB as integer) as integer", [](intptr_t rgb) { return byteOf(rgb, 1); }),
    SHARED("BofRGB(RGB as integer) as integer", [](intptr_t rgb) { return byteOf(rgb, 2); }),
    SHARED("LofLAB(LAB as integer) as integer", [](intptr_t lab) { return byteOf(lab, 0); }),
    SHARED("AofLAB(LAB as integer) as integer", [](intptr_t lab) { return signedByteOf(lab, 1); }),
    SHARED("BofLAB(LAB as integer) as integer", [](intptr_t lab) { return signedByteOf(lab, 2); }),
    SHARED("CofCMYK(CMYK as UInt32) as integer", [](uint32_t cmyk) { return byteOf(cmyk, 3); }),
    SHARED("MofCMYK(CMYK as UInt32) as integer", [](uint32_t cmyk) { return byteOf(cmyk, 2); }),
    SHARED("YofCMYK(CMYK as UInt32) as integer", [](uint32_t cmyk) { return byteOf(cmyk, 1); }),
    SHARED("KofCMYK(CMYK as UInt32) as integer", [](uint32_t cmyk) { return byteOf(cmyk, 0); }),
};

}  // namespace plugin
