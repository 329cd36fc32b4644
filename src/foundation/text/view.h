// Texts as callers pass them: they end with a zero, and null is the empty text.
#pragma once

#include <string_view>

namespace DEDIRO {

template <typename Char>
std::basic_string_view<Char> viewOrEmpty(const Char* text) {
  return text ? std::basic_string_view<Char>(text) : std::basic_string_view<Char>();
}

}  // namespace DEDIRO
