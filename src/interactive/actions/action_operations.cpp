// The operations that make actions and attach them to objects. Those with scripts: script_operations.cpp.
#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "document/cpdf.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"
#include "document/state/layers.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"
#include "foundation/text/view.h"
#include "interactive/actions/object_actions.h"
#include "interactive/checks.h"
#include "interactive/navigation/destinations.h"
#include "objects/navigation/file_name.h"
#include "objects/navigation/url.h"

namespace Vidudi {
namespace {

using DEDIRO::TDualString;
using DEDIRO::viewOrEmpty;

// Lets `fill` set the members of a new action, and gives its handle. One that is not finished is not in use.
template <typename Fill>
int32_t createAction(Context& context, int32_t type, Fill fill) {
  CPDFAction& action = context.doc.annotations->AddAction(type);
  action.ClearInUse();
  fill(action);
  action.SetInUse();
  return context.doc.annotations->LastAction();
}

int32_t createBytesAction(Context& context, int32_t type, std::string_view bytes, int32_t param) {
  TDualString text(bytes, true);
  return createAction(context, type, [&](CPDFAction& action) {
    action.text = std::move(text);
    action.param = param;
  });
}

int32_t createFileAction(Context& context, int32_t type, const char* file, int32_t param) {
  return createBytesAction(context, type, DEDIRO::withoutMark(requireText(file)), param);
}

int32_t createURLAction(Context& context, int32_t type, const char* url, int32_t param) {
  return createBytesAction(context, type, urlBytes(std::string_view(requireText(url))), param);
}

int32_t createRemoteAction(Context& context, const char* file, TDualString dest, bool newWindow) {
  TDualString bytes(DEDIRO::withoutMark(requireText(file)), true);
  require(!dest.empty(), kEmptyText);
  return createAction(context, atGoToR, [&](CPDFAction& action) {
    action.text = std::move(bytes);
    action.remoteDest = std::move(dest);
    action.newWindow = newWindow;
  });
}

enum LayerSwitch : int32_t { kSwitchOff, kSwitchOn, kToggle };

void addLayerStates(Document& doc, TOCGStateList& list, LayerSwitch state, const int32_t* handles,
                    uint32_t count) {
  if (count == 0) return;
  require(handles, kNullPointer);
  TOCGStateEntry entry{.state = state, .groups = {}};
  for (const int32_t handle : std::span(handles, count)) {
    CPDFOCGroup& layer = objectAt(doc.layers->properties.groups, handle);
    require(layer.kind == CPDFOCGroup::Kind::Group, kInvalidHandle);
    layer.SetInUse();
    entry.groups.push_back(&layer);
  }
  list.entries.push_back(std::move(entry));
}

CPDFAction& actionAt(Context& context, int32_t handle) {
  return objectAt(context.doc.annotations->actions, handle, kInvalidActionHandle);
}

}  // namespace

int32_t CPDF::CreateGoToAction(int32_t destType, int32_t page, double a, double b, double c, double d) {
  return Guarded("CreateGoToAction", [&](Context& context) {
    const CPDFDestination dest = makeDestination(context.doc, page, destType, {a, b, c, d});
    return createAction(context, atGoTo, [&](CPDFAction& action) { action.dest = dest; });
  });
}

int32_t CPDF::CreateGoToActionEx(int32_t namedDest) {
  return Guarded("CreateGoToActionEx", [&](Context& context) {
    const CPDFNamedDest& dest = namedDestAt(context.doc, namedDest);
    return createAction(context, atGoTo, [&](CPDFAction& action) { action.namedDest = &dest; });
  });
}

int32_t CPDF::CreateGoToRAction(const char* file, int32_t page) {
  return Guarded("CreateGoToRAction", createFileAction, atGoToR, file, page);
}

int32_t CPDF::CreateGoToRActionEx(const char* file, const char* name, bool newWindow) {
  return Guarded("CreateGoToRActionEx", [&](Context& context) {
    return createRemoteAction(context, file, destName(name), newWindow);
  });
}

int32_t CPDF::CreateGoToRActionExW(const char* file, const char16_t* name, bool newWindow) {
  return Guarded("CreateGoToRActionEx", [&](Context& context) {
    return createRemoteAction(context, file, destName(name), newWindow);
  });
}

int32_t CPDF::CreateHideAction(int32_t field, bool hide) {
  return Guarded("CreateHideAction", [&](Context& context) {
    CPDFField& target = objectAt(context.doc.forms->fields, field);
    return createAction(context, atHide, [&](CPDFAction& action) {
      action.hide = hide;
      action.fields.push_back(&target);
    });
  });
}

int32_t CPDF::CreateImpDataActionA(const char* file) {
  return Guarded("CreateImpDataAction", createFileAction, atImportData, file, 0);
}

int32_t CPDF::CreateImpDataActionW(const char16_t* file) {
  return Guarded("CreateImpDataAction", [&](Context& context) {
    return createFileAction(context, atImportData, DEDIRO::UnicodeToUTF8(viewOrEmpty(file)).c_str(), 0);
  });
}

int32_t CPDF::CreateLaunchAction(int32_t operation, const char* file, const char* directory,
                                 const char* parameters, bool newWindow) {
  return Guarded("CreateLaunchAction", [&](Context& context) {
    requireText(file);
    return createAction(context, atLaunch, [&](CPDFAction& action) {
      action.newWindow = newWindow;
      action.SetLaunchParams(operation, file, viewOrEmpty(directory), viewOrEmpty(parameters));
      if (!action.winLaunch) return;
      // The parameters for Windows are in its own code page, and have no place for Unicode.
      TDualString name = DEDIRO::narrowedText(fileNameText(file).toUnicode());
      for (const TDualString* text : {&name, &action.winLaunch->directory, &action.winLaunch->parameters})
        require(!text->isUnicode(), kInvalidValue);
      action.winLaunch->file.AssignAnsi(name.ansi(), true);
    });
  });
}

int32_t CPDF::CreateNamedAction(int32_t command) {
  return Guarded("CreateNamedAction", [&](Context& context) {
    return createAction(context, atNamed, [&](CPDFAction& action) { action.param = command; });
  });
}

int32_t CPDF::CreateResetAction() {
  return Guarded("CreateResetAction",
                 [](Context& context) { return createAction(context, atReset, [](CPDFAction&) {}); });
}

int32_t CPDF::CreateSetOCGStateAction(const int32_t* on, uint32_t onCount, const int32_t* off,
                                      uint32_t offCount, const int32_t* toggle, uint32_t toggleCount,
                                      bool preserveRB) {
  return Guarded("CreateSetOCGStateAction", [&](Context& context) {
    require(onCount > 0 || offCount > 0 || toggleCount > 0, kInvalidValue);
    return createAction(context, atSetOCGState, [&](CPDFAction& action) {
      action.ocgStates = std::make_unique<TOCGStateList>();
      action.ocgStates->preserveRB = preserveRB;
      addLayerStates(context.doc, *action.ocgStates, kSwitchOn, on, onCount);
      addLayerStates(context.doc, *action.ocgStates, kSwitchOff, off, offCount);
      addLayerStates(context.doc, *action.ocgStates, kToggle, toggle, toggleCount);
    });
  });
}

int32_t CPDF::CreateSubmitAction(int32_t flags, const char* url) {
  return Guarded("CreateSubmitAction", createURLAction, atSubmit, url, flags);
}

int32_t CPDF::CreateURIAction(const char* url) {
  return Guarded("CreateURIAction", createURLAction, atURI, url, 0);
}

int32_t CPDF::AddFieldToFormAction(int32_t action, int32_t field, bool include) {
  return Guarded("AddFieldToFormAction", [&](Context& context) {
    CPDFField& listed = objectAt(context.doc.forms->fields, field, kInvalidFieldHandle);
    CPDFAction& target = actionAt(context, action);
    require(target.type == atReset || target.type == atSubmit, kNotAFormAction);
    target.fields.push_back(&listed);
    target.param = include ? target.param & ~sfExlude : target.param | sfExlude;
  });
}

int32_t CPDF::AddFieldToHideAction(int32_t action, int32_t field) {
  return Guarded("AddFieldToHideAction", [&](Context& context) {
    CPDFField& listed = objectAt(context.doc.forms->fields, field, kInvalidFieldHandle);
    auto& fields = actionAt(context, action).fields;
    if (std::ranges::count(fields, &listed) == 0) fields.push_back(&listed);
  });
}

int32_t CPDF::GetActionCount() {
  return Answer("GetActionCount",
                [](Context& context) { return nextHandle(context.doc.annotations->actions); });
}

int32_t CPDF::GetActionType(int32_t action) {
  return Guarded("GetActionType",
                 [&](Context& context) { return objectAt(context.doc.annotations->actions, action).type; });
}

int32_t CPDF::AddActionToObj(int32_t objectType, int32_t event, int32_t action, int32_t object) {
  return Guarded("AddActionToObj", [&](Context& context) {
    require(event != oeNoEvent, kNoSuchEvent);
    CPDFAction& attached = actionAt(context, action);
    ObjectActions(context.doc, objectType, object).Attach(event, attached);
  });
}

int32_t CPDF::DeleteActionFromObj(int32_t objectType, int32_t action, int32_t object) {
  return AnswerNumber("DeleteActionFromObj", [&](Context& context) {
    const CPDFAction& detached = actionAt(context, action);
    return ObjectActions(context.doc, objectType, object).Detach(detached) ? 0 : -1;
  });
}

int32_t CPDF::DeleteActionFromObjEx(int32_t objectType, int32_t object, int32_t index) {
  return Guarded("DeleteActionFromObjEx",
                 [&](Context& context) { ObjectActions(context.doc, objectType, object).DetachAt(index); });
}

int32_t CPDF::GetObjActionCount(int32_t objectType, int32_t object) {
  return Guarded("GetObjActionCount",
                 [&](Context& context) { return ObjectActions(context.doc, objectType, object).Count(); });
}

int32_t CPDF::GetActionTypeEx(int32_t objectType, int32_t object, int32_t index) {
  return Guarded("GetActionTypeEx", [&](Context& context) {
    return ObjectActions(context.doc, objectType, object).At(index).action->type;
  });
}

}  // namespace Vidudi
