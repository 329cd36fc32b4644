/*
 * Checks how page destinations are written, whether another program finds named ones, and how
 * dates carry their time zone. The first test compares exact text, the second saves a document
 * with a name tree and reads it with pdfinfo, and the third switches the time zone of the process
 * and restores it.
 */
#include "objects/navigation/destination.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

#include "objects/core/name_tree.h"
#include "objects/core/pdf_date.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

TEST(Destination, WrittenForm) {
  struct Case {
    CPDFDestination destination;
    const char* text;
  };
  // A zero operand becomes null except in FitR, where it is a real coordinate. The single-operand
  // kinds use the first value, kind 8 is treated as XYZ, and a page index outside the list is
  // written as a plain number.
  const Case cases[] = {
      {{0, {10, 20.5, 0, 7}, dtXY_Zoom}, "/D[3 0 R/XYZ 10 20.5 null]"},
      {{0, {1, 2, 3, 4}, dtFit}, "/D[3 0 R/Fit]"},
      {{0, {0, 2, 3, 4}, dtFitH_Top}, "/D[3 0 R/FitH null]"},
      {{0, {1, 2, 3, 4}, dtFitV_Left}, "/D[3 0 R/FitV 1]"},
      {{0, {0, 0, 30, 40}, dtFit_Rect}, "/D[3 0 R/FitR 0 0 30 40]"},  // at the origin
      {{0, {1, 2, 3, 4}, dtFitB}, "/D[3 0 R/FitB]"},
      {{0, {1, 2, 3, 4}, dtFitBH_Top}, "/D[3 0 R/FitBH 1]"},
      {{0, {1, 2, 3, 4}, dtFitBV_Left}, "/D[3 0 R/FitBV 1]"},
      {{0, {1, 2, 3, 4}, 8}, "/D[3 0 R/XYZ 1 2 3]"},
      {{1, {}, dtFit}, "/D[1/Fit]"},  // no such page
      {{-1, {}, dtFit}, "/D[-1/Fit]"},
  };
  ObjectFrame frame;
  frame.pageNumbers = {ObjectFrame::kPage};
  for (const Case& c : cases) {
    KeyWriter keys(frame);
    c.destination.Write("/D", keys);
    EXPECT_EQ(frame.Text(), c.text);
  }
}

TEST(Destination, AnotherReaderFindsThemByName) {
  ObjectFrame frame;
  frame.pageNumbers = {ObjectFrame::kPage};
  std::vector<std::unique_ptr<CPDFNamedDest>> list;
  for (const char16_t* name : {u"summary", u"introduction", u"\u0142"}) {
    auto& added = *list.emplace_back(std::make_unique<CPDFNamedDest>());
    added.name.AssignUnicode(name);
    added.values = {10, 150, 0};
  }
  // A name tree is searched by order, so the names must be sorted before the nodes are built.
  sortByName(
      list, [](auto& entry) -> auto& { return entry->name; });
  NameTree tree;
  // The nodes take their numbers first and the entries follow. WriteNames comes last because it
  // needs the entries' numbers.
  frame.next = tree.NumberNodes(list.size(), frame.next);
  for (auto& entry : list) EXPECT_EQ(frame.Add(*entry), 0);
  tree.WriteNames(
      frame, [&](size_t i) -> auto& { return list[i]->name; },
      [&](size_t i) { return list[i]->GetNumber(); });
  const std::string path = TestFile("destinations.pdf");
  ASSERT_TRUE(frame.Save(path, {.catalog = "/Names<</Dests " + ObjectFrame::Ref(tree.GetRoot()) + ">>"}));
  EXPECT_TRUE(IsValidPdf(path));
  const std::string found = OutputOf("pdfinfo -dests " + path);
  for (const char* name : {"\"summary\"", "\"introduction\"", "\"\u0142\"", "XYZ   10  150 null"}) {
    EXPECT_NE(found.find(name), std::string::npos) << name << " in:\n" << found;
  }
}

TEST(PdfDate, TellsTheZone) {
  const char* zone = std::getenv("TZ");
  // Copied because setenv may invalidate the pointer; afterwards the pointer only tells whether TZ
  // was set.
  const std::string before = zone ? zone : "";
  struct Case {
    const char* zone;
    const char* date;
  };
  // The sign in TZ is reversed: EAST-5:30 is ahead of UTC, so 12:00 becomes 17:30.
  for (const Case& c : {Case{"UTC0", "D:20240131120000Z"},
                        {"EAST-5:30", "D:20240131173000+05'30'"},
                        {"WEST3:30", "D:20240131083000-03'30'"}}) {
    setenv("TZ", c.zone, 1);
    tzset();
    EXPECT_EQ(FormatPDFDate(1706702400), c.date);
  }
  zone ? setenv("TZ", before.c_str(), 1) : unsetenv("TZ");
  tzset();
}
