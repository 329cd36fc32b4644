/*
 * Writes actions and the field lists they share as PDF objects. WriteObject puts down the type,
 * calls the writer that kWriters holds for it, adds a script and links the next action. Long
 * scripts and long shared lists become objects of their own; hasScriptStream and SharesFields
 * decide that for VisitParts and for the writers alike, so that such an object is visited when it
 * is referred to. The two answers therefore must not change between visiting and writing.
 */
#include "objects/navigation/action.h"

#include <string>
#include <utility>

#include "foundation/errors.h"
#include "foundation/text/caller_text.h"
#include "objects/annotation/view3d.h"
#include "objects/core/pdf_text.h"
#include "objects/core/standard_names.h"
#include "objects/form/field.h"
#include "objects/layer/oc_group.h"
#include "objects/navigation/file_name.h"

namespace Vidudi {
namespace {

constexpr size_t kLongestInlineScript = 128;  // bytes or UTF-16 units

void writeGoTo(const CPDFAction& action, KeyWriter& keys) {
  if (action.namedDest) {
    keys.Text("/D", action.namedDest->name);
  } else {
    // The destination is read unchecked here, because WriteObject has turned away a GoTo that has
    // neither.
    action.dest->Write("/D", keys);
  }
}

void writeGoToR(const CPDFAction& action, KeyWriter& keys) {
  WriteFileName(keys, action.text);
  if (action.remoteDest.empty()) {
    // Without a named destination param is the page, and the target opens in a new window whatever
    // newWindow says.
    keys.Raw("/D").Printf("[%d/FitH null]/NewWindow true", action.param);
  } else {
    keys.Text("/D", action.remoteDest);
    keys.Bool("/NewWindow", action.newWindow, false);
  }
}

// Also when none of them is left.
void writeFields(std::string_view key, const CPDFAction& action, KeyWriter& keys) {
  // A long shared list is referred to; any other is written in place, and a missing one as an
  // empty array.
  if (action.SharesFields()) return keys.Ref(key, action.fieldList.get());
  keys.Raw(key);
  if (action.fieldList) return action.fieldList->WriteArray(keys.writer());
  keys.Raw("[]");
}

void writeHide(const CPDFAction& action, KeyWriter& keys) {
  writeFields("/T", action, keys);
  keys.Bool("/H", action.hide);
}

void writeFile(const CPDFAction& action, KeyWriter& keys) { WriteFileName(keys, action.text); }

void writeLaunch(const CPDFAction& action, KeyWriter& keys) {
  if (!action.text.empty()) {
    // The plain file name goes first. SetLaunchParams clears text when it fills winLaunch, so its
    // parameters do get written.
    WriteFileName(keys, action.text);
  } else if (const TWinLaunchParams* launch = action.winLaunch.get()) {
    SubDict win = keys.Dict("/Win");
    win.Text("/F", launch->file);
    win.Text("/D", launch->directory);
    win.Text("/P", launch->parameters);
    win.String("/O", launch->print ? "print" : "open");
  }
  keys.Bool("/NewWindow", action.newWindow, false);
}

void writeMovie(const CPDFAction& action, KeyWriter& keys) {
  static constexpr std::string_view kOperations[] = {"/Play", "/Stop", "/Pause", "/Resume"};
  if (action.targetAnnot) {
    keys.Ref("/Annotation", action.targetAnnot);
  } else {
    keys.Text("/T", action.text);
  }
  const bool isKnown = action.param >= 0 && action.param < std::ssize(kOperations);
  keys.Name("/Operation", kOperations[isKnown ? action.param : 0]);
}

void writeNamed(const CPDFAction& action, KeyWriter& keys) { keys.Name("/N", kNamedActions, action.param); }

void writeReset(const CPDFAction& action, KeyWriter& keys) {
  if (!action.fieldList && !action.listsFields) return;  // all fields, whatever the flag says
  writeFields("/Fields", action, keys);
  // Any value but 0 is written as 1, in agreement with SparesFields.
  if (action.param != 0) keys.Int("/Flags", 1);
}

void writeOCGStates(const CPDFAction& action, KeyWriter& keys) {
  if (!action.ocgStates) return;
  keys.Bool("/PreserveRB", action.ocgStates->preserveRB, true);
  keys.Raw("/State[");
  for (const TOCGStateEntry& entry : action.ocgStates->entries) {
    keys.Raw(kLayerActions[entry.state == 0 || entry.state == 2 ? entry.state : 1]);
    for (const auto* group : entry.groups) keys.Ref("", group);
  }
  keys.Raw("]");
}

void writeSubmit(const CPDFAction& action, KeyWriter& keys) {
  if (!action.text.empty()) {
    SubDict file = keys.Dict("/F");
    file.Name("/FS", "/URL");
    file.Text("/F", action.text);
  }
  keys.Int("/Flags", action.param, 0);
  // The list stays when all of its fields are gone: without it every field would be sent.
  if (action.fieldList || action.listsFields) writeFields("/Fields", action, keys);
}

void writeThread(const CPDFAction& action, KeyWriter& keys) {
  keys.Text("/F", action.text);
  keys.Text("/D", action.threadDest);
  keys.Int("/B", action.param, CPDFAction::kNoBead);
}

void writeTransition(const CPDFAction& action, KeyWriter& keys) {
  SubDict transition = keys.Dict("/Trans");
  if (action.transition) action.transition->WriteKeys(transition);
}

void writeURI(const CPDFAction& action, KeyWriter& keys) { keys.Text("/URI", action.text); }

void writeGoTo3DView(const CPDFAction& action, KeyWriter& keys) {
  // A view, or its annotation, may have left the file.
  if (action.targetAnnot) keys.RefIfNumbered("/TA", *action.targetAnnot);
  // A view object goes before param, which otherwise holds a character code: 78 writes the name
  // /N.
  if (action.view3D) return keys.RefIfNumbered("/V", *action.view3D);
  if (action.param != 0) keys.Name("/V", TPDFName(std::string(1, static_cast<char>(action.param))));
}

// By action type. Those without entries are never made, neither by an operation nor from a file.
constexpr void (*kWriters[])(const CPDFAction&, KeyWriter&) = {
    writeGoTo,   writeGoToR,     writeHide,       writeFile,
    nullptr,  // JavaScript: by the action itself
    writeLaunch, writeMovie,     writeNamed,
    nullptr,  // Rendition
    writeReset,  writeOCGStates,
    nullptr,  // Sound
    writeSubmit, writeThread,    writeTransition, writeURI,  writeGoTo3DView,
    nullptr,  // GoToE
};
// Both tables are indexed by the action type. The check compares their lengths alone, so a new
// type must also stand at the same place in each.
static_assert(std::size(kWriters) == std::size(kActionNames));

}  // namespace

void CPDFFieldList::WriteArray(ObjectWriter& writer) const {
  writer.Out().Write("[");
  for (const CPDFField* field : named) writer.WriteString(DEDIRO::narrowedText(field->FullName()));
  std::string_view separator;
  for (const CPDFField* widget : widgets) {
    // A widget without a number is not in the file, and a reference to it would name object 0.
    if (!widget->IsInUse() || widget->GetNumber() == 0) continue;
    // Empty before the first reference and a space from then on: widgets 12 and 15 give 12 0 R 15
    // 0 R.
    writer.Out().Write(std::exchange(separator, " "));
    writer.Out().Printf("%u 0 R", widget->GetNumber());
  }
  writer.Out().Write("]");
}

int32_t CPDFFieldList::WriteObject(ObjectWriter& writer) {
  writer.BeginObjRaw(GetNumber());
  WriteArray(writer);
  return writer.EndObjRaw();
}

void CPDFAction::SetLaunchParams(int32_t operation, std::string_view file, std::string_view directory,
                                 std::string_view parameters) {
  // Clearing first makes sure that a second call leaves nothing of the earlier one. Opening a file
  // without directory or parameters needs just its name in text; anything else, printing included,
  // goes to winLaunch with text empty.
  winLaunch.reset();
  if (operation == foOpen && directory.empty() && parameters.empty()) return text.AssignAnsi(file);
  text.Clear();
  winLaunch = std::make_unique<TWinLaunchParams>();
  winLaunch->file.AssignAnsi(file);
  winLaunch->directory.AssignAnsi(directory);
  winLaunch->parameters.AssignAnsi(parameters);
  winLaunch->print = operation == foPrint;
}

bool CPDFAction::hasScriptStream() const {
  // A script of 128 units stays in the action, one of 129 becomes a stream.
  return type == atJavaScript && text.length() > kLongestInlineScript;
}

const CPDFDestination* CPDFAction::Destination() const {
  if (type != atGoTo) return nullptr;
  return namedDest ? namedDest : dest ? &*dest : nullptr;
}

bool CPDFAction::SparesFields() const {
  // A reset spares the listed fields for any param but 0, as writeReset writes the same flag for
  // all of them; in a submit param is a set of flags, and one bit decides.
  return type == atReset ? param != 0 : type == atSubmit && (param & sfExlude);
}

bool CPDFAction::SharesFields() const {
  constexpr size_t kLongestInlineList = 16;
  // Without a list the count is 0, so the size is not asked of a null pointer. Sixteen fields stay
  // in place even when several actions hold the list, seventeen become an object.
  return fieldList.use_count() > 1 && fieldList->size() > kLongestInlineList;
}

void CPDFAction::writeJavaScript(KeyWriter& keys) const {
  if (hasScriptStream()) {
    keys.Ref("/JS", &scriptStream_);
  } else {
    keys.Text("/JS", text);
  }
}

int32_t CPDFAction::WriteObject(ObjectWriter& writer) {
  // Refused before the dictionary is begun, so no half-written object is left behind.
  if (type == atGoTo && !namedDest && !dest) return kUnknownError;
  ObjectDict keys(writer, GetNumber());
  keys.Name("/S", kActionNames, type);
  const bool isKnown = type >= 0 && type < std::ssize(kWriters);
  if (isKnown && kWriters[type]) kWriters[type](*this, keys);
  if (type == atJavaScript) writeJavaScript(keys);
  keys.Ref("/Next", next);
  return keys.End();
}

void CPDFAction::VisitParts(const PartVisitor& visit) {
  if (hasScriptStream()) visit(&scriptStream_);
  if (ocgStates) {
    for (const TOCGStateEntry& entry : ocgStates->entries) {
      for (auto* group : entry.groups) visit(group);
    }
  }
  if (SharesFields()) visit(fieldList.get());
  visit(next);
}

int32_t CPDFAction::ScriptStream::WriteObject(ObjectWriter& writer) {
  DEDIRO::CStream script(static_cast<uint32_t>(action_.text.length()));
  WriteRaw(action_.text, script);
  writer.BeginObj(GetNumber());
  return writer.WriteStreamObj(script);
}

}  // namespace Vidudi
