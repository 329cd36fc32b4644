/*
 * Checks that page contents survive being moved to a shared swap file and back. Pages are given
 * the same TSwapFile, SwapOutContent hands their content over, and LoadContent brings it back
 * before it is read or continued. The swap file also counts the bytes that pages have handed over
 * but that stay in memory, up to the limit given to Create. The tests cover this count, a write
 * that fails halfway and a page without a swap file.
 */
#include "objects/page/page_swap.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "objects/page/page.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

// Needs the content in memory, so a page that was swapped out has to be loaded first.
std::string textOf(const DEDIRO::CStream& stream) {
  const auto bytes = stream.Contents();
  return std::string(bytes.begin(), bytes.end());
}

}  // namespace

TEST(PageSwap, ContentsComeBackByteForByte) {
  TSwapFile swap;
  ASSERT_EQ(swap.Create(testing::TempDir().c_str(), 1500), 0);
  std::vector<std::unique_ptr<CPDFPage>> pages;
  std::vector<std::string> texts;
  for (int i = 0; i < 20; ++i) {
    pages.push_back(std::make_unique<CPDFPage>());
    texts.push_back("% " + std::string(static_cast<size_t>(700 + i), static_cast<char>('a' + i)) + "\n");
    pages[i]->SetSwapFile(&swap);
    pages[i]->content.Write(texts[i]);
    ASSERT_EQ(pages[i]->SwapOutContent(), 0);
    // The texts are 703, 704, 705 bytes long and so on. The first two make 1407 and fit into the
    // limit of 1500; the third would make 2112, so from index 2 on the contents go to the file.
    EXPECT_EQ(pages[i]->content.swapped.IsSwappedOut(), i >= 2);
  }
  const int64_t inMemory = std::ssize(texts[0]) + std::ssize(texts[1]);
  EXPECT_EQ(swap.GetBytesInMemory(), inMemory);

  // A page is continued while others lie behind it in the file.
  ASSERT_EQ(pages[3]->LoadContent(), 0);
  pages[3]->content.Write("more");
  texts[3] += "more";
  ASSERT_EQ(pages[3]->SwapOutContent(), 0);
  // What counts once is given back once.
  ASSERT_EQ(pages[0]->LoadContent(), 0);
  ASSERT_EQ(pages[0]->LoadContent(), 0);
  // Loading page 0 takes its 703 bytes off the count, and loading it again must not take them off
  // twice.
  EXPECT_EQ(swap.GetBytesInMemory(), std::ssize(texts[1]));
  ASSERT_EQ(pages[0]->SwapOutContent(), 0);
  ASSERT_EQ(pages[0]->SwapOutContent(), 0);
  EXPECT_EQ(swap.GetBytesInMemory(), inMemory);

  ObjectFrame frame;
  pages[4]->parentNode = ObjectFrame::kPages;
  // Page 4 is still swapped out here, so writing it has to fetch the content by itself.
  ASSERT_EQ(frame.Add(*pages[4]), 0);
  EXPECT_NE(frame.Text().find(texts[4]), std::string::npos);
  pages[4].reset();

  for (size_t i = 0; i < pages.size(); ++i) {
    if (!pages[i]) continue;
    ASSERT_EQ(pages[i]->LoadContent(), 0);
    EXPECT_EQ(textOf(pages[i]->content), texts[i]) << i;
  }
  EXPECT_EQ(swap.GetBytesInMemory(), 0);
}

TEST(PageSwap, FullDiskLosesNothing) {
  TSwapFile swap;
  // With a limit of 0 no content may stay in memory, so even the first page goes to the file.
  ASSERT_EQ(swap.Create(nullptr, 0), 0);
  CPDFPage before, after;
  for (CPDFPage* page : {&before, &after}) {
    page->SetSwapFile(&swap);
    page->content.Write(std::string(700, 'x'));
  }
  ASSERT_EQ(before.SwapOutContent(), 0);

  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  // The first page takes 700 bytes of the file, so the second would need 1400 and runs into the
  // limit of 1000. Only the soft limit is lowered, which lets the process raise it again.
  const rlimit full = {1000, limit.rlim_max};
  // Exceeding the limit raises SIGXFSZ, which ends the process by default. Ignored, it lets the
  // write fail with an error instead.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  const int32_t result = after.SwapOutContent();
  // The limit and the handler are restored before the checks, since a failing check may itself
  // write to a file.
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, handler);

  EXPECT_EQ(result, kCannotSwap);
  // The content that could not be written must still be complete in memory.
  EXPECT_EQ(after.content.GetMemSize(), 700);
  EXPECT_EQ(before.LoadContent(), 0);
  EXPECT_EQ(textOf(before.content), textOf(after.content));
}

TEST(PageSwap, WithoutAFileContentsStay) {
  CPDFPage page;
  page.content.Write("x");
  EXPECT_EQ(page.SwapOutContent(), 0);
  EXPECT_EQ(page.LoadContent(), 0);
  EXPECT_EQ(textOf(page.content), "x");
  EXPECT_LT(TSwapFile().Create("/no/such/folder", 1), 0);
}
