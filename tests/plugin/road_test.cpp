// The whole road: a script drives the loaded plug-in as its host would.
#include <gtest/gtest.h>

#include <filesystem>

#include "host/script.h"
#include "support/pdf_check.h"

namespace {

using script::Exception;
using script::file;
using script::Host;
using script::Value;

// TearDown runs after the locals of a test are gone but before the members are destroyed, so a
// count of living objects above zero means that a reference was kept somewhere. Objects a test
// creates therefore have to be locals.
class Road : public testing::Test {
 protected:
  // Its errors go into `errors`.
  Value makeDocument() {
    // The handler captures the fixture, so the messages of all documents a test makes this way
    // land in one list, in the order they occur.
    auto pdf = host.create("VaveraZuri", {{"Error", [this](auto& a) {
                                             errors.push_back(a[1].text());
                                             return 0;
                                           }}});
    pdf.call("SetUseSystemFonts", false);
    return pdf;
  }
  void TearDown() override { EXPECT_EQ(Host::living(), 0u) << "references that nobody released"; }

  Host host{PLUGIN_LIBRARY, 2011.0};
  std::vector<std::string> errors;
};

TEST_F(Road, drawsAPage) {
  const std::string path = TestFile("drawsAPage.pdf");
  auto pdf = makeDocument();
  EXPECT_EQ(pdf.call("CreateNewPDF", file(path)), true);
  EXPECT_EQ(pdf.call("Append"), true);
  EXPECT_GE(pdf.call("SetFont", "Helvetica", 0, 12.0, false, 2).integer(), 0);
  EXPECT_EQ(pdf.call("WriteText", 50.0, 780.0, "Hello"), true);
  EXPECT_EQ(pdf.call("Rectangle", 50, 700, 100, 20, host.constant("VaveraZuri", "kfmStroke")), true);
  EXPECT_GT(pdf.call("GetTextWidth", "Hello").number(), 20);
  EXPECT_EQ(pdf.call("EndPage"), true);
  EXPECT_EQ(pdf.call("CloseFile"), true);
  EXPECT_TRUE(errors.empty()) << errors.front();
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_TRUE(TextOf(path).starts_with("Hello"));
}

TEST_F(Road, takesColoursByTheirComponents) {
  auto pdf = makeDocument();
  pdf.call("CreateNewPDF", Value());
  pdf.call("Append");
  // Components keep their low eight bits: 300 - 256 = 44, which is the blue that the next line
  // expects. Red is in the lowest byte.
  EXPECT_EQ(pdf.call("SetFillColorEx", 10, 20, 300), true);
  EXPECT_EQ(pdf.call("GetFillColor"), 10 + (20 << 8) + (44 << 16));
  const uint8_t components[] = {1, 2, 3};
  EXPECT_EQ(pdf.call("SetStrokeColorEx", script::memory(components), 3), true);
  // The first byte in memory is the lowest one of the colour, so 1, 2, 3 reads as 0x030201.
  EXPECT_EQ(pdf.call("GetStrokeColor"), 0x030201);
  // Four components are claimed but the block has three bytes, so the call fails instead of
  // reading past its end.
  EXPECT_EQ(pdf.call("SetStrokeColorEx", script::memory(components), 4), false);
  // Too many or too few arguments give false without an error event; the list checked below holds
  // just the message of the call with four components.
  EXPECT_EQ(pdf.callWith("SetFillColorEx", script::Arguments(33, 1)), false);
  EXPECT_EQ(pdf.call("SetFillColorEx"), false);
  EXPECT_EQ(errors, std::vector<std::string>{"SetStrokeColorEx: Buffer length is shorter than expected!"});
}

TEST_F(Road, takesDashesFromMemory) {
  auto pdf = makeDocument();
  pdf.call("CreateNewPDF", Value());
  pdf.call("Append");
  // Two doubles make a block of 16 bytes, and the count passed later is in doubles, not bytes. A
  // count of 3 would need 24 bytes and is refused; so is -1, with the same message. Nil with a
  // count of 0 is accepted.
  const double lengths[] = {8, 4};
  const Value dash = script::memory({reinterpret_cast<const uint8_t*>(lengths), sizeof(lengths)});
  EXPECT_EQ(pdf.call("SetLineDashPatternEx", dash, 2, 0), true);
  EXPECT_EQ(pdf.call("SetLineDashPatternEx", Value(), 0, 0), true);
  EXPECT_TRUE(errors.empty());
  EXPECT_EQ(pdf.call("SetLineDashPatternEx", dash, 3, 0), false);
  EXPECT_EQ(pdf.call("SetLineDashPatternEx", dash, -1, 0), false);
  EXPECT_EQ(errors,
            std::vector<std::string>(2, "SetLineDashPatternEx: Buffer length is shorter than expected!"));
}

TEST_F(Road, givesADocumentInMemoryAsBytes) {
  auto pdf = makeDocument();
  pdf.call("CreateNewPDF", Value());
  pdf.call("Append");
  pdf.call("EndPage");
  pdf.call("CloseFile");
  // The document was created with nil for a file, so it stays in memory and is fetched after
  // CloseFile. The result has to be marked as raw bytes, or the host could take it for text.
  const Value buffer = pdf.call("GetBuffer");
  EXPECT_EQ(buffer.encoding(), plugin::kBytes);
  EXPECT_TRUE(buffer.bytes().starts_with("%PDF-"));
}

TEST_F(Road, reportsFailuresAndStaysUsable) {
  auto pdf = makeDocument();
  EXPECT_EQ(pdf.call("EndPage"), false);
  // A directory cannot be opened for writing, so this fails at once.
  EXPECT_EQ(pdf.call("CreateNewPDF", file(testing::TempDir())), false);
  // This device can be opened, but each write to it fails for lack of space. The failure therefore
  // shows when the document is written out, at CloseFile, and not at CreateNewPDF.
  pdf.call("CreateNewPDF", file("/dev/full"));
  pdf.call("Append");
  pdf.call("EndPage");
  EXPECT_EQ(pdf.call("CloseFile"), false);
  // An assertion that ends the test, because the next lines index into the list.
  ASSERT_EQ(errors.size(), 3u);
  EXPECT_TRUE(errors[0].starts_with("EndPage: ")) << errors[0];
  EXPECT_TRUE(errors[1].starts_with("CreateNewPDF: ")) << errors[1];
  EXPECT_TRUE(errors[2].starts_with("CloseFile: ")) << errors[2];

  // The same object, after three failures, must still produce a whole document.
  const std::string path = TestFile("afterwards.pdf");
  EXPECT_EQ(pdf.call("CreateNewPDF", file(path)), true);
  pdf.call("Append");
  pdf.call("EndPage");
  EXPECT_EQ(pdf.call("CloseFile"), true);
  EXPECT_TRUE(IsValidPdf(path));
}

TEST_F(Road, raisesExceptionsWithoutAnErrorHandler) {
  auto pdf = host.create("VaveraZuri");
  EXPECT_EQ(pdf.get("RaiseException"), true);
  EXPECT_EQ(pdf.get("RaiseErrorEvent"), false);
  try {
    pdf.call("EndPage");
    FAIL() << "no exception";
  } catch (const Exception& e) {
    EXPECT_EQ(e.className(), "VidudiErrorExceptionVeva");
    const std::string message = e.what();
    // The offsets fix the layout of the message: "Error " at 0, eight characters at 6, " of type "
    // at 14, eight more at 23, then ": EndPage: " at 31. Changing the width of either number
    // shifts what follows.
    EXPECT_EQ(message.substr(0, 6), "Error ");
    EXPECT_EQ(message.substr(14, 9), " of type ");
    EXPECT_EQ(message.substr(31, 11), ": EndPage: ");
  }

  // With exceptions off, the failure is told by the result, and the message can still be fetched.
  pdf.set("RaiseException", false);
  EXPECT_EQ(pdf.call("EndPage"), false);
  EXPECT_NE(pdf.call("GetErrorMessage").text(), "");
  pdf.set("RaiseErrorEvent", true);  // without a handler: neither event nor exception
  pdf.set("RaiseException", true);
  EXPECT_EQ(pdf.call("EndPage"), false);
}

TEST_F(Road, raisesProgress) {
  std::vector<Value> seen;
  // Both handlers append to the same list, so the comparison at the end also checks the order in
  // which the events arrive. InitProgress adds whatever arguments it gets, Progress just its
  // first.
  auto pdf = host.create("VaveraZuri",
                         {{"InitProgress", [&](auto& a) { seen.insert(seen.end(), a.begin(), a.end()); }},
                          {"Progress", [&](auto& a) {
                             seen.push_back(a[0]);
                             return 0;
                           }}});
  pdf.call("CreateNewPDF", file(TestFile("progress.pdf")));
  for (int page = 0; page < 2; ++page) {
    pdf.call("Append");
    pdf.call("EndPage");
  }
  pdf.call("CloseFile");
  EXPECT_EQ(Value(seen), script::list({1, 2, 1, 2}));
}

TEST_F(Road, aHandlerMayUseTheObjectOrDropIt) {
  // Declared before the object is made, because the handler captures the variable by reference and
  // both uses and clears it.
  Value pdf;
  int calls = 0;
  pdf = host.create("VaveraZuri", {{"Error", [&](auto&) {
                                      // The first error calls EndPage again from inside the
                                      // handler. That fails too and enters the handler a second
                                      // time, where the reference is dropped while both calls are
                                      // still running. Hence two calls, and the outer one must
                                      // still return its result.
                                      if (++calls == 1) pdf.call("EndPage");
                                      pdf = Value();
                                      return 0;
                                    }}});
  EXPECT_EQ(pdf.call("EndPage"), false);
  EXPECT_EQ(calls, 2);
  // The object may go only once the outer call has finished with it, but then it must really be
  // gone.
  EXPECT_EQ(Host::living(), 0u);

  // In the middle of writing: the document still calls back afterwards.
  pdf = host.create("VaveraZuri", {{"Progress", [&](auto&) { return pdf = Value(), 0; }}});
  const std::string path = TestFile("dropped.pdf");
  pdf.call("CreateNewPDF", file(path));
  // Several pages, so that writing goes on after the first Progress event has dropped the object.
  for (int page = 0; page < 3; ++page) {
    pdf.call("Append");
    pdf.call("EndPage");
  }
  EXPECT_EQ(pdf.call("CloseFile"), true);
  EXPECT_TRUE(IsValidPdf(path));
}

TEST_F(Road, aHandlersExceptionReachesTheCaller) {
  // The return type has to be written out: a lambda that only throws would be deduced to return
  // nothing.
  auto pdf = host.create("VaveraZuri", {{"Error", [&](auto&) -> int { throw std::domain_error("stop"); }}});
  EXPECT_THROW(pdf.call("EndPage"), std::domain_error);
  // A handler that returns text where the event wants a number is an error for the caller too.
  auto wrong = host.create("VaveraZuri", {{"Error", [&](auto&) { return "no number"; }}});
  EXPECT_THROW(wrong.call("EndPage"), std::invalid_argument);
}

TEST_F(Road, writesATraceLog) {
  const std::string path = TestFile("trace.txt");
  auto pdf = makeDocument();
  // Fails before there is a log, so it must not appear in it; the comparison with start would
  // notice.
  pdf.call("EndPage");
  pdf.set("TraceFile", file(path));
  pdf.set("TraceFile", file(TestFile("missing") + "/trace.txt"));  // cannot be made: the log stays
  pdf.call("SetPageWidth", 100.5);
  pdf.call("GetTextWidth", "Zoë");
  pdf.set("PageCoords", 1);
  EXPECT_EQ(pdf.get("PageCoords"), 1);
  EXPECT_EQ(pdf.get("TraceHandle"), Value());
  // Numbers are logged with six decimals, and text keeps its accented letters.
  const std::string start =
      "rbpdfSetPageWidth with value: 100.500000\n"
      "rbpdfGetTextWidthW with Text: Zoë\n";
  EXPECT_EQ(ReadFile(path).substr(0, start.size()), start);
  EXPECT_NE(ReadFile(path).find("\nMyTErrorProc with ErrCode: "), std::string::npos);
  // TraceHandle was read after PageCoords, yet PageCoords is the last line: reading the handle
  // leaves no trace.
  EXPECT_TRUE(ReadFile(path).ends_with("\nrbpdfSetPageCoords with value: 1\nrbpdfGetPageCoords\n"));

  // Naming the same file again starts it afresh, without the earlier lines.
  pdf.set("TraceFile", file(path));
  EXPECT_EQ(ReadFile(path), "");
  // Dropping the last reference destroys the document, which writes a single line of its own.
  pdf = Value();
  EXPECT_EQ(ReadFile(path), "PDFDestructor\n");
}

TEST_F(Road, namesFilesAsTheScriptDoes) {
  const std::string path = TestFile("Zoë.pdf");
  // Removes what an earlier run may have left, so that the first round really creates the file and
  // the second one overwrites it.
  std::filesystem::remove(path);
  auto pdf = makeDocument();
  for (int round = 0; round < 2; ++round) {  // a new file, then one that exists
    pdf.call("CreateNewPDF", file(path));
    // No page was appended: closing must give a valid file even then.
    pdf.call("CloseFile");
    EXPECT_TRUE(IsValidPdf(path));
  }
  EXPECT_TRUE(errors.empty());
}

TEST_F(Road, refusesFilesThatCannotBeMade) {
  auto pdf = makeDocument();
  EXPECT_EQ(pdf.call("CreateNewPDF", file(TestFile("missing") + "/out.pdf")), false);
  // A name of 300 letters is longer than the 255 bytes that common file systems allow.
  EXPECT_EQ(pdf.call("CreateNewPDF", file(TestFile(std::string(300, 'n')))), false);
  EXPECT_EQ(errors, std::vector<std::string>(2, "CreateNewPDF: Cannot open file!"));
  EXPECT_EQ(pdf.call("HaveOpenDoc"), false) << "a document in memory, which nobody asked for";
}

TEST_F(Road, refusesWrongNamesAndArguments) {
  auto pdf = makeDocument();
  EXPECT_THROW(pdf.call("AppendPage"), std::invalid_argument);
  EXPECT_THROW(pdf.call("Append", 1), std::invalid_argument);
  EXPECT_THROW(pdf.call("SetPageWidth", "100"), std::invalid_argument);
  EXPECT_THROW(pdf.call("CreateNewPDF", "out.pdf"), std::invalid_argument);
  EXPECT_THROW(pdf.get("Width"), std::invalid_argument);
  EXPECT_THROW(pdf.set("Handle", 0), std::invalid_argument);
  // A refused creation must also leave no object behind, which TearDown counts.
  EXPECT_THROW(host.create("Vavera"), std::invalid_argument);
  EXPECT_THROW(host.create("VaveraZuri", {{"Errors", [](auto&) { return 0; }}}), std::invalid_argument);
}

TEST_F(Road, hasItsConstants) {
  // The exact number is checked, so adding or removing a constant in the plug-in means changing it
  // here.
  EXPECT_EQ(host.definition("VaveraZuri").constants.count, 880);
  // The samples include negative values, both ends of the int range and a text, where a wrong
  // conversion would show.
  const std::pair<const char*, Value> constants[] = {
      {"kftTrueType", 1},
      {"kPDF_RED", 255},
      {"kNO_COLOR", -15},
      {"kPDF_MAX_INT", INT_MAX},
      {"kifImportAsPage", INT_MIN},
      {"kpvPDFA_2005", 14},
      {"khtSHA1", 1},
      {"kovNotSet", 4},
      {"kVIDUDI_VERSIONSTRING", "2.5.4.554"},
  };
  for (const auto& [name, value] : constants) EXPECT_EQ(host.constant("VaveraZuri", name), value) << name;
}

TEST_F(Road, hasItsSharedMethods) {
  // The cases sit where packing goes wrong. RGB cuts 256 to 0. CMYK puts its first component into
  // the top byte, RGB into the lowest. The second byte of a LAB colour is signed, so 0x80 gives
  // -128, while L is unsigned. A weight is shifted by 20 bits: 700 * 1048576 = 734003200; a width
  // by 8: 0x900 gives 9. IsWrongPwd is tried at both ends of its range, -0x400000B5 and
  // -0x400000B2, and one step beyond each.
  const std::tuple<const char*, script::Arguments, Value> calls[] = {
      {"RGB", {255, 0, 0}, 255},
      {"RGB", {256, 1, 2}, 0x020100},
      {"CMYK", {1, 2, 3, 4}, 0x01020304},
      {"AofLAB", {0x8000}, -128},
      {"LofLAB", {0xFF}, 255},
      {"CofCMYK", {0xFF020304}, 255},
      {"WeightToStyle", {700}, 734003200},
      {"WeightFromStyle", {734003200}, 700},
      {"WidthFromStyle", {0x900}, 9},
      {"IsWrongPwd", {-0x400000B2}, true},
      {"IsWrongPwd", {-0x400000B5}, true},
      {"IsWrongPwd", {-0x400000B6}, false},
      {"IsWrongPwd", {-0x400000B1}, false},
      {"GetVidudiVersion", {}, "2.5.4.554"},
  };
  for (const auto& [name, arguments, result] : calls)
    EXPECT_EQ(host.callSharedWith("VaveraZuri", name, arguments), result) << name;
}

TEST_F(Road, hasValueClasses) {
  auto matrix = host.create("VidudiMatrixVeva");
  EXPECT_EQ(matrix.get("a"), 0.0);
  matrix.call("Constructor", 1, 2, 3, 4, 5, 6);
  // Changed after construction, so the copy has to take the present value and not the one given to
  // the constructor.
  matrix.set("x", 7.5);
  auto copy = host.create("VidudiMatrixVeva");
  copy.call("Constructor", matrix);
  EXPECT_EQ(copy.get("d"), 4.0);
  EXPECT_EQ(copy.get("x"), 7.5);
  // The copying form accepts a matrix only; an object of another class is refused.
  EXPECT_THROW(copy.call("Constructor", host.create("VidudiRectVeva")), std::invalid_argument);
}

}  // namespace
