#include "import/engine/pages.h"

#include <cmath>
#include <memory>
#include <utility>

#include "content/canvas.h"
#include "content/enclose.h"
#include "document/state/findings.h"
#include "document/state/resources.h"
#include "document/state/structure.h"
#include "import/document/page.h"
#include "import/engine/input.h"
#include "import/interactive/actions.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

bool isTemplate(const CPDFPage* page) { return page && page->GetResType() == ResourceKind::Template; }

// Tags cannot describe pages that arrive one by one or inside templates.
void giveUpStructure(Document& doc) {
  doc.structure->DeleteTree();
  doc.structure->locked = true;
}

// Without a page to hold them, what belongs to a page is left out.
uint32_t flagsForTemplate(const Context& context) {
  return context.settings.import->flags & ifAllPageObjects;
}

CPDFPage* homeOf(const Import& import, const TImportedPage& page) {
  return import.map.Find<CPDFPage, ImportedPage>(page.object);
}

void importPageToTarget(Import& import, const TImportedPage& page, CPDFPage& canvas) {
  Import own = import;
  if (!own.targetPage || !isTemplate(&canvas)) own.targetPage = &canvas;
  readPage(own, page, canvas);
  import.context.doc.findings->Add({.pagesImported = true, .importedContent = true});
  noteFindings(import);
}

CPDFPage& importAsTemplate(Import& import, const TImportedPage& page) {
  Context& context = import.context;
  giveUpStructure(context.doc);
  CPDFPage& form = newTemplate(context, context.doc.pageFormat);
  form.parent = context.doc.currPage;
  importPageToTarget(import, page, form);
  if (context.settings.swapContents) throwIfFailed(form.SwapOutContent());
  import.map.Set<CPDFPage, ImportedPage>(page.object, &form);
  return form;
}

// The pages that follow get the same size.
void adoptSize(Context& context, const CPDFPage& canvas) {
  UpdatePageMatrix(context);
  const auto [left, bottom, right, top] = canvas.mediaBox;
  if (right <= left || top <= bottom) return;
  context.doc.pageFormat = canvas.mediaBox;
  context.doc.cropBox = canvas.cropBox;
}

void fillCanvasWith(Import& import, CPDFPage& form) {
  form.CopyBoxesScaled(*import.context.doc.currPage, import.scaleX, import.scaleY);
  UpdatePageMatrix(import.context);
  openWriter(import.context).PlaceTemplateOnPage({import.scaleX, 0, 0, import.scaleY, 0, 0}, form);
}

// The template has the content; all else is read once more for this page.
void placeAgain(Import& import, const TImportedPage& page, CPDFPage& form) {
  CPDFPage& canvas = *import.context.doc.currPage;
  if (form.writer) throw CDrvException(kSameTemplate);
  if (import.flags != 0) {
    Import rest = import;
    rest.flags |= ifNoContent;
    importPageToTarget(rest, page, canvas);
  }
  fillCanvasWith(import, form);
}

}  // namespace

void checkScale(double scaleX, double scaleY) {
  const auto isValid = [](double scale) { return scale > 0 && std::isfinite(scale); };
  if (!isValid(scaleX) || !isValid(scaleY)) throw CDrvException(kBadScaleFactor);
}

int32_t importPage(Context& context, uint32_t pageNumber) {
  const OpenInput input = openInput(context);
  const TImportedPage& page = pageByNumber(*input.file, pageNumber);
  input.record->placement = {.pageOffset = input.record->placement.pageOffset};
  Import import = beginImport(context, input, flagsForTemplate(context), context.settings.import->flags2);
  const CPDFPage* home = homeOf(import, page);
  return isTemplate(home) ? home->index : importAsTemplate(import, page).index;
}

int32_t importPageEx(Context& context, uint32_t pageNumber, double scaleX, double scaleY) {
  const OpenInput input = openInput(context);
  const ImportSettings& settings = *context.settings.import;
  checkScale(scaleX, scaleY);
  if (!context.doc.currPage) {
    if (settings.flags & ifImportAsPage) throw CDrvException(kImportNeedsOpenPage);
    input.record->placement = {};
    return importPage(context, pageNumber);
  }
  const TImportedPage& page = pageByNumber(*input.file, pageNumber);
  giveUpStructure(context.doc);

  // Links and articles would lead to pages that are not there.
  uint32_t flags = settings.flags & ~ifArticles;
  if (!(flags & ifAllPageObjects)) flags &= ~ifLink;
  if (!context.doc.currPage->GetPage()) flags &= ifImportAsPage;
  const bool scales =
      !(flags & ifImportAsPage) || isTemplate(input.record->map.Find<CPDFPage, ImportedPage>(page.object));
  input.record->placement.scaleX = scales ? scaleX : 1;
  input.record->placement.scaleY = scales ? scaleY : 1;
  Import import = beginImport(context, input, flags, settings.flags2);
  CStream& content = openWriter(context).BeginOperators();
  const size_t start = content.Contents().size();
  const int32_t result = importIntoOpenPage(import, page);
  ResolveActionTargets(import);
  // The caller goes on drawing here.
  if (!scales) throwIfFailed(encloseFrom(content, start));
  return result;
}

int32_t importIntoOpenPage(Import& import, const TImportedPage& page) {
  CPDFPage& canvas = *import.context.doc.currPage;
  import.targetPage = canvas.GetPage();
  CPDFPage* home = homeOf(import, page);
  if (isTemplate(home)) {
    placeAgain(import, page, *home);
    return home->index;
  }
  if (home == &canvas) throw CDrvException(kPageAlreadyImported);
  if (import.Wants(ifImportAsPage)) {
    importPageToTarget(import, page, canvas);
    import.map.Set<CPDFPage, ImportedPage>(page.object, &canvas);
    adoptSize(import.context, canvas);
    return 0;
  }
  CPDFPage& form = importAsTemplate(import, page);
  form.MovePageObjectsTo(canvas);
  fillCanvasWith(import, form);
  adoptSize(import.context, canvas);
  return form.index;
}

void importPageTemplates(Import& import) {
  if (!import.Wants(ifFormFields)) return;
  Context& context = import.context;
  for (const auto& [name, object] : import.file.GetNameTrees().templates) {
    // The document owns it from the start: its fields and annotations point to it, whatever happens.
    auto& page = createIn<CPDFPage>(context.doc.resources->namedTemplates, context.settings.allocBy,
                                    ResourceKind::NamedTemplate);
    page.templateName = name;
    page.ClearInUse();
    importPageToTarget(import, {.object = object}, page);
    page.SetInUse();
    import.map.Set<CPDFPage, ImportedPage>(object, &page);
  }
}

}  // namespace Vidudi
