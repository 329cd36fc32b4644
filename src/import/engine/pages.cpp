#include "import/engine/pages.h"

#include <cmath>
#include <memory>
#include <string>
#include <unordered_set>
#include <utility>

#include "content/canvas.h"
#include "content/draw/coordinates.h"
#include "content/enclose.h"
#include "content/imported_part.h"
#include "content/templates/templates.h"
#include "document/state/findings.h"
#include "document/state/resources.h"
#include "document/state/structure.h"
#include "import/document/page.h"
#include "import/document/page_copies.h"
#include "import/engine/catalog.h"
#include "import/engine/input.h"
#include "import/interactive/lost_pictures.h"
#include "objects/form/field.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

bool isTemplate(const CPDFPage* page) { return page && page->GetResType() == ResourceKind::Template; }

// Or will have them: what has been drawn may still wait for its tags. Some files bring an empty tree.
bool hasTagsMadeHere(const Document& doc) {
  const CPDFStructTreeRoot* tree = doc.structure->tree.get();
  if (!tree || !tree->kids.empty()) return false;
  return !tree->empty() || !doc.findings->pagesImported;
}

// Tags cannot describe pages that arrive one by one or inside templates.
void giveUpStructure(Context& context) {
  discardTags(context);
  context.doc.structure->locked = true;
}

// Without a page to hold them, what belongs to a page is left out.
uint32_t flagsForTemplate(const Context& context) {
  return context.settings.import->flags & (ifAllPageObjects | ifPrepareForPDFA);
}

bool isEmpty(const CPDFPage& form) {
  return form.content.Contents().empty() && !form.content.swapped.IsSwappedOut();
}

// Null again when the caller has deleted the template, which empties it.
CPDFPage* homeOf(Import& importer, const TImportedPage& page) {
  if (auto* blank = importer.map.Find<CPDFPage, BlankPage>(page.object)) return blank;
  CPDFPage* home = importer.map.Find<CPDFPage, ImportedPage>(page.object);
  return isTemplate(home) && isEmpty(*home) ? nullptr : home;
}

void importPageToTarget(Import& importer, const TImportedPage& page, CPDFPage& canvas) {
  Import own = importer;
  if (!own.targetPage || !isTemplate(&canvas)) own.targetPage = &canvas;
  const size_t start = canvas.content.Contents().size();
  readPage(own, page, canvas);
  if (!own.Wants(ifNoContent | ifEnumFonts)) drawLostPictures(own, page.object.AsDict(), canvas, start);
  importer.context.doc.findings->Add({.pagesImported = true, .importedContent = true});
  noteFindings(importer);
}

CPDFPage& importAsTemplate(Import& importer, const TImportedPage& page) {
  Context& context = importer.context;
  giveUpStructure(context);
  CPDFPage& form = newTemplate(context, context.doc.pageFormat);
  form.parent = context.doc.canvas;
  importPageToTarget(importer, page, form);
  form.mediaBox = shownBox(form.mediaBox);
  // An empty template must not stand in for the page when its content is asked for later.
  if (!importer.Wants(ifNoContent | ifEnumFonts)) {
    isEmpty(form) ? importer.map.Set<CPDFPage, BlankPage>(page.object, &form)
                  : importer.map.Set<CPDFPage, ImportedPage>(page.object, &form);
  }
  if (context.settings.swapContents) throwIfFailed(form.SwapOutContent());
  return form;
}

// The pages that follow get the same size.
void adoptSize(Context& context, const CPDFPage& canvas) {
  UpdatePageMatrix(context);
  if (!hasArea(canvas.mediaBox)) return;
  context.doc.pageFormat = canvas.mediaBox;
  context.doc.cropBox = canvas.cropBox;
}

void fillCanvasWith(Import& importer, CPDFPage& form) {
  CPDFPage& canvas = *importer.context.doc.canvas;
  form.CopyBoxesScaled(canvas, importer.scaleX, importer.scaleY);
  UpdatePageMatrix(importer.context);
  openWriter(importer.context).PlaceTemplateOnPage({importer.scaleX, 0, 0, importer.scaleY, 0, 0}, form);
}

// The template has the content; all else is read once more for this page.
void placeAgain(Import& importer, const TImportedPage& page, CPDFPage& form) {
  CPDFPage& canvas = *importer.context.doc.canvas;
  if (form.writer || containsCanvas(form, canvas)) throw CDrvException(kSameTemplate);
  Import rest = importer;
  rest.flags |= ifNoContent;
  importPageToTarget(rest, page, canvas);
  fillCanvasWith(importer, form);
}

}  // namespace

void discardTags(Context& context) {
  if (hasTagsMadeHere(context.doc)) context.Warn(withType(E_WARNING, kStructureDiscarded));
  context.doc.structure->DeleteTree();
}

