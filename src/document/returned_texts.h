// ReturnedTexts: where texts live that an operation has converted for its caller. Each stays valid while
// three more are handed out, and at most as long as the document.
//
//   *value = context.doc.returnedTexts.Keep(title.toUnicode()).c_str();
#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <utility>

namespace Vidudi {

class ReturnedTexts {
 public:
  const std::u16string& Keep(std::u16string text) {
    newest_ = (newest_ + 1) % ring_.size();
    return ring_[newest_] = std::move(text);
  }
  // There is one place only for UTF-32.
  const std::u32string& Keep(std::u32string text) { return wide_ = std::move(text); }

 private:
  std::array<std::u16string, 4> ring_;
  size_t newest_ = 0;
  std::u32string wide_;
};

}  // namespace Vidudi
