// Reading and rewriting the content of pages.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kInterpreterMethods;

}  // namespace plugin
