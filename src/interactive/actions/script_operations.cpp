// The operations on JavaScript: the scripts of the document, and those of actions.
#include <utility>

#include "document/cpdf.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/view.h"
#include "interactive/actions/object_actions.h"
#include "interactive/actions/scripts.h"
#include "interactive/checks.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;
using DEDIRO::TDualString;
using DEDIRO::viewOrEmpty;

// Looks in the catalog's list, while scriptActionAt looks in the list of all actions: the same
// number names different objects in the two.
CPDFAction& scriptAt(Context& context, int32_t handle) {
  return objectAt(context.doc.catalog->javaScripts, handle);
}

// Hands the action back, so that the check can stand inside an expression and throws before the
// caller reads or changes the text.
CPDFAction& asScript(CPDFAction& action) {
  require(action.type == atJavaScript, kNotAJavaScriptAction);
  return action;
}

CPDFAction& scriptActionAt(Context& context, int32_t handle) {
  return asScript(objectAt(context.doc.annotations->actions, handle));
}

// The answer points to the characters of the text itself, so the caller must not keep it beyond a
// change of that text. isUnicode tells which character type to read.
const void* answerText(const TDualString& text, uint32_t* length, uint32_t* isUnicode) {
  outputAt(length) = static_cast<uint32_t>(text.length());
  outputAt(isUnicode) = text.isUnicode();
  return text.data();
}

template <typename Char>
int32_t createJavaScriptAction(Context& context, const Char* script) {
  // The text is checked and converted before AddAction, so a refused script leaves no empty action
  // in the document.
  TDualString text = dualText(requireText(script));
  context.doc.annotations->AddAction(atJavaScript).text = std::move(text);
  return context.doc.annotations->LastAction();
}

}  // namespace

// The handle comes from addJavaScript, which refuses an empty name or script and a name that is
// taken.
int32_t CPDF::AddJavaScriptA(const char* name, const char* script) {
  return Guarded("AddJavaScript", [&](Context& context) {
    return addJavaScript(context.doc, TDualString(dualText(name).toUnicode()), dualText(script));
  });
}

// Only the script is wide here; the name has the same type as in the other form.
int32_t CPDF::AddJavaScriptW(const char* name, const char16_t* script) {
  return Guarded("AddJavaScript", [&](Context& context) {
    return addJavaScript(context.doc, dualText(name), DEDIRO::narrowedText(viewOrEmpty(script)));
  });
}

// The script does not pass through requireText, as it does in ChangeJavaScriptActionA.
int32_t CPDF::ChangeJavaScriptA(int32_t handle, const char* script) {
  return Guarded("ChangeJavaScript",
                 [&](Context& context) { scriptAt(context, handle).text = dualText(script); });
}

int32_t CPDF::ChangeJavaScriptW(int32_t handle, const char16_t* script) {
  return Guarded("ChangeJavaScript",
                 [&](Context& context) { scriptAt(context, handle).text = dualText(script); });
}

// Does not look for the name among the other scripts, so two can end up with the same one.
// findJavaScript then decides by position: of five scripts it tries 0, 4, 1, 3 and 2.
int32_t CPDF::ChangeJavaScriptNameA(int32_t handle, const char* name) {
  return Guarded("ChangeJavaScriptName",
                 [&](Context& context) { scriptAt(context, handle).name = dualText(requireText(name)); });
}

int32_t CPDF::ChangeJavaScriptNameW(int32_t handle, const char16_t* name) {
  return Guarded("ChangeJavaScriptName",
                 [&](Context& context) { scriptAt(context, handle).name = dualText(requireText(name)); });
}

// The count is the next free handle: with three scripts it is 3, and the newest script has handle
// 2.
int32_t CPDF::GetJavaScriptCount() {
  return Answer("GetJavaScriptCount",
                [](Context& context) { return nextHandle(context.doc.catalog->javaScripts); });
}

const void* CPDF::GetJavaScript(int32_t handle, uint32_t* length, uint32_t* isUnicode) {
  return Answer("GetJavaScript", [&](Context& context) {
    return answerText(scriptAt(context, handle).text, length, isUnicode);
  });
}

const void* CPDF::GetJavaScriptEx(const char* name, uint32_t* length, uint32_t* isUnicode) {
  return Answer("GetJavaScriptEx", [&](Context& context) {
    const CPDFAction* script = findJavaScript(context.doc, dualText(requireText(name)));
    // An unknown name is no error: the caller gets the empty text and its length. GetJavaScript,
    // by contrast, looks up a handle through objectAt.
    return script ? answerText(script->text, length, isUnicode) : answerText({}, length, isUnicode);
  });
}

const void* CPDF::GetJavaScriptName(int32_t handle, uint32_t* length, uint32_t* isUnicode) {
  return Answer("GetJavaScriptName", [&](Context& context) {
    return answerText(scriptAt(context, handle).name, length, isUnicode);
  });
}

int32_t CPDF::DeleteJavaScripts(bool actionsToo) {
  return Guarded("DeleteJavaScripts", [&](Context& context) {
    // The named scripts go in either case. With actionsToo, the events of the document and its
    // pages go as well, whatever the type of their actions, while form fields keep theirs.
    deleteJavaScripts(context.doc);
    if (actionsToo) detachJavaScriptActions(context.doc);
  });
}

int32_t CPDF::CreateJavaScriptActionA(const char* script) {
  return Guarded("CreateJSAction", createJavaScriptAction<char>, script);
}

int32_t CPDF::CreateJavaScriptActionW(const char16_t* script) {
  return Guarded("CreateJSAction", createJavaScriptAction<char16_t>, script);
}

// The type of the action and the new text are both checked before anything is assigned, so a
// refusal leaves the old script in place.
int32_t CPDF::ChangeJavaScriptActionA(int32_t action, const char* script) {
  return Guarded("ChangeJavaScriptAction", [&](Context& context) {
    scriptActionAt(context, action).text = dualText(requireText(script));
  });
}

int32_t CPDF::ChangeJavaScriptActionW(int32_t action, const char16_t* script) {
  return Guarded("ChangeJavaScriptAction", [&](Context& context) {
    scriptActionAt(context, action).text = dualText(requireText(script));
  });
}

const void* CPDF::GetJavaScriptAction(int32_t action, uint32_t* length, uint32_t* isUnicode) {
  return Answer("GetJavaScriptAction", [&](Context& context) {
    return answerText(scriptActionAt(context, action).text, length, isUnicode);
  });
}

const void* CPDF::GetJavaScriptAction2(int32_t objectType, int32_t object, int32_t index, uint32_t* length,
                                       uint32_t* isUnicode, int32_t* event) {
  return Answer("GetJavaScriptAction2", [&](Context& context) {
    // The outputs get an empty text and oeOnMouseUp first, so they are defined even if the object,
    // the index or the type of the action is refused below.
    answerText({}, length, isUnicode);
    outputAt(event) = oeOnMouseUp;
    const TEventAction found = ObjectActions(context.doc, objectType, object).At(index);
    // The text belongs to the action in the document, not to the found copy, so it can be returned
    // after both temporaries are gone. The real event is written only once the action has proved
    // to be a script.
    const TDualString& script = asScript(*found.action).text;
    *event = found.event;
    return answerText(script, length, isUnicode);
  });
}

}  // namespace Vidudi
