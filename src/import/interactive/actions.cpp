#include "import/interactive/actions.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "document/context.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/forms.h"
#include "import/document/destinations.h"
#include "import/file/streams.h"
#include "import/interactive/layers.h"
#include "interactive/actions/action_chains.h"
#include "interactive/forms/fields/field_tree.h"
#include "objects/annotation/annotation_3d.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

using DEDIRO::TDualString;

// Targets.

struct PendingTargets : OfOneSet {
  struct Target {
    CPDFAction* action;  // null when all is found
    Value value;         // a field, the name of one, or the dictionary of an action that shows a 3D view
    CPDFField* standIn = nullptr;  // of the set around this one, until the own field comes
  };
  std::vector<Target> waiting;
};

// The fields of the input by the object number of the one above them, 0 for none, and the partial name. A
// name that several have leads to none.
struct InputNames {
  std::optional<std::map<std::pair<uint32_t, std::u16string>, Value>> fields;
};

const auto& namesOfInput(Import& importer) {
  auto& names = importer.State<InputNames>().fields;
  if (names) return *names;
  names.emplace();
  std::unordered_set<uint32_t> seen;
  std::vector<std::pair<uint32_t, Value>> waiting = {{0, importer.file.Catalog()["/AcroForm"]["/Fields"]}};
  while (!waiting.empty()) {
    const auto [parent, list] = waiting.back();
    waiting.pop_back();
    for (const Value& field : list.AsArray()) {
      const uint32_t number = field.ObjectNumber();
      if (!field.IsDict() || number == 0 || !seen.insert(number).second) continue;
      const std::u16string name = field["/T"].Text().toUnicode();
      if (!name.empty()) {
        const auto [known, isNew] = names->try_emplace({parent, name}, field);
        if (!isNew) known->second = {};
      }
      const Value kids = field["/Kids"];
      const bool isNew = kids.ObjectNumber() == 0 || seen.insert(kids.ObjectNumber()).second;
      if (kids.IsArray() && isNew) waiting.emplace_back(name.empty() ? parent : number, kids);
    }
  }
  return *names;
}

// The field of the input that has the name: it may arrive later than one of another input. Without such a
// field the name itself.
Value fieldOfInput(Import& importer, const Value& name) {
  const auto& names = namesOfInput(importer);
  const std::u16string text = name.Text().toUnicode();
  uint32_t parent = 0;
  for (std::u16string_view rest = text;;) {
    const size_t period = rest.find(u'.');
    const auto found = names.find({parent, std::u16string(rest.substr(0, period))});
    if (found == names.end() || !found->second) return name;
    if (period == rest.npos) return found->second;
    parent = found->second.ObjectNumber();
    rest.remove_prefix(period + 1);
  }
}

// Where several inputs have brought the name, the field of the last one is meant.
CPDFField* findFieldByName(FormState& forms, std::u16string_view name) {
  FieldNames::Scope scope = FieldNames::kTopLevel;
  for (std::u16string_view rest = name;;) {
    const size_t period = rest.find(u'.');
    CPDFField* field = forms.names.Find(forms.fields, scope, rest.substr(0, period)).last;
    if (!field) return findField(forms, name);
    if (period == rest.npos) return field;
    scope = field->handle;
    rest.remove_prefix(period + 1);
  }
}

bool attachField(Import& importer, PendingTargets::Target& target) {
  std::vector<CPDFField*>& fields = target.action->fields;
  CPDFField* own = target.value.IsString()
                       ? findFieldByName(*importer.context.doc.forms, target.value.Text().toUnicode())
                       : importer.map.Find<CPDFField>(target.value);
  if (own && own->IsInUse()) {
    const auto place = target.standIn ? std::ranges::find(fields, target.standIn) : fields.end();
    if (place != fields.end()) {
      *place = own;
    } else {
      fields.push_back(own);
    }
    return true;
  }
  if (target.standIn || target.value.IsString()) return false;
  CPDFField* other = importer.map.FindInSets<CPDFField>(target.value);
  if (!other || !other->IsInUse()) return false;
  fields.push_back(other);
  target.standIn = other;
  return false;
}

