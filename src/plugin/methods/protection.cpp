// Encryption and signatures.
#include "plugin/classes/signature_class.h"
#include "plugin/method_table.h"

namespace plugin {
namespace {

// Passwords have converters of their own: DocumentPassword for the open and owner passwords,
// CertificatePassword for the one that belongs to a certificate file. Their order must follow the
// declaration with the integers left out. In CloseAndSignFileEx the two document passwords come
// first, KeyLen and Restrict are skipped, and then follow File, CertificatePassword and two Ansi
// texts. A mistake in the order would send a password through the wrong conversion.
// FinishSignature uses DirectN, which passes the bytes with their length, since a PKCS7 signature
// is binary and may contain zeros.
const MethodDefinition rows[] = {
    METHOD("CloseFileEx(OpenPwd as string, OwnerPwd as string, KeyLen as integer, Restrict as integer) as "
           "Boolean",
           rbpdfCloseFileEx, Silent, DocumentPassword, DocumentPassword),
    METHOD("EncryptPDF(FileName as folderitem, OpenPwd as string, OwnerPwd as string, KeyLen as integer, "
           "Restrict as integer) as integer",
           rbpdfEncryptPDF, Silent, File, DocumentPassword, DocumentPassword),
    METHOD("ReEncryptPDF(FileName as folderitem, PwdType as integer, InPwd as string, OpenPwd as string, "
           "OwnerPwd as string, KeyLen as integer, Restrict as integer) as integer",
           rbpdfReEncryptPDF, Silent, File, DocumentPassword, DocumentPassword, DocumentPassword),
    METHOD("DecryptPDF(FileName as folderitem, PwdType as integer, Password as string) as integer",
           rbpdfDecryptPDFA, Silent, File, DocumentPassword),
    METHOD("CreateSigField(Name as string, Parent as integer, PosX as double, PosY as double, Width as "
           "double, Height as double) as integer",
           rbpdfCreateSigField, Silent, Ansi),
    METHOD("CreateSigFieldAP(SigField as integer) as integer", rbpdfCreateSigFieldAP, Silent),
    METHOD("PlaceSigFieldValidateIcon(SigField as integer, PosX as double, PosY as double, Width as double, "
           "Height as double) as Boolean",
           rbpdfPlaceSigFieldValidateIcon, Silent),
    METHOD("CloseAndSignFile(CertFile as folderitem, Password as string, Reason as string, Location as "
           "string) as Boolean",
           rbpdfCloseAndSignFile, Silent, File, CertificatePassword, Ansi, Ansi),
    METHOD(
        "CloseAndSignFileEx(OpenPwd as string, OwnerPwd as string, KeyLen as integer, Restrict as integer, "
        "CertFile as folderitem, Password as string, Reason as string, Location as string) as Boolean",
        rbpdfCloseAndSignFileEx, Silent, DocumentPassword, DocumentPassword, File, CertificatePassword, Ansi,
        Ansi),
    METHOD("CloseAndSignFileExt(SigParms as VidudiPDFSigParmsVeva) as boolean", closeAndSignFileExt, Silent,
           Object),
    METHOD("FinishSignature(PKCS7 as string) as boolean", rbpdfFinishSignature, Silent, DirectN),
    METHOD("SelfTest as Boolean", rbpdfSelfTest, TraceName),
};

}  // namespace

// Makes the table available outside the unnamed namespace, where rows itself cannot be reached.
const std::span<const MethodDefinition> kProtectionMethods = rows;

}  // namespace plugin
