#include "import/resources/resources.h"

namespace Vidudi {

// Layers are not imported yet: their content is always shown.
DEDIRO::CBaseResource* readOptionalContent(Import&, const Value&) { return nullptr; }

}  // namespace Vidudi
