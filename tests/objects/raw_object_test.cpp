/*
 * Builds imported objects out of text, references, page numbers, strings and stream data, and
 * compares what comes out as PDF syntax. Two tests write a single value into a frame that knows
 * two pages, so no file is needed. The stream test adds a root object to a frame, which numbers
 * the objects behind it, then saves a file and lets qpdf decode the data.
 */
#include "objects/core/raw_object.h"

#include <gtest/gtest.h>

#include "objects/core/object_tree.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

// Knows two pages.
struct PagedFrame : ObjectFrame {
  // Page index 0 stands for object 3 and index 1 for object 4.
  PagedFrame() { pageNumbers = {3, 4}; }
};

std::string value(const TImportRef& object) {
  PagedFrame frame;
  object.WriteValue(frame);
  return frame.Text();
}

}  // namespace

TEST(RawObject, TextIsCompacted) {
  const struct {
    const char* text;
    const char* expected;
  } cases[] = {
      {"<<  /A   12\r\n  /B [ 1   -2 .5 true ]  >>", "<</A 12/B[1 -2 .5 true]>>"},
      {"<</A 1 % a comment\n/B 2>>", "<</A 1/B 2>>"},
      {"[ /Name 5 /X#20Y << >> ]", "[/Name 5/X#20Y<<>>]"},
      {"[(a  % (b)) <41 4>]", "[(a  % \\(b\\))(A@)]"},
      {"[/ 12 / /A]", "[/ 12//A]"},  // empty names
      {"42 ", "42"},
      {"", "null"},
      {"<</Broken (", "<</Broken()"},
  };
  // An unfinished hex string is padded with 0: <41 4> has the bytes 0x41 and 0x40 and becomes
  // (A@). An open string gets its closing bracket, and an object without text becomes null.
  for (const auto& c : cases) {
    TImportRef object;
    object.AddText(c.text);
    EXPECT_EQ(value(object), c.expected);
  }
}

TEST(RawObject, References) {
  TImportRef other, object;
  other.SetNumber(9);
  object.AddText("[");
  object.AddReference(1).reference = &other;
  object.AddText(" ");
  object.AddReference(2).reference = &other;
  object.AddPage(0);
  object.AddPage(7);
  // A reference without a target is written as null. Page 7 is unknown to the frame, so its bare
  // index 7 stands before it.
  object.AddReference(3);  // could not be imported
  object.AddString("a(");
  object.AddText("/Dest[");
  object.AddPage(1);
  object.AddText("/Fit]]");
  EXPECT_EQ(value(object), "[9 0 R 9 0 R 3 0 R 7 null(a\\()/Dest[4 0 R/Fit]]");
}

// The data goes through as it is; only the length is written anew.
TEST(RawObject, Stream) {
  TImportRef stream, length, root;
  length.AddText("20");
  stream.AddText("<</Type/Foo/Other[<</Length 3>>]/Length ");
  stream.AddReference(1).reference = &length;
  // Here /Length is the value of /Kind and must stay, while the key /Length and its reference are
  // dropped. The stale 20 gives way to 12, the size of the data with its line end.
  stream.AddText("/Filter/ASCIIHexDecode/Kind/Length/Next");
  stream.AddReference(2).reference = &root;  // a circle
  stream.AddText(">>");
  const std::string data = "48656C6C6F>\n";
  stream.AddStream(DEDIRO::Bytes(std::span(reinterpret_cast<const uint8_t*>(data.data()), data.size())));
  root.AddText("<</Stream");
  root.AddReference(3).reference = &stream;
  root.AddText(">>");

  ObjectFrame frame;
  // The data has a filter already, so its raw bytes must come out unchanged even with a
  // compression level set.
  frame.compressLevel = 1;
  ASSERT_EQ(frame.Add(root), 0);
  const std::string path = TestFile("raw.pdf");
  ASSERT_TRUE(frame.Save(path, {.page = "/PieceInfo " + ObjectFrame::Ref(root)}));
  EXPECT_TRUE(IsValidPdf(path));
  const std::string show = "qpdf '" + path + "' --show-object=" + std::to_string(stream.GetNumber());
  EXPECT_EQ(OutputOf(show + " --filtered-stream-data"), "Hello");
  EXPECT_EQ(OutputOf(show + " --raw-stream-data"), data);
  EXPECT_NE(
      frame.Text().find("/Other[<</Length 3>>]/Filter/ASCIIHexDecode/Kind/Length/Next 5 0 R/Length 12>>"),
      std::string::npos);
}
