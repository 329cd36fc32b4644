// ObjectActions: the actions of one object, which a caller names by an ot constant and a handle. An object
// has a main chain, a chain for each of its events, or both (action_chains.h). An index runs over all of
// them, the main chain first; that of an action begins with the action itself.
//
//   ObjectActions(doc, otPage, 1).Attach(oeOnOpen, action);
//
// It is made for one operation. Whatever is refused throws, and changes nothing.
#pragma once

#include <cstdint>
#include <vector>

#include "objects/navigation/action.h"

namespace Vidudi {

struct Document;

class ObjectActions {
 public:
  // An object of a type that takes no actions has none.
  ObjectActions(Document& doc, int32_t objectType, int32_t handle);
  ObjectActions(const ObjectActions&) = delete;
  ObjectActions& operator=(const ObjectActions&) = delete;

  int32_t Count() const { return static_cast<int32_t>(places().size()); }
  // The event of the main chain is oeOnMouseUp.
  TEventAction At(int32_t index) const;

  void Attach(int32_t event, CPDFAction& action);
  // The action keeps its successor. False when the object does not have it.
  bool Detach(const CPDFAction& action);
  void DetachAt(int32_t index);

 private:
  // The pointer through which an action is reached.
  struct Place {
    CPDFAction** link;
    int32_t event;
  };

  std::vector<Place> places() const;
  Place placeAt(int32_t index) const;
  void unlink(const Place& place);
  bool isMainEvent(int32_t event) const;
  void checkEvent(int32_t event) const;
  std::vector<TEventAction>& eventsFor(int32_t event) const;
  void attachCalculation(CPDFAction& action);

  Document& doc_;
  int32_t type_;
  CPDFAction** main_ = nullptr;
  std::vector<std::vector<TEventAction>*> events_;  // of a field: those of the widget and of the value
  CPDFAction* self_ = nullptr;                      // for otAction
  CPDFField* field_ = nullptr;                      // for otField
};

}  // namespace Vidudi