// One of the model's views, or the one with which the annotation begins.
CPDF3DViewDict* findView(const Import& importer, const Value& view, const Value& source,
                         const CPDF3DAnnot& annotation) {
  if (auto* listed = importer.map.Find<CPDF3DViewDict>(view)) return listed;
  const auto isNamed = [&](const Value& first) {
    return view.ObjectNumber() != 0 && view.ObjectNumber() == first.ObjectNumber();
  };
  if (annotation.defaultView && isNamed(source["/3DV"])) return annotation.defaultView->view.get();
  return nullptr;
}

bool attachView(Import& importer, PendingTargets::Target& target) {
  const Value& dict = target.value;
  CPDFAction& action = *target.action;
  auto* annotation = dynamic_cast<CPDF3DAnnot*>(importer.map.Find<CPDFBaseAnnot>(dict["/TA"]));
  if (!annotation || !annotation->IsInUse()) return false;
  action.targetAnnot = annotation;
  const Value view = dict["/V"];
  if (const auto index = view.UInt()) {
    action.view3D = byHandle(annotation->stream->views, *index);
  } else if (view.NameToken().size() > 1) {
    action.param = view.NameToken()[1];
  } else {
    action.view3D = findView(importer, view, dict["/TA"], *annotation);
  }
  if (action.view3D || action.param != 0 || view.IsNumber()) action.SetInUse();
  return true;
}

void awaitFields(Import& importer, const Value& list, CPDFAction& action) {
  auto& waiting = importer.State<PendingTargets>().waiting;
  action.listsFields = static_cast<bool>(list);
  forEachItem(list, [&](const Value& field) {
    if (!field.IsString() && !field.IsDict()) return;
    waiting.push_back({&action, field.IsString() ? fieldOfInput(importer, field) : field});
    action.namesFields = true;
  });
}

// The kinds. Each reader tells whether the action has all that it needs.

// Where a specification has two names, viewers take /UF: the other one may have lost its letters. An address
// is no Unicode text.
TDualString fileNameOf(const Value& file, int32_t actionType) {
  if (file.IsString()) return file.Text();
  const TDualString plain = file["/F"].Text();
  const TDualString unicode = file["/UF"].Text();
  const bool saysMore =
      actionType != atSubmit && !unicode.empty() && unicode.toUnicode() != plain.toUnicode();
  return saysMore || plain.empty() ? unicode : plain;
}

TDualString scriptOf(const Value& script) {
  if (!script.IsDict()) return script.AnsiText();
  TDualString text = decodeTextStream(script.AsDict());
  if (!text.isUnicode()) text.PDFDocToAnsi();
  return text;
}

bool readGoTo(Import& importer, const Dict& dict, CPDFAction& action) {
  action.dest = readDest(importer, dict["/D"]);
  return action.dest.has_value();
}

bool readGoTo3DView(Import&, const Dict&, CPDFAction& action) {
  action.ClearInUse();  // until its annotation is found
  return true;
}

bool readFileAction(Import&, const Dict& dict, CPDFAction& action) {
  action.text = fileNameOf(dict["/F"], action.type);
  return !action.text.empty();
}

bool readGoToR(Import& importer, const Dict& dict, CPDFAction& action) {
  const Value dest = dict["/D"];
  action.param = std::max(dest.AsArray()[0].Int().value_or(0), 0);
  action.remoteDest = dest.Text();
  if (dest.NameToken().size() > 1) action.remoteDest.AssignAnsi(dest.Name().text().substr(1), true);
  action.newWindow = dict["/NewWindow"].IsTrue();
  return readFileAction(importer, dict, action);
}

bool readHide(Import&, const Dict& dict, CPDFAction& action) {
  action.hide = !dict.Has("/H") || dict["/H"].IsTrue();
  return true;
}

bool readJavaScript(Import&, const Dict& dict, CPDFAction& action) {
  action.text = scriptOf(dict["/JS"]);
  return !action.text.empty();
}

bool readLaunch(Import& importer, const Dict& dict, CPDFAction& action) {
  action.newWindow = dict["/NewWindow"].IsTrue();
  if (dict.Has("/F")) return readFileAction(importer, dict, action);
  const Dict win = dict["/Win"].AsDict();
  action.winLaunch =
      std::make_unique<TWinLaunchParams>(TWinLaunchParams{.file = win["/F"].Text(),
                                                          .directory = win["/D"].Text(),
                                                          .parameters = win["/P"].Text(),
                                                          .print = win["/O"].String() == "print"});
  return !action.winLaunch->file.empty();
}

