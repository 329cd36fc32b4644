// Reading and rewriting the content of pages: what callers pass in and receive.
#pragma once

#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"
#include "public/records/images.h"

namespace Vidudi {

// One string of a text operator, in the codes of its font. Advance is the number in front of it in a "TJ"
// array, in text space: the string begins that much earlier.
struct TTextRecordA {
  float Advance = 0;
  const char* Text = nullptr;
  uint32_t Length = 0;
};

// The same string in UTF-16. A code that the font knows no character for is a 0.
struct TTextRecordW {
  float Advance = 0;
  const char16_t* Text = nullptr;
  uint32_t Length = 0;
  float Width = 0;
};

// A text operator with the state that it is drawn in. InitStack prepares the record and GetPageText fills it;
// its pointers hold until one of them is called again.
struct TPDFStack {
  TPDFMatrix ctm;
  TPDFMatrix tm;  // at the start of the text
  double x = 0;   // these two and TextRise stay 0: tm has them
  double y = 0;
  double FontSize = 0;
  double CharSP = 0;
  double WordSP = 0;
  double HScale = 100;
  double TextRise = 0;
  double Leading = 0;
  double LineWidth = 1;
  int32_t DrawMode = 0;
  int32_t FillCS = 0;
  int32_t StrokeCS = 0;
  uint32_t FillColor = 0;
  uint32_t StrokeColor = 0;
  const void* Page = nullptr;  // for the engine
  bool CIDFont = false;
  const char* Text = nullptr;  // the strings, one after another
  uint32_t TextLen = 0;
  const TTextRecordA* RawKern = nullptr;
  const TTextRecordW* Kerning = nullptr;
  uint32_t KerningCount = 0;
  float TextWidth = 0;
  const void* IFont = nullptr;
  bool Embedded = false;
  float SpaceWidth = 0;
  bool ConvColors = true;  // set by the caller: colours come in DestSpace, not in their own
  int32_t DestSpace = 0;   // set by the caller
  // Set by the caller: ReplacePageText only cuts. It keeps this many strings, and does not use its text.
  int32_t DeleteKerningAt = 0;
  uint32_t FontFlags = 0;
  uint64_t ContentMark = 0;  // for the engine
};

// An extended graphics state. What it does not set is kNotSet, negative or null. Functions, the halftone and
// the soft mask are addresses that tell only whether there is one.
struct TPDFExtGState2 {
  static constexpr int32_t kNotSet = 0x7FFFFFFF;

  int32_t AlphaIsShape = kNotSet;
  int32_t AutoStrokeAdjust = kNotSet;
  const void* BlackGen = nullptr;
  const void* BlackGen2 = nullptr;
  const int32_t* BlendModes = nullptr;
  uint32_t BlendModeCount = 0;
  float FillAlpha = -1;
  float FlatnessTol = -1;
  const void* Halftone = nullptr;
  int32_t OverPrintFill = kNotSet;
  int32_t OverPrintStroke = kNotSet;
  int32_t OverPrintMode = kNotSet;
  int32_t RenderingIntent = riNone;
  float SmoothnessTol = -1;
  const void* SoftMask = nullptr;
  float StrokeAlpha = -1;
  int32_t TextKnockout = kNotSet;
  const void* TransferF = nullptr;
  uint32_t TransferFCount = 0;
  const void* TransferF2 = nullptr;
  uint32_t TransferF2Count = 0;
  const void* UnderColorRem = nullptr;
  const void* UnderColorRem2 = nullptr;
};

// The callbacks of ParseContent; those that are null are not called. Each gets the caller's data first.
// `object` is always null. Pointers hold for the time of the call. A result other than 0 ends the parse.
struct TPDFParseInterface {
  template <class... Values>
  using Event = int32_t (*)(const void* data, const void* object, Values...);
  template <class... Values>
  using Notice = void (*)(const void* data, const void* object, Values...);
  using Matrix = const TPDFMatrix*;
  using Box = const double*;  // x1, y1, x2, y2
  // The components, their count, the kind of their space, and the space unless it is a device space.
  using ColorNotice = Notice<const double*, uint32_t, int32_t, const void*>;

  Event<int32_t, const void*> ApplyPattern = nullptr;  // never called
  // These two: 0 has the content parsed, 1 skips it, as does the lack of the callback. A matrix is null when
  // there is none, and so are the steps.
  int32_t (*BeginPattern)(const void* data, bool fill, int32_t handle, int32_t patternType, Box box,
                          Matrix matrix, const double* xStep, const double* yStep) = nullptr;
  Event<int32_t, Box, Matrix> BeginTemplate = nullptr;        // with its handle
  Event<double, double, double, double> BezierTo1 = nullptr;  // x1, y1, x3, y3
  Event<double, double, double, double> BezierTo2 = nullptr;  // x2, y2, x3, y3
  Event<double, double, double, double, double, double> BezierTo3 = nullptr;
  Event<bool, int32_t> ClipPath = nullptr;  // even-odd, fill mode
  Event<int32_t> ClosePath = nullptr;
  Event<int32_t, const void*> DrawShading = nullptr;  // its type and address
  void (*EndPattern)(const void* data) = nullptr;
  void (*EndTemplate)(const void* data) = nullptr;
  Event<double, double> LineTo = nullptr;
  Event<double, double> MoveTo = nullptr;
  Notice<Matrix> MulMatrix = nullptr;
  Event<double, double, double, double> Rectangle = nullptr;
  int32_t (*RestoreGraphicState)(const void* data) = nullptr;
  int32_t (*SaveGraphicState)(const void* data) = nullptr;
  Notice<double> SetCharSpacing = nullptr;
  Notice<const TPDFExtGState2*> SetExtGState = nullptr;
  ColorNotice SetFillColor = nullptr;
  // Type, embedded, name, style, size and the address of the font.
  Notice<int32_t, bool, const char*, uint32_t, double, const void*> SetFont = nullptr;
  Notice<double> SetLeading = nullptr;
  Notice<int32_t> SetLineCapStyle = nullptr;
  Notice<const double*, uint32_t, int32_t> SetLineDashPattern = nullptr;  // lengths, their count, phase
  Notice<int32_t> SetLineJoinStyle = nullptr;
  Notice<double> SetLineWidth = nullptr;
  Notice<double> SetMiterLimit = nullptr;
  ColorNotice SetStrokeColor = nullptr;
  Notice<int32_t> SetTextDrawMode = nullptr;
  Notice<double> SetTextScale = nullptr;
  Notice<double> SetWordSpacing = nullptr;
  void* Reserved[2] = {};
  // The matrix leads from the start of the text to user space; widths are in text space. `decoded` is false
  // when the font knows no characters for its codes.
  int32_t (*ShowTextArrayW)(const void* data, const TTextRecordA* source, Matrix matrix,
                            const TTextRecordW* kerning, uint32_t count, double width,
                            bool decoded) = nullptr;
  int32_t (*InsertImage)(const void* data, const TPDFImage* image) = nullptr;
  Event<Matrix, const TTextRecordA*, uint32_t, double> ShowTextArrayA = nullptr;  // only without the other
  void* Reserved2[27] = {};
};

}  // namespace Vidudi
