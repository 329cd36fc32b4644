#include "import/interactive/actions.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "document/context.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "import/document/destinations.h"
#include "import/file/streams.h"
#include "import/interactive/fields.h"
#include "import/interactive/layers.h"
#include "interactive/actions/action_chains.h"
#include "objects/annotation/annotation_3d.h"
#include "objects/core/standard_names.h"
#include "objects/form/field.h"

namespace Vidudi {
namespace {

using DEDIRO::TDualString;

// Targets.

struct PendingTargets : OfOneSet {
  struct Target {
    CPDFAction* action;  // null when all is found
    Value value;         // the fields that it lists, or the dictionary of an action that shows a 3D view
  };
  std::vector<Target> waiting;
};

// Widgets have no names, and where the first kid is one the others are.
void addNamesBelow(const Dict& group, FieldName name, int32_t depth, std::unordered_set<uint32_t>& seen,
                   std::vector<FieldName>& names) {
  constexpr int32_t kDeepest = 100;
  constexpr size_t kGroupSize = 1024;  // many groups may have the same below them
  group.Self().ChargeCopy();
  group.Self().NoteCopy(kGroupSize);
  const Array kids = group["/Kids"].AsArray();
  if (depth == kDeepest || kids[0]["/T"].String().empty()) return;
  for (const Value& kid : kids) {
    if (kid.ObjectNumber() == 0 || !seen.insert(kid.ObjectNumber()).second) continue;
    const Dict field = kid.AsDict();
    const FieldName fullName = nameBelow(name, field["/T"].Text().toUnicode());
    const size_t before = names.size();
    if (field.Has("/Kids")) addNamesBelow(field, fullName, depth + 1, seen, names);
    if (names.size() == before) names.push_back(fullName);
  }
}

// Groups may be large, and many actions list them.
struct ListedGroups {
  std::unordered_map<uint32_t, ListedField> byObject;
};

// By its name a group is known when it has come.
ListedField listedField(Import& importer, const ImportedFields& known, const Value& field) {
  if (field.IsString()) {
    const FieldKey key = {nameBelow(kNoFieldName, field.Text().toUnicode())};
    const auto group = known.groups.find(key.name);
    if (group == known.groups.end()) return {key, nullptr};
    return {key, listedField(importer, known, importer.file.GetObject(group->second)).below};
  }
  auto& groups = importer.State<ListedGroups>().byObject;
  if (const auto group = groups.find(field.ObjectNumber()); group != groups.end()) return group->second;
  const Dict dict = field.AsDict();
  const FieldKey key = keyOfField(importer, dict);
  if (!dict.Has("/Kids") || key.object == 0) return {key, nullptr};
  std::vector<FieldName> names;
  std::unordered_set<uint32_t> seen = {key.object};
  addNamesBelow(dict, key.name, 0, seen, names);
  std::ranges::sort(names);
  return groups[key.object] = {key, std::make_shared<const std::vector<FieldName>>(std::move(names))};
}

struct ListRole : OfOneSet {};

const ImportedList* readList(Import& importer, const Value& value) {
  if (auto* known = importer.map.Find<ImportedList, ListRole>(value)) return known;
  ImportedFields& known = fieldsOfSet(importer, *importer.map.set);
  std::vector<ListedField> fields;
  std::set<ListedField> seen;
  forEachItem(value, [&](const Value& item) {
    if (!item.IsString() && !item.IsDict()) return;
    ListedField field = listedField(importer, known, item);
    if (seen.insert(field).second) fields.push_back(std::move(field));
  });
  const auto entry = known.lists.try_emplace(std::move(fields)).first;
  entry->second = {&known, &entry->first};
  importer.map.Set<ImportedList, ListRole>(value, &entry->second);
  return &entry->second;
}

// A list that cannot be read names certain fields all the same. None of them is found.
bool attachFields(Import& importer, const PendingTargets::Target& target) {
  const int32_t code = attempt([&] { target.action->imported = readList(importer, target.value); });
  if (code < 0) target.action->fieldList = std::make_shared<CPDFFieldList>();
  return true;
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

bool attachView(Import& importer, const PendingTargets::Target& target) {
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
  const Value targets = kind->type == atGoTo3DView ? dict.Self() : dict[kind->fieldsKey];
  action.listsFields = targets && kind->type != atGoTo3DView;
  if (targets) importer.State<PendingTargets>().waiting.push_back({&action, targets});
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
  constexpr size_t kActionSize = 1024;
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
    if (attempt([&] { value.ChargeCopy(); }) < 0) break;
    value.NoteCopy(kActionSize);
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
  ImportedSet& set = *importer.map.set;
  const auto& around = set.outer ? set.outer : set.front;
  fieldsOfSet(importer, set).outer = around ? &fieldsOfSet(importer, *around) : nullptr;
  auto& waiting = importer.State<PendingTargets>().waiting;
  withCopyLimit(importer, [&] {
    for (PendingTargets::Target& target : waiting) {
      const auto attach = target.action->type == atGoTo3DView ? attachView : attachFields;
      bool isDone = false;
      if (attempt([&] { isDone = attach(importer, target); }) < 0 || isDone) target.action = nullptr;
    }
  });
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
