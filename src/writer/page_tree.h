// The tree of page nodes: at most 10 pages or nodes below each, so that a reader finds a page of a large
// document without reading all of them.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "objects/core/object_writer.h"
#include "objects/page/page.h"

namespace Vidudi {

class PageTree {
 public:
  using Pages = std::vector<std::unique_ptr<CPDFPage>>;

  // Numbers the nodes from `next` on, the root last, and tells each page its node. Returns the next free
  // number.
  uint32_t Number(const Pages& pages, uint32_t next);
  uint32_t GetRoot() const { return root_; }
  int32_t Write(const Pages& pages, ObjectWriter& writer) const;

 private:
  struct Level {
    uint32_t first;  // number of its first node
    size_t count;    // nodes
    size_t covers;   // pages below a full node
  };
  std::vector<Level> levels_;  // from the pages up
  uint32_t root_ = 0;
};

}  // namespace Vidudi
