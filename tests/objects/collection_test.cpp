/*
 * Compares the exact entries written for a collection dictionary and a collection item. A helper
 * writes one object into a new frame and strips its wrapping, so the tests see only the bare
 * entries. An empty collection must give no entries, and an item value without a kind must make
 * writing fail.
 */
#include "objects/catalog/collection.h"

#include <gtest/gtest.h>

#include "foundation/errors.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using DEDIRO::TDualString;

namespace {

// The entries of the object that is written.
template <class Object>
std::string entriesOf(Object& object) {
  ObjectFrame frame;
  EXPECT_EQ(frame.Add(object), 0);
  const std::string text = frame.Text();
  // Ten characters go at each end: a one-digit object number with its "0 obj", a line end and
  // "<<", then ">>", a line end, "endobj" and a line end.
  return text.substr(10, text.size() - 20);
}

std::string sortOf(std::vector<TCollectionSort> keys) {
  CPDFCollection collection;
  collection.sortKeys = std::move(keys);
  return entriesOf(collection);
}

}  // namespace

TEST(Collection, WrittenForms) {
  CPDFCollection collection;
  EXPECT_EQ(entriesOf(collection), "");
  CPDFCollection tiles;
  tiles.view = civTile;
  EXPECT_EQ(entriesOf(tiles), "/View/T");

  CPDFCollection full;
  full.defaultFile = TDualString("a.txt");
  // Column 0 is written as /O 0 while an unset column writes nothing, and the field of unknown
  // kind 9 is left out whole.
  full.schema = {
      {.name = TDualString("Price"), .key = TPDFName("price"), .kind = cisCustomNumber},
      {.name = TDualString("Name"), .key = TPDFName("n"), .column = 0, .editable = true, .visible = false},
      {.name = TDualString("Unknown"), .key = TPDFName("u"), .kind = 9}};
  full.view = civHidden;
  EXPECT_EQ(entriesOf(full),
            "/D(a.txt)/Schema<</price<</Subtype/N/N(Price)>>"
            "/n<</Subtype/F/N(Name)/O 0/V false/E true>>>>/View/H");

  const TPDFName a("a"), b("b"), c("c");
  // One key gives a plain name, several give an array. /A appears once some key is descending and
  // then covers all keys.
  EXPECT_EQ(sortOf({{true, a}}), "/Sort<</S/a>>");
  EXPECT_EQ(sortOf({{false, a}}), "/Sort<</S/a/A false>>");
  EXPECT_EQ(sortOf({{true, a}, {true, b}}), "/Sort<</S[/a/b]>>");
  EXPECT_EQ(sortOf({{true, a}, {false, b}, {true, c}}), "/Sort<</S[/a/b/c]/A[true false true]>>");
}

TEST(Collection, ItemValues) {
  CPDFCollectionItem item;
  item.values = {
      {.key = TPDFName("n"), .number = 2.5, .kind = TCollectionValue::Number},
      {.key = TPDFName("t"), .text = TDualString("x"), .kind = TCollectionValue::Text},
      {.key = TPDFName("p"), .number = 3, .prefix = TDualString("USD "), .kind = TCollectionValue::Number}};
  EXPECT_EQ(entriesOf(item), "/n 2.5/t(x)/p<</D 3/P(USD )>>");

  item.values.emplace_back();
  ObjectFrame frame;
  CPDFCollectionItem unset;
  unset.values.emplace_back();
  EXPECT_EQ(frame.Add(unset), DEDIRO::kUnknownError);
}
