// CPDFOutputIntent: the printing condition for which a document is prepared, with its ICC profile. PDF/X and
// PDF/A need one.
#pragma once

#include <cstdint>

#include "foundation/math/color.h"
#include "foundation/text/text.h"
#include "objects/core/object.h"
#include "objects/core/stream_object.h"

namespace Vidudi {

class CPDFOutputIntent : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override { visit(profileObject()); }

  // The data of the ICC profile, written as an object of its own.
  struct Profile : CPDFStreamObj {
    int32_t WriteObject(ObjectWriter& writer) override;
    int32_t components = 4;
  };

  Profile profile;
  DEDIRO::CBaseObject* sharedProfile = nullptr;  // of a colour space; goes before the profile in here
  int32_t colorKind = esDeviceCMYK;              // of the profile, EColorSpace

  DEDIRO::TDualString conditionIdentifier;  // the name in the registry, or one of our own
  DEDIRO::TDualString condition;            // a description of the printing condition
  DEDIRO::TDualString info;                 // the same in more words
  DEDIRO::TDualString registryName;
  bool isImported = false;
  bool pdfA = false;  // for PDF/A, otherwise for PDF/X; the document decides before it is written

 private:
  DEDIRO::CBaseObject* profileObject();
};

}  // namespace Vidudi
