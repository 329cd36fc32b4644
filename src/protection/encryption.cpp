/*
 * Picks the plain or the encrypting writer for a PDF and closes a document through it. The
 * encrypting writer sets up its security handler on construction, passes strings and stream data
 * through it, and offers the object that describes the encryption. Making a writer can raise the
 * caller's PDF version, so it comes before the header is written.
 */
#include "protection/encryption.h"

#include <algorithm>

#include "document/life.h"
#include "security/handler/security_handler.h"
#include "writer/close.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

class EncryptObject : public CBaseObject {
 public:
  explicit EncryptObject(const CSecurityHandler& handler) : handler_(handler) {}

  int32_t WriteObject(ObjectWriter& writer) override {
    writer.BeginObj(GetNumber());
    // Goes straight to the stream, not through putString: a reader needs this dictionary
    // unencrypted to derive the key.
    const int32_t code = handler_.WriteEncryptDict(writer.Out());
    return code < 0 ? code : writer.EndObj();
  }

 private:
  const CSecurityHandler& handler_;
};

class EncryptingWriter : public DocumentWriter {
 public:
  EncryptingWriter(const Output& output, const Encryption& encryption)
      : DocumentWriter(output.stream, output.compressLevel), keyLength_(encryption.keyLength) {
    const auto text = [](const char* password) { return password ? password : ""; };
    throwIfFailed(handler_.InitEncryption(keyLength_, output.id, text(encryption.openPassword),
                                          text(encryption.ownerPassword), encryption.restrictions));
  }

  int32_t GetMinorPDFVersion() const { return handler_.GetMinorPDFVersion(); }
  bool EncryptsOnlyFiles() const override { return handler_.EncryptsOnlyFiles(); }
  CBaseObject* EncryptDictionary() override { return &dictionary_; }
  // When not empty, copyCatalog writes this in place of the input's own /ADBE entry.
  std::string_view AdobeExtension() const override {
    return keyLength_ == klAES256 ? "<</BaseVersion/1.7/ExtensionLevel 3>>" : "";
  }

 protected:
  int32_t putString(std::string_view bytes, uint32_t object) override {
    return handler_.WriteString(Out(), bytes, object);
  }
  int32_t putStream(const CStream& source, const StreamOptions& options, uint32_t object) override {
    return handler_.WriteStream(Out(), source, options, object);
  }

 private:
  int32_t keyLength_;
  CSecurityHandler handler_;
  // Holds a reference to handler_, so it is declared after it and the writer must not be moved.
  EncryptObject dictionary_{handler_};
};

}  // namespace

std::unique_ptr<DocumentWriter> makeWriter(const Output& output, const Encryption* encryption) {
  if (!encryption) return std::make_unique<DocumentWriter>(output.stream, output.compressLevel);
  auto writer = std::make_unique<EncryptingWriter>(output, *encryption);
  // Reached only if the constructor did not throw, so bad settings leave the version alone. A 4
  // becomes 6 if the handler needs 6; a 7 stays.
  output.pdfVersion = std::max(output.pdfVersion, writer->GetMinorPDFVersion());
  return writer;
}

std::unique_ptr<DocumentWriter> makeWriter(Context& context, const Encryption* encryption) {
  Document& doc = context.doc;
  // Only a warning: encryption still goes ahead if pages remain.
  if (encryption && doc.pdfVersion > pvPDF_1_9) {
    context.Warn(kEncryptionProhibited);
    context.DeliverWarnings();
    throwIfFailed(checkForPages(context));  // after the callback
  }
  return makeWriter({*doc.outStream, doc.id, doc.pdfVersion, context.settings.compressLevel}, encryption);
}

int32_t closeProtected(Context& context, const Encryption* encryption) {
  if (const int32_t code = checkForPages(context); code < 0) return code;
  // Before beginClose, so that rejected settings throw while closing has not begun.
  const auto writer = makeWriter(context, encryption);
  context.operation = "CloseFile";
  if (const int32_t code = beginClose(context); code < 0) return code;
  if (const int32_t code = writeDocument(context, *writer); code < 0) return code;
  return finishClose(context);
}

}  // namespace Vidudi
