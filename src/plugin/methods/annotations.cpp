// Annotations.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kAnnotationMethods;

}  // namespace plugin
