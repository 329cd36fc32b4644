#include "protection/whole_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <span>
#include <string>
#include <utility>

#include "document/life.h"
#include "import/engine/input.h"
#include "import/file/decryption.h"
#include "protection/file_copy.h"
#include "security/handler/security_handler.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// Not fatal, so that the document that is open stays.
constexpr int32_t kDocumentIsOpen = withType(E_SYNTAX_ERROR, kCannotOpenPDF);
constexpr uint32_t kMemoryStep = 65536;

// Gives the copy the owner and the rights of its model, as far as it can have them. False when it stays open
// to people who had no access.
bool takeRights(int descriptor, const struct stat& model) {
  // Only root can give a file away.
  const bool isOwned = fchown(descriptor, model.st_uid, model.st_gid) == 0 ||
                       fchown(descriptor, static_cast<uid_t>(-1), model.st_gid) == 0;
  struct stat copy {};
  if (fstat(descriptor, &copy) != 0) return false;
  // Another group must not inherit the rights of the old one.
  const mode_t mode = model.st_mode & (isOwned || copy.st_gid == model.st_gid ? 07777 : 0707);
  // Drives where all files have the same rights refuse to set them.
  constexpr mode_t kOtherPeople = 077;
  return fchmod(descriptor, mode) == 0 || (copy.st_mode & ~mode & kOtherPeople) == 0;
}

// Closes the descriptor.
bool fill(int descriptor, std::span<const uint8_t> bytes, const struct stat& model) {
  FILE* file = fdopen(descriptor, "wb");
  if (!file) {
    close(descriptor);
    return false;
  }
  const bool isWritten = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() &&
                         std::fflush(file) == 0 && takeRights(descriptor, model) && fsync(descriptor) == 0;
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

// A file in which only the attachments are encrypted opens with any password, but would lose them.
void checkUnlocked(const CPDFFile& input, const ProtectedFile& file) {
  const Decryption* decryption = input.GetDecryption();
  if (decryption && !decryption->HasKey())
    throw CDrvException(CSecurityHandler::WrongPasswordCode(file.passwordType, file.password));
}

}  // namespace

int32_t rewriteFile(Context& context, const ProtectedFile& file, const Encryption* encryption) {
  if (context.HasDocument()) return kDocumentIsOpen;
  context.ClearError();
  if (!file.path || access(file.path, R_OK | W_OK) != 0) return kCannotOpenFile;

  const char* operation =
      std::exchange(context.operation, encryption ? "OpenImportBuffer" : "OpenImportFile");
  const CPDFFile input(
      readWholeFile(file.path),
      {.text = file.password, .type = file.passwordType, .exact = context.doc.import->useExactPassword});
  checkUnlocked(input, file);
  context.operation = operation;

  CStream copy(kMemoryStep);
  const std::string id = makeDocumentId();
  int32_t pdfVersion = input.GetPDFVersion();
  const auto writer = makeWriter({copy, id, pdfVersion}, encryption);
  copyFile(context, input, *writer, pdfVersion, id);
  context.DeliverWarnings();
  return replaceFile(file.path, copy.Contents());
}

}  // namespace Vidudi
