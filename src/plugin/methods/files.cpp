// Attachments and collections.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kFileMethods;

}  // namespace plugin
