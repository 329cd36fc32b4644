/*
 * Opens pages and templates for drawing and closes them again. The open ones form a stack,
 * doc.canvases, and doc.canvas and doc.contentWriter repeat its top; openCanvas pushes and
 * popCanvas undoes it. The saved graphics states of all canvases lie in one list in the same
 * order, and each page counts how many at its end are its own. DrawingScope draws elsewhere and
 * then brings back what was there, and OpenParts rebuilds levels and marks after the canvas has
 * begun a new edition.
 */
#include "content/canvas.h"

#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "content/content_state.h"
#include "content/draw/coordinates.h"
#include "content/draw/graphics_state.h"
#include "content/enclose.h"
#include "content/imported_part.h"
#include "content/templates/placement.h"
#include "document/life.h"
#include "document/state/structure.h"
#include "foundation/text/chars.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// The matrix, the font and the rest go back to their defaults; just these three fields pass on to
// the new canvas.
TGraphicState freshState(const TGraphicState& state) {
  TGraphicState fresh;
  fresh.fontOrigin = state.fontOrigin;
  fresh.pageCoords = state.pageCoords;
  fresh.flags = state.flags;
  return fresh;
}

bool isPage(const CPDFPage& page) { return page.GetResType() == ResourceKind::Page; }

// Only what has come since the last time is enclosed, so that the levels do not pile up on a page that is
// opened again and again.
int32_t encloseContent(PageContent& content) {
  // The hash tells whether the enclosed start is still the same. Example: 500 bytes are enclosed
  // and 200 have been added; only what follows byte 500 is enclosed now. Had the start changed,
  // the size would go to 0 and the whole content would be enclosed again.
  if (content.HashOfStart(content.enclosedSize) != content.enclosedHash) content.enclosedSize = 0;
  content.SetMemPos(content.GetMemSize());
  if (content.enclosedSize == content.Contents().size()) return 0;
  encloseFrom(content, content.enclosedSize);
  // Enclosing adds bytes of its own, so size and hash are taken afterwards.
  content.enclosedSize = content.Contents().size();
  content.enclosedHash = content.HashOfStart(content.enclosedSize);
  return content.GetError();
}

// Of the first content that shows the template; null when none does.
const PageResources* findLender(const Document& doc, const CPDFPage& form) {
  for (const auto* contents : {&doc.pages, &doc.templates}) {
    for (const auto& content : *contents) {
      if (content && content->FindResourceUse(form)) return &*content;
    }
  }
  return nullptr;
}

// Whoever reads the pages next finds them plain, while they do not take too much memory.
void packImport(Context& context, PageContent& content) {
  constexpr size_t kMostPlain = 32 << 20;
  if (!content.HasOriginal()) return;
  size_t& plain = context.doc.content->plainImports;
  // The sum runs over the whole document and is not lowered here. After imports of 20 MB and 15 MB
  // it stands at 35 MB, above the 32 MB allowed, so the second is returned to its original, and so
  // is each that is closed later.
  plain += content.Contents().size();
  if (context.settings.swapContents || plain > kMostPlain) content.ReturnToOriginal();
}

void popCanvas(Document& doc) {
  OpenCanvas canvas = std::move(doc.canvases.back());
  doc.canvases.pop_back();
  CPDFPage& page = *canvas.page;
  // With 5 saved states in the document and 2 of this page, this is the fourth. Its state is the
  // one from before the page's first open save, so restoring it undoes both.
  const auto firstSaved = doc.savedStates.end() - page.savedStates;
  if (page.savedStates > 0) restoreState(doc, std::move(firstSaved->state));
  doc.savedStates.erase(firstSaved, doc.savedStates.end());
  page.savedStates = 0;
  // doc.contentWriter still points to the freed writer until it is set below, so nothing that
  // draws may come in between.
  page.writer.reset();
  doc.canvas = doc.canvases.empty() ? nullptr : doc.canvases.back().page;
  doc.contentWriter = doc.canvases.empty() ? nullptr : doc.canvases.back().writer;
  // When the last page closes, its state stays except for the font, and the next openCanvas takes
  // its three fields from there. A template, or a canvas above another, gives back the state from
  // before it was opened.
  if (doc.canvas || !isPage(page)) restoreState(doc, std::move(canvas.outer));
  if (!doc.canvas) doc.gState.font = nullptr;
}

}  // namespace

