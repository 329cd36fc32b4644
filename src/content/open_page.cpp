// Opening and ending pages.
#include "content/writer/content_writer.h"
#include "document/cpdf.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

}  // namespace

int32_t CPDF::Append() {
  return Guarded("Append", [this] {
    if (const int32_t code = checkForPages(); code < 0) return code;
    auto page = std::make_unique<CPDFPage>(settings_.allocBy);
    page->mediaBox = doc_->pageFormat;
    page->cropBox = doc_->cropBox;
    // The coordinates, and with them the origin of text, hold for all pages.
    doc_->gState = TGraphicState{.fontOrigin = doc_->gState.fontOrigin,
                                 .pageCoords = doc_->gState.pageCoords,
                                 .flags = doc_->gState.flags};
    page->SetSwapFile(doc_->swapFile.get());
    auto writer = std::make_unique<CContentWriter>(*page, doc_->gState);
    doc_->contentWriter = writer.get();
    page->writer = std::move(writer);
    doc_->currPage = page.get();
    doc_->pages.push_back(std::move(page));
    updatePageMatrix();
    return 0;
  });
}

int32_t CPDF::EndPage() { return endPage("EndPage"); }

int32_t CPDF::endPage(const char* operation) {
  if (!HasOpenPage()) return ReportError(kNoOpenPage, operation);
  CPDFPage& page = *doc_->currPage;
  if (doc_->contentWriter->HasSegments()) {
    doc_->contentWriter->DiscardPath();
    const int32_t code = ReportError(kOpenPath, operation);
    if (discarded_) return code;
    if (doc_->currPage != &page) return 0;  // the callback has ended it
  }
  doc_->contentWriter->CloseContent();
  const auto firstSaved = doc_->savedStates.end() - page.savedStates;
  if (page.savedStates > 0) restoreState(std::move(firstSaved->state));
  doc_->savedStates.erase(firstSaved, doc_->savedStates.end());
  page.savedStates = 0;
  page.writer.reset();
  page.content.Shrink();
  doc_->contentWriter = nullptr;
  doc_->currPage = nullptr;
  doc_->gState.font = nullptr;
  int32_t code = page.content.GetError();
  if (code == 0 && settings_.swapContents) code = page.SwapOutContent();
  return code < 0 ? ReportError(code, operation) : 0;
}

// The caller's coordinates start at the lower left corner of the page, or, counting downwards, at the upper
// left one.
void CPDF::updatePageMatrix() {
  if (!HasOpenPage()) return;
  const bool down = doc_->gState.pageCoords == pcTopDown;
  const Matrix origin = {1, 0, 0, down ? -1.0 : 1.0, 0, down ? doc_->currPage->mediaBox[3] : 0};
  doc_->contentWriter->SetPageMatrix(origin * doc_->gState.matrix);
}

}  // namespace Vidudi
