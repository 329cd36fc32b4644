/*
 * Writes tiny files through DocumentWriter into memory and compares their framing byte by byte.
 * writeFile makes the calls in the order they need: header, numbers, room for the first table,
 * objects, and last the tables with their trailers. The first table stands before its objects and
 * is filled in afterwards, so the output must allow going back. The expected entries are worked
 * out from where the objects are found in the finished file.
 */
#include "writer/document_writer.h"

#include <gtest/gtest.h>

#include "foundation/errors.h"
#include "objects/core/key_writer.h"

using namespace Vidudi;
using DEDIRO::CStream;

namespace {

// Three objects of the first section, one of the last; `left out` is not written.
int32_t writeFile(CStream& out, uint32_t leftOut, std::string_view comments = {}) {
  DocumentWriter writer(out, 0);
  writer.WriteHeader(4);
  writer.SetNumbers({.first = 2, .end = 5, .root = 2, .info = 3, .encrypt = 4});
  writer.ReserveFirstXRef();
  // Not in the order of the numbers, so that a table that merely followed the order of writing
  // would be noticed. A leftOut of 0 matches none, and all four are written.
  for (uint32_t number : {3, 1, 4, 2}) {
    if (number != leftOut) ObjectDict(writer, number).Int("/N", number);
  }
  return writer.WriteXRefAndTrailer("00FF", comments);
}

std::string textOf(const CStream& stream) {
  const auto bytes = stream.Contents();
  return {bytes.begin(), bytes.end()};
}

std::string entryOf(const std::string& file, uint32_t number) {
  // The search finds the line end before the object, hence the + 1: found at 135, the entry reads
  // 0000000136.
  const std::string digits = std::to_string(file.find("\r" + std::to_string(number) + " 0 obj") + 1);
  return std::string(10 - digits.size(), '0') + digits + " 00000 n\r\n";
}

}  // namespace

TEST(DocumentWriter, FramesTheObjects) {
  CStream out(128);
  ASSERT_EQ(writeFile(out, 0, "%comment\r\n"), 0);
  const std::string file = textOf(out);
  const std::string first =
      "xref\r2 3\r" + entryOf(file, 2) + entryOf(file, 3) + entryOf(file, 4) + "trailer\r<</Size 5";
  const std::string last = "xref\r0 2\r0000000000 65535 f\r\n" + entryOf(file, 1) +
                           "trailer\r<</Size 2/ID[<00FF><00FF>]>>\rstartxref\r16\r%%EOF\r%comment\r\n";
  // The header takes 16 bytes: 8 for the version, a line end, the percent sign with four bytes,
  // and two more line ends. The first table starts right there, and the last startxref points to
  // it.
  EXPECT_EQ(file.substr(16, first.size()), first);
  EXPECT_EQ(file.substr(file.size() - last.size()), last);
  const std::string trailer = "/Root 2 0 R/Info 3 0 R/Prev " + std::to_string(file.size() - last.size()) +
                              "/Encrypt 4 0 R/ID[<00FF><00FF>]>>\rstartxref\r0\r%%EOF  ";
  EXPECT_NE(file.find(trailer), std::string::npos);
}

TEST(DocumentWriter, ListsANumberWithoutAnObjectAsFree) {
  CStream out(128);
  ASSERT_EQ(writeFile(out, 3), 0);
  const std::string file = textOf(out);
  EXPECT_NE(file.find(entryOf(file, 2) + "0000000000 65535 f\r\n" + entryOf(file, 4)), std::string::npos);
}

TEST(DocumentWriter, Versions) {
  struct Case {
    int32_t version;
    const char* header;
  };
  for (const Case& c :
       {Case{0, "%PDF-1.0"}, {7, "%PDF-1.7"}, {12, "%PDF-1.3"}, {14, "%PDF-1.4"}, {20, "%PDF-1.4"}}) {
    CStream out(128);
    EXPECT_EQ(DocumentWriter(out, 0).WriteHeader(c.version), 0);
    EXPECT_EQ(textOf(out), std::string(c.header) + "\r%\xE2\xE3\xCF\xD3\r\n");
  }
}

TEST(DocumentWriter, Failures) {
  // The end is exclusive: 2 to 5 announces 2, 3 and 4.
  for (uint32_t number : {1, 5}) {  // written before, and never announced
    CStream out(128);
    DocumentWriter writer(out, 0);
    writer.WriteHeader(4);
    writer.SetNumbers({.first = 2, .end = 5});
    writer.BeginObj(1);
    EXPECT_THROW(writer.BeginObj(number), DEDIRO::CDrvException);
  }
  // A pipe takes everything, but nothing can be filled in afterwards.
  const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen("cat >/dev/null", "w"), pclose);
  // Declared after the pipe, so the stream is gone before the pipe is closed.
  CStream out;
  out.SetFile(pipe.get());
  EXPECT_EQ(writeFile(out, 0), DEDIRO::kCannotWriteFile);
}
