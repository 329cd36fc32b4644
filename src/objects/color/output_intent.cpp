/*
 * Writes the output intent and, as an object of its own, its ICC profile. Reference and VisitParts
 * both ask profileObject, so they agree on the profile.
 */
#include "objects/color/output_intent.h"

namespace Vidudi {

DEDIRO::CBaseObject* CPDFOutputIntent::profileObject() {
  if (sharedProfile && sharedProfile->IsInUse()) return sharedProfile;
  // Without data there is no object, and Ref then leaves the key out.
  return profile.GetMemSize() > 0 ? &profile : nullptr;
}

int32_t CPDFOutputIntent::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/OutputIntent");
  keys.Name("/S", pdfA ? "/GTS_PDFA1" : "/GTS_PDFX");
  keys.Ref("/DestOutputProfile", profileObject());
  // Required, and some files have an empty one.
  keys.Text("/OutputConditionIdentifier",
            conditionIdentifier.empty() ? DEDIRO::TDualString("Custom") : conditionIdentifier);
  keys.Text("/OutputCondition", condition);
  keys.Text("/Info", info.empty() ? condition : info);
  keys.Text("/RegistryName", registryName);
  return keys.End();
}

int32_t CPDFOutputIntent::Profile::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Int("/N", components);
  const int32_t result = keys.EndWithStream(*this);
  // Only now, since EndWithStream still needs the data.
  Close();
  return result;
}

}  // namespace Vidudi
