// Metafiles.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kMetafileMethods;

}  // namespace plugin
