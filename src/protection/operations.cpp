#include "document/cpdf.h"
#include "foundation/text/encoding.h"
#include "interactive/forms/fields/field_access.h"
#include "interactive/forms/fields/field_create.h"
#include "interactive/forms/signature_field.h"
#include "protection/signing.h"
#include "protection/whole_file.h"

namespace Vidudi {
namespace {

std::string utf8Of(const char* path) { return path ? path : ""; }
std::string utf8Of(const char16_t* path) { return path ? DEDIRO::UnicodeToUTF8(path) : ""; }

template <typename Char>
int32_t rewrite(Context& context, const Char* path, int32_t passwordType, const char* password,
                const Encryption* encryption) {
  return rewriteFile(context, {utf8Of(path).c_str(), passwordType, password}, encryption);
}

}  // namespace

int32_t CPDF::CloseFileEx(const char* openPassword, const char* ownerPassword, int32_t keyLength,
                          uint32_t restrictions) {
  const Encryption encryption = {openPassword, ownerPassword, keyLength, restrictions};
  return Guarded("CloseFileEx", closeProtected, &encryption);
}

int32_t CPDF::EncryptPDF(const char* path, const char* openPassword, const char* ownerPassword,
                         int32_t keyLength, uint32_t restrictions) {
  const Encryption encryption = {openPassword, ownerPassword, keyLength, restrictions};
  return Guarded("EncryptPDF", rewrite<char>, path, ptOwner, nullptr, &encryption);
}
int32_t CPDF::EncryptPDFW(const char16_t* path, const char* openPassword, const char* ownerPassword,
                          int32_t keyLength, uint32_t restrictions) {
  const Encryption encryption = {openPassword, ownerPassword, keyLength, restrictions};
  return Guarded("EncryptPDF", rewrite<char16_t>, path, ptOwner, nullptr, &encryption);
}

int32_t CPDF::ReEncryptPDF(const char* path, int32_t passwordType, const char* password,
                           const char* openPassword, const char* ownerPassword, int32_t keyLength,
                           uint32_t restrictions) {
  const Encryption encryption = {openPassword, ownerPassword, keyLength, restrictions};
  return Guarded("ReEncryptPDF", rewrite<char>, path, passwordType, password, &encryption);
}
int32_t CPDF::ReEncryptPDFW(const char16_t* path, int32_t passwordType, const char* password,
                            const char* openPassword, const char* ownerPassword, int32_t keyLength,
                            uint32_t restrictions) {
  const Encryption encryption = {openPassword, ownerPassword, keyLength, restrictions};
  return Guarded("ReEncryptPDF", rewrite<char16_t>, path, passwordType, password, &encryption);
}

int32_t CPDF::DecryptPDFA(const char* path, int32_t passwordType, const char* password) {
  return Guarded("DecryptPDFA", rewrite<char>, path, passwordType, password, nullptr);
}
int32_t CPDF::DecryptPDFW(const char16_t* path, int32_t passwordType, const char* password) {
  return Guarded("DecryptPDFW", rewrite<char16_t>, path, passwordType, password, nullptr);
}

int32_t CPDF::CreateSigField(const char* name, int32_t parent, double x, double y, double width,
                             double height) {
  return Guarded("CreateSigField", [&](Context& context) {
    return createSignatureField(context, {name ? name : "", parent, x, y, {width, height}}).handle;
  });
}

int32_t CPDF::CreateSigFieldAP(uint32_t field) {
  return Guarded("CreateSigFieldAP",
                 [&](Context& context) { return beginSignatureLayer(context, fieldAt(context, field)); });
}

int32_t CPDF::PlaceSigFieldValidateIcon(uint32_t field, double x, double y, double width, double height) {
  return Guarded("PlaceSigFieldValidateIcon", [&](Context& context) {
    return placeValidateIcon(fieldAt(context, field), x, y, width, height);
  });
}

int32_t CPDF::CloseAndSignFile(const char* certificateFile, const char* password, const char* reason,
                               const char* location) {
  return Guarded("CloseAndSignFile", closeAndSign, Signing{certificateFile, password, reason, location},
                 nullptr);
}

int32_t CPDF::CloseAndSignFileEx(const char* openPassword, const char* ownerPassword, int32_t keyLength,
                                 uint32_t restrictions, const char* certificateFile, const char* password,
                                 const char* reason, const char* location) {
  const Encryption encryption = {openPassword, ownerPassword, keyLength, restrictions};
  return Guarded("CloseAndSignFile", closeAndSign, Signing{certificateFile, password, reason, location},
                 &encryption);
}

int32_t CPDF::GetSignatureDigest(TPDFSigParms* parameters) {
  return Guarded("GetSignatureDigest", getSignatureDigest, parameters);
}

int32_t CPDF::FinishSignature(const void* pkcs7, uint32_t length) {
  return Guarded("FinishSignature", finishSignature,
                 std::span(static_cast<const uint8_t*>(pkcs7), pkcs7 ? length : 0));
}

}  // namespace Vidudi
