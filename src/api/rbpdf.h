// The engine's flat functions: rbpdf + the name of the operation, with the instance first.
//
//   IPDF* pdf = rbpdfCreateInstance();
//   rbpdfCreateNewPDFWfile(pdf, "out.pdf");
//   rbpdfAppend(pdf);
//   ...
//   rbpdfDeleteInstance(pdf);
//
// Their types are the rows of public/operations/*.inc; Booleans are 32-bit integers. A FLAG answers 1 for
// success and 0 for failure, a VALUE the operation's own result; all answer 0 without an instance, which
// serves one thread at a time. 8-bit texts are Windows Latin-1 or, behind its byte-order mark, UTF-8. Only
// text that is drawn on a page (WriteTextA, WriteFTextA) is in the code page of the active font.
#pragma once

#include <type_traits>

#include "public/ipdf.h"

namespace Vidudi::api {

// Macros, as every name of this namespace becomes one of the program.
#define VIDUDI_FLAT(type) std::conditional_t<std::is_same_v<type, bool>, int32_t, type>
#define VIDUDI_FLAT_PARAMETER(type, name) VIDUDI_FLAT(type) name
#define OPERATION(Result, FlatResult, flat, name, ...) \
  VIDUDI_FLAT(FlatResult)                              \
  rbpdf##flat(IPDF* pdf __VA_OPT__(, ) VIDUDI_EACH(VIDUDI_FLAT_PARAMETER, __VA_ARGS__));
#define DIRECT(...)
#include "public/operations/all.inc"

// Throws std::bad_alloc when memory is exhausted, never returns null.
IPDF* rbpdfCreateInstance();
// 1 after deleting, 0 without an instance. Called from a callback, the instance goes when the running
// operation returns.
int32_t rbpdfDeleteInstance(IPDF* pdf);
const char* rbpdfGetVidudiVersion();

// All of a metafile: the forms without a view.
int32_t rbpdfInsertMetafile(IPDF* pdf, const char* path, double x, double y, double width, double height);
int32_t rbpdfInsertMetafileEx(IPDF* pdf, const void* buffer, size_t size, double x, double y, double width,
                              double height);
int32_t rbpdfInsertMetafileFromHandle(IPDF* pdf, intptr_t metafile, double x, double y, double width,
                                      double height);

// On fonts by their address, as EnumDocFonts gives it. Where no font of a document lives, they answer 0.
int32_t rbpdfGetFont(const void* font, TPDFFont* record);
double rbpdfGetSpaceWidth(const void* font, double fontSize);
// Codes as they stand in the strings of a PDF. The first decodes one: it returns the bytes that the code
// takes, never 0, or a negative code; `text` has room for 32 units, and `decoded` is 0 for an unknown
// character. The second returns the length of the whole text, of which as much as fits is stored.
int32_t rbpdfTranslateRawCode(const void* font, const char* codes, uint32_t length, double* width,
                              char16_t* text, uint32_t* textLength, uint32_t* decoded, float charSpacing,
                              float wordSpacing, float textScale);
int32_t rbpdfTranslateString(const void* font, const char* codes, uint32_t length, char16_t* text,
                             uint32_t capacity);
// `name` has room for 128 bytes. 1 when it is that of a family, 0 when it is a PostScript name.
int32_t rbpdfBuildFamilyNameAndStyle(const void* font, char* name, uint32_t* style);

// On colours and colour spaces. Spaces and attributes are addresses from records and parse events; where none
// lives, the functions answer 0. The first packs components of the space, or without one of gray, RGB or
// CMYK, as a colour of a device space.
uint32_t rbpdfConvColor(const double* components, uint32_t count, uint32_t unused, const void* space,
                        int32_t destination);
int32_t rbpdfGetColorSpaceObjEx(const void* space, TPDFColorSpaceObj* record);
int32_t rbpdfGetDeviceNAttributes(const void* attributes, TDeviceNAttributes* record);
int32_t rbpdfInitExtGState(TPDFExtGState* record);  // nothing is set
// The product applies `first` and then `second`; it may be one of them.
int32_t rbpdfMultiplyMatrix(const TPDFMatrix* second, const TPDFMatrix* first, TPDFMatrix* product);

// On fields: by an address from the Kids or the Parent of a record. 0 where no field lives.
int32_t rbpdfGetFieldExKid(const void* kid, TPDFFieldEx* record);

// On the content of pages. As rbpdfTranslateString, for the text of the record; 0 when `capacity` is less
// than its TextLen.
int32_t rbpdfTranslateString2(const TPDFStack* stack, char16_t* text, uint32_t capacity);

}  // namespace Vidudi::api

using Vidudi::IPDF;
using namespace Vidudi::api;
