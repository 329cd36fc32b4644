// AcroForm: the dictionary of the document's interactive form. It is made when the document is closed, and is
// not in use when there is no form.
//
// The fields are written with the pages that show them; one that no page shows is left out.
#pragma once

#include <cstdint>
#include <vector>

#include "objects/core/key_writer.h"
#include "objects/core/object.h"

namespace DRV_FONT {
class IFont;
}

namespace Vidudi {

struct Document;
struct FormState;

class AcroForm : public DEDIRO::CBaseObject {
 public:
  explicit AcroForm(Document& doc);

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  void writeFields(KeyWriter& keys) const;
  void writeFonts(KeyWriter& keys) const;

  const FormState& form_;
  std::vector<DRV_FONT::IFont*> fonts_;  // the default resources
};

}  // namespace Vidudi
