// Conversions for array parameters, as conversions.h has them for single values. The engine function receives
// a span, which lives for the call; nil is an empty array.
#pragma once

#include <cstdint>
#include <deque>
#include <span>
#include <tuple>
#include <vector>

#include "plugin/numbers.h"
#include "plugin/script_values.h"

namespace plugin {

inline intptr_t elementCount(HostObject* array) { return array ? RuntimeUBound(array) + 1 : 0; }

class Integers {
 public:
  static constexpr char kLetter = 'd';
  explicit Integers(HostObject* array) {
    const intptr_t count = elementCount(array);
    for (intptr_t i = 0; i < count; ++i) values_.push_back(toInt32(RuntimeDirectReadIntArray(array, i)));
  }
  auto arguments() { return std::tuple(std::span<const int32_t>(values_)); }
  int trace() { return static_cast<int>(values_.size()); }

 private:
  std::vector<int32_t> values_;
};

// Each element in the form that this member of StringArg gives.
template <auto Form>
class Texts {
 public:
  static constexpr char kLetter = 'd';
  explicit Texts(HostObject* array) {
    const intptr_t count = elementCount(array);
    for (intptr_t i = 0; i < count; ++i) {
      const StringRef element = StringRef::adopt(RuntimeDirectReadStringArray(array, i));
      texts_.push_back((holders_.emplace_back(element.get()).*Form)());
    }
  }
  auto arguments() { return std::tuple(std::span<const char* const>(texts_)); }
  int trace() { return static_cast<int>(texts_.size()); }

 private:
  std::deque<StringArg> holders_;
  std::vector<const char*> texts_;
};
using AnsiTexts = Texts<&StringArg::GetAnsi>;
using Utf8Texts = Texts<&StringArg::GetUTF8>;
using DirectTexts = Texts<&StringArg::GetRaw>;

}  // namespace plugin
