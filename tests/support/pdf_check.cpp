/*
 * Runs outside programs on the files of the tests and turns what they print into results. The
 * checks and extractions go through OutputOf, which returns the output but not the exit status.
 * TestFile hands out paths in a single folder for the process, named after the running test so
 * that tests do not overwrite each other's files.
 */
#include "support/pdf_check.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>
#include <stdexcept>

namespace {

// Of this process alone, and gone with it.
class TemporaryFolder {
 public:
  TemporaryFolder() : path_(testing::TempDir() + "vidudi-XXXXXX") {
    // mkdtemp replaces the six X in place, so path_ holds the real name afterwards.
    if (!mkdtemp(path_.data())) throw std::runtime_error("no temporary folder");
  }
  ~TemporaryFolder() { std::filesystem::remove_all(path_); }
  const std::string& path() const { return path_; }

 private:
  std::string path_;
};

}  // namespace

// Works only while a test runs, since the test information is null otherwise. The folder is made
// at the first call and removed when the process exits normally.
std::string TestFile(const std::string& name) {
  static const TemporaryFolder folder;
  const auto* test = testing::UnitTest::GetInstance()->current_test_info();
  std::string file = std::string(test->test_suite_name()) + "." + test->name() + "." + name;
  for (char& c : file) {
    // Parameterised tests have slashes in their names, which would be taken for folders.
    if (c == '/') c = '_';
  }
  return folder.path() + "/" + file;
}

std::string OutputOf(const std::string& command) {
  std::string output;
  std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen((command + " 2>&1").c_str(), "r"), pclose);
  std::array<char, 4096> buffer;
  while (const size_t count = std::fread(buffer.data(), 1, buffer.size(), pipe.get())) {
    output.append(buffer.data(), count);
  }
  return output;
}

testing::AssertionResult IsValidPdf(const std::string& path) {
  // The shell prints the exit status because OutputOf drops it. qpdf ends with 3 for mere
  // warnings, so these fail too.
  const std::string structure = OutputOf("qpdf --check '" + path + "'; echo \"exit $?\"");
  if (structure.find("exit 0") == std::string::npos) return testing::AssertionFailure() << structure;
  const std::string pages = OutputOf(
      "gs -q -dPDFSTOPONERROR -dPDFSTOPONWARNING -sDEVICE=nullpage -dBATCH -dNOPAUSE '" + path + "'");
  // With -q a good file prints nothing, so any output is a complaint.
  if (!pages.empty()) return testing::AssertionFailure() << pages;
  return testing::AssertionSuccess();
}

std::string TextOf(const std::string& path) { return OutputOf("pdftotext -layout '" + path + "' -"); }

std::string ContentOf(const std::string& path, int page) {
  // The page is copied to a file of its own, where it is page 1 whatever its number was. The QDF
  // form leaves streams uncompressed and marks the contents with a comment.
  const std::string one = path + ".page.pdf";
  OutputOf("qpdf '" + path + "' --pages . " + std::to_string(page) + " -- --qdf --object-streams=disable '" +
           one + "'");
  const std::string all = ReadFile(one);
  const size_t contents = all.find("%% Contents for page 1");
  const size_t begin = all.find("stream\n", contents) + 7;
  const std::string content = all.substr(begin, all.find("endstream", begin) - begin);
  return content == "\n" ? "" : content;  // qpdf adds a line end to an empty stream
}

std::string ReadFile(const std::string& path) {
  std::ostringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}
