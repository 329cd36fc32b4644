/*
 * Builds a nested dictionary by hand, checks its exact text and has the saved document validated.
 */
#include "objects/core/data_objects.h"

#include <gtest/gtest.h>

#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

template <class T, class... Arguments>
static std::unique_ptr<CPDFDataBase> make(Arguments... arguments) {
  return std::make_unique<T>(arguments...);
}

TEST(DataObjects, AreWrittenWithoutSeparators) {
  CPDFDataDictionary dictionary;
  auto& items = dictionary.items;
  // The list is flat: keys and values alternate, so an item left out would shift all later pairs.
  items.push_back(make<CPDFDataName>(TPDFName("Type")));
  items.push_back(make<CPDFDataName>(TPDFName("Foo")));
  items.push_back(make<CPDFDataName>(TPDFName("Values")));
  auto array = std::make_unique<CPDFDataArray>();
  array->items.push_back(make<CPDFDataNumber>(3));
  array->items.push_back(make<CPDFDataNumber>(0.5));
  // This is 2^24 + 1, which a float cannot hold, so it checks that numbers keep double precision.
  array->items.push_back(make<CPDFDataNumber>(16777217));
  array->items.push_back(make<CPDFDataBool>(false));
  array->items.push_back(make<CPDFDataNull>());
  array->items.push_back(make<CPDFDataString>(DEDIRO::TDualString("a(b", true)));
  array->items.push_back(std::make_unique<CPDFDataArray>());
  items.push_back(std::move(array));

  ObjectFrame frame;
  const uint32_t number = frame.next++;
  frame.BeginObjRaw(number);
  // Discards the object header, so that the next Text returns the dictionary alone.
  frame.Text();
  dictionary.Write(frame);
  EXPECT_EQ(frame.Text(), "<</Type/Foo/Values[ 3 0.5 16777217 false null(a\\(b)[]]>>");
  frame.EndObjRaw();

  const std::string path = TestFile("data_objects.pdf");
  ASSERT_TRUE(frame.Save(path, {.page = "/PieceInfo " + ObjectFrame::Ref(number)}));
  EXPECT_TRUE(IsValidPdf(path));
}
