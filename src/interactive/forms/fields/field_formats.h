// Formats of text fields. The engine formats nothing itself: it gives the field two scripts that call the
// form functions of the viewer.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "document/state/annotations.h"
#include "objects/form/field.h"

namespace Vidudi {

struct FormatScripts {
  std::string keystroke;  // checks what is typed
  std::string format;     // shows the value
};

struct NumberFormat {
  int32_t separators = 0;
  int32_t decimals = 0;
  int32_t negativeStyle = 0;
  std::string_view currency;  // may hold characters as \uXXXX
  bool currencyFirst = false;
};

// None for a number that is no df constant.
std::optional<FormatScripts> dateTimeScripts(int32_t format);
FormatScripts numberScripts(const NumberFormat& format);

// In place of the format that the field has. Its other scripts run before.
int32_t attachFormat(AnnotationState& annotations, CPDFField& field, const FormatScripts& scripts);

}  // namespace Vidudi
