// Document information, page labels, viewer preferences and print settings.
#include "plugin/method_table.h"

namespace plugin {

const std::span<const MethodDefinition> kMetadataMethods;

}  // namespace plugin
