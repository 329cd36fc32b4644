// The operations on 3D annotations.
#include <algorithm>
#include <memory>
#include <string_view>

#include "document/cpdf.h"
#include "interactive/annotations/models.h"
#include "interactive/annotations/properties.h"
#include "interactive/checks.h"

namespace Vidudi {

using DEDIRO::dualText;

int32_t CPDF::Create3DAnnot(double x, double y, double width, double height, const char* author,
                            const char* name, const char* modelPath, const char* imagePath) {
  return Guarded("Create3DAnnot", [&](Context& context) {
    return create3DAnnot(context, {x, y, width, height},
                         {dualText(author), dualText(name), modelPath, imagePath});
  });
}

int32_t CPDF::Create3DView(int32_t annot, const char* name, bool isDefault, const double* matrix,
                           double camDistance, int32_t renderMode, int32_t lightingScheme) {
  return Answer("Create3DView", [&](Context& context) {
    constexpr int32_t kByMatrix = 1, kByModel = 2;
    Document& doc = context.doc;
    CPDF3DAnnot& annotation = annot3DAt(doc, annot);
    // Tested before a view is made, so a missing name leaves no unnamed view with a handle.
    requireText(name);
    // An annotation has one default view. A second call with isDefault gives the same handle again
    // and overwrites the settings of that view, while other calls each add a new one.
    const int32_t handle = isDefault ? default3DView(doc, annotation) : add3DView(doc, annotation);
    CPDF3DViewDict& view = view3DAt(doc, handle);
    view.name = dualText(name);
    view.matrixSource = matrix ? kByMatrix : kByModel;
    // The caller's array must hold kCameraMatrixSize numbers; its length cannot be checked here.
    if (matrix) std::copy_n(matrix, kCameraMatrixSize, view.matrix.emplace().begin());
    view.camDistance = camDistance;
    view.renderMode = renderMode;
    view.lightingScheme = lightingScheme;
    return handle;
  });
}

int32_t CPDF::Create3DProjection(int32_t view, int32_t type, int32_t scaleType, double diameter,
                                 double fieldOfView) {
  return Guarded("Create3DProjection", [&](Context& context) {
    set3DProjection(view3DAt(context.doc, view), type, {scaleType, diameter}, fieldOfView);
  });
}

int32_t CPDF::Create3DBackground(int32_t view, uint32_t color) {
  return Guarded("Create3DBackground", [&](Context& context) {
    auto& background = view3DAt(context.doc, view).background;
    // A new colour must not lose entireAnnot, so it is carried over from the old background, or is
    // false if there was none. Other members return to their defaults.
    background = T3DBackground{.color = color, .entireAnnot = background && background->entireAnnot};
  });
}

int32_t CPDF::Set3DAnnotProps(int32_t annot, int32_t activation, int32_t deactivation,
                              int32_t activationState, int32_t deactivationState, bool toolbar,
                              bool modelTree) {
  return Guarded("Set3DAnnotProps", [&](Context& context) {
    // The members pair each event with its state, whereas the parameters give both events first
    // and then both states. Keep this order, as all four are plain integers and a swap would
    // compile.
    annot3DAt(context.doc, annot).activation =
        T3DActivation{activation, activationState, deactivation, deactivationState, toolbar, modelTree};
  });
}

int32_t CPDF::Set3DAnnotScript(int32_t annot, const char* script, uint32_t length) {
  return Guarded("Set3DAnnotScript", [&](Context& context) {
    std::unique_ptr<CPDFStreamObj>& stream = annot3DAt(context.doc, annot).stream->onInstantiate;
    // Null is accepted together with a length of 0 and gives an empty script.
    require(script || length == 0, kNullPointer);
    // A fresh stream replaces the former script; writing into the old one would not.
    stream = std::make_unique<CPDFStreamObj>();
    stream->Write(std::string_view(script, length));
    // A failed write does not throw here: its error code is handed to Guarded as the result.
    return stream->GetError();
  });
}

int32_t CPDF::Create3DGotoViewAction(int32_t annot, int32_t view, int32_t named) {
  return Guarded("Create3DGotoViewAction", [&](Context& context) {
    constexpr std::string_view kLetters = "DFLNP";  // from naDefault on
    CPDFBaseAnnot& target = annotAt(context.doc, annot);
    // View 0 means that no particular view is chosen, and then `named` decides. Both handles are
    // resolved before AddAction, so a wrong one leaves no action behind.
    CPDF3DViewDict* chosen = view != 0 ? &view3DAt(context.doc, view) : nullptr;
    CPDFAction& action = context.doc.annotations->AddAction(atGoTo3DView);
    action.targetAnnot = &target;
    action.view3D = chosen;
    // Counted from 0, so 1 gives F. A number outside the five letters leaves the parameter unset,
    // and a chosen view takes precedence.
    if (!chosen && named >= 0 && named < std::ssize(kLetters))
      action.param = kLetters[static_cast<size_t>(named)];
    // This is the handle of the action added above, so no other action may be added in between.
    return context.doc.annotations->LastAction();
  });
}

}  // namespace Vidudi
