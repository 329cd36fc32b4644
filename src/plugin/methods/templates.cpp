// Templates, patterns and shadings.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kTemplateMethods;

}  // namespace plugin
