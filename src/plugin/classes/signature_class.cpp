#include "plugin/classes/signature_class.h"

#include <utility>

#include "plugin/method_table.h"

namespace plugin {
namespace {

struct SigParmsData {
  intptr_t PKCS7ObjLen, HashType, KeyLen, Restrict, Range1Length, Range2Length;
  bool Encrypt;
  HostString *ContactInfo, *Location, *Reason, *Signer, *OpenPwd, *OwnerPwd, *Range1, *Range2;
};

SigParmsData& sigParmsData(HostObject* object) { return instanceData<SigParmsData>(object, sigParmsClass); }

void assign(HostString*& text, HostString* value) { StringRef::adopt(std::exchange(text, value)); }

void SigParmsDestructor(HostObject* object) {
  SigParmsData& data = sigParmsData(object);
  for (HostString** text : {&data.ContactInfo, &data.Location, &data.Reason, &data.Signer, &data.OpenPwd,
                            &data.OwnerPwd, &data.Range1, &data.Range2}) {
    assign(*text, nullptr);
  }
}

PropertyDefinition properties[] = {
    FIELD("PKCS7ObjLen", "Integer", SigParmsData, PKCS7ObjLen),
    FIELD("HashType", "Integer", SigParmsData, HashType),
    FIELD("KeyLen", "Integer", SigParmsData, KeyLen),
    FIELD("Restrict", "Integer", SigParmsData, Restrict),
    FIELD("Encrypt", "Boolean", SigParmsData, Encrypt),
    FIELD("ContactInfo", "String", SigParmsData, ContactInfo),
    FIELD("Location", "String", SigParmsData, Location),
    FIELD("Reason", "String", SigParmsData, Reason),
    FIELD("Signer", "String", SigParmsData, Signer),
    FIELD("OpenPwd", "String", SigParmsData, OpenPwd),
    FIELD("OwnerPwd", "String", SigParmsData, OwnerPwd),
    FIELD("Range1", "String", SigParmsData, Range1),
    FIELD("Range2", "String", SigParmsData, Range2),
    FIELD("Range1Length", "Integer", SigParmsData, Range1Length),
    FIELD("Range2Length", "Integer", SigParmsData, Range2Length),
};

void setText(StringArg& text, const char*& ansi, const char16_t*& unicode) {
  if (text.IsAsciiText()) {
    ansi = text.GetAnsi();
  } else {
    unicode = text.GetUTF16();
  }
}

}  // namespace

ClassDefinition sigParmsClass = {.name = "VidudiPDFSigParmsVeva",
                                 .dataSize = sizeof(SigParmsData),
                                 .destructor = &SigParmsDestructor,
                                 .properties = properties};

int32_t closeAndSignFileExt(IPDF* pdf, HostObject* object) {
  if (!object) return 0;
  SigParmsData& data = sigParmsData(object);
  Vidudi::TPDFSigParms parameters;
  parameters.PKCS7ObjLen = static_cast<uint32_t>(std::max(toInt32(data.PKCS7ObjLen), 0));
  parameters.HashType = toInt32(data.HashType);
  StringArg contactInfo(data.ContactInfo), location(data.Location), reason(data.Reason), signer(data.Signer);
  setText(contactInfo, parameters.ContactInfoA, parameters.ContactInfoW);
  setText(location, parameters.LocationA, parameters.LocationW);
  setText(reason, parameters.ReasonA, parameters.ReasonW);
  setText(signer, parameters.SignerA, parameters.SignerW);
  DocumentPassword openPassword(data.OpenPwd), ownerPassword(data.OwnerPwd);
  if (data.Encrypt) {
    parameters.Encrypt = 1;
    parameters.OpenPwd = openPassword.checked();
    parameters.OwnerPwd = ownerPassword.checked();
    parameters.KeyLen = toInt32(data.KeyLen);
    parameters.Restrict = static_cast<uint32_t>(toInt32(data.Restrict));
  }

  const int32_t result = rbpdfCloseAndSignFileExt(pdf, &parameters);
  assign(data.Range1, newText(std::span(parameters.Range1, parameters.Range1Length)));
  assign(data.Range2, newText(std::span(parameters.Range2, parameters.Range2Length)));
  data.Range1Length = parameters.Range1Length;
  data.Range2Length = parameters.Range2Length;
  return result;
}

}  // namespace plugin
