/*
 * Numbers and writes name trees and number trees, then lets qpdf look entries up in the finished
 * files. NumberNodes reserves consecutive object numbers for the nodes and returns the next free
 * one; the root takes the first. It has to run before WriteNames or WriteNumbers, which ask
 * callbacks for the key and the target of an index. Names must be sorted first, and sortByName
 * also returns the runs that need separate leaves.
 */
#include "objects/core/name_tree.h"

#include <gtest/gtest.h>

#include <array>

#include "objects/core/key_writer.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using DEDIRO::TDualString;

TEST(NameTree, NodeNumbers) {
  struct Case {
    size_t entries;
    uint32_t nodes;
  };
  // A node takes up to 64 entries. The sums read root, middle level, leaves: 4097 entries need 65
  // leaves, these need 2 nodes above them, and the root makes 68. With 4096 entries the middle
  // level is already there.
  for (const Case& c : {Case{1, 1},
                        {64, 1},
                        {65, 1 + 2},
                        {4095, 1 + 64},
                        {4096, 1 + 1 + 64},
                        {4097, 1 + 2 + 65},
                        {8129, 1 + 2 + 128},
                        {262'144, 1 + 64 + 4096}}) {
    EXPECT_EQ(NameTree().NumberNodes(c.entries, 10), 10 + c.nodes) << c.entries;
  }
  // 64 * 64 * 64 = 262,144 entries fill three levels, and one more is refused.
  EXPECT_THROW(NameTree().NumberNodes(262'145, 10), DEDIRO::CDrvException);
}

TEST(NameTree, WrittenForm) {
  ObjectFrame frame;
  NameTree tree;
  tree.NumberNodes(2, 5);
  const std::array names{TDualString("a"), TDualString("b")};
  // The names come back by reference, so the callback makes no copy of the text. A root that is
  // its own leaf has neither limits nor kids.
  tree.WriteNames(
      frame, [&](size_t i) -> auto& { return names[i]; }, [](size_t i) { return 30 + i; });
  EXPECT_EQ(frame.Text(), "5 0 obj\r<</Names[(a)30 0 R(b)31 0 R]>>\rendobj\r");
  tree.WriteNumbers(
      frame, [](size_t i) { return i; }, [](size_t i) { return 30 + i; });
  EXPECT_EQ(frame.Text(), "5 0 obj\r<</Nums[0 30 0 R 1 31 0 R]>>\rendobj\r");
}

// Other files refer to a name by its bytes.
TEST(NameTree, ANameIsWrittenTheSameWhateverStandsBesideIt) {
  std::vector<TDualString> names{TDualString(u"\u0142"), TDualString("b"), TDualString("a")};
  // The order is that of the written bytes: a UTF-16 name begins with 0xFE and so comes behind the
  // plain letters.
  sortByName(
      names, [](auto& name) -> auto& { return name; });
  EXPECT_EQ(names[0].ansi(), "a");
  EXPECT_EQ(names[2].unicode(), u"\u0142");
}

// Some readers compare letters and stop at the first larger one of a node, others bytes.
TEST(NameTree, NamesInAnotherOrderOfLettersHaveLeavesOfTheirOwn) {
  std::vector<TDualString> names{TDualString(u"P\u0159"), TDualString("Z"), TDualString(u"\u0160"),
                                 TDualString("a")};
  // By bytes the order is Z, a and then the two UTF-16 names. By letters the name with P belongs
  // before Z, so a second run begins there.
  const Runs runs = sortByName(
      names, [](auto& name) -> auto& { return name; });
  ObjectFrame frame;
  NameTree tree;
  // Four entries would fit one node, but two runs need a root and two leaves: 5, 6 and 7, which
  // leaves 8 free.
  EXPECT_EQ(tree.NumberNodes(runs, 5), 8u);
  tree.WriteNames(
      frame, [&](size_t i) -> auto& { return names[i]; }, [](size_t i) { return 30 + i; });
  const std::string text = frame.Text();
  EXPECT_NE(text.find("/Kids[6 0 R 7 0 R]"), std::string::npos) << text;
  EXPECT_NE(text.find("/Limits[(Z)(a)]/Names[(Z)30 0 R(a)31 0 R]"), std::string::npos) << text;

  // A letter of two units comes before or behind the last ones of one unit.
  names = {TDualString(u"\uFF21"), TDualString(u"\U0001F600"), TDualString(u"\u4E00")};
  // U+1F600 is written as D83D DE00 and so sorts between 4E00 and FF21 by bytes, but behind both
  // by code point. The first run therefore ends after two names.
  EXPECT_EQ(sortByName(
                names, [](auto& name) -> auto& { return name; }),
            Runs({2, 1}));
}

// Another reader finds the attachments through the limits of the nodes.
TEST(NameTree, EntriesAreFound) {
  for (size_t count : {64, 65, 4096, 5000}) {
    ObjectFrame frame;
    std::vector<TDualString> names;
    for (size_t i = 0; i < count; ++i) names.emplace_back("file " + std::to_string(i));
    // By bytes "file 10" comes before "file 2", so the index in names is no longer the number in
    // the name.
    sortByName(
        names, [](auto& name) -> auto& { return name; });
    NameTree tree;
    frame.next = tree.NumberNodes(count, frame.next);
    const uint32_t first = frame.next;
    // Each entry takes two numbers behind the nodes: the file specification first, then its
    // stream.
    frame.next += static_cast<uint32_t>(2 * count);
    tree.WriteNames(
        frame, [&](size_t i) -> auto& { return names[i]; },
        [&](size_t i) { return first + static_cast<uint32_t>(2 * i); });
    for (uint32_t i = 0; i < count; ++i) {
      ObjectDict spec(frame, first + 2 * i);
      spec.Name("/Type", "/Filespec");
      spec.Text("/F", names[i]);
      // The inner dictionary is a temporary that closes at the end of this statement, before the
      // outer one ends.
      spec.Dict("/EF").Ref("/F", first + 2 * i + 1);
      spec.End();
      DEDIRO::CStream data(64);
      // The data repeat the name, so a lookup that lands on a neighbour shows.
      data.Write("data of " + names[i].ansi());
      ObjectDict file(frame, first + 2 * i + 1);
      file.Name("/Type", "/EmbeddedFile");
      file.EndWithStream(data);
    }
    const std::string path = TestFile("name_tree.pdf");
    ASSERT_TRUE(
        frame.Save(path, {.catalog = "/Names<</EmbeddedFiles " + ObjectFrame::Ref(tree.GetRoot()) + ">>"}));
    EXPECT_TRUE(IsValidPdf(path));
    for (size_t i : {size_t{0}, size_t{63}, count / 2, count - 1}) {
      const std::string key = "file " + std::to_string(i);
      EXPECT_EQ(OutputOf("qpdf '--show-attachment=" + key + "' " + path), "data of " + key);
    }
  }
}

TEST(NameTree, NumbersAreFound) {
  // More than two full leaves, so the lookup has to go through the limits.
  constexpr uint32_t kCount = 130;
  ObjectFrame frame;
  std::string pages;
  for (uint32_t i = 1; i < kCount; ++i) {
    ObjectDict page(frame, frame.next++);
    // The page list is collected here because Save needs it for the page tree; kCount there is one
    // more than the pages made in this loop.
    pages.append(" ").append(ObjectFrame::Ref(page.writer().GetObjNumber()));
    page.Name("/Type", "/Page");
    page.Ref("/Parent", ObjectFrame::kPages);
    page.Reals("/MediaBox", {0, 0, 9, 9});
    page.Dict("/Resources");
  }
  NameTree tree;
  frame.next = tree.NumberNodes(kCount, frame.next);
  const uint32_t first = frame.next;
  frame.next += kCount;
  tree.WriteNumbers(
      frame, [](size_t i) { return static_cast<int64_t>(i); },
      [&](size_t i) { return first + static_cast<uint32_t>(i); });
  for (uint32_t i = 0; i < kCount; ++i)
    ObjectDict(frame, first + i).Text("/P", TDualString(std::to_string(1000 + i)));
  const std::string path = TestFile("number_tree.pdf");
  ASSERT_TRUE(frame.Save(
      path,
      {.catalog = "/PageLabels " + ObjectFrame::Ref(tree.GetRoot()), .pages = pages, .pageCount = kCount}));
  EXPECT_TRUE(IsValidPdf(path));
  const std::string labels = OutputOf("qpdf --json --json-key=pagelabels " + path);
  // These labels belong to the pages 0, 64 and 129: the first, one in the middle and the last.
  for (const char* label : {"\"u:1000\"", "\"u:1064\"", "\"u:1129\""})
    EXPECT_NE(labels.find(label), std::string::npos) << label;
}