bool readNamed(Import&, const Dict& dict, CPDFAction& action) {
  action.param = dict["/N"].NameIndex(kNamedActions);
  return action.param >= 0;
}

bool readReset(Import&, const Dict& dict, CPDFAction& action) {
  if (dict.Has("/Fields")) dict["/Flags"].Get(action.param);
  return true;
}

bool readSetOCGState(Import& importer, const Dict& dict, CPDFAction& action) {
  if (!dict["/State"].IsArray()) return false;
  readOCProperties(importer);
  action.ocgStates = std::make_unique<TOCGStateList>();
  action.ocgStates->preserveRB = !dict.Has("/PreserveRB") || dict["/PreserveRB"].IsTrue();
  std::vector<TOCGStateEntry>& entries = action.ocgStates->entries;
  for (const Value& item : dict["/State"].AsArray()) {
    if (const int32_t state = item.NameIndex(kLayerActions); state >= 0) {
      entries.push_back({state, {}});
    } else if (item.IsName() || entries.empty()) {
      return false;
    } else if (CPDFOCGroup* group = readLayer(importer, item)) {
      entries.back().groups.push_back(group);
    }
  }
  return true;
}

bool readSubmit(Import& importer, const Dict& dict, CPDFAction& action) {
  dict["/Flags"].Get(action.param);
  return readFileAction(importer, dict, action);
}

bool readURI(Import&, const Dict& dict, CPDFAction& action) {
  action.text = dict["/URI"].Text();
  return !action.text.empty();
}

struct ActionKind {
  int32_t type;
  bool (*read)(Import&, const Dict&, CPDFAction&);
  std::string_view fieldsKey = {};
};

constexpr ActionKind kKinds[] = {
    {atGoTo, readGoTo},
    {atGoTo3DView, readGoTo3DView},
    {atGoToR, readGoToR},
    {atHide, readHide, "/T"},
    {atImportData, readFileAction},
    {atJavaScript, readJavaScript},
    {atLaunch, readLaunch},
    {atNamed, readNamed},
    {atReset, readReset, "/Fields"},
    {atSetOCGState, readSetOCGState},
    {atSubmit, readSubmit, "/Fields"},
    {atURI, readURI},
};

// Without those that follow it.
CPDFAction* readSingleAction(Import& importer, const Dict& dict) {
  const auto* kind = std::ranges::find(kKinds, dict["/S"].NameIndex(kActionNames), &ActionKind::type);
  if (kind == std::end(kKinds)) return nullptr;
  auto made = std::make_unique<CPDFAction>(kind->type);
  CPDFAction& action = *made;
  bool isWhole = false;
  attempt([&] { isWhole = kind->read(importer, dict, action); });
  if (!isWhole) return nullptr;

  addTo(importer.context.doc.annotations->actions, std::move(made));
  if (!kind->fieldsKey.empty()) awaitFields(importer, dict[kind->fieldsKey], action);
  if (kind->type == atGoTo3DView) importer.State<PendingTargets>().waiting.push_back({&action, dict.Self()});
  return &action;
}

CPDFAction* readBareDestination(Import& importer, const Value& value) {
  const std::optional<CPDFDestination> dest = readDest(importer, value);
  if (!dest) return nullptr;
  CPDFAction& action = importer.context.doc.annotations->AddAction(atGoTo);
  action.dest = dest;
  return &action;
}

// The last one comes first, as on a stack.
void pushSuccessors(const Value& next, std::vector<Value>& open) {
  constexpr size_t kMostBranches = 256;
  if (next.IsDict()) open.push_back(next);
  const Array list = next.AsArray();
  for (size_t i = std::min(list.size(), kMostBranches); i-- > 0;) open.push_back(list[i]);
}

