#include "writer/field_lists.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <memory>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"
#include "document/state/imported_fields.h"
#include "interactive/forms/fields/field_tree.h"

namespace Vidudi {
namespace {

using Fields = std::vector<CPDFField*>;

class FieldLists {
 public:
  explicit FieldLists(const FormState& forms);
  void Settle(CPDFAction& action);

 private:
  struct Found {
    Fields fields;
    FieldName name = kNoFieldName;  // where the first field stands for all that have it
  };

  FieldName nameOf(const CPDFField& field);
  const Fields& widgetsWith(FieldName name) const;
  bool gaveNamesAway(const ImportedFields& origin);
  bool isAnywhere(const ImportedFields& origin, FieldName name) const;
  const Found& find(const ImportedFields& origin, const FieldKey& key);
  Found search(const ImportedFields& origin, const FieldKey& key);
  bool takeRoom(size_t fields);
  void addEnds(const Found& listed, Fields& ends);
  void addListed(const ImportedFields& origin, const FieldKey& key, Fields& ends);
  void addBelow(const ImportedFields& origin, const std::vector<FieldName>& names, Fields& ends);
  Fields listedBy(const CPDFAction& action);
  std::shared_ptr<CPDFFieldList> makeList(const Fields& listed, bool hides);

  std::unordered_map<const CPDFField*, FieldName> names_;
  std::unordered_map<FieldName, Fields> widgets_;  // on pages, by the names of their fields
  const Fields none_;
  const Found nowhere_;
  std::unordered_map<const ImportedFields*, bool> gaveNamesAway_;
  std::map<std::pair<const ImportedFields*, FieldKey>, Found> found_;
  // Of all actions that list the same, and of all that act on the same.
  std::map<std::tuple<const ImportedList*, Fields, bool>, std::shared_ptr<CPDFFieldList>> byList_;
  std::map<std::pair<Fields, Fields>, std::shared_ptr<CPDFFieldList>> byFields_;
  // Of the list that is being settled.
  std::unordered_set<const CPDFField*> seen_;
  std::unordered_set<FieldName> whole_;  // names of which an action is to hide all widgets
  size_t room_;                          // what all lists may grow by when groups are resolved
};

// Many actions may list one large group, and many groups the same fields.
FieldLists::FieldLists(const FormState& forms) : room_(2'000'000 + 300 * forms.fields.size()) {
  for (const auto& field : forms.fields) {
    const bool isOnPage = field->IsInUse() && field->page && field->page->index >= 0;
    if (isOnPage && nameOf(*field) != kNoFieldName) widgets_[nameOf(*field)].push_back(field.get());
  }
}

// A deleted field keeps its last one.
FieldName FieldLists::nameOf(const CPDFField& field) {
  const auto [name, isNew] = names_.try_emplace(&field);
  if (isNew) name->second = nameBelow(kNoFieldName, field.FullName());
  return name->second;
}

const Fields& FieldLists::widgetsWith(FieldName name) const {
  const auto widgets = widgets_.find(name);
  return widgets == widgets_.end() ? none_ : widgets->second;
}

// When a form comes twice, one of the two may get other names. What it lists and does not have is then not
// what the other one has.
bool FieldLists::gaveNamesAway(const ImportedFields& origin) {
  const auto [known, isNew] = gaveNamesAway_.try_emplace(&origin);
  if (!isNew) return known->second;
  std::unordered_set<const CPDFField*> own;
  for (const auto& [key, field] : origin.fields) own.insert(field);
  const auto isOther = [&](const CPDFField* widget) { return !own.contains(widget); };
  const bool gave = std::ranges::any_of(origin.fields, [&](const auto& entry) {
    return nameOf(*entry.second) != entry.first.name &&
           std::ranges::any_of(widgetsWith(entry.first.name), isOther);
  });
  return gaveNamesAway_[&origin] = gave || (origin.outer && gaveNamesAway(*origin.outer));
}

bool FieldLists::isAnywhere(const ImportedFields& origin, FieldName name) const {
  for (const auto* set = &origin; set; set = set->outer) {
    const auto field = set->fields.lower_bound({name});
    if (field != set->fields.end() && field->first.name == name) return true;
  }
  return widgets_.contains(name);
}

// A group may have any number of fields on pages that did not come. Those are not remembered.
const FieldLists::Found& FieldLists::find(const ImportedFields& origin, const FieldKey& key) {
  if (!isAnywhere(origin, key.name)) return nowhere_;
  const auto [found, isNew] = found_.try_emplace({&origin, key});
  if (isNew) found->second = search(origin, key);
  return found->second;
}

// What came with the same pages, or with those around them; otherwise what has the name now.
FieldLists::Found FieldLists::search(const ImportedFields& origin, const FieldKey& key) {
  std::unordered_set<const CPDFField*> seen;
  Fields found;
  const CPDFField* deleted = nullptr;
  for (const auto* set = &origin; set && found.empty(); set = set->outer) {
    const auto exact = set->fields.find(key);
    if (exact != set->fields.end() && exact->second->IsInUse()) return {{exact->second}};
    auto field = set->fields.lower_bound({key.name});
    for (; field != set->fields.end() && field->first.name == key.name; ++field) {
      if (!found.empty() && !takeRoom(1)) break;
      CPDFField& owner = ownerOf(*field->second);
      if (!owner.IsInUse()) {
        deleted = field->second;
      } else if (seen.insert(&owner).second) {
        found.push_back(&owner);
      }
    }
  }
  const FieldName name = deleted ? nameOf(*deleted) : key.name;
  if (!found.empty() || (name == key.name && gaveNamesAway(origin))) return {found};
  const Fields& widgets = widgetsWith(name);
  if (widgets.empty()) return {};
  return {{widgets.front()}, name};
}

bool FieldLists::takeRoom(size_t fields) {
  if (fields > room_) return false;
  room_ -= fields;
  return true;
}

// The fields below each group: a group has nothing itself that could be reset, sent or hidden. One that does
// not fit stands in the list itself.
void FieldLists::addEnds(const Found& listed, Fields& ends) {
  if (listed.name != kNoFieldName) whole_.insert(listed.name);
  for (Fields waiting(listed.fields.rbegin(), listed.fields.rend()); !waiting.empty();) {
    CPDFField* field = waiting.back();
    waiting.pop_back();
    if (!seen_.insert(field).second) continue;
    if (field->groupType == ftGroup && takeRoom(field->kids.size())) {
      waiting.insert(waiting.end(), field->kids.rbegin(), field->kids.rend());
    } else {
      ends.push_back(field);
    }
  }
}

// Many fields may have one name. Where they do not fit, the first stands for all.
void FieldLists::addListed(const ImportedFields& origin, const FieldKey& key, Fields& ends) {
  const Found& found = find(origin, key);
  if (found.fields.size() < 2 || takeRoom(found.fields.size())) return addEnds(found, ends);
  CPDFField* first = found.fields.front();
  addEnds({{first}, nameOf(*first)}, ends);
}

// In the order of the document. Of a large group only a page may have come. When there is no room, the group
// itself stands for them.
void FieldLists::addBelow(const ImportedFields& origin, const std::vector<FieldName>& names, Fields& ends) {
  size_t known = widgets_.size();
  for (const auto* set = &origin; set; set = set->outer) known += set->fields.size();
  if (!takeRoom(std::min(names.size(), known))) return;
  Fields found;
  const auto add = [&](FieldName name) { addListed(origin, {name}, found); };
  const auto addIfBelow = [&](FieldName name) {
    if (std::ranges::binary_search(names, name)) add(name);
  };
  if (names.size() < known) {
    std::ranges::for_each(names, add);
  } else {
    for (const auto& entry : widgets_) addIfBelow(entry.first);
    for (const auto* set = &origin; set; set = set->outer) {
      for (const auto& entry : set->fields) addIfBelow(entry.first.name);
    }
  }
  std::ranges::sort(found, {}, &CPDFField::handle);
  ends.insert(ends.end(), found.begin(), found.end());
}

Fields FieldLists::listedBy(const CPDFAction& action) {
  Fields ends;
  seen_.clear();
  whole_.clear();
  if (action.imported) {
    const auto& [origin, fields] = *action.imported;
    for (const ListedField& listed : *fields) {
      if (listed.below) addBelow(*origin, *listed.below, ends);
      addListed(*origin, listed.key, ends);  // a caller may have added fields to a group
    }
  }
  addEnds({action.fields}, ends);
  return ends;
}

// Each name comes once. An action that hides a single widget must not name its field.
std::shared_ptr<CPDFFieldList> FieldLists::makeList(const Fields& listed, bool hides) {
  Fields fields;
  std::unordered_set<const CPDFField*> seen;
  std::unordered_map<FieldName, size_t> counts;
  const auto add = [&](CPDFField* field) {
    if (!field->IsInUse() || !seen.insert(field).second) return;
    fields.push_back(field);
    ++counts[nameOf(*field)];
  };
  for (CPDFField* field : listed) {
    const bool hasWidgets = field->groupType != ftGroup && !field->kids.empty();
    const FieldName name = nameOf(*field);
    if (!hides) {
      add(&ownerOf(*field));
    } else if (hasWidgets && name != kNoFieldName) {
      whole_.insert(name);
      add(field->kids.front());
    } else if (hasWidgets && takeRoom(field->kids.size())) {
      std::ranges::for_each(field->kids, add);
    } else {
      add(field);
    }
  }
  auto list = std::make_shared<CPDFFieldList>();
  std::unordered_set<FieldName> named;
  for (CPDFField* field : fields) {
    const FieldName name = nameOf(*field);
    const Fields& all = widgetsWith(name);
    const bool isWhole = !hides || whole_.contains(name) || counts[name] == all.size();
    if (name == kNoFieldName || !isWhole || field->groupType == ftGroup) {
      list->widgets.push_back(field);
    } else if (!all.empty() && named.insert(name).second) {
      list->named.push_back(all.front());
    }
  }
  return byFields_.try_emplace({list->named, list->widgets}, list).first->second;
}

void FieldLists::Settle(CPDFAction& action) {
  const bool hides = action.type == atHide;
  auto& list = byList_[{action.imported, action.fields, hides}];
  if (!list) list = makeList(listedBy(action), hides);
  action.fieldList = list;
}

}  // namespace

void settleFieldLists(Document& doc) {
  const auto namesFields = [](const auto& action) {
    return !action->fields.empty() || (action->imported && !action->imported->fields->empty());
  };
  if (std::ranges::none_of(doc.annotations->actions, namesFields)) return;
  FieldLists lists(*doc.forms);
  for (const auto& action : doc.annotations->actions) {
    if (namesFields(action)) lists.Settle(*action);
  }
}

}  // namespace Vidudi
