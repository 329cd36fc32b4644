// The passes over page content that the conformance check makes: normalising, and preparing for PDF/A.
//
// Both hold the content against the limits of PDF readers, repair what can be repaired in place, and record
// on each font which codes it shows and whether any of them is visible. The second also refuses what PDF/A-1
// forbids, collects the kinds of colours, and gives content in device colours a default colour space.
//
// The first violation ends a pass with its code; nothing is reported and nothing is rolled back. `options`
// are those of CheckConformance.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <tuple>

#include "document/context.h"
#include "objects/color/color_space.h"
#include "objects/page/page.h"

namespace Vidudi {

constexpr size_t kLongestPDFString = 65535;  // bytes, in PDF/A-1

// The "device" flags are for colours that a default colour space can stand in for, the "space" flags for RGB
// and CMYK behind another space or in a shading.
enum TColorUsage : uint32_t {
  cuGray = 0x1,
  cuDeviceRGB = 0x2,
  cuDeviceCMYK = 0x4,
  cuCalGray = 0x8,
  cuCalRGB = 0x10,
  cuLab = 0x20,
  cuICCBased = 0x40,
  cuRGBSpace = 0x400,
  cuCMYKSpace = 0x800,
};

struct TConformanceStats {
  uint32_t printFlagsSet = 0;
  uint32_t colorUsage = 0;  // TColorUsage
  uint32_t damagedAnnots = 0;
  uint32_t deletedActions = 0;
  uint32_t prohibitedAnnots = 0;
};

// Colours of a content whose meaning is left to the device, or to the output intent.
struct PlainColors {
  enum Use { Painted, OnlyChosen, BehindOtherSpaces };

  int32_t kind;  // esDeviceRGB or esDeviceCMYK
  Use use;
  const PageResources& resources;  // of the content
};

// Gives the default space for such colours: 0 with the space, -1 when there is none to be had or none needed,
// or a negative code.
using DefaultSpaceSource = std::function<int32_t(const PlainColors& colors, IPDFColorSpace*& space)>;

// Treats the annotations and fields of a page, before its content is read. 0 or a negative code.
using PageStep = std::function<int32_t(CPDFPage& page)>;

// What a pass over the whole document has read of the contents that others draw. Appearances, for which it
// begins anew, and pages read each of these once.
struct KnownContents {
  // A content, and all that it takes over from where it is drawn and that can change the outcome: a list of
  // resources, font, text mode, saved states and colours.
  using ColorKey = std::tuple<int32_t, const void*, size_t>;
  using Visit = std::tuple<const void*, const void*, const void*, int32_t, size_t, ColorKey, ColorKey>;

  std::map<Visit, uint32_t> usageOf;  // what it adds to the TColorUsage of the content around it
};

// With coDeleteActionsAndScripts the pages lose their actions.
int32_t normalizePages(Context& context, TConformanceStats& stats, uint32_t options, const PageStep& step,
                       KnownContents* known = nullptr);
// One form or appearance. Its errors are fatal.
int32_t normalizeContent(CPDFPage& object, uint32_t options, KnownContents* known = nullptr);

// What PDF/A-1 does not take in the dictionary of a page, named templates included: its actions, which are
// counted, transparency group, thumbnail and tab order.
void removePageEntriesPDFA(CPDFPage& page, TConformanceStats& stats);
// The colours of the pages that are left without a default space go into `stats`; RGB beside CMYK is
// kMixedDeviceSpaces.
int32_t buildPDFAPages(Context& context, TConformanceStats& stats, uint32_t options,
                       const DefaultSpaceSource& defaults, const PageStep& step,
                       KnownContents* known = nullptr);
// One form or appearance. Errors in its content are fatal; mixed colours are the caller's to judge.
int32_t buildPDFAContent(Context& context, CPDFPage& object, uint32_t options, uint32_t& colorUsage,
                         const DefaultSpaceSource& defaults, KnownContents* known = nullptr);

}  // namespace Vidudi
