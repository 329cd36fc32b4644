// A document's life: created, filled, written; and what happens when something is wrong.
#include <filesystem>
#include <fstream>

#include "support/engine.h"
#include "support/pdf_check.h"

namespace {

// Needs an open document without an open page. Page n carries the text "page n", which the tests
// read back. A failed ASSERT only leaves this helper, and the calling test goes on.
void addPages(IPDF* pdf, int count) {
  for (int i = 0; i < count; ++i) {
    ASSERT_TRUE(rbpdfAppend(pdf));
    ASSERT_GE(rbpdfSetFontA(pdf, "Helvetica", 0, 12, false, 2), 0);
    const std::string text = "page " + std::to_string(i + 1);
    ASSERT_TRUE(rbpdfWriteTextA(pdf, 50, 700, text.c_str(), static_cast<uint32_t>(text.size())));
    ASSERT_TRUE(rbpdfEndPage(pdf));
  }
}

TEST(Document, WithoutPagesGetsAnEmptyOne) {
  Engine pdf;
  const std::string path = TestFile("empty.pdf");
  ASSERT_TRUE(rbpdfCreateNewPDFWfile(pdf, path.c_str()));
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_TRUE(IsValidPdf(path));
  // The size is that of A4 in points. The blanks belong to the column layout of pdfinfo and must
  // match exactly.
  EXPECT_NE(OutputOf("pdfinfo '" + path + "'").find("Page size:       595 x 842"), std::string::npos);
  EXPECT_FALSE(rbpdfHaveOpenDoc(pdf));
}

class PageTree : public testing::TestWithParam<int> {};
TEST_P(PageTree, KeepsTheOrderOfThePages) {
  Engine pdf;
  const std::string path = TestFile("pages.pdf");
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  addPages(pdf, GetParam());
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_TRUE(IsValidPdf(path));
  std::string expected;
  // The extracted text ends each page with a form feed. Blanks are removed from both sides, so
  // "page 1" is compared as "page1" and the spacing chosen by the extractor does not matter.
  for (int i = 1; i <= GetParam(); ++i) expected += "page " + std::to_string(i) + "\n\f";
  std::string text = TextOf(path);
  std::erase(text, ' ');
  std::erase(expected, ' ');
  EXPECT_EQ(text, expected);
}
// The counts lie on both sides of 10 and of 100, with a single page and a thousand as the ends.
INSTANTIATE_TEST_SUITE_P(Counts, PageTree, testing::Values(1, 10, 11, 100, 101, 1000));

TEST(Document, InMemoryStaysUntilItIsFreed) {
  Engine pdf;
  const std::string path = TestFile("memory.pdf");
  // An empty name keeps the document in memory instead of writing a file.
  ASSERT_TRUE(rbpdfCreateNewPDFWfile(pdf, ""));
  addPages(pdf, 2);
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  uint32_t size = 0;
  const char* data = rbpdfGetBuffer(pdf, &size);
  ASSERT_NE(data, nullptr);
  FILE* file = std::fopen(path.c_str(), "wb");
  std::fwrite(data, 1, size, file);
  std::fclose(file);
  EXPECT_TRUE(IsValidPdf(path));
  // The closed document takes no more pages and cannot be closed twice, but these failures must
  // not move or release its buffer.
  EXPECT_FALSE(rbpdfAppend(pdf));
  EXPECT_FALSE(rbpdfCloseFile(pdf));
  EXPECT_EQ(rbpdfGetBuffer(pdf, &size), data);
  // Ends the life of the buffer, so data must not be used after this.
  EXPECT_TRUE(rbpdfFreePDF(pdf));
  EXPECT_EQ(rbpdfGetBuffer(pdf, &size), nullptr);
}

// Each of these is told to the caller, and the instance then makes a good document.
struct Fault {
  const char* name;
  // A plain function pointer, so the lambdas below cannot capture anything. It returns the result
  // of the call that fails, which is 0.
  int32_t (*provoke)(IPDF*);
  const char* message;
};
class Faults : public testing::TestWithParam<Fault> {};
TEST_P(Faults, AreReportedAndLeaveTheInstanceUsable) {
  Engine pdf;
  EXPECT_EQ(GetParam().provoke(pdf), 0);
  // Compares everything reported so far, so the calls that lead up to the fault must succeed
  // without a message.
  EXPECT_EQ(pdf.TakeErrors(), std::string(GetParam().message) + "\n");

  // Some faults leave a document open, as SecondDocument does. Without this the next creation
  // would fail for that reason.
  rbpdfFreePDF(pdf);
  const std::string path = TestFile("after.pdf");
  ASSERT_TRUE(rbpdfCreateNewPDFWfile(pdf, path.c_str()));
  addPages(pdf, 1);
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_TRUE(IsValidPdf(path));
}
// /dev/full can be opened but refuses every write for lack of space, so that fault shows only when
// the file is closed. The last argument names each test after its fault.
INSTANTIATE_TEST_SUITE_P(
    All, Faults,
    testing::Values(Fault{"FullDisk",
                          [](IPDF* pdf) {
                            rbpdfCreateNewPDFWfile(pdf, "/dev/full");
                            return rbpdfCloseFile(pdf);
                          },
                          "CloseFile: Cannot write data to output file!"},
                    Fault{"FolderAsTarget", [](IPDF* pdf) { return rbpdfCreateNewPDFWfile(pdf, "/tmp"); },
                          "CreateNewPDF: Cannot open file!"},
                    Fault{"NoDocument", [](IPDF* pdf) { return rbpdfAppend(pdf); },
                          "Append: No open pdf file -> You must first call CreateNewPDF()!"},
                    Fault{"NoPage",
                          [](IPDF* pdf) {
                            rbpdfCreateNewPDFWfile(pdf, "");
                            return rbpdfLineTo(pdf, 1, 1);
                          },
                          "LineTo: No open page!"},
                    Fault{"CloseWithOpenPage",
                          [](IPDF* pdf) {
                            rbpdfCreateNewPDFWfile(pdf, "");
                            rbpdfAppend(pdf);
                            return rbpdfCloseFile(pdf);
                          },
                          "CloseFile: Open page detected!\nCall EndPage before this method!"},
                    Fault{"SecondDocument",
                          [](IPDF* pdf) {
                            rbpdfCreateNewPDFWfile(pdf, "");
                            return rbpdfCreateNewPDFWfile(pdf, "");
                          },
                          "CreateNewPDF: Cannot open PDF file!"}),
    [](const auto& info) { return info.param.name; });

// The callback discards the document, or the whole instance, while the failing operation still works on it.
TEST(Callbacks, MayDiscardTheDocumentOfTheRunningOperation) {
  IPDF* pdf = rbpdfCreateInstance();
  // The instance is its own user data, which is how a handler without captures reaches it.
  // Returning 0 asks the operation to go on, although its document is gone by then.
  rbpdfSetOnErrorProc(pdf, pdf, [](const void* data, int32_t, const char*, int32_t) -> int32_t {
    IPDF* self = static_cast<IPDF*>(const_cast<void*>(data));
    rbpdfFreePDF(self);
    EXPECT_FALSE(rbpdfHaveOpenDoc(self));
    EXPECT_FALSE(rbpdfAppend(self));
    return 0;
  });
  rbpdfCreateNewPDFWfile(pdf, "");
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Helvetica", 0, 12, false, 2);
  rbpdfMoveTo(pdf, 1, 1);
  rbpdfLineTo(pdf, 2, 2);
  EXPECT_FALSE(rbpdfWriteTextA(pdf, 1, 1, "text", 4));  // an open path
  // Succeeds only because the handler has discarded the first document.
  EXPECT_TRUE(rbpdfCreateNewPDFWfile(pdf, ""));
  rbpdfSetOnErrorProc(pdf, pdf, [](const void* data, int32_t, const char*, int32_t) {
    return rbpdfDeleteInstance(static_cast<IPDF*>(const_cast<void*>(data)));
  });
  // No page is open, so this fails and the handler deletes the instance. The pointer is invalid
  // from here on, and there is no further delete.
  EXPECT_FALSE(rbpdfEndPage(pdf));
}

TEST(Callbacks, MayEndThePageOfTheRunningOperation) {
  const auto runWithOpenPath = [](auto operation) {
    Engine pdf;
    rbpdfSetOnErrorProc(pdf, static_cast<IPDF*>(pdf), [](const void* data, int32_t, const char*, int32_t) {
      IPDF* self = static_cast<IPDF*>(const_cast<void*>(data));
      // Removes the handler first, so that errors of the calls below do not enter it again.
      rbpdfSetOnErrorProc(self, nullptr, nullptr);
      rbpdfEndPage(self);  // unless the operation has ended it
      // Answers 0, which means go on, if the new page could be opened.
      return int32_t{rbpdfAppend(self) == 0};
    });
    rbpdfCreateNewPDFWfile(pdf, "");
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Helvetica", 0, 12, false, 2);
    rbpdfMoveTo(pdf, 1, 1);
    rbpdfLineTo(pdf, 2, 2);
    const int32_t result = operation(pdf);
    // The page of the test and that of the handler. Had the operation closed the second one by
    // mistake, the EndPage below would fail.
    EXPECT_EQ(rbpdfGetPageCount(pdf), 2);
    EXPECT_TRUE(rbpdfEndPage(pdf)) << "the page of the callback stays open";
    return result;
  };
  EXPECT_TRUE(runWithOpenPath([](IPDF* pdf) { return rbpdfEndPage(pdf); }));
  EXPECT_TRUE(runWithOpenPath([](IPDF* pdf) { return rbpdfWriteTextA(pdf, 1, 1, "text", 4); }));
}

// The handler of an error goes on with a document of its own, which is there when the failed operation
// returns.
class NextDocument : public testing::TestWithParam<const char*> {};
TEST_P(NextDocument, MayBeStartedByTheErrorHandler) {
  IPDF* pdf = rbpdfCreateInstance();
  rbpdfSetOnErrorProc(pdf, pdf, [](const void* data, int32_t, const char*, int32_t type) -> int32_t {
    IPDF* self = static_cast<IPDF*>(const_cast<void*>(data));
    // After a fatal error the old document is already gone and a new one can be created at once.
    // After others it is still open and has to be freed first.
    const bool isFatal = type == 0x20000000;
    if (!isFatal) rbpdfFreePDF(self);
    EXPECT_TRUE(rbpdfCreateNewPDFWfile(self, ""));
    EXPECT_EQ(rbpdfGetPageCount(self), 0);
    EXPECT_TRUE(rbpdfAppend(self));
    EXPECT_TRUE(rbpdfRectangle(self, 10, 10, 50, 50, 3));
    return isFatal;
  });
  // With an empty name the error comes from a path left open at EndPage, with /dev/full from
  // CloseFile. The first document has two pages by then, so a count of 1 below can only belong to
  // the new one.
  rbpdfCreateNewPDFWfile(pdf, GetParam());
  rbpdfAppend(pdf);
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  rbpdfMoveTo(pdf, 1, 1);
  rbpdfLineTo(pdf, 2, 2);
  rbpdfStrokePath(pdf);
  if (*GetParam()) {
    rbpdfEndPage(pdf);
    EXPECT_FALSE(rbpdfCloseFile(pdf));  // a full disk
  } else {
    rbpdfMoveTo(pdf, 1, 1);
    rbpdfLineTo(pdf, 2, 2);
    EXPECT_FALSE(rbpdfEndPage(pdf));  // an open path
  }
  // Without this, a further error would make the handler start yet another document.
  rbpdfSetOnErrorProc(pdf, nullptr, nullptr);
  EXPECT_EQ(rbpdfGetErrorMessage(pdf), nullptr);
  EXPECT_EQ(rbpdfGetPageCount(pdf), 1);
  EXPECT_TRUE(rbpdfEndPage(pdf));
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  uint32_t size = 0;
  // The new document lives in memory, even where the first one went to the full disk.
  EXPECT_NE(rbpdfGetBuffer(pdf, &size), nullptr);
  rbpdfDeleteInstance(pdf);
}
INSTANTIATE_TEST_SUITE_P(Callbacks, NextDocument, testing::Values("", "/dev/full"));

TEST(Callbacks, EndWithTheInstance) {
  struct Watch {
    IPDF* pdf = rbpdfCreateInstance();
    int calls = 0;
  } watch;
  rbpdfSetProgressProc(watch.pdf, &watch, nullptr, [](const void* data, int32_t) -> int32_t {
    auto* watch = static_cast<Watch*>(const_cast<void*>(data));
    ++watch->calls;
    // A successful delete gives 0 here, which would mean go on. The writing must stop all the
    // same, after one call instead of one for each of the three pages.
    return rbpdfDeleteInstance(watch->pdf) == 0;
  });
  rbpdfCreateNewPDFWfile(watch.pdf, "");
  addPages(watch.pdf, 3);
  EXPECT_FALSE(rbpdfCloseFile(watch.pdf));
  EXPECT_EQ(watch.calls, 1);
}

TEST(Callbacks, OnlyAskWhileTheDocumentIsWritten) {
  // Static, like self below, because the handler is a plain function and can only reach what needs
  // no capture.
  static const std::string picture = TestFile("picture.pgm");
  std::ofstream(picture) << "P5 2 2 255\nabcd";
  Engine pdf;
  static IPDF* self;
  self = pdf;
  rbpdfSetProgressProc(pdf, nullptr, nullptr, [](const void*, int32_t) -> int32_t {
    // Calls that would change the document are refused while it is written. Those that only read,
    // such as the page count or the resolution of another file, still answer.
    EXPECT_FALSE(rbpdfAppend(self));
    EXPECT_FALSE(rbpdfCloseFile(self));
    EXPECT_LT(rbpdfAddBookmarkA(self, "Late", -1, 1, false), 0);
    EXPECT_EQ(rbpdfGetPageCount(self), 1);
    int32_t x = 0, y = 0;
    EXPECT_TRUE(rbpdfReadImageResolutionfile(self, picture.c_str(), 1, &x, &y));
    EXPECT_EQ(rbpdfFindBookmarkA(self, 0, "Title"), -1);
    Vidudi::TPDFSigParms signature{};
    EXPECT_FALSE(rbpdfCloseAndSignFileExt(self, &signature)) << "this one gets more than its name says";
    return 0;
  });
  const std::string path = TestFile("written.pdf");
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  addPages(pdf, 1);
  EXPECT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_TRUE(IsValidPdf(path));
}

TEST(Callbacks, OfProgressCancelTheWriting) {
  Engine pdf;
  // Any answer but 0 cancels, here at the second of three pages.
  rbpdfSetProgressProc(pdf, nullptr, nullptr, [](const void*, int32_t page) -> int32_t { return page == 2; });
  rbpdfCreateNewPDFWfile(pdf, "");
  addPages(pdf, 3);
  EXPECT_FALSE(rbpdfCloseFile(pdf));
  EXPECT_EQ(pdf.TakeErrors(), "CloseFile: Operation canceled!\n");
}

TEST(SwapFile, OfARefusedFolderChangesNothing) {
  Engine pdf;
  EXPECT_FALSE(rbpdfSetUseSwapFileExfile(pdf, true, 100, "/no/such/folder"));
  EXPECT_NE(pdf.TakeErrors(), "");
  // The refused setting must not stay half in force: a document in memory still works.
  EXPECT_TRUE(rbpdfCreateNewPDFWfile(pdf, ""));
  EXPECT_TRUE(rbpdfCloseFile(pdf));
}

TEST(Document, TellsWhenMemoryRunsOutWhileItIsWritten) {
  Engine pdf;
  // The exception must not leave the library but come back as an error. The handler is called
  // although no page was added, as an empty one is written then.
  rbpdfSetProgressProc(pdf, nullptr, nullptr,
                       [](const void*, int32_t) -> int32_t { throw std::bad_alloc(); });
  rbpdfCreateNewPDFWfile(pdf, "");
  EXPECT_FALSE(rbpdfCloseFile(pdf));
  EXPECT_EQ(pdf.TakeErrors(), "CloseFile: Out of memory!\n");
}

TEST(ErrorMode, MakesErrorsDiscardTheDocument) {
  Engine pdf;
  rbpdfCreateNewPDFWfile(pdf, "");
  EXPECT_FALSE(rbpdfEndPage(pdf));
  EXPECT_TRUE(rbpdfHaveOpenDoc(pdf));
  // The same call fails before and after this line. Only the second failure discards the document,
  // and its message can still be read afterwards.
  rbpdfSetErrorMode(pdf, 1);  // syntax errors
  EXPECT_FALSE(rbpdfEndPage(pdf));
  EXPECT_FALSE(rbpdfHaveOpenDoc(pdf));
  EXPECT_STREQ(rbpdfGetErrorMessage(pdf), "No open page!");
}

TEST(NoInstance, EveryFunctionAnswersZero) {
  // One sample for each kind of result: an integer, a floating point number and a pointer.
  EXPECT_EQ(rbpdfDeleteInstance(nullptr), 0);
  EXPECT_EQ(rbpdfAppend(nullptr), 0);
  EXPECT_EQ(rbpdfGetPageWidth(nullptr), 0.0);
  EXPECT_EQ(rbpdfGetErrorMessage(nullptr), nullptr);
}

}  // namespace
