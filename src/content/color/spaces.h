// Making and selecting colour spaces. The document owns them in one list, whose index is the handle; the
// device spaces have none. Spot colours are in spot_colors.h, profiles in profiles.h.
//
// Each function returns a handle or 0, or a negative code.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "document/context.h"
#include "document/state/handles.h"
#include "objects/color/color_space.h"
#include "objects/color/color_value.h"

namespace Vidudi {

// A space that another one is built on: a device space by its kind alone, any other by kind and handle.
struct SpaceChoice {
  int32_t kind;
  int32_t handle = -1;
};

// Gives the space its resource name and hands it to the document.
int32_t addColorSpace(Context& context, std::unique_ptr<IPDFColorSpace> space);
// Null for a handle outside the list, and for a space of another class.
template <class Space = IPDFColorSpace>
Space* findColorSpace(Context& context, int64_t handle) {
  return dynamic_cast<Space*>(byHandle(context.doc.colorSpaces, handle));
}
// Null when the handle has no space of that kind.
IPDFColorSpace* findColorSpace(Context& context, SpaceChoice choice);
IPDFColorSpace& colorSpaceOf(Context& context, const TColorValue& color);

// All but the white point may be null.
struct CIEValues {
  const float* whitePoint;  // 3 numbers
  const float* blackPoint;  // 3
  const float* gamma;       // 1 for CalGray, 3 for CalRGB; for Lab the 4 of the range
  const float* matrix;      // 9, for CalRGB
};
int32_t createCIEColorSpace(Context& context, int32_t kind, const CIEValues& values);
// The table holds the components of one colour after the other.
int32_t createIndexedColorSpace(Context& context, SpaceChoice base, std::span<const uint8_t> table,
                                uint32_t colorCount);

// The colour of pictures that lets the page show, as a packed colour of this space.
uint32_t transparentColorIn(Context& context, const IPDFColorSpace& space);

// For filling and stroking, with the initial colour of the space. White is transparent again.
int32_t setExtColorSpace(Context& context, int32_t handle);

// Prepares the spaces in use, imported ones above all, for the conversion of colours. Each is checked once.
int32_t validateColorSpaces(Context& context);

}  // namespace Vidudi
