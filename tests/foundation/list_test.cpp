/*
 * Checks the growing list and the memory pool. The list tests build lists of characters and
 * compare them as text. The pool tests watch the distance between parts and the number of blocks,
 * and fill the memory they get so that a block that is too small can be noticed.
 */
#include "foundation/list.h"

#include <gtest/gtest.h>

#include <cstring>

#include "foundation/mem_pool.h"

using namespace DEDIRO;

static CTList<char> listOf(const char* items) {
  CTList<char> list;
  for (; *items; ++items) list.Add(*items);
  return list;
}

static std::string text(const CTList<char>& list) { return {list.begin(), list.end()}; }

TEST(List, InsertAndDelete) {
  CTList<char> list = listOf("ABC");
  EXPECT_TRUE(list.Insert(0, 'X'));
  // Index 4 equals the size of XABC, so this appends. Index 6 lies behind the size of 5 and is
  // refused, and deleting at 9 changes nothing.
  EXPECT_TRUE(list.Insert(4, 'Y'));
  EXPECT_FALSE(list.Insert(6, 'Z'));
  list.Delete(1);
  list.Delete(9);
  EXPECT_EQ(text(list), "XBCY");
  // The result is the number of items left, and an empty list stays at 0 instead of wrapping.
  EXPECT_EQ(list.DeleteLast(), 3u);
  EXPECT_EQ(CTList<char>().DeleteLast(), 0u);
}

TEST(List, GrowsByStepsFirst) {
  CTList<char> list = listOf("A");
  EXPECT_EQ(list.capacity(), 10u);
  while (list.size() < 11) list.Add('B');
  EXPECT_EQ(list.capacity(), 20u);
}

TEST(List, IsSearchedFromBothEnds) {
  EXPECT_EQ(listOf("ABA").IndexOf('A'), 0);
  // The search goes inward from both ends, so the result need not be the first match: index 3 is
  // tested together with index 0, before index 1. Within a pair the front wins, as BACAD shows
  // with 1 and 3.
  EXPECT_EQ(listOf("BACA").IndexOf('A'), 3);
  EXPECT_EQ(listOf("BACAD").IndexOf('A'), 1);
  EXPECT_EQ(listOf("BCD").IndexOf('C'), 1);
  EXPECT_EQ(listOf("BCD").IndexOf('A'), -1);
  EXPECT_EQ(listOf("").IndexOf('A'), -1);
}

TEST(List, MoveAndAppend) {
  CTList<char> destination = listOf("AB");
  CTList<char> source;
  // Moving an empty list leaves the destination as it was.
  source.MoveTo(destination);
  EXPECT_EQ(text(destination), "AB");
  source = listOf("CD");
  source.AppendTo(destination);
  EXPECT_EQ(text(destination), "ABCD");
  EXPECT_TRUE(source.empty());
  destination.MoveTo(source);
  EXPECT_EQ(text(source), "ABCD");
  EXPECT_TRUE(destination.empty());
}

TEST(MemPool, HandsOutPartsOfBlocks) {
  CMemPool pool(8, 4096);
  char* first = static_cast<char*>(pool.Alloc(28));
  // The 28 bytes take up 32, which keeps the next part aligned.
  EXPECT_EQ(static_cast<char*>(pool.Alloc(1)) - first, 32);
  EXPECT_EQ(pool.blocks(), 1u);
  std::memset(pool.Alloc(5000), 1, 5000);
  EXPECT_EQ(pool.blocks(), 2u);
  // Rounding up this size would wrap to a small one, and so would multiplying SIZE_MAX / 4 by 8 in
  // the next case. Both have to throw.
  EXPECT_THROW(pool.Alloc(SIZE_MAX), CDrvException);
  EXPECT_THROW(pool.AllocArray<double>(SIZE_MAX / 4), CDrvException);
}

TEST(MemPool, KeepsTheRealSizeOfATakenBlock) {
  CMemPool small(8, 64);
  CMemPool large(8, 4096);
  small.Alloc(60);
  // The taken block is smaller than the blocks of the new owner. If its size were assumed to be
  // 4096, the next 100 bytes would be placed behind its end.
  small.MoveTo(large);
  std::memset(large.Alloc(100), 1, 100);  // does not fit behind the 60 bytes
  EXPECT_EQ(large.blocks(), 2u);
  std::memset(small.Alloc(8), 1, 8);
}
