// AreaState: the record that one area keeps in a document or in the settings. The holder knows it by name
// only; it is made when its area first uses it.
//
//   context.doc.forms->fields.size();              // makes the record if there is none
//   if (FormState* forms = context.doc.forms.Find()) ...
#pragma once

#include <memory>

namespace Vidudi {

template <typename State>
class AreaState {
 public:
  State& operator*() const {
    if (!state_) state_ = std::make_shared<State>();
    return *state_;
  }
  State* operator->() const { return &**this; }
  // Null while nobody has used it.
  State* Find() const { return state_.get(); }
  void Reset() { state_.reset(); }

 private:
  mutable std::shared_ptr<State> state_;  // not shared: this pointer can destroy a type that it does not know
};

}  // namespace Vidudi
