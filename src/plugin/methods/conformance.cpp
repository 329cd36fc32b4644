// PDF/A and PDF/X.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kConformanceMethods;

}  // namespace plugin
