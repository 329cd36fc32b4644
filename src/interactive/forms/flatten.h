// Flattening: what a reader sees of fields and annotations becomes part of the content of their pages, and
// they are removed. No page may be open, and the document is no longer tagged afterwards.
#pragma once

#include <cstdint>

#include "document/context.h"

namespace Vidudi {

enum class Signatures { Remove, Keep };

// Only fields that print are drawn. With the form go the scripts and the actions of document and pages.
int32_t flattenForm(Context& context, Signatures signatures = Signatures::Remove);

// `flags` are aff constants. Returns the number of annotations that remain; without any, handles start at 0
// again.
int32_t flattenAnnots(Context& context, uint32_t flags);

}  // namespace Vidudi