void checkScale(double scaleX, double scaleY) {
  const auto isValid = [](double scale) { return scale > 0 && std::isfinite(scale); };
  if (!isValid(scaleX) || !isValid(scaleY)) throw CDrvException(kBadScaleFactor);
}

int32_t importPage(Context& context, uint32_t pageNumber) {
  const OpenInput input = openInput(context);
  const TImportedPage& page = pageByNumber(*input.file, pageNumber);
  input.record->scale = {};
  Import importer = beginImport(context, input, flagsForTemplate(context), context.settings.import->flags2);
  const CPDFPage* home = homeOf(importer, page);
  const int32_t handle = isTemplate(home) ? home->index : importAsTemplate(importer, page).index;
  notePageTemplate(importer, static_cast<int32_t>(pageNumber) - 1);
  return handle;
}

int32_t importPageEx(Context& context, uint32_t pageNumber, double scaleX, double scaleY) {
  const OpenInput input = openInput(context);
  const ImportSettings& settings = *context.settings.import;
  checkScale(scaleX, scaleY);
  if (!context.doc.canvas) {
    if (settings.flags & ifImportAsPage) throw CDrvException(kImportNeedsOpenPage);
    return importPage(context, pageNumber);
  }
  const TImportedPage& page = pageByNumber(*input.file, pageNumber);
  giveUpStructure(context);

  // Links and articles would lead to pages that are not there.
  uint32_t flags = settings.flags & ~ifArticles;
  if (!(flags & ifAllPageObjects)) flags &= ~ifLink;
  if (!context.doc.canvas->GetPage()) flags &= ifImportAsPage | ifPrepareForPDFA;
  Import importer = beginImport(context, input, flags, settings.flags2);
  const bool scales = !(flags & ifImportAsPage) || isTemplate(homeOf(importer, page));
  importer.SetScale(scales ? PageScale{scaleX, scaleY} : PageScale());
  CStream& content = openWriter(context).BeginOperators();
  const size_t start = content.Contents().size();
  const bool isUnbroken = !context.doc.canvas->fileIntent || endsWithImport(context.doc, *context.doc.canvas);
  int32_t handle = 0;
  const int32_t code = attempt([&] { handle = importIntoOpenPage(importer, pageNumber - 1); });
  // The caller goes on drawing here, also after a failure.
  if (!scales) {
    throwIfFailed(encloseFrom(content, start));
    if (isUnbroken) noteImportedPart(context.doc, *context.doc.canvas, start);
  }
  throwIfFailed(code);
  finishImport(importer);
  return handle;
}

int32_t importIntoOpenPage(Import& importer, uint32_t index) {
  const TImportedPage& page = importer.file.GetPage(index);
  CPDFPage& canvas = *importer.context.doc.canvas;
  CPDFPage* home = homeOf(importer, page);
  if (home == &canvas) throw CDrvException(kPageAlreadyImported);
  resetOrientation(importer.context);  // the page takes that of the input
  importer.targetPage = canvas.GetPage();
  if (importer.targetPage) {
    notePageCopy(importer, static_cast<int32_t>(index), *importer.targetPage);
    labelPageCopy(importer, static_cast<int32_t>(index), *importer.targetPage);
  } else {
    notePageTemplate(importer, static_cast<int32_t>(index));
  }
  if (isTemplate(home)) {
    placeAgain(importer, page, *home);
    return home->index;
  }
  if (importer.Wants(ifImportAsPage)) {
    importPageToTarget(importer, page, canvas);
    importer.map.Set<CPDFPage, ImportedPage>(page.object, &canvas);
    adoptSize(importer.context, canvas);
    return 0;
  }
  CPDFPage& form = importAsTemplate(importer, page);
  fillCanvasWith(importer, form);
  adoptSize(importer.context, canvas);
  return form.index;
}

void importPageTemplates(Import& importer) {
  if (!importer.Wants(ifFormFields) || importer.file.GetNameTrees().templates.empty()) return;
  Context& context = importer.context;
  // Their content keeps its size, and so must their fields.
  Import unscaled = importer;
  unscaled.scaleX = 1;
  unscaled.scaleY = 1;
  // A script finds a page by its name, so the first of a name stays.
  std::unordered_set<std::u16string> names;
  for (const auto& page : context.doc.resources->namedTemplates) {
    if (page->IsInUse()) names.insert(page->templateName.toUnicode());
  }
  for (const auto& [name, object] : importer.file.GetNameTrees().templates) {
    if (!names.insert(name.toUnicode()).second) continue;
    // The document owns it from the start: its fields and annotations point to it, whatever happens.
    auto& page = createIn<CPDFPage>(context.doc.resources->namedTemplates, context.settings.allocBy,
                                    ResourceKind::NamedTemplate);
    page.templateName = name;
    page.ClearInUse();
    importPageToTarget(unscaled, {.object = object}, page);
    page.SetInUse();
    importer.map.Set<CPDFPage, ImportedPage>(object, &page);
  }
}

}  // namespace Vidudi
