// Signs a file with a key of any size, through a signer outside the engine: here the program openssl.
//
//   sign IN OUT CERTIFICATE.pem KEY.pem
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <string>

#include "api/rbpdf.h"
#include "write_beside.h"

using namespace Vidudi;

namespace {

// Imports the pages into a new document in memory, closes it with a gap of kRoom bytes for the
// signature, has openssl sign the bytes on both sides of the gap, and fills the gap when the file
// is written. The closing call must come first, since it hands over the two ranges that
// signOutside reads from the parameters.
constexpr uint32_t kRoom = 16384;

// A detached PKCS#7 object over both ranges; empty when the signer fails.
std::string signOutside(const TPDFSigParms& ranges, const char* certificate, const char* key) {
  FILE *covered = std::tmpfile(), *signature = std::tmpfile();
  if (!covered || !signature) return {};
  std::fwrite(ranges.Range1, 1, ranges.Range1Length, covered);
  std::fwrite(ranges.Range2, 1, ranges.Range2Length, covered);
  // The child reads the descriptor and not the buffer of stdio, so the bytes must be out before it
  // starts. It shares the file offset too: without the rewind it would begin at the end and find
  // nothing to sign.
  if (std::fflush(covered) != 0 || std::ferror(covered)) return {};
  std::rewind(covered);

  const char* command[] = {"openssl", "cms",       "-sign",  "-binary", "-outform", "DER",
                           "-signer", certificate, "-inkey", key,       nullptr};
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, fileno(covered), STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&files, fileno(signature), STDOUT_FILENO);
  pid_t signer = 0;
  // Stays 1 when openssl cannot be started, which then counts as a failure like a bad exit.
  int status = 1;
  if (posix_spawnp(&signer, command[0], &files, nullptr, const_cast<char**>(command), environ) == 0)
    waitpid(signer, &status, 0);
  posix_spawn_file_actions_destroy(&files);

  // One byte more than fits: a signature that is too long gives 16385 bytes here and is refused in
  // main. With 16384 it would be cut short and pass for whole.
  std::string pkcs7(kRoom + 1, '\0');
  std::rewind(signature);
  pkcs7.resize(status == 0 ? std::fread(pkcs7.data(), 1, pkcs7.size(), signature) : 0);
  std::fclose(covered);
  std::fclose(signature);
  return pkcs7;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 5) {
    std::fputs("usage: sign IN OUT CERTIFICATE.pem KEY.pem\n", stderr);
    return 2;
  }
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfSetOnErrorProc(pdf, nullptr, [](const void*, int32_t, const char* message, int32_t) {
    std::fprintf(stderr, "%s\n", message);
    return 1;
  });
  TPDFSigParms parameters = {.PKCS7ObjLen = kRoom, .HashType = htDetached};
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  bool isSigned = rbpdfOpenImportFileWfile(pdf, arguments[1], ptOpen, "") >= 0 &&
                  rbpdfCreateNewPDFWfile(pdf, nullptr) && rbpdfImportPDFFile(pdf, 1, 1, 1) >= 0 &&
                  rbpdfCloseAndSignFileExt(pdf, &parameters);
  if (isSigned) {
    const std::string pkcs7 = signOutside(parameters, arguments[3], arguments[4]);
    if (pkcs7.size() > kRoom) std::fprintf(stderr, "The signature is longer than %u bytes.\n", kRoom);
    const auto write = [&](const char* path) {
      return rbpdfOpenOutputFile(pdf, path) &&
             rbpdfFinishSignature(pdf, pkcs7.data(), static_cast<uint32_t>(pkcs7.size()));
    };
    // OUT is not touched unless there is a signature and it fits the gap.
    isSigned = !pkcs7.empty() && pkcs7.size() <= kRoom && writeBeside(arguments[2], write);
  }
  rbpdfDeleteInstance(pdf);
  return isSigned ? 0 : 1;
}
