// Layers and tags.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kLayerMethods;

}  // namespace plugin
