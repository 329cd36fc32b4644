// CTList: an ordered list with the operations that the engine's object collections need on top of a vector.
// It holds its items by value: plain pointers for objects that belong to somebody else, std::unique_ptr for
// its own.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <utility>
#include <vector>

namespace DEDIRO {

// The index of the first match in the order 0, n-1, 1, n-2, 2 ... or -1. What was added last is mostly what
// is asked for next; of equal items the one nearer to an end wins.
template <class List, class Match>
int64_t findFromBothEnds(const List& items, Match matches) {
  for (int64_t front = 0, back = std::ssize(items) - 1; front <= back; ++front, --back) {
    if (matches(items[static_cast<size_t>(front)])) return front;
    if (matches(items[static_cast<size_t>(back)])) return back;
  }
  return -1;
}

template <class T>
class CTList {
 public:
  explicit CTList(size_t growBy = 10) { SetGrowBy(growBy); }

  size_t size() const { return items_.size(); }
  size_t capacity() const { return items_.capacity(); }
  bool empty() const { return items_.empty(); }
  T& operator[](size_t index) { return items_[index]; }
  const T& operator[](size_t index) const { return items_[index]; }
  T& back() { return items_.back(); }
  const T& back() const { return items_.back(); }
  auto begin() { return items_.begin(); }
  auto begin() const { return items_.begin(); }
  auto end() { return items_.end(); }
  auto end() const { return items_.end(); }

  // The first entries come in steps of the grow-by, a long list grows by half.
  size_t GetGrowBy() const { return growBy_; }
  void SetGrowBy(size_t growBy) { growBy_ = growBy ? growBy : 10; }

  // Returns the index of the new item.
  size_t Add(T item) {
    makeRoom();
    items_.push_back(std::move(item));
    return items_.size() - 1;
  }
  // False for an index behind the end.
  bool Insert(size_t index, T item) {
    if (index > items_.size()) return false;
    makeRoom();
    items_.insert(items_.begin() + static_cast<ptrdiff_t>(index), std::move(item));
    return true;
  }
  // An index outside the list is ignored.
  void Delete(size_t index) {
    if (index < items_.size()) items_.erase(items_.begin() + static_cast<ptrdiff_t>(index));
  }
  // Returns the new count.
  size_t DeleteLast() {
    if (!items_.empty()) items_.pop_back();
    return items_.size();
  }
  void Clear(bool freeMemory = true) {
    items_.clear();
    if (freeMemory) items_.shrink_to_fit();
  }
  // Searched from both ends; -1 when absent.
  template <class Item>
  int64_t IndexOf(const Item& item) const {
    return findFromBothEnds(items_, [&](const T& other) { return other == item; });
  }

  // Replaces the destination by this list, which is left empty. An empty list leaves the destination alone.
  void MoveTo(CTList& destination) {
    if (items_.empty() || this == &destination) return;
    destination.items_ = std::exchange(items_, {});
    destination.growBy_ = growBy_;
  }
  // Adds all items to the end of the destination; this list is left empty.
  void AppendTo(CTList& destination) {
    if (this == &destination) return;
    destination.items_.insert(destination.items_.end(), std::make_move_iterator(items_.begin()),
                              std::make_move_iterator(items_.end()));
    Clear();
  }

 private:
  void makeRoom() {
    const size_t capacity = items_.capacity();
    if (items_.size() == capacity) items_.reserve(std::max(capacity + growBy_, capacity + capacity / 2));
  }

  std::vector<T> items_;
  size_t growBy_;
};

// Lists of records and of plain pointers are the same template.
template <class T>
using CTArrayE = CTList<T>;
using CList = CTList<void*>;

}  // namespace DEDIRO
