#include "protection/signing.h"

#include <algorithm>
#include <string>

#include "content/canvas.h"
#include "document/life.h"
#include "document/state/forms.h"
#include "document/state/protection.h"
#include "interactive/forms/fields/field_create.h"
#include "interactive/forms/fields/field_tree.h"
#include "security/signing/signer.h"
#include "writer/close.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr int32_t kSignedAppendOnly = 3;
constexpr int64_t kOctetStringHeader = 3;  // for which the dictionary has room beside a bare RSA signature

CPDFField& createHiddenField(Context& context) {
  if (context.doc.pdfVersion == pvPDFA_2005) throw CDrvException(asFatal(kHasHiddenSignatures));
  const DrawingScope canvas(context, *context.doc.pages.front());
  context.doc.gState.pageCoords = pcTopDown;
  UpdatePageMatrix(context);
  CPDFField& field =
      createSignatureField(context, {.name = "Signature", .x = 50, .y = 50, .size = {200, 50}});
  field.annotFlags = afHidden;
  return field;
}

CPDFField& fieldToSign(Context& context) {
  FormState& forms = *context.doc.forms;
  if (CPDFField* first = forms.FindField(forms.sigField); first && first->IsInUse()) return ownerOf(*first);
  // The first one may have gone with its page.
  for (const auto& field : forms.fields) {
    if (field->IsInUse() && field->fieldType == ftSignature) return ownerOf(*field);
  }
  return ownerOf(createHiddenField(context));
}

struct SignedRanges {
  std::span<const uint8_t> before, behind;
};

// Leaves the file in the memory of the output, and gives what the signature covers.
SignedRanges writeUnsigned(Context& context, std::unique_ptr<CPDFSigDict> dictionary,
                           const Encryption* encryption) {
  Document& doc = context.doc;
  const auto writer = makeWriter(context, encryption);
  throwIfFailed(beginClose(context));
  const CPDFSigDict& signature = *(fieldToSign(context).sigDict = std::move(dictionary));
  doc.forms->sigFlags = kSignedAppendOnly;
  CStream& out = *doc.outStream;
  doc.protection->outputWasMemory = out.IsMemoryMode();
  out.SetMemoryMode(true);
  throwIfFailed(writeDocument(context, *writer));
  context.DeliverWarnings();
  if (signature.contentsEnd == 0) throw CDrvException(kCannotSign);  // its field is on no page

  const int64_t size = out.GetMemSize();
  const std::string range = std::to_string(signature.contentsStart) + " " +
                            std::to_string(signature.contentsEnd) + " " +
                            std::to_string(size - signature.contentsEnd) + "]";
  std::ranges::copy(range, out.GetBuffer(signature.byteRange));
  doc.protection->waiting = &signature;
  return {out.Contents().first(static_cast<size_t>(signature.contentsStart)),
          out.Contents().subspan(static_cast<size_t>(signature.contentsEnd))};
}

int32_t fillIn(Context& context, std::span<const uint8_t> contents) {
  ProtectionState& state = *context.doc.protection;
  const std::string digits = upperHexOf(contents);
  const int64_t firstDigit = state.waiting->contentsStart + 1;
  if (std::ssize(digits) > state.waiting->contentsEnd - 1 - firstDigit) return kWrongStringLength;
  CStream& out = *context.doc.outStream;
  std::ranges::copy(digits, out.GetBuffer(firstDigit));
  state.waiting = nullptr;
  if (!state.outputWasMemory) {
    out.SetMemoryMode(false);
    if (out.Flush() < 0) return kCannotWriteFile;
  }
  return finishClose(context);
}

TDualString eitherText(const char* ansi, const char16_t* unicode) {
  return ansi && *ansi ? dualText(ansi) : dualText(unicode);
}

}  // namespace

int32_t closeAndSign(Context& context, const Signing& signing, const Encryption* encryption) {
  if (const int32_t code = checkForPages(context); code < 0) return code;
  CSigner signer;
  throwIfFailed(signer.LoadCertFile(signing.certificateFile, signing.password ? signing.password : ""));

  auto dictionary = std::make_unique<CPDFSigDict>();
  dictionary->name = TDualString(signer.GetCommonName());
  dictionary->subject = signer.GetSignerName();
  dictionary->reason = dualText(signing.reason);
  dictionary->location = dualText(signing.location);
  dictionary->signatureSize = static_cast<int64_t>(signer.GetContentsSize());
  if (signer.SignsRaw()) {
    dictionary->certificate = copyOf(signer.GetCertificateDer());
    dictionary->signatureSize -= kOctetStringHeader;
  } else {
    dictionary->format = CPDFSigDict::Format::PKCS7;
  }

  const SignedRanges ranges = writeUnsigned(context, std::move(dictionary), encryption);
  // The document cannot go back to what it was.
  const int32_t code = codeOf([&] {
    Octets contents;
    throwIfFailed(signer.Sign(Sha1(ranges.before, ranges.behind), contents));
    const OctetView signature =
        OctetView(contents).last(signer.SignsRaw() ? signer.GetKeySize() : contents.size());
    fieldToSign(context).data.value =
        TDualString(upperHexOf(signature));  // of a document that stays in memory
    return fillIn(context, contents);
  });
  return code < 0 ? asFatal(code) : 0;
}

int32_t getSignatureDigest(Context& context, TPDFSigParms* parameters) {
  if (const int32_t code = checkForPages(context); code < 0) return code;
  if (!parameters) return kNullPointer;
  TPDFSigParms& p = *parameters;
  if (p.StructSize != sizeof(TPDFSigParms)) return kWrongStructSize;
  if (p.PKCS7ObjLen == 0) return kInvalidValue;

  auto dictionary = std::make_unique<CPDFSigDict>();
  dictionary->format =
      p.HashType == htDetached ? CPDFSigDict::Format::PKCS7Detached : CPDFSigDict::Format::PKCS7;
  dictionary->signatureSize = p.PKCS7ObjLen;
  dictionary->contactInfo = eitherText(p.ContactInfoA, p.ContactInfoW);
  dictionary->name = eitherText(p.SignerA, p.SignerW);
  dictionary->reason = eitherText(p.ReasonA, p.ReasonW);
  dictionary->location = eitherText(p.LocationA, p.LocationW);
  const Encryption encryption = {p.OpenPwd, p.OwnerPwd, p.KeyLen, p.Restrict};

  SignedRanges ranges = writeUnsigned(context, std::move(dictionary), p.Encrypt ? &encryption : nullptr);
  if (p.HashType == htSHA1) {
    context.doc.protection->digest = Sha1(ranges.before, ranges.behind);
    ranges = {context.doc.protection->digest, {}};
  }
  if (std::max(ranges.before.size(), ranges.behind.size()) > UINT32_MAX) return kOutOfMemory;
  p.Range1 = ranges.before.data();
  p.Range1Length = static_cast<uint32_t>(ranges.before.size());
  p.Range2 = ranges.behind.data();
  p.Range2Length = static_cast<uint32_t>(ranges.behind.size());
  return 0;
}

int32_t finishSignature(Context& context, std::span<const uint8_t> pkcs7) {
  if (!pkcs7.data()) return kNullPointer;
  if (!context.doc.protection->waiting) return kNoSignaturePending;
  return pkcs7.empty() ? kWrongStringLength : fillIn(context, pkcs7);
}

}  // namespace Vidudi
