// Actions, bookmarks, destinations, articles and scripts.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kNavigationMethods;

}  // namespace plugin