// The tree of the successors becomes one chain. Only an action behind which nothing else waits has the same
// successors wherever it is named, and can be shared.
CPDFAction* readChain(Import& importer, const Value& start) {
  constexpr size_t kMostCopies = 256;
  CPDFAction* first = nullptr;
  CPDFAction** link = &first;
  std::unordered_set<uint32_t> seen;
  size_t copies = 0;
  const auto append = [&](CPDFAction& action) {
    if (link != &first) ++action.timesAttached;
    *link = &action;
  };
  for (std::vector<Value> open = {start}; !open.empty();) {
    const Value value = open.back();
    open.pop_back();
    const bool isShared = open.empty();
    if (CPDFAction* known = importer.map.Find<CPDFAction>(value); isShared && known && known->IsInUse()) {
      append(*known);
      break;
    }
    if (value.ObjectNumber() != 0 && !seen.insert(value.ObjectNumber()).second) continue;
    const Dict dict = value.AsDict();
    CPDFAction* action = readSingleAction(importer, dict);
    if ((!isShared || !action) && ++copies > kMostCopies) break;
    pushSuccessors(dict["/Next"], open);
    if (!action) continue;
    if (isShared) importer.map.Set<CPDFAction>(value, action);
    append(*action);
    link = &action->next;
  }
  return first;
}

// Events.

struct EventKeys {
  int32_t first;  // the event of the first key; the others follow
  std::span<const std::string_view> keys;
};

constexpr std::string_view kPageEvents[] = {"/O", "/C"};

// By EventsOf.
constexpr EventKeys kEvents[] = {
    {oeOnMouseUp, kFieldEvents}, {oeOnOpen, kPageEvents}, {oeOnBeforeClosing, kDocumentEvents}};

}  // namespace

CPDFAction* readAction(Import& importer, const Value& value) {
  if (value.IsArray()) return readBareDestination(importer, value);
  return value.IsDict() ? readChain(importer, value) : nullptr;
}

void readAdditionalActions(Import& importer, const Value& value, EventsOf owner,
                           std::vector<TEventAction>& events) {
  const Dict dict = value.AsDict();
  const EventKeys& known = kEvents[static_cast<size_t>(owner)];
  withCopyLimit(importer, [&] {
    for (size_t i = 0; i < known.keys.size(); ++i) {
      // An action that is in the chain of the event already is refused, and needs no second place.
      if (CPDFAction* action = readAction(importer, dict[known.keys[i]]))
        SetListEntryByKey(events, known.first + static_cast<int32_t>(i), *action);
    }
  });
}

void ResolveActionTargets(Import& importer) {
  auto& waiting = importer.State<PendingTargets>().waiting;
  for (PendingTargets::Target& target : waiting) {
    const auto attach = target.action->type == atGoTo3DView ? attachView : attachField;
    if (attach(importer, target)) target.action = nullptr;
  }
  std::erase_if(waiting, [](const auto& target) { return !target.action; });
}

void importCatalogActions(Import& importer) {
  if (!importer.Wants(ifCatalogAction)) return;
  const Dict& input = importer.file.Catalog();
  CatalogState& own = *importer.context.doc.catalog;
  if (!own.openAction) own.openAction = readAction(importer, input["/OpenAction"]);
  readAdditionalActions(importer, input["/AA"], EventsOf::Document, own.actions);
}

void importJavaScripts(Import& importer) {
  const std::vector<TNameTreeEntry>& scripts = importer.file.GetNameTrees().javaScript;
  if (!importer.Wants(ifJavaScript) || scripts.empty()) return;
  CatalogState& own = *importer.context.doc.catalog;
  std::unordered_set<std::u16string> names;
  for (const auto& script : own.javaScripts) {
    if (script->IsInUse()) names.insert(script->name.toUnicode());
  }
  for (const TNameTreeEntry& entry : scripts) {
    if (!names.insert(entry.name.toUnicode()).second) continue;
    TDualString script;
    warnOfFailure(importer, [&] { script = scriptOf(entry.value["/JS"]); });
    if (script.empty()) continue;
    CPDFAction& action = own.AddJavaScript(entry.name, std::move(script));
    if (action.name.isRaw()) action.name.PDFDocToAnsi();
    if (const Value next = entry.value["/Next"]; next.IsDict()) action.next = readAction(importer, next);
  }
}

}  // namespace Vidudi
