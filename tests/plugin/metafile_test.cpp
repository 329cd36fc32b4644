// Metafiles as a script inserts them.
#include <gtest/gtest.h>

#include <fstream>

#include "host/script.h"
#include "metafile/metafile_builder.h"
#include "support/pdf_check.h"

namespace {

using script::Value;

// Measures a metafile from a file and from memory, inserts it whole and in part, and checks the
// scaling in the content of the closed PDF. The rectangle that the measuring returns serves as the
// view: its right edge is moved from 200 to 50, so a quarter of the width is drawn. No handlers
// are given, so failures show in the results and exceptions.
TEST(ScriptMetafiles, AreMeasuredAndInsertedWholeOrInPart) {
  script::Host host(PLUGIN_LIBRARY, 2011.0);
  const std::string picture = emf_test::Metafile(200, 100).Text(10, 10, u"Chart").Bytes();
  const std::string input = TestFile("chart.emf"), output = TestFile("chart.pdf");
  std::ofstream(input, std::ios::binary) << picture;
  Value pdf = host.create("VaveraZuri");
  pdf.call("CreateNewPDF", script::file(output));
  pdf.call("Append");

  const Value view = pdf.call("GetLogMetafileSize", script::file(input));
  EXPECT_EQ(view.get("Right"), Value(200));
  EXPECT_EQ(pdf.call("GetLogMetafileSizeEx", script::string(picture, plugin::kBytes)).get("Bottom"),
            Value(100));
  view.set("Right", 50);
  EXPECT_TRUE(pdf.call("InsertMetafile", script::file(input), 0.0, 0.0, 0.0, 0.0).boolean());
  EXPECT_TRUE(
      pdf.call("InsertMetafileExtEx", script::string(picture, plugin::kBytes), view, 0.0, 300.0, 100.0, 0.0)
          .boolean());
  // Nil as the view is refused with false, while bytes that are no metafile throw.
  EXPECT_FALSE(pdf.call("InsertMetafileExt", script::file(input), Value(), 0.0, 0.0, 0.0, 0.0).boolean());
  EXPECT_THROW(pdf.call("GetLogMetafileSizeEx", "no metafile"), script::Exception);

  Value width = 0, height = 0;
  pdf.call("SetWMFDefExtent", 3, 4);
  pdf.call("GetWMFDefExtent", Value::variable(width), Value::variable(height));
  EXPECT_EQ(height, Value(4));

  pdf.call("EndPage");
  ASSERT_TRUE(pdf.call("CloseFile").boolean());
  EXPECT_TRUE(IsValidPdf(output));
  // The view of 50 is drawn 100 wide, a scale of 2. The height of 0 follows in proportion, 100 * 2
  // = 200, so the top is at 300 + 200 = 500, and -2 turns the metafile's downward axis.
  EXPECT_NE(ContentOf(output).find("2 0 0 -2 0 500 cm"), std::string::npos);
}

}  // namespace
