/*
 * Gives the nodes of the page tree their object numbers, and later writes them. Number builds
 * levels_ from the pages upwards, with at most ten kids to a node, and stores in each page the
 * number of its parent. Write relies on those levels, so it needs the same pages in the same
 * order, with their own numbers already given.
 */
#include "writer/page_tree.h"

#include <algorithm>

#include "objects/core/key_writer.h"

namespace Vidudi {
namespace {

constexpr size_t kKids = 10;

std::vector<uint32_t> consecutive(uint32_t first, size_t count) {
  std::vector<uint32_t> numbers(count);
  for (size_t i = 0; i < count; ++i) numbers[i] = first + static_cast<uint32_t>(i);
  return numbers;
}

}  // namespace

uint32_t PageTree::Number(const Pages& pages, uint32_t next) {
  levels_.clear();
  // With 250 pages and next 1, level 0 gets 25 nodes, numbers 1 to 25, level 1 gets 3 nodes, 26 to
  // 28, and the root is 29. Ten pages or fewer hang directly on the root.
  for (size_t covers = kKids; pages.size() > kKids && covers <= pages.size(); covers *= kKids) {
    const size_t count = (pages.size() + covers - 1) / covers;
    levels_.push_back({next, count, covers});
    next += static_cast<uint32_t>(count);
  }
  root_ = next;
  for (size_t i = 0; i < pages.size(); ++i) {
    pages[i]->parentNode = levels_.empty() ? root_ : levels_[0].first + static_cast<uint32_t>(i / kKids);
  }
  return next + 1;
}

int32_t PageTree::Write(const Pages& pages, ObjectWriter& writer) const {
  const auto kidsOf = [&](size_t level, size_t first, size_t count) {
    if (level > 0) return consecutive(levels_[level - 1].first + static_cast<uint32_t>(first), count);
    std::vector<uint32_t> numbers(count);
    for (size_t i = 0; i < count; ++i) numbers[i] = pages[first + i]->GetNumber();
    return numbers;
  };
  const auto writeNode = [&](uint32_t number, uint32_t parent, size_t pageCount, const auto& kids) {
    ObjectDict node(writer, number);
    node.Name("/Type", "/Pages");
    node.Int("/Count", static_cast<int64_t>(pageCount));
    node.Ref("/Parent", parent);
    node.Refs("/Kids", kids);
  };
  for (size_t level = 0; level < levels_.size(); ++level) {
    const Level& here = levels_[level];
    const size_t below = level == 0 ? pages.size() : levels_[level - 1].count;
    for (size_t i = 0; i < here.count; ++i) {
      const bool isTop = level + 1 == levels_.size();
      const uint32_t parent = isTop ? root_ : levels_[level + 1].first + static_cast<uint32_t>(i / kKids);
      // The last node of a level may cover less than the others: with 250 pages, the third node of
      // level 1 counts min(100, 250 - 200) = 50.
      const size_t pageCount = std::min(here.covers, pages.size() - i * here.covers);
      writeNode(here.first + static_cast<uint32_t>(i), parent, pageCount,
                kidsOf(level, i * kKids, std::min(kKids, below - i * kKids)));
    }
  }
  const size_t top = levels_.empty() ? pages.size() : levels_.back().count;
  writeNode(root_, 0, pages.size(), kidsOf(levels_.size(), 0, top));
  return writer.Out().GetError();
}

}  // namespace Vidudi
