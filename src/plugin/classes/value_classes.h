// Script classes that carry values by copy: a script makes, changes and passes them freely. Their instance
// data is the value, which the host reads and writes by itself.
#pragma once

#include "foundation/math/matrix.h"
#include "plugin/host_interface.h"
#include "plugin/script_values.h"
#include "public/records/common.h"
#include "public/records/metafile.h"

namespace plugin {

DEDIRO::Matrix matrixOf(HostObject* object);
void storeMatrix(HostObject* object, const DEDIRO::Matrix& value);
ObjectRef makeMatrixObject(const DEDIRO::Matrix& value);  // nil when the host cannot make it
Vidudi::TPDFRect rectOf(HostObject* object);
ObjectRef makeRectObject(const Vidudi::TPDFRect& rect);
Vidudi::TIntRect intRectOf(HostObject* object);
ObjectRef makeIntRectObject(const Vidudi::TIntRect& rect);

extern ClassDefinition matrixClass;
extern ClassDefinition rectClass;
extern ClassDefinition intRectClass;

}  // namespace plugin
