// Form fields.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kFormMethods;

}  // namespace plugin
