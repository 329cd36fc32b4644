#include "import/resources/content_names.h"

#include <string_view>
#include <unordered_set>

#include "import/file/value.h"
#include "objects/color/default_spaces.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

ContentNames namesIn(std::span<const uint8_t> content) {
  const std::string_view text(reinterpret_cast<const char*>(content.data()), content.size());
  std::unordered_set<std::string_view> seen;
  ContentNames names;
  for (size_t at = text.find('/'); at != text.npos; at = text.find('/', at + 1)) {
    const std::string_view token = nameAtStart(text.substr(at));
    if (seen.insert(token).second) names.push_back(nameOfToken(token).text());
  }
  names.insert(names.end(), std::begin(kDefaultSpaceNames), std::end(kDefaultSpaceNames));
  return names;
}

}  // namespace Vidudi
