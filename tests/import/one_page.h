// A file of one page with given resources, and the proof that it looks the same after the import.
#pragma once

#include <fstream>
#include <string>
#include <vector>

#include "import/importing.h"

// The further objects count from 5.
inline std::string PageWith(const std::string& resources, const std::string& content,
                            const std::vector<std::string>& more = {}) {
  std::vector<std::string> objects = {
      "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources" + resources + ">>",
      StreamOf(content)};
  objects.insert(objects.end(), more.begin(), more.end());
  return SmallPdf(objects);
}

class ImportedPage : public Importing {
 protected:
  static std::string saved(const std::string& file) {
    const std::string input = TestFile("input.pdf");
    std::ofstream(input, std::ios::binary) << file;
    return input;
  }
  static std::string pixelsOf(const std::string& file) {
    return OutputOf("pdftoppm -q -r 72 -l 1 '" + file + "'");
  }
  // Call it when the document is closed.
  void expectLooksLike(const std::string& file) const {
    const std::string before = pixelsOf(saved(file));
    EXPECT_NE(before.find_first_not_of('\xFF', 20), std::string::npos) << "the page is blank";
    EXPECT_TRUE(pixelsOf(path) == before);
  }
  // The message with which the page is refused. The document goes on.
  std::string refusal(const std::string& file) {
    merge(file);
    EXPECT_TRUE(rbpdfHaveOpenDoc(pdf));
    const std::string errors = pdf.TakeErrors();
    const size_t start = errors.find(": ") + 2;
    return errors.substr(start, errors.find('\n') - start);
  }
};
