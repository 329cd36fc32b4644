#include "content/canvas.h"

#include "content/draw/graphics_state.h"
#include "document/life.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

OpenCanvas presentCanvas(const Document& doc) {
  const DRV_FONT::IFont* font = doc.gState.font;
  return {doc.currPage, doc.contentWriter, doc.gState, font ? font->GetFontSize() : 0,
          font ? font->GetStyle() : 0};
}

// Size and style are kept in the font, which the inner canvas may have used too.
void restoreFont(const OpenCanvas& canvas, DRV_FONT::IFont* font) {
  if (!font) return;
  font->SetFontSize(canvas.outerFontSize);
  font->SetStyle(canvas.outerFontStyle);
}

TGraphicState freshState(const TGraphicState& state) {
  TGraphicState fresh;
  fresh.fontOrigin = state.fontOrigin;
  fresh.pageCoords = state.pageCoords;
  fresh.flags = state.flags;
  return fresh;
}

bool isPage(const CPDFPage& page) { return page.GetResType() == ResourceKind::Page; }

void popCanvas(Document& doc) {
  OpenCanvas canvas = std::move(doc.canvases.back());
  doc.canvases.pop_back();
  CPDFPage& page = *canvas.page;
  const auto firstSaved = doc.savedStates.end() - page.savedStates;
  if (page.savedStates > 0) restoreState(doc, std::move(firstSaved->state));
  doc.savedStates.erase(firstSaved, doc.savedStates.end());
  page.savedStates = 0;
  page.writer.reset();
  doc.currPage = doc.canvases.empty() ? nullptr : doc.canvases.back().page;
  doc.contentWriter = doc.canvases.empty() ? nullptr : doc.canvases.back().writer;
  if (doc.currPage || !isPage(page)) {
    restoreState(doc, std::move(canvas.outer));
    restoreFont(canvas, doc.gState.font);
  }
  if (!doc.currPage) doc.gState.font = nullptr;
}

}  // namespace

CContentWriter& openWriter(Context& context) {
  if (!context.doc.contentWriter || context.Stopped()) throw CDrvException(kNoOpenPage);
  return *context.doc.contentWriter;
}

CPDFPage& newPage(Context& context) {
  constexpr double kNarrowestCropBox = 10;
  Document& doc = context.doc;
  auto page = std::make_unique<CPDFPage>(context.settings.allocBy);
  page->mediaBox = doc.pageFormat;
  if (doc.cropBox[2] - doc.cropBox[0] > kNarrowestCropBox) page->cropBox = doc.cropBox;
  page->rotate = doc.orientation % 360;
  page->index = static_cast<int32_t>(doc.pages.size());
  page->SetSwapFile(doc.swapFile.get());
  return *doc.pages.emplace_back(std::move(page));
}

CPDFPage& newTemplate(Context& context, const Box& box) {
  constexpr uint32_t kGrowBy = 512;
  Document& doc = context.doc;
  auto page = std::make_unique<CPDFPage>(kGrowBy, ResourceKind::Template);
  page->mediaBox = box;
  page->index = static_cast<int32_t>(doc.templates.size());
  page->CreateResName("TL", context.names);
  page->SetSwapFile(doc.swapFile.get());
  return *doc.templates.emplace_back(std::move(page));
}

int32_t openCanvas(Context& context, CPDFPage& page) {
  Document& doc = context.doc;
  if (page.writer) return isPage(page) ? kPageIsOpen : kSameTemplate;
  if (const int32_t code = page.LoadContent(); code < 0) return code;
  page.content.SetMemPos(page.content.GetMemSize());
  auto writer = std::make_unique<CContentWriter>(page, doc.gState);
  OpenCanvas canvas = presentCanvas(doc);
  canvas.page = &page;
  canvas.writer = writer.get();
  doc.canvases.push_back(std::move(canvas));
  if (!isPage(page)) page.parent = doc.currPage;
  doc.currPage = &page;
  doc.contentWriter = writer.get();
  page.writer = std::move(writer);
  doc.gState = freshState(doc.gState);
  UpdatePageMatrix(context);
  return 0;
}

int32_t closeCanvas(Context& context) {
  Document& doc = context.doc;
  if (!doc.currPage) return kNoOpenPage;
  CPDFPage& page = *doc.currPage;
  const int32_t code = codeOf([&] {
    CContentWriter& writer = *doc.contentWriter;
    if (writer.HasSegments()) {
      writer.DiscardPath();
      context.Warn(kOpenPath);
    }
    writer.CloseContent();
    return writer.GetError();
  });
  popCanvas(doc);
  if (code < 0) return asFatal(code);
  UpdatePageMatrix(context);
  page.content.Shrink();
  return context.settings.swapContents ? page.SwapOutContent() : 0;
}

int32_t appendPage(Context& context) {
  if (const int32_t code = checkForPages(context); code < 0) return code;
  return openCanvas(context, newPage(context));
}

// The caller's coordinates start at the lower left corner of the page, or, counting downwards, at the upper
// left one.
void UpdatePageMatrix(Context& context) {
  const Document& doc = context.doc;
  if (!doc.currPage) return;
  const bool down = doc.gState.pageCoords == pcTopDown;
  const Matrix origin = {1, 0, 0, down ? -1.0 : 1.0, 0, down ? doc.currPage->mediaBox[3] : 0};
  doc.contentWriter->SetPageMatrix(origin * doc.gState.matrix);
}

DrawingScope::DrawingScope(Context& context, CPDFPage& page)
    : context_(context),
      before_(presentCanvas(context.doc)),
      textRect_(context.settings.textRect),
      canvases_(context.doc.canvases.size()),
      savedStates_(context.doc.savedStates.size()) {
  throwIfFailed(context.doc.currPage == &page ? saveGraphicState(context) : openCanvas(context, page));
  TGraphicState fresh;
  fresh.flags = context.doc.gState.flags;
  context.doc.gState = std::move(fresh);
  UpdatePageMatrix(context);
}

void DrawingScope::leave() {
  Document& doc = context_.doc;
  while (doc.canvases.size() > canvases_) {
    if (const int32_t code = closeCanvas(context_); code < 0) context_.FailLater(code);
  }
  while (doc.savedStates.size() > savedStates_) throwIfFailed(restoreGraphicState(context_));
  doc.gState = std::move(before_.outer);
  restoreFont(before_, doc.gState.font);
  context_.settings.textRect = textRect_;
  UpdatePageMatrix(context_);
}

DrawingScope::~DrawingScope() {
  if (context_.Stopped()) return;
  if (const int32_t code = codeOf([this] { leave(); }); code < 0) context_.FailLater(asFatal(code));
}

}  // namespace Vidudi
