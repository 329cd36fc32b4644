// A file of two pages for the tests of what lies on a page or hangs in the catalogue.
#pragma once

#include <string>
#include <vector>

#include "import/one_page.h"

struct Annotated {
  std::string annots = {};                // of the first page, which is object 3
  std::vector<std::string> objects = {};  // from 6 on
  std::string catalog = {};
  std::string firstPage = {};
  std::string secondPage = {};  // object 4
  std::string content = "0 0 9 9 re f";

  operator std::string() const {
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]";
    std::vector<std::string> all = {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                    "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
                                    page + "/Contents 5 0 R/Annots[" + annots + "]" + firstPage + ">>",
                                    page + secondPage + ">>", StreamOf(content)};
    all.insert(all.end(), objects.begin(), objects.end());
    return SmallPdf(all);
  }
};

inline std::string SquarePicture(const std::string& color) {
  return StreamOf(color + " rg 0 0 9 9 re f", "/Subtype/Form/BBox[0 0 9 9]");
}

class ImportedParts : public ImportedPage {
 protected:
  // The number of the object at a path.
  std::string numberAt(const std::string& place) const {
    const std::string object = show(place);
    return object.substr(0, object.find("0obj"));
  }
  testing::AssertionResult has(const std::string& place, const std::string& part) const {
    const std::string value = show(place);
    if (value.find(part) != std::string::npos) return testing::AssertionSuccess();
    return testing::AssertionFailure() << place << " is " << value << ", without " << part;
  }
  // A reference to the object at a path, as `show` gives it.
  std::string referenceTo(const std::string& place) const { return numberAt(place) + "0R"; }
};
