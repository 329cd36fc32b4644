/*
 * Reads each page of the input into a page of the document, from a chosen number on, and then what
 * the input holds beside its pages. One importer serves the whole run: its set is begun before the
 * first page, and threads, catalogue and labels follow the last one, before finishImport.
 * Callbacks run before the first page and between pages; they may cancel, and the document is
 * checked after each.
 */
#include "import/engine/whole_file.h"

#include <algorithm>
#include <utility>

#include "content/canvas.h"
#include "content/pages.h"
#include "document/life.h"
#include "document/state/structure.h"
#include "import/document/page_copies.h"
#include "import/engine/articles.h"
#include "import/engine/catalog.h"
#include "import/engine/input.h"
#include "import/engine/pages.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr uint32_t kFlagsForFontList =
    ifImportAsPage | ifEnumFonts | ifFormFields | ifStamp | ifFreeText | ifTranspGroups;

uint32_t flagsForWholeFile(uint32_t flags) {
  // A list of fonts needs a fixed choice of objects, so the caller's other flags are dropped.
  if (flags & ifEnumFonts) return kFlagsForFontList;
  // Without content a template would be empty, so such pages are read directly into the
  // document's.
  return flags | ifAllPageObjects | (flags & ifNoContent ? uint32_t{ifImportAsPage} : 0);
}

// A callback may have done anything to the document.
void checkAfterCallback(const Context& context) {
  if (context.Stopped()) throw AlreadyReported{kNoDocument};
  throwIfFailed(checkForPages(context));
}

void announce(Context& context, uint32_t pageCount) {
  const Settings& settings = context.settings;
  if (!settings.onProgressStart) return;
  settings.onProgressStart(settings.progressData, ptImportPage, static_cast<int32_t>(pageCount));
  checkAfterCallback(context);
}

bool isCancelled(Context& context, uint32_t pageNumber) {
  const Settings& settings = context.settings;
  if (!settings.onPage) return false;
  const int32_t answer = settings.onPage(settings.progressData, static_cast<int32_t>(pageNumber));
  checkAfterCallback(context);
  return answer != 0;
}

void importOnePage(Import& importer, uint32_t index, int32_t pageNumber, ArticleCollector& articles) {
  Context& context = importer.context;
  throwIfFailed(openPage(context, pageNumber));
  CPDFPage& page = *context.doc.canvas;
  // The failure is caught so that the page opened above is closed in any case.
  const int32_t code = attempt([&] { importIntoOpenPage(importer, index); });
  if (code == 0 && importer.Wants(ifArticles))
    articles.ReadPageBeads(importer.file.GetPage(index).object["/B"], page);
  importer.Report(code);
  throwIfFailed(closeCanvas(context));
}

}  // namespace

int32_t importPDFFile(Context& context, uint32_t destPage, double scaleX, double scaleY) {
  const OpenInput input = openInput(context);
  throwIfFailed(checkForPages(context));
  checkScale(scaleX, scaleY);
  const uint32_t pageCount = input.file->GetPageCount();
  // Added in 64 bits, since 4294967295 + 1 would wrap to 0 in 32 and pass.
  if (uint64_t{destPage} + pageCount > INT32_MAX) throw CDrvException(kInvalidPageNumber);

  const uint32_t flags = flagsForWholeFile(context.settings.import->flags);
  const auto firstPage = static_cast<int32_t>(std::max(destPage, 1u));
  // Must be known before pages are added: with 3 pages, 4 appends and 3 does not.
  const bool isAppended = static_cast<size_t>(firstPage) > context.doc.pages.size();
  Import importer = beginImport(context, input, flags, context.settings.import->flags2);
  importer.SetScale(flags & ifImportAsPage ? PageScale() : PageScale{scaleX, scaleY});
  discardTags(context);
  beginNextSet(importer);

  announce(context, pageCount);
  ArticleCollector articles(importer);
  uint32_t imported = 0;
  for (; imported < pageCount && !isCancelled(context, imported + 1); ++imported) {
    importOnePage(importer, imported, firstPage + static_cast<int32_t>(imported), articles);
  }
  // Tags cannot describe pages that are not there.
  if (imported < pageCount) context.doc.structure->locked = true;
  articles.ImportArticleThreads();
  // What follows belongs to no page, but the last one is still set as the target.
  importer.targetPage = nullptr;
  reportFailure(importer, [&] { importCatalog(importer); });
  // A failure with the labels is dropped; the pages are already there.
  if (isAppended) attempt([&] { labelLaterFile(importer, firstPage - 1); });
  finishImport(importer);
  // The number of the last page: 3 pages from 4 on give 6. Cancelled before the first, it is 3.
  return firstPage + static_cast<int32_t>(imported) - 1;
}

}  // namespace Vidudi
