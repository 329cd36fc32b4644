// PageObjects: the annotations or the form fields of a page, in the order in which they were added, each
// once. They belong to the document.
#pragma once

#include <algorithm>
#include <memory>
#include <unordered_set>
#include <vector>

#include "objects/core/object.h"

namespace Vidudi {

class PageObjects {
 public:
  size_t size() const { return items_.size(); }
  bool empty() const { return items_.empty(); }
  DEDIRO::CBaseObject* operator[](size_t index) const { return items_[index]; }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  // Does nothing when the object is there already.
  void Add(DEDIRO::CBaseObject& object) {
    if (!known_ && size() >= kShortList)
      known_ = std::make_unique<std::unordered_set<const DEDIRO::CBaseObject*>>(begin(), end());
    const bool isNew = known_ ? known_->insert(&object).second : std::find(begin(), end(), &object) == end();
    if (isNew) items_.push_back(&object);
  }
  void Remove(const DEDIRO::CBaseObject& object) {
    std::erase(items_, &object);
    if (known_) known_->erase(&object);
  }
  void Clear() {
    items_.clear();
    known_.reset();
  }
  // `less` compares two objects (const DEDIRO::CBaseObject*). Equal ones keep their order.
  template <class Less>
  void Sort(Less less) {
    std::stable_sort(items_.begin(), items_.end(), less);
  }

 private:
  static constexpr size_t kShortList = 16;  // searched without the set

  std::vector<DEDIRO::CBaseObject*> items_;
  std::unique_ptr<std::unordered_set<const DEDIRO::CBaseObject*>> known_;
};

}  // namespace Vidudi