CContentWriter& openWriter(Context& context) {
  if (!context.doc.contentWriter || context.Stopped()) throw CDrvException(kNoOpenPage);
  return *context.doc.contentWriter;
}

CPDFPage& currentCanvas(Context& context) {
  if (!context.doc.canvas || context.Stopped()) throw CDrvException(kNoOpenPage);
  return *context.doc.canvas;
}

bool isOpen(const Context& context, ResourceKind kind) {
  return context.doc.canvas && context.doc.canvas->GetResType() == kind;
}

CPDFPage& newPage(Context& context) {
  constexpr double kNarrowestCropBox = 10;
  Document& doc = context.doc;
  auto page = std::make_unique<CPDFPage>(context.settings.allocBy);
  page->mediaBox = doc.pageFormat;
  // A crop box that is 10 units wide or less counts as not set.
  if (doc.cropBox[2] - doc.cropBox[0] > kNarrowestCropBox) page->cropBox = doc.cropBox;
  // An orientation of 450 becomes 90.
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
  // A page with a writer is open somewhere on the stack, perhaps not on top, and cannot be opened
  // twice.
  if (page.writer) return isPage(page) ? kPageIsOpen : kSameTemplate;
  if (const int32_t code = page.LoadContent(); code < 0) return code;
  if (const int32_t code = encloseContent(page.content); code < 0) return code;
  if (const PageResources* lender = page.borrowsResources ? findLender(doc, page) : nullptr) {
    page.KeepBorrowedResources(*lender);
  }
  auto writer = std::make_unique<CContentWriter>(page, doc.gState);
  writer->SetStructure(&*doc.structure);
  writer->BeginEdition();
  // The state is kept here before it is reset below, and popCanvas needs this copy. The failures
  // above return before this point and leave the stack unchanged.
  doc.canvases.push_back({&page, writer.get(), doc.gState});
  if (!isPage(page)) page.parent = doc.canvas;
  doc.canvas = &page;
  doc.contentWriter = writer.get();
  page.writer = std::move(writer);
  doc.gState = freshState(doc.gState);
  UpdatePageMatrix(context);
  return 0;
}

int32_t closeCanvas(Context& context) {
  Document& doc = context.doc;
  if (!doc.canvas) return kNoOpenPage;
  CPDFPage& page = *doc.canvas;
  // Errors are collected as a code so that the canvas is popped in either case; after a failure it
  // is closed too. An open tag is such a failure unless the writer keeps its marks, while an
  // unfinished path is dropped with a warning.
  const int32_t code = codeOf([&] {
    CContentWriter& writer = *doc.contentWriter;
    if (writer.HasOpenTag() && !writer.KeepsMarks()) return kTagIsOpen;
    if (writer.HasSegments()) {
      writer.DiscardPath();
      context.Warn(kOpenPath);
    }
    writer.CloseContent();
    return writer.GetError();
  });
  page.ResetOrientation();
  popCanvas(doc);
  if (code < 0) return asFatal(code);
  // The canvas beneath is current again, with its own state, so its writer needs the matrix anew.
  UpdatePageMatrix(context);
  packImport(context, page.content);
  page.content.Shrink();
  return context.settings.swapContents ? page.SwapOutContent() : 0;
}

int32_t appendPage(Context& context) {
  if (const int32_t code = checkForPages(context); code < 0) return code;
  if (const int32_t code = openCanvas(context, newPage(context)); code < 0) return code;
  return placeAutoTemplates(context);
}

int32_t endPage(Context& context) {
  for (;;) {
    // Decided before closing. With a page and two templates above it, the loop runs three times
    // and ends with the page. A template that stands alone ends it as well, and an empty stack
    // gives kNoOpenPage on the first turn.
    const bool isLast = isOpen(context, ResourceKind::Page) || context.doc.canvases.size() <= 1;
    if (const int32_t code = closeCanvas(context); code < 0 || isLast) return code;
  }
}

