// Formatted text.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kFormattedTextMethods;

}  // namespace plugin
