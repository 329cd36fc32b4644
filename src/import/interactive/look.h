// What annotations and the widgets of form fields have in common: place, border and appearance. Coordinates
// are scaled as the page is.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "import/document/import.h"
#include "objects/annotation/border.h"
#include "objects/page/page.h"

namespace Vidudi {

// Four numbers x, y, x, y in the order in which they are written.
std::optional<Box> readAnnotRect(const Import& importer, const Value& value);
// Pairs of x and y.
std::vector<float> readPoints(const Import& importer, const Value& value);

// /Border, and /BS, which goes before it.
TBorder readBorder(const Import& importer, const Dict& annotation);
// /H; for anything but the five names hmInvert, as viewers take it.
int32_t readHighlightMode(const Value& value);

// A form as a template. Null for what is no stream. Throws CDrvException.
CPDFPage* readAppearance(Import& importer, const Value& stream);
// An entry of /AP such as "/N". Of several states it is the one that the annotation is in.
CPDFPage* readAppearance(Import& importer, const Dict& annotation, std::string_view key);

}  // namespace Vidudi
