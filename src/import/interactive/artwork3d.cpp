/*
 * Builds the model, the views and the activation settings of a 3D annotation. A model is looked up
 * by its input value before it is read, so annotations that refer to the same stream get the same
 * object, and its views are entered in the map as well. A bad entry that is required raises an
 * exception through `require` and ends the reading of the whole model, whereas a default view is
 * read within `attempt` and is merely dropped. The overlay of a view comes after its other keys,
 * because it depends on the projection and the matrix source found there.
 */
#include "import/interactive/artwork3d.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "document/context.h"
#include "import/file/keys.h"
#include "import/file/streams.h"
#include "import/interactive/look.h"
#include "import/resources/required.h"
#include "objects/annotation/view3d_names.h"

namespace Vidudi {
namespace {

// In the order of their constants; the empty name stands for "not given".
constexpr std::string_view kMatrixSources[] = {"", "/M", "/U3D"};
constexpr std::string_view kProjections[] = {"/O", "/P"};

constexpr KeyRow<T3DActivation> kActivationKeys[] = {
    {"/A", indexInto<&T3DActivation::activation, k3DActivations>},
    {"/AIS", indexInto<&T3DActivation::activationState, k3DActivationStates>},
    {"/D", indexInto<&T3DActivation::deactivation, k3DDeactivations>},
    {"/DIS", indexInto<&T3DActivation::deactivationState, k3DDeactivationStates>},
    {"/NP", into<&T3DActivation::modelTree>},
    {"/TB", into<&T3DActivation::toolbar>},
};

std::optional<T3DScale> readScale(const Value& value) {
  constexpr double kSmallest = 0.00001;
  // No value means no scale, which is kept apart from a scale with default members.
  if (!value) return std::nullopt;
  if (value.IsName()) {
    // A name has to be one of k3DScales; an unknown one raises and costs the view.
    require(value.NameIndex(k3DScales) >= 0, kBadDictionary);
    return T3DScale{.kind = value.NameIndex(k3DScales)};
  }
  const double diameter = value.Real().value_or(0);
  // A diameter that is too small, negative or no number at all becomes 1: 0.000001 gives 1, while
  // 250 stays 250.
  return T3DScale{.kind = st3DValue, .value = diameter < kSmallest ? 1 : diameter};
}

void readProjection(const Value& value, CPDF3DViewDict& view) {
  const Dict dict = requireDict(value, kBadDictionary);
  T3DProjection projection;
  projection.type = dict["/Subtype"].NameIndex(kProjections);
  require(projection.type >= 0, kBadDictionary);
  projection.clipping = dict["/CS"].IsName("/XNF");
  // The distances count only where /CS asks for explicit clipping planes. Otherwise /F and /N are
  // ignored even if they are there.
  if (projection.clipping) {
    dict["/F"].Get(projection.farDistance);
    dict["/N"].Get(projection.nearDistance);
  }
  if (projection.type == pt3DPerspective) {
    // In perspective the field of view is a must, and its absence raises. The entries of the
    // orthographic branch may all be missing.
    readRequired(dict["/FOV"], projection.fieldOfView, kBadDictionary);
    projection.scale = readScale(dict["/PS"]);
  } else {
    if (!dict["/OB"].IsName("/Absolute")) projection.scale = readScale(dict["/OB"]);  // that is the default
    dict["/OS"].Get(projection.orthoScale);
  }
  view.projection = projection;
}

void readBackground(const Value& value, CPDF3DViewDict& view) {
  const Dict dict = requireDict(value, kBadDictionary);
  // Set before the colour is looked at, so that /EA is kept even when there is no /C. The colour
  // then stays at its default.
  view.background = T3DBackground{.entireAnnot = dict["/EA"].IsTrue()};
  if (!dict.Has("/C")) return;
  const std::optional<DeviceColor> color = dict["/C"].Color();
  require(color.has_value(), kBadDictionary);
  view.background->colorSpace = color->space;
  view.background->color = color->packed;
}

void readMatrixSource(const Value& value, CPDF3DViewDict& view) {
  view.matrixSource = value.NameIndex(kMatrixSources);
  // Index 0 is the empty name for "not given", so a stated /MS has to come out as 1 for /M or 2
  // for /U3D. Hence the test is > 0, not >= 0 as for the projections.
  require(view.matrixSource > 0, kUnknown3DTransformation);
}

void readCameraMatrix(const Value& value, CPDF3DViewDict& view) {
  const std::vector<double> numbers = value.Numbers();
  auto& matrix = view.matrix.emplace();
  // Fewer numbers than the matrix holds raise an exception. Surplus ones are tolerated, and only
  // the first matrix.size() are copied.
  require(numbers.size() >= matrix.size(), kBadDictionary);
  std::copy_n(numbers.begin(), matrix.size(), matrix.begin());
}

constexpr KeyRow<CPDF3DViewDict> kViewKeys[] = {
    {"/XN", ansiInto<&CPDF3DViewDict::name>},
    {"/IN", ansiInto<&CPDF3DViewDict::internalName>},
    {"/MS", readMatrixSource},
    {"/C2W", readCameraMatrix},
    {"/CO", into<&CPDF3DViewDict::camDistance>},
    {"/P", readProjection},
    {"/BG", readBackground},
};

std::unique_ptr<CPDF3DViewDict> read3DView(Import& importer, const Value& value) {
  const Dict dict = requireDict(value, kBadDictionary);
  auto view = std::make_unique<CPDF3DViewDict>();
  readKeys(dict, *view, kViewKeys);
  view->path = dict["/U3DPath"].Texts();
  indexInto<&CPDF3DViewDict::renderMode, kRenderModes>(dict["/RM"]["/Subtype"], *view);
  indexInto<&CPDF3DViewDict::lightingScheme, kLightingSchemes>(dict["/LS"]["/Subtype"], *view);
  // An overlay fits the model only from a known place and in a known projection.
  if (view->projection && view->matrixSource != 0) view->overlay = readAppearance(importer, dict["/O"]);
  return view;
}

std::optional<T3DViewRef> read3DDefaultView(Import& importer, const Value& value) {
  T3DViewRef choice;
  // The token includes its slash, so /F has size 2 and gives the letter F, while a bare slash is
  // too short. Of a longer name only the first letter counts. A number, or a dictionary that
  // cannot be read as a view, gives no default view.
  if (value.NameToken().size() > 1) {
    choice.letter = value.NameToken()[1];
  } else if (value.IsString()) {
    choice.internalName = value.AnsiText();
  } else if (!value.IsDict() || attempt([&] { choice.view = read3DView(importer, value); }) < 0) {
    return std::nullopt;
  }
  return choice;
}

CPDF3DStream* read3DStream(Import& importer, const Value& value) {
  // The slot is tied to the input value: Known returns the model that was made from it before, and
  // Keep at the end records a new one.
  MapSlot<CPDF3DStream> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = requireDict(value, kBadDictionary);
  auto& model = importer.context.doc.Create<CPDF3DStream>();
  model.AttachBuffer(decodeStream(dict));
  model.isPRC = dict["/Subtype"].IsName("/PRC");
  for (const Value& view : dict["/VA"].AsArray()) {
    model.views.push_back(read3DView(importer, view));
    // The model owns the view; the map only gets its address, which stays valid while `views`
    // grows because the elements are unique pointers.
    importer.map.Set<CPDF3DViewDict>(view, model.views.back().get());
  }
  model.defaultView = read3DDefaultView(importer, dict["/DV"]);
  // A default view that also stands in /VA has been read a second time for defaultView, yet the
  // map goes on pointing to the one from the list. An entry is made here only if there is none so
  // far.
  if (model.defaultView && !importer.map.Find<CPDF3DViewDict>(dict["/DV"]))
    importer.map.Set<CPDF3DViewDict>(dict["/DV"], model.defaultView->view.get());
  // The script is optional, but a value that is no dictionary raises and so costs the model.
  if (const Value script = dict["/OnInstantiate"]) {
    model.onInstantiate = std::make_unique<CPDFStreamObj>();
    model.onInstantiate->AttachBuffer(decodeStream(requireDict(script, kObjectNumberTooLarge)));
  }
  return slot.Keep(model);
}

}  // namespace

void read3DArtwork(Import& importer, const Dict& dict, CPDF3DAnnot& annotation) {
  // In place of the model there may be a dictionary that refers to it.
  const Dict given = dict["/3DD"].AsDict();
  // The dictionary in place of the model may name it under /3D or under a /3DD of its own; /3D
  // comes first.
  const Value referred = given.Has("/3D") ? given["/3D"] : given["/3DD"];
  // What is passed on is the value of the model, not of the dictionary around it, because that
  // value is the key for sharing. Two annotations with different dictionaries that lead to one
  // stream still get one model.
  annotation.stream = read3DStream(importer, given.IsStream() ? given.Self() : referred);
  annotation.defaultView = read3DDefaultView(importer, dict["/3DV"]);
  if (const Dict activation = dict["/3DA"].AsDict()) {
    // Stays unset without /3DA. Otherwise it starts from the defaults, which readKeys then
    // overwrites.
    annotation.activation = T3DActivation();
    readKeys(activation, *annotation.activation, kActivationKeys);
  }
  dict["/3DI"].Get(annotation.interactive);
  annotation.viewBox = dict["/3DB"].Rect();
}

}  // namespace Vidudi
