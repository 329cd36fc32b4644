// Reading other PDF and FDF files.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kImportMethods;

}  // namespace plugin
