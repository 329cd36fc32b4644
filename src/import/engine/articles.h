// The articles of an input, gathered page by page while the whole file is imported.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "import/document/import.h"
#include "objects/page/page.h"

namespace Vidudi {

class ArticleCollector {
 public:
  explicit ArticleCollector(Import& importer) : import_(importer) {}

  // The /B of a page. A bead that cannot be read is left out.
  void ReadPageBeads(const Value& beads, CPDFPage& page);
  // Gives the document a thread for each article that has a bead on an imported page.
  void ImportArticleThreads();

 private:
  struct Bead {
    Value object;
    CPDFPage* page;
    Box rect;
  };

  Value threadOf(Value bead);

  Import& import_;
  std::vector<Bead> beads_;
  std::unordered_set<uint32_t> collected_;
  std::unordered_map<uint32_t, Value> threadsOfBeads_;
};

}  // namespace Vidudi
