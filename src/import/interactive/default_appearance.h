// Default appearances: the few operators ("/Helv 12 Tf 0 g") that tell a viewer in which font and colour to
// write the text of a field or a free-text annotation.
//
// A font may get another name in the document than it had in the input, so the text is not kept as it is.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "import/document/import.h"

namespace Vidudi {

class CPDFField;
class CPDFFreeTextAnnot;

struct DefaultAppearance {
  // Operators that are unknown or have the wrong operands change nothing.
  void Parse(std::string_view operators);

  // These two point into the operators.
  std::string_view fontName;      // with its "/"
  std::string_view fontOperands;  // from the name up to "Tf"
  std::optional<double> fontSize;
  std::optional<DeviceColor> color;
  std::optional<double> charSpacing, wordSpacing, scaling;
};

// Brings the fonts of the input's form into that of the document, unless they are there.
void readAcroForm(Import& importer);

// `resources` is the field's own /DR, if it has any.
void readFieldDA(Import& importer, std::string_view operators, const Value& resources, CPDFField& field);
void readFreeTextDA(Import& importer, const Value& operators, CPDFFreeTextAnnot& annotation);

}  // namespace Vidudi
