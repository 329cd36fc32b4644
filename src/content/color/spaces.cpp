/*
 * Creates CIE-based and indexed colour spaces, finds spaces by handle or kind, and makes one
 * current for filling and stroking. New spaces are checked and filled in first and reach the
 * document through addColorSpace last, so a failed call adds none. Device spaces come from the
 * resource state instead of the list. The transparent colour of images depends on these spaces
 * too: it follows their white until another colour is chosen, and selecting a space with a white
 * of its own drops that choice.
 */
#include "content/color/spaces.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "content/color/describe.h"
#include "document/state/resources.h"
#include "objects/color/color_space_cie.h"
#include "objects/color/color_space_special.h"
#include "objects/color/sample_ranges.h"

namespace Vidudi {
namespace {

constexpr uint32_t kMaxIndexedColors = 256;
constexpr uint32_t kLabWhite = 0x808064;

// Copies exactly Count numbers, so the caller's array must hold that many. An absent value stays
// distinct from one that is given.
template <size_t Count>
std::optional<std::array<float, Count>> optionalValues(const float* values) {
  if (!values) return std::nullopt;
  std::array<float, Count> copy;
  std::copy_n(values, Count, copy.begin());
  return copy;
}

// Whatever is neither CalGray nor CalRGB becomes Lab, so the caller must have limited the kind
// before.
std::unique_ptr<CBaseCIEColorSpace> makeCIESpace(int32_t kind, const CIEValues& values) {
  if (kind == esCalGray) {
    auto gray = std::make_unique<CCalGrayColorSpace>();
    if (values.gamma) gray->SetGamma(*values.gamma);
    return gray;
  }
  if (kind == esCalRGB) {
    auto rgb = std::make_unique<CCalRGBColorSpace>();
    rgb->gamma = optionalValues<3>(values.gamma);
    rgb->matrix = optionalValues<9>(values.matrix);
    return rgb;
  }
  auto lab = std::make_unique<CLabColorSpace>();
  lab->range = optionalValues<4>(values.gamma);
  return lab;
}

// As a packed colour; none for the spaces that have no white of their own.
std::optional<uint32_t> whiteOf(const IPDFColorSpace& space) {
  const int32_t kind = space.GetKind();
  if (kind == esPattern || kind == esIndexed) return std::nullopt;
  if (holdsLab(space)) return kLabWhite;
  // In a subtractive space white is no ink at all, which is 0 for any number of components.
  if (!space.IsAdditive()) return 0;
  if (space.GetNumComponents() == 1) return 0xFF;
  if (space.GetNumComponents() == 3) return 0xFFFFFF;
  return std::nullopt;
}

}  // namespace

int32_t addColorSpace(Context& context, std::unique_ptr<IPDFColorSpace> space) {
  space->CreateResName("CS", context.names);
  return addTo(context.doc.colorSpaces, std::move(space));
}

// A device kind ignores the handle. For the others the kind must match as well, so a handle of an
// ICC-based space chosen as esLab gives null.
IPDFColorSpace* findColorSpace(Context& context, SpaceChoice choice) {
  const bool isDevice = choice.kind >= esDeviceRGB && choice.kind <= esDeviceGray;
  if (isDevice) return &context.doc.resources->DeviceSpace(choice.kind);
  IPDFColorSpace* space = findColorSpace(context, choice.handle);
  return space && space->GetKind() == choice.kind ? space : nullptr;
}

IPDFColorSpace& colorSpaceOf(Context& context, const TColorValue& color) {
  return color.space ? *color.space : context.doc.resources->DeviceSpace(color.kind);
}

int32_t createCIEColorSpace(Context& context, int32_t kind, const CIEValues& values) {
  const float* white = values.whitePoint;
  // The middle number is not tested, because SetPoints gets 1 in its place: 0.95, 0.9, 1.09
  // becomes 0.95, 1, 1.09. The negated form refuses NaN as well.
  if (!white || !(white[0] > 0 && white[2] > 0)) return context.Fail(kBadParameter, "WhitePoint");
  const auto black = optionalValues<3>(values.blackPoint);
  if (black && !std::ranges::all_of(*black, [](float value) { return value >= 0; })) {
    return context.Fail(kBadParameter, "BlackPoint");
  }
  // Must stay before makeCIESpace, which takes an unknown kind for Lab.
  if (kind < esCalGray || kind > esLab) return kUnknownConstant;
  auto space = makeCIESpace(kind, values);
  space->SetPoints({white[0], 1, white[2]}, black);
  return addColorSpace(context, std::move(space));
}

int32_t createIndexedColorSpace(Context& context, SpaceChoice base, std::span<const uint8_t> table,
                                uint32_t colorCount) {
  if (!table.data()) return kNullPointer;
  if (colorCount < 1 || colorCount > kMaxIndexedColors) return kInvalidValue;
  const bool isKnown = base.kind >= esDeviceRGB && base.kind <= esNChannel;
  if (!isKnown || base.kind == esPattern || base.kind == esIndexed) return kUnknownConstant;
  IPDFColorSpace* baseSpace = findColorSpace(context, base);
  // If the handle does lead to a space, only the kind was wrong, and the code says so.
  if (!baseSpace) return findColorSpace(context, base.handle) ? kInvalidBaseColorSpace : kInvalidHandle;
  // 16 colours over an RGB base need 48 bytes; what the table holds beyond that is left out. With
  // at most 256 colours the product stays small.
  const size_t size = colorCount * baseSpace->GetNumComponents();
  if (table.size() < size) return kShortBuffer;

  auto space = std::make_unique<CIndexedColorSpace>();
  if (space->SetBase(baseSpace) < 0) return kInvalidBaseColorSpace;
  if (const int32_t code = space->SetLookup(table.first(size)); code < 0) return code;
  // The highest index, not the count: 256 colours give 255.
  space->hival = static_cast<int32_t>(colorCount) - 1;
  baseSpace->SetInUse();
  return addColorSpace(context, std::move(space));
}

uint32_t transparentColorIn(Context& context, const IPDFColorSpace& space) {
  const std::optional<ImageData::ChosenColor>& chosen = context.doc.images.transparentColor;
  if (!chosen) return whiteOf(space).value_or(PDF_WHITE);
  const auto& [packed, from] = *chosen;
  // NO_COLOR is no colour to convert, and a colour packed for this very space already fits.
  if (packed == NO_COLOR || from == &space) return packed;
  if (from->IsDevice()) return DEDIRO::ConvertColor(from->GetKind(), space.GetKind(), packed);
  // The components have to be read in the space the colour was packed for; only then can they be
  // converted to the kind of the target.
  const std::vector<float> components = UnpackColor(*from, packed);
  return ConvColor(std::vector<double>(components.begin(), components.end()), from, space.GetKind());
}

int32_t setExtColorSpace(Context& context, int32_t handle) {
  Document& doc = context.doc;
  if (!doc.canvas) return kNoOpenPage;
  IPDFColorSpace* space = findColorSpace(context, handle);
  if (!space) return kInvalidHandle;
  InitColorConverter(doc.gState.fillColor, *space);
  InitColorConverter(doc.gState.strokeColor, *space);
  // A pattern or indexed space has no white, so the colour chosen earlier stays in force.
  if (whiteOf(*space)) doc.images.transparentColor.reset();
  return 0;
}

int32_t validateColorSpaces(Context& context) {
  const ColorSpaceList& spaces = context.doc.colorSpaces;
  size_t& next = context.doc.resources->validatedColorSpaces;
  while (next < spaces.size()) {
    // The position moves on before the check, so a later call continues behind a space that
    // failed. Failures of spaces not in use are passed over.
    IPDFColorSpace& space = *spaces[next++];
    const int32_t code = space.Validate();
    if (code < 0 && space.IsInUse()) return code == -1 ? kInvalidColorSpace : code;
  }
  return 0;
}

}  // namespace Vidudi
