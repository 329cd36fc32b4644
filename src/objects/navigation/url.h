// Web addresses. A PDF has them in ASCII: letters beyond that are percent-encoded UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace Vidudi {

// What is encoded already stays.
std::string urlBytes(std::u16string_view url);
// Of a caller's text, or of the UTF-8 that many callers give here.
std::string urlBytes(std::string_view url);

}  // namespace Vidudi
