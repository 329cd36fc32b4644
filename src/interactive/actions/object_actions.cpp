/*
 * Gathers the chains of actions that hang on one object, so that they can be read by index,
 * extended or shortened. The constructor turns type and handle into pointers into the document's
 * own data, and the methods work through these. Reading and detaching go through places(), which
 * flattens the chains into a list of links; attaching checks the event first and then picks the
 * chain. A chain can close into a ring, so walkChain remembers what it has seen.
 */
#include "interactive/actions/object_actions.h"

#include <algorithm>
#include <unordered_set>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/forms.h"
#include "document/state/navigation.h"
#include "interactive/actions/action_chains.h"
#include "interactive/checks.h"
#include "interactive/forms/fields/field_tree.h"

namespace Vidudi {
namespace {

// Calls visit(link) for each action once. Returns the last link: null, or the one that closes a ring.
template <typename Visit>
CPDFAction*& walkChain(CPDFAction*& first, Visit visit) {
  // With A, B and back to A, it visits the links to A and to B; the next of B then holds A again,
  // the insertion fails, and that link is returned.
  std::unordered_set<const CPDFAction*> seen;
  CPDFAction** link = &first;
  for (; *link && seen.insert(*link).second; link = &(*link)->next) visit(link);
  return *link;
}

void openRing(CPDFAction*& first) {
  // A chain that ends properly returns its null link, so the assignment changes nothing there.
  walkChain(first, [](CPDFAction**) {}) = nullptr;
}

// The tests rely on the numeric order of the constants: a button takes the events up to oeOnBlur,
// and oeOnCalc needs a field type above ftCheckBox.
void checkFieldEvent(const CPDFField& field, int32_t event) {
  require(event >= oeOnMouseUp && event <= oeOnValidate, kNoSuchEvent);
  require(field.groupType != ftRadioBtn && field.groupType != ftGroup, kInvalidObjectType);
  require(field.groupType != ftButton || event <= oeOnBlur, kNoSuchEvent);
  require(event != oeOnCalc || field.fieldType > ftCheckBox, kNoSuchEvent);
}

}  // namespace

ObjectActions::ObjectActions(Document& doc, int32_t objectType, int32_t handle)
    : doc_(doc), type_(objectType) {
  switch (objectType) {
    case otAction:
      // main_ points to the member self_, so the action is the first link of its own chain. A
      // copied object would still point into its source.
      self_ = &objectAt(doc.annotations->actions, handle, kInvalidObjectHandle);
      main_ = &self_;
      break;
    case otBookmark:
      main_ = &objectAt(doc.navigation->outlines.items, handle, kInvalidObjectHandle).action;
      break;
    case otCatalog:
      main_ = &doc.catalog->openAction;
      events_ = {&doc.catalog->actions};
      break;
    case otField:
      field_ = &objectAt(doc.forms->fields, handle, kInvalidFieldHandle);
      main_ = &field_->action;
      // The order matters: eventsFor takes the widget's list from the front and the value's list
      // from the back, so a widget's own value events go between them.
      events_ = {&field_->addActions, &ownerOf(*field_).data.valueEvents};
      // An imported widget may have some of its own.
      if (&ownerOf(*field_) != field_) events_.insert(events_.begin() + 1, &field_->data.valueEvents);
      break;
    case otPage:
      // Page handles count from 1. The handle is widened before the subtraction, so that the
      // smallest one cannot overflow.
      events_ = {&objectAt(doc.pages, int64_t{handle} - 1, kInvalidObjectHandle).actions};
      break;
    case otPageLink:
      // For an annotation of another kind main_ stays null: it has no places, and checkEvent
      // refuses to attach.
      if (auto* link = dynamic_cast<CPDFLinkAnnot*>(
              &objectAt(doc.annotations->annots, handle, kInvalidObjectHandle))) {
        main_ = &link->action;
      }
      break;
    default:
      break;
  }
}

TEventAction ObjectActions::At(int32_t index) const {
  const Place place = placeAt(index);
  return {*place.link, place.event};
}

void ObjectActions::Attach(int32_t event, CPDFAction& action) {
  // Has to come first, since it refuses the objects without a main chain before main_ is
  // dereferenced.
  checkEvent(event);
  if (isMainEvent(event)) {
    DEDIRO::throwIfFailed(appendToChain(*main_, action));
    return;
  }
  // Unknown events of the document are written as this one, and share its chain.
  if (event > oeOnAfterPrinting) event = oeOnBeforeClosing;
  if (field_ && event == oeOnCalc) return attachCalculation(action);
  DEDIRO::throwIfFailed(SetListEntryByKey(eventsFor(event), event, action));
}

bool ObjectActions::Detach(const CPDFAction& action) {
  // The action itself is at index 0 but cannot be taken out of its own chain.
  if (&action == self_) return false;
  const std::vector<Place> all = places();
  // A bookmark or page link without actions answers true, though there was nothing to remove.
  if (all.empty()) return type_ == otBookmark || type_ == otPageLink;
  const auto place = std::ranges::find_if(all, [&](const Place& each) { return *each.link == &action; });
  if (place == all.end()) return false;
  // This may erase the list entry that place->link points into, so only the event is read
  // afterwards.
  unlink(*place);
  if (field_ && place->event == oeOnCalc && !ownerOf(*field_).IsCalcField())
    std::erase(doc_.forms->calcOrder, &ownerOf(*field_));
  return true;
}

void ObjectActions::DetachAt(int32_t index) {
  if (type_ == otPageLink && Count() == 0) return;
  // For an action, index 0 and index 1 both remove its first successor; without one, placeAt
  // throws.
  unlink(placeAt(self_ && index == 0 ? 1 : index));
}

// The links point into the event lists and the actions, so they hold only until one of these
// changes.
std::vector<ObjectActions::Place> ObjectActions::places() const {
  std::vector<Place> all;
  const auto addChain = [&](CPDFAction*& first, int32_t event) {
    walkChain(first, [&](CPDFAction** link) { all.push_back({link, event}); });
  };
  if (main_) addChain(*main_, oeOnMouseUp);
  for (std::vector<TEventAction>* events : events_) {
    for (TEventAction& entry : *events) addChain(entry.action, entry.event);
  }
  return all;
}

ObjectActions::Place ObjectActions::placeAt(int32_t index) const {
  const std::vector<Place> all = places();
  require(index >= 0 && index < std::ssize(all), kInvalidActionIndex);
  return all[static_cast<size_t>(index)];
}

void ObjectActions::unlink(const Place& place) {
  // An imported ring would lead to the action once more.
  if (main_) openRing(*main_);
  // In a ring of A and B, removing A would leave B leading back to A. The link that closes a ring
  // is not a place of its own chain.
  for (auto* events : events_) std::ranges::for_each(*events, openRing, &TEventAction::action);
  // Two chains can share a ring, and opening it for one may already have emptied this link.
  if (*place.link) *place.link = (*place.link)->next;
  // Comes last, because the link may lie in one of the entries erased here.
  for (auto* events : events_)
    std::erase_if(*events, [](const TEventAction& entry) { return !entry.action; });
}

bool ObjectActions::isMainEvent(int32_t event) const {
  return type_ == otAction || event == (type_ == otCatalog ? int32_t{oeOnOpen} : int32_t{oeOnMouseUp});
}

void ObjectActions::checkEvent(int32_t event) const {
  switch (type_) {
    case otAction:
      return;
    case otBookmark:
    case otPageLink:
      require(main_, kInvalidObjectHandle);
      return require(event == oeOnMouseUp, kNoSuchEvent);
    case otCatalog:
      return require(event == oeOnOpen || event >= oeOnBeforeClosing, kNoSuchEvent);
    case otField:
      return checkFieldEvent(*field_, event);
    case otPage:
      return require(event == oeOnOpen || event == oeOnClose, kNoSuchEvent);
    default:
      throw DEDIRO::CDrvException(kInvalidObjectType);
  }
}

std::vector<TEventAction>& ObjectActions::eventsFor(int32_t event) const {
  return *(field_ && TFieldData::IsValueEvent(event) ? events_.back() : events_.front());
}

// The calculation belongs to the owner of the value, not to the widget. The field joins the
// calculation order only once the action is in its list, and only if it is not there yet.
void ObjectActions::attachCalculation(CPDFAction& action) {
  CPDFField& field = ownerOf(*field_);
  DEDIRO::throwIfFailed(SetListEntryByKey(eventsFor(oeOnCalc), oeOnCalc, action));
  std::vector<CPDFField*>& order = doc_.forms->calcOrder;
  if (std::ranges::count(order, &field) == 0) order.push_back(&field);
}

}  // namespace Vidudi
