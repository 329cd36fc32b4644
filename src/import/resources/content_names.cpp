/*
 * Searches the raw bytes of a content for slashes and takes the name at each, without parsing
 * operators. The set holds views into the content, while the names returned are decoded copies.
 */
#include "import/resources/content_names.h"

#include <memory_resource>
#include <string_view>
#include <unordered_set>

#include "foundation/syntax/name.h"
#include "foundation/text/chars.h"
#include "objects/color/default_spaces.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

ContentNames namesIn(std::span<const uint8_t> content) {
  const std::string_view text = DEDIRO::charsOf(content);
  std::pmr::monotonic_buffer_resource memory;  // a content may name many: no allocation for each
  // Declared after its memory, so that it is destroyed before it.
  std::pmr::unordered_set<std::string_view> seen(&memory);
  ContentNames names;
  for (size_t at = text.find('/'); at != text.npos; at = text.find('/', at + 1)) {
    const std::string_view token = nameAtStart(text.substr(at));
    if (seen.insert(token).second) names.push_back(DEDIRO::DecodeName(token));
  }
  names.insert(names.end(), std::begin(kDefaultSpaceNames), std::end(kDefaultSpaceNames));
  return names;
}

}  // namespace Vidudi
