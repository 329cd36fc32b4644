#include "protection/whole_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <span>
#include <string>

#include "document/life.h"
#include "import/engine/input.h"
#include "import/engine/whole_file.h"
#include "import/file/decryption.h"
#include "security/handler/security_handler.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// Not fatal, so that the document that is open stays.
constexpr int32_t kDocumentIsOpen = withType(E_SYNTAX_ERROR, kCannotOpenPDF);

// Closes the descriptor.
bool fill(int descriptor, std::span<const uint8_t> bytes, const struct stat& model) {
  FILE* file = fdopen(descriptor, "wb");
  if (!file) {
    close(descriptor);
    return false;
  }
  // Only root can give a file away. Another group must not inherit the rights of the old one.
  const bool keepsGroup = fchown(descriptor, model.st_uid, model.st_gid) == 0 ||
                          fchown(descriptor, static_cast<uid_t>(-1), model.st_gid) == 0;
  const mode_t mode = model.st_mode & (keepsGroup ? 07777 : 0707);
  const bool isWritten = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() &&
                         std::fflush(file) == 0 && fchmod(descriptor, mode) == 0 && fsync(descriptor) == 0;
  return std::fclose(file) == 0 && isWritten;
}

// Of a link the target is replaced.
int32_t replaceFile(const char* path, std::span<const uint8_t> bytes) {
  std::error_code error;
  const std::filesystem::path target = std::filesystem::canonical(path, error);
  struct stat status {};
  if (error || stat(target.c_str(), &status) != 0 || !S_ISREG(status.st_mode))
    return asFatal(kCannotOpenFile);
  std::string temporary = target.parent_path() / ".vidudi-XXXXXX";
  const int descriptor = mkostemp(temporary.data(), O_CLOEXEC);
  if (descriptor < 0) return asFatal(kCannotOpenFile);
  if (fill(descriptor, bytes, status) && std::rename(temporary.c_str(), target.c_str()) == 0) return 0;
  unlink(temporary.c_str());
  return kCannotWriteFile;
}

// Pages are imported as pages while it lives; then the document goes.
class RewriteScope {
 public:
  explicit RewriteScope(Context& context)
      : context_(context), import_(*context.settings.import), flags_(import_.flags) {
    import_.flags |= ifImportAsPage;
  }
  RewriteScope(const RewriteScope&) = delete;
  RewriteScope& operator=(const RewriteScope&) = delete;
  ~RewriteScope() {
    import_.flags = flags_;
    context_.DiscardDocument();
  }

 private:
  Context& context_;
  ImportSettings& import_;
  uint32_t flags_;
};

// A file in which only the attachments are encrypted opens with any password, but would lose them.
void checkUnlocked(Context& context, const ProtectedFile& file) {
  const Decryption* decryption = openInput(context).file->GetDecryption();
  if (decryption && !decryption->HasKey())
    throw CDrvException(CSecurityHandler::WrongPasswordCode(file.passwordType, file.password));
}

// Throws unless all of the input has arrived.
void importWhole(Context& context) {
  context.operation = "ImportPDFFile";
  const OpenInput input = openInput(context);
  const int32_t pages = throwIfFailed(importPDFFile(context, 1, 1, 1));
  context.DeliverWarnings();
  if (input.record->lastError < 0) throw AlreadyReported{input.record->lastError};
  if (context.Stopped() || pages < static_cast<int32_t>(input.file->GetPageCount()))
    throw CDrvException(kCanceled);
}

}  // namespace

int32_t rewriteFile(Context& context, const ProtectedFile& file, const Encryption* encryption) {
  if (context.HasDocument()) return kDocumentIsOpen;
  context.ClearError();
  if (!file.path || access(file.path, R_OK | W_OK) != 0) return kCannotOpenFile;

  const char* operation = context.operation;
  const RewriteScope scope(context);
  context.operation = encryption ? "OpenImportBuffer" : "OpenImportFile";
  throwIfFailed(openImportFile(context, file.path, file.passwordType, file.password));
  checkUnlocked(context, file);
  throwIfFailed(createDocument(context, nullptr));
  importWhole(context);
  context.operation = "CloseFileEx";
  throwIfFailed(closeProtected(context, encryption));
  context.operation = operation;
  return replaceFile(file.path, context.doc.outStream->Contents());
}

}  // namespace Vidudi
