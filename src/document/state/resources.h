// ResourceState: what page contents draw with, apart from fonts, images, templates and colour spaces, and the
// printing conditions of the document.
//
// The lists own their objects, and the index is the handle (handles.h). A resource is written when a page
// that uses it is; output intents and named templates are written in any case.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "document/state/handles.h"
#include "foundation/buffer.h"
#include "objects/color/color_space.h"
#include "objects/color/color_space_separation.h"
#include "objects/color/output_intent.h"
#include "objects/function/function.h"
#include "objects/graphics/ext_gstate.h"
#include "objects/graphics/shading.h"
#include "objects/page/page.h"
#include "objects/page/pattern.h"

namespace Vidudi {

// A template that is placed on every new page.
struct TAutoTemplate {
  CPDFPage* form;
  double x, y, width, height;
};

// What the plain colours of imported files mean, for PageResources::fileIntent. It is not written.
struct FileIntent {
  std::unique_ptr<CPDFOutputIntent> intent;
  std::vector<DEDIRO::Bytes> packedProfiles;  // the different zlib streams in which files had this profile
};

struct ResourceState {
  // Notes the handle in the state.
  CPDFExtGState& AddExtGState() {
    const int32_t handle = nextHandle(extGStates);
    CPDFExtGState& state = createIn<CPDFExtGState>(extGStates);
    state.handle = handle;
    return state;
  }

  // For the kind esDeviceCMYK or esDeviceGray; DeviceRGB for any other. They have no handles.
  IPDFColorSpace& DeviceSpace(int32_t kind) {
    if (kind == esDeviceCMYK) return deviceCMYK;
    if (kind == esDeviceGray) return deviceGray;
    return deviceRGB;
  }

  CRGBColorSpace deviceRGB;
  CCMYKColorSpace deviceCMYK;
  CGrayColorSpace deviceGray;
  size_t validatedColorSpaces = 0;  // how many of the document's list have been checked

  OwnedList<IPDFFunction> functions;
  OwnedList<CPDFExtGState> extGStates;
  OwnedList<CPDFShading> shadings;
  OwnedList<CPDFPattern> patterns;
  std::vector<TAutoTemplate> autoTemplates;
  // The caller's coordinate mode, in which they are placed, while formatted text sets another one.
  std::optional<int32_t> autoTemplateCoords;
  // Pages of the kind NamedTemplate, which scripts of a form add to the document by their `templateName`.
  OwnedList<CPDFPage> namedTemplates;

  // A page belongs to a separation by its `separationInfo`; the lists of pages are made from that when the
  // document is written.
  OwnedList<CPDFSeparationInfo> separationInfos;
  // Without handles, and not in use; an object of the document may still point to them.
  OwnedList<CPDFSeparationInfo> deletedSeparationInfos;
  OwnedList<IPDFColorSpace> deletedColorSpaces;
  IPDFColorSpace* defaultRGB = nullptr;  // stand in for the device spaces; of the document's colour spaces
  IPDFColorSpace* defaultCMYK = nullptr;

  OwnedList<CPDFOutputIntent> outputIntents;
  std::vector<FileIntent> fileIntents;
  bool intentsForPDFA = false;  // whatever the version of the document says; set by the conversion
};

}  // namespace Vidudi
