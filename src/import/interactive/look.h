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
std::optional<Box> readAnnotRect(const Import& import, const Value& value);
// Pairs of x and y.
std::vector<float> readPoints(const Import& import, const Value& value);

// /Border, and /BS, which goes before it.
TBorder readBorder(const Import& import, const Dict& annotation);
// /H; hmNone for anything but the five names.
int32_t readHighlightMode(const Value& value);

// A form as a template. Null for what is no stream. Throws CDrvException.
CPDFPage* readAppearance(Import& import, const Value& stream);
// An entry of /AP such as "/N". Of several states it is the one that the annotation is in.
CPDFPage* readAppearance(Import& import, const Dict& annotation, std::string_view key);

}  // namespace Vidudi
