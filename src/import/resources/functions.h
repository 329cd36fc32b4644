// The functions of an input. They are kept as they were written; whoever evaluates one checks it first
// (IPDFFunction::CheckDimensions).
#pragma once

#include <vector>

#include "import/document/import.h"
#include "objects/function/function.h"
#include "objects/graphics/ext_gstate_value.h"

namespace Vidudi {

IPDFFunction* readFunction(Import& importer, const Value& value);
// One function, or an array of them.
std::vector<IPDFFunction*> readFunctionArray(Import& importer, const Value& value);

// A function or a name such as /Identity; not set when the value is absent.
TFunctionOrName readFunctionOrName(Import& importer, const Value& value);
// One of these for all colorants, or four; none when the value is absent.
std::vector<TFunctionOrName> readTransferFunctions(Import& importer, const Value& value);

}  // namespace Vidudi
