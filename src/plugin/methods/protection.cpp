// Encryption and signatures.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kProtectionMethods;

}  // namespace plugin
