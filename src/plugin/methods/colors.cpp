// Colour spaces, graphics-state objects and output intents.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kColorMethods;

}  // namespace plugin
