// Conversions for array parameters, as conversions.h has them for single values. The engine function receives
// a span, which lives for the call; nil is an empty array.
#pragma once

#include <cstdint>
#include <deque>
#include <span>
#include <tuple>
#include <vector>

#include "plugin/conversions.h"
#include "plugin/numbers.h"
#include "plugin/script_values.h"

namespace plugin {

class Integers : public Untraced {
 public:
  explicit Integers(HostObject* array) {
    const intptr_t count = elementCount(array);
    for (intptr_t i = 0; i < count; ++i) values_.push_back(toInt32(RuntimeDirectReadIntArray(array, i)));
  }
  auto arguments() { return std::tuple(std::span<const int32_t>(values_)); }

 private:
  std::vector<int32_t> values_;
};

// Each element in the form that this member of StringArg gives.
template <auto Form>
class Texts : public Untraced {
 public:
  explicit Texts(HostObject* array) {
    const intptr_t count = elementCount(array);
    for (intptr_t i = 0; i < count; ++i) {
      const StringRef element = StringRef::adopt(RuntimeDirectReadStringArray(array, i));
      texts_.push_back((holders_.emplace_back(element.get()).*Form)());
    }
  }
  auto arguments() { return std::tuple(std::span<const char* const>(texts_)); }

 private:
  std::deque<StringArg> holders_;
  std::vector<const char*> texts_;
};
using AnsiTexts = Texts<&StringArg::GetAnsi>;
using Utf8Texts = Texts<&StringArg::GetUTF8>;

}  // namespace plugin
