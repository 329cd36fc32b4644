/*
 * Holds the parameters of a signature as a script object and signs a file with them.
 * closeAndSignFileExt translates the object into the engine's parameters, makes the call and
 * writes the two byte ranges that come back into the same object. So the object is both input and
 * output, and the script reads the ranges from it afterwards.
 */
#include "plugin/classes/signature_class.h"

#include <algorithm>

#include "plugin/classes/record_class.h"
#include "plugin/conversions.h"

namespace plugin {
namespace {

// Not derived from the engine's record, since the strings belong to the script and are converted
// only for the call. A new object starts with zeros, false and empty strings, because recordClass
// value-initializes it.
struct SigParms {
  static constexpr ClassDefinition& kClass = sigParmsClass;
  int32_t PKCS7ObjLen, HashType, KeyLen;
  uint32_t Restrict, Range1Length, Range2Length;
  bool Encrypt;
  StringRef ContactInfo, Location, Reason, Signer, OpenPwd, OwnerPwd, Range1, Range2;
};

PropertyDefinition properties[] = {
    GET_SET(SigParms, PKCS7ObjLen, Integer),  GET_SET(SigParms, HashType, Integer),
    GET_SET(SigParms, KeyLen, Integer),       GET_SET(SigParms, Restrict, Integer),
    GET_SET(SigParms, Encrypt, Boolean),      GET_SET(SigParms, ContactInfo, String),
    GET_SET(SigParms, Location, String),      GET_SET(SigParms, Reason, String),
    GET_SET(SigParms, Signer, String),        GET_SET(SigParms, OpenPwd, String),
    GET_SET(SigParms, OwnerPwd, String),      GET_SET(SigParms, Range1, String),
    GET_SET(SigParms, Range2, String),        GET_SET(SigParms, Range1Length, Integer),
    GET_SET(SigParms, Range2Length, Integer),
};

// Sets one pointer of the pair and leaves the other as it was. The pointer belongs to the
// StringArg, which therefore has to outlive the engine call.
void setText(StringArg& text, const char*& ansi, const char16_t*& unicode) {
  if (text.IsAsciiText()) {
    ansi = text.GetAnsi();
  } else {
    unicode = text.GetUTF16();
  }
}

}  // namespace

ClassDefinition sigParmsClass = recordClass<SigParms>("VidudiPDFSigParmsVeva", properties);

int32_t closeAndSignFileExt(IPDF* pdf, HostObject* object) {
  if (!object) return 0;
  SigParms& data = dataOf<SigParms>(object);
  Vidudi::TPDFSigParms parameters;
  // A negative length becomes 0; a bare cast would turn -1 into 4294967295.
  parameters.PKCS7ObjLen = static_cast<uint32_t>(std::max(data.PKCS7ObjLen, 0));
  parameters.HashType = data.HashType;
  // These are locals of the whole function on purpose: parameters holds pointers into them until
  // the engine has returned.
  StringArg contactInfo(data.ContactInfo.get()), location(data.Location.get());
  StringArg reason(data.Reason.get()), signer(data.Signer.get());
  setText(contactInfo, parameters.ContactInfoA, parameters.ContactInfoW);
  setText(location, parameters.LocationA, parameters.LocationW);
  setText(reason, parameters.ReasonA, parameters.ReasonW);
  setText(signer, parameters.SignerA, parameters.SignerW);
  DocumentPassword openPassword(data.OpenPwd.get()), ownerPassword(data.OwnerPwd.get());
  // Without Encrypt the passwords, key length and restrictions are not passed on, even if the
  // script has set them.
  if (data.Encrypt) {
    parameters.Encrypt = 1;
    parameters.OpenPwd = openPassword.checked();
    parameters.OwnerPwd = ownerPassword.checked();
    parameters.KeyLen = data.KeyLen;
    parameters.Restrict = data.Restrict;
  }

  const int32_t result = rbpdfCloseAndSignFileExt(pdf, &parameters);
  // The ranges are copied whatever the result is, so values of an earlier call do not linger in
  // the object.
  data.Range1 = BuildHostString(parameters.Range1, parameters.Range1Length, kBytes);
  data.Range2 = BuildHostString(parameters.Range2, parameters.Range2Length, kBytes);
  data.Range1Length = parameters.Range1Length;
  data.Range2Length = parameters.Range2Length;
  return result;
}

}  // namespace plugin
