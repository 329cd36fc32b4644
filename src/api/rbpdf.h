// The engine's flat functions: rbpdf + the name of the operation, with the instance first.
//
//   IPDF* pdf = rbpdfCreateInstance();
//   rbpdfCreateNewPDF(pdf, "out.pdf");
//   rbpdfAppend(pdf);
//   ...
//   rbpdfDeleteInstance(pdf);
//
// Their types stand in the rows of public/operations/*.inc. A FLAG answers 1 for success and 0 for failure,
// a VALUE answers the operation's own result. Without an instance every function answers 0 and does nothing.
// An instance serves one thread at a time.
#pragma once

#include "public/ipdf.h"

namespace Vidudi::api {

template <auto Operation>
struct Flag;
template <typename... Arguments, int32_t (IPDF::*Operation)(Arguments...)>
struct Flag<Operation> {
  int32_t operator()(IPDF* pdf, Arguments... arguments) const {
    if (!pdf) return 0;
    IPDF::Entry entry(pdf);
    return (pdf->*Operation)(arguments...) == 0;
  }
};

template <auto Operation>
struct Value;
template <typename Result, typename... Arguments, Result (IPDF::*Operation)(Arguments...)>
struct Value<Operation> {
  Result operator()(IPDF* pdf, Arguments... arguments) const {
    if (!pdf) return Result();
    IPDF::Entry entry(pdf);
    return (pdf->*Operation)(arguments...);
  }
};

}  // namespace Vidudi::api

using Vidudi::IPDF;

#define FLAG(name, ...) inline constexpr Vidudi::api::Flag<&Vidudi::IPDF::name> rbpdf##name{};
#define VALUE(type, name, ...) inline constexpr Vidudi::api::Value<&Vidudi::IPDF::name> rbpdf##name{};
#include "public/operations/all.inc"
#undef FLAG
#undef VALUE

// The forms that take a path are also known by these names.
inline constexpr auto rbpdfCreateNewPDFWfile = rbpdfCreateNewPDF;
inline constexpr auto rbpdfInsertImageExfile = rbpdfInsertImageEx;
inline constexpr auto rbpdfReadImageFormatfile = rbpdfReadImageFormat;
inline constexpr auto rbpdfReadImageResolutionfile = rbpdfReadImageResolution;
inline constexpr auto rbpdfSetUseSwapFileExfile = rbpdfSetUseSwapFileEx;

// Throws std::bad_alloc when memory is exhausted, never returns null.
IPDF* rbpdfCreateInstance();
// 1 after deleting, 0 without an instance. Called from a callback, the instance goes when the running
// operation returns.
int32_t rbpdfDeleteInstance(IPDF* pdf);
const char* rbpdfGetVidudiVersion();

// On fonts by their address, as EnumDocFonts gives it. Where no font of a document lives, they answer 0.
int32_t rbpdfGetFont(const void* font, Vidudi::TPDFFont* record);
double rbpdfGetSpaceWidth(const void* font, double fontSize);
// Codes as they stand in the strings of a PDF. The first decodes one of them: it returns the bytes that the
// code takes; `text` has room for 32 units, and `decoded` is 0 when the font does not know the character. The
// second returns the length of the whole text, of which as much as fits is stored.
int32_t rbpdfTranslateRawCode(const void* font, const char* codes, uint32_t length, double* width,
                              char16_t* text, uint32_t* textLength, uint32_t* decoded, float charSpacing,
                              float wordSpacing, float textScale);
int32_t rbpdfTranslateString(const void* font, const char* codes, uint32_t length, char16_t* text,
                             uint32_t capacity);
