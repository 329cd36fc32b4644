/*
 * Writes a 3D model, its views and what belongs to a view: camera, projection, background, render
 * mode and lighting. The stream and the views are objects of their own, which refer to each other
 * by number, while projection and background are written as dictionaries inside the view. Optional
 * parts that are not set leave no entry, and the choice is then the viewer's. VisitParts names the
 * objects that WriteObject refers to.
 */
#include "objects/annotation/view3d.h"

#include "objects/annotation/view3d_names.h"
#include "objects/core/pdf_text.h"
#include "objects/page/page.h"

namespace Vidudi {
namespace {

// The distance to the orbit's centre counts as not given up to this value, negative ones included.
constexpr double kNoDistance = 0.0001;

// "/RM<</Type/3DRenderMode/Subtype/Solid>>"; `other` stands for values outside the table.
void writeStyle(KeyWriter& keys, std::string_view key, std::string_view type,
                std::span<const std::string_view> names, int32_t value, int32_t other) {
  // One past the last name means "not set": with 15 render modes, 15 writes nothing, while 16 or
  // -1 is written as `other`, which must itself lie in the table.
  if (value == std::ssize(names)) return;  // not set
  SubDict style = keys.Dict(key);
  style.Name("/Type", type);
  style.Name("/Subtype", names[static_cast<size_t>(value >= 0 && value < std::ssize(names) ? value : other)]);
}

}  // namespace

void T3DProjection::Write(KeyWriter& keys) const {
  SubDict entries = keys.Dict("/P");
  // Any type but pt3DOrthographic is written as a perspective projection.
  if (type == pt3DOrthographic) {
    entries.Name("/Subtype", "/O");
    entries.Real("/OS", orthoScale, 0);
    if (scale) entries.Name("/OB", k3DScales, scale->kind);
  } else {
    entries.Name("/Subtype", "/P");
    entries.Real("/FOV", fieldOfView);
    // /PS holds either a number, the diameter, or the name of a way to fit the view.
    if (scale && scale->kind == st3DValue) {
      entries.Real("/PS", scale->value);
    } else if (scale) {
      entries.Name("/PS", k3DScales, scale->kind);
    }
  }
  if (!clipping) return;
  entries.Name("/CS", "/XNF");
  entries.Real("/F", farDistance, 0);
  entries.Real("/N", nearDistance, 0);
}

void T3DBackground::Write(KeyWriter& keys) const {
  static constexpr std::string_view kSpaces[] = {"", "/DeviceCMYK", "/DeviceGray"};
  SubDict entries = keys.Dict("/BG");
  entries.Name("/CS", kSpaces, colorSpace);
  entries.Color("/C", color, colorSpace);
  entries.Bool("/EA", entireAnnot, false);
}

int32_t CPDF3DViewDict::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/3DView");
  WriteEntry(name, "/XN", writer);
  keys.Text("/IN", internalName);
  if (matrixSource != 0) writeCamera(keys);
  writeStyle(keys, "/RM", "/3DRenderMode", kRenderModes, renderMode, rmSolid);
  writeStyle(keys, "/LS", "/3DLightingScheme", kLightingSchemes, lightingScheme, lsNoLights);
  if (projection) projection->Write(keys);
  keys.Ref("/O", overlay);
  if (background) background->Write(keys);
  return keys.End();
}

// Called only when matrixSource is not 0. Here 1 means the matrix, and any other value the model's
// own camera.
void CPDF3DViewDict::writeCamera(KeyWriter& keys) const {
  if (matrixSource == 1) {
    keys.Name("/MS", "/M");
    if (matrix) keys.Reals("/C2W", *matrix, 9);
  } else {
    keys.Name("/MS", "/U3D");
  }
  // A single node is written as a plain string, several as an array of strings.
  if (path.size() == 1) {
    keys.Text("/U3DPath", path[0]);
  } else if (!path.empty()) {
    keys.Raw("/U3DPath[");
    for (const auto& node : path) keys.Text("", node);
    keys.Raw("]");
  }
  if (camDistance > kNoDistance) keys.Real("/CO", camDistance);
}

void CPDF3DViewDict::VisitParts(const PartVisitor& visit) { visit(overlay); }

void T3DViewRef::Write(std::string_view key, KeyWriter& keys) const {
  if (view) {
    keys.Ref(key, view.get());
  } else if (!internalName.empty()) {
    keys.Text(key, internalName);
  } else {
    keys.Name(key, TPDFName(std::string(1, letter)));
  }
}

int32_t CPDF3DStream::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Subtype", isPRC ? "/PRC" : "/U3D");
  if (defaultView) defaultView->Write("/DV", keys);
  keys.Refs("/VA", views);
  keys.Ref("/Resources", resources);
  keys.Ref("/OnInstantiate", onInstantiate.get());
  // The content is written before Close is called, and the result is kept across that call.
  const int32_t result = keys.EndWithStream(*this);
  Close();
  return result;
}

// The default view is visited apart from the list, because T3DViewRef owns its view. When it is
// given by name or letter, the visitor gets null for it.
void CPDF3DStream::VisitParts(const PartVisitor& visit) {
  if (defaultView) visit(defaultView->view.get());
  for (const auto& view : views) visit(view.get());
  visit(resources);
  visit(onInstantiate.get());
}

}  // namespace Vidudi