int32_t replaceContent(Context& context, CPDFPage& page, std::span<const uint8_t> content) {
  // The bytes passed in may lie in the very content that is about to be loaded or truncated, so
  // they are copied first.
  const std::string copy(charsOf(content));
  if (const int32_t code = page.LoadContent(); code < 0) return code;
  const ImportedPartKeeper importedPart(context.doc, page);
  page.content.Truncate(0);
  page.content.Write(copy);
  importedPart.FollowChange();
  if (content.empty()) page.ClearResources();
  // The levels of an open canvas are gone, also those that its saved states would go back to.
  auto saved = context.doc.savedStates.begin();
  // Walks the saved states along with the canvases. With counts of 2 and 3, the second canvas has
  // the entries 2 to 4, and their level goes to 0 if it shows this page.
  for (const OpenCanvas& canvas : context.doc.canvases) {
    const auto end = saved + canvas.page->savedStates;
    if (canvas.page == &page) {
      canvas.writer->StartOver();
      for (; saved != end; ++saved) saved->level = 0;
    }
    saved = end;
  }
  return page.content.GetError();
}

void UpdatePageMatrix(Context& context) {
  const Document& doc = context.doc;
  if (doc.contentWriter) doc.contentWriter->SetPageMatrix(originMatrix(doc) * doc.gState.matrix);
}

DrawingScope::DrawingScope(Context& context, CPDFPage& page)
    : context_(context),
      before_{context.doc.canvas, context.doc.contentWriter, context.doc.gState},
      pageMatrix_(before_.writer ? before_.writer->GetPageMatrix() : Matrix()),
      useVisibleCoords_(context.doc.useVisibleCoords),
      textRect_(context.settings.textRect),
      canvases_(context.doc.canvases.size()),
      savedStates_(context.doc.savedStates.size()) {
  // A page that is already on top is not opened again; saving its state is enough, and leave()
  // restores it.
  throwIfFailed(context.doc.canvas == &page ? saveGraphicState(context) : openCanvas(context, page));
  if (before_.page != &page && !isPage(page)) context.doc.contentWriter->SetStructure(nullptr);
  context.doc.useVisibleCoords = false;
  // Unlike a newly opened canvas, drawing here starts with nothing but the flags.
  TGraphicState fresh;
  fresh.flags = context.doc.gState.flags;
  context.doc.gState = std::move(fresh);
  UpdatePageMatrix(context);
}

void DrawingScope::leave() {
  Document& doc = context_.doc;
  // Loops, because the drawing may have left canvases or saves of its own open. Canvases go first,
  // since closing one also removes its saved states. closeCanvas pops even when it fails, so the
  // loop ends, and the error is kept for later.
  while (doc.canvases.size() > canvases_) {
    if (const int32_t code = closeCanvas(context_); code < 0) context_.FailLater(code);
  }
  while (doc.savedStates.size() > savedStates_) throwIfFailed(restoreGraphicState(context_));
  // Comes after the restores, as these change the current state themselves.
  doc.gState = std::move(before_.outer);
  context_.settings.textRect = textRect_;
  doc.useVisibleCoords = useVisibleCoords_;
  if (doc.contentWriter) doc.contentWriter->SetPageMatrix(pageMatrix_);
}

DrawingScope::~DrawingScope() {
  if (context_.Stopped()) return;
  // A destructor must not throw, so a failure becomes a code that is reported later, as fatal.
  if (const int32_t code = codeOf([this] { leave(); }); code < 0) context_.FailLater(asFatal(code));
}

OpenParts::OpenParts(Context& context)
    : context_(context),
      edition_(openWriter(context).GetEdition()),
      savedStates_(context.doc.savedStates.end() - context.doc.canvas->savedStates,
                   context.doc.savedStates.end()),
      marks_(openWriter(context).KeepMarks()) {}

void OpenParts::Continue() const {
  CContentWriter& writer = openWriter(context_);
  // The same edition means that the levels and marks are still there.
  if (writer.GetEdition() == edition_) return;
  Document& doc = context_.doc;
  if (doc.canvas->savedStates == 0 && !savedStates_.empty()) {
    // Two saved states A and B give three levels: A is set and saved, then B, and last the present
    // state gets a level. Two later restores then go back to B and A. The present state is copied
    // first because the loop overwrites it.
    const TGraphicState present = doc.gState;
    for (const SavedState& saved : savedStates_) {
      doc.gState = saved.state;
      writer.BeginLevel();
      throwIfFailed(saveGraphicState(context_));
    }
    doc.gState = present;
    writer.BeginLevel();
  }
  // The marks come last, so that they lie inside the levels just rebuilt.
  writer.ContinueMarks(*marks_);
}

}  // namespace Vidudi
